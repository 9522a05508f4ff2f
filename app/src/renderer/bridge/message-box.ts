import type { MessageBox } from '../../shared/page-protocol.ts';

const WIDTH = 460;

type FreeScreen = Screen & { readonly availLeft?: number; readonly availTop?: number };

const part = (name: string, text: string): HTMLElement => {
  const element = document.createElement('div');
  element.className = name;
  element.textContent = text;
  return element;
};

/** Fills an empty window with a question and answers the button that the person chose. */
export function showMessageBox(box: MessageBox, answer: (index: number) => void): void {
  for (const [name, value] of Object.entries(box.look)) document.documentElement.setAttribute(name, value);
  document.title = box.title;
  const dialog = part('message-box', '');
  // The window takes this width only later, and the text's height depends on it.
  dialog.style.width = `${WIDTH}px`;
  dialog.role = 'alertdialog';
  dialog.ariaLabel = box.message;
  const foot = part('modal-foot', '');
  const buttons = box.buttons.map((label, index) => {
    const button = document.createElement('button');
    button.className = index === box.defaultId ? 'btn primary' : 'btn';
    button.textContent = label;
    // Only the person's own press counts, not one that a script makes.
    button.addEventListener('click', (event) => event.isTrusted && answer(index));
    return button;
  });
  foot.append(...buttons.toReversed());
  dialog.append(part('modal-title', box.message), part('modal-body', box.detail), foot);
  document.body.replaceChildren(dialog);
  addEventListener('keydown', ({ key, isTrusted }) => key === 'Escape' && isTrusted && answer(box.cancelId));
  buttons[box.defaultId]?.focus();
  place(dialog.getBoundingClientRect(), box.above);
}

/** In the middle over its owner or of the screen, as high as its text. */
function place(text: DOMRect, above = freeScreen()): void {
  const [width, height] = [text.width, Math.ceil(text.height) + outerHeight - innerHeight];
  resizeTo(width, height);
  moveTo(above.x + (above.width - width) / 2, above.y + (above.height - height) / 3);
}

function freeScreen(): NonNullable<MessageBox['above']> {
  // The browser knows where the free area begins; the standard does not.
  const { availLeft: x = 0, availTop: y = 0, availWidth: width, availHeight: height } = screen as FreeScreen;
  return { x, y, width, height };
}

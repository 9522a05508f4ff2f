import type { MenuLine, ToShell } from '../../shared/page-protocol.ts';

const STYLE = `
  [popover] { position: fixed; inset: auto; margin: 0; padding: 4px; border: 0; min-width: 180px; border-radius: var(--r-l);
    background: var(--float); color: var(--text); box-shadow: var(--shadow-float); font: var(--type-ui); }
  button { display: block; width: 100%; padding: 4px 12px; border: 0; border-radius: var(--r-m); background: none;
    color: inherit; font: inherit; text-align: start; }
  button:not(:disabled):hover, button:focus-visible { background: var(--hover); outline: none; }
  button:disabled { color: var(--text-3); }
  hr { height: 1px; margin: 4px 8px; border: 0; background: var(--line); }
`;
const EDGE = 8;

const isText = (element: Element | undefined): boolean =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && element.selectionStart !== null) ||
  (element instanceof HTMLElement && element.isContentEditable);

function selectedText(element: Element | undefined): string {
  if (element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement) {
    return element.value.slice(element.selectionStart ?? 0, element.selectionEnd ?? 0);
  }
  return String(getSelection() ?? '');
}

/** Reports a right click that the page itself leaves alone, in place of the browser's own menu. */
export function reportContextMenu(tell: (message: ToShell) => unknown): void {
  addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const [pressed] = event.composedPath() as Element[];
    // The terminal moves its field under the pointer at the press itself.
    const below = document.elementFromPoint(event.clientX, event.clientY) ?? undefined;
    const target = isText(below) ? below : pressed;
    tell({
      kind: 'menu',
      x: event.clientX,
      y: event.clientY,
      // A terminal takes text in, but gives none of its own away.
      isEditable: isText(target) && !target?.closest('.xterm'),
      canPaste: isText(target),
      selectionText: selectedText(target),
    });
  });
}

/** Draws a menu above the page; answers the line that was chosen. The page's focus and selection stay. */
export function showMenu(
  lines: readonly MenuLine[],
  x: number,
  y: number,
  choose: (index: number) => void,
): void {
  const place = document.createElement('div');
  const root = place.attachShadow({ mode: 'closed' });
  const menu = document.createElement('div');
  menu.popover = 'auto';
  menu.role = 'menu';
  for (const [index, line] of lines.entries()) {
    if (line === null) {
      menu.append(document.createElement('hr'));
      continue;
    }
    const button = document.createElement('button');
    button.role = 'menuitem';
    button.textContent = line.label;
    button.disabled = !line.enabled;
    button.addEventListener('click', (event) => {
      menu.hidePopover();
      // Only the person's own press counts, not one that a script makes.
      if (event.isTrusted) choose(index);
    });
    menu.append(button);
  }
  const style = document.createElement('style');
  style.textContent = STYLE;
  root.append(style, menu);
  menu.addEventListener('mousedown', (event) => event.preventDefault());
  const onKey = (event: KeyboardEvent) => useKey(event, menu, root.activeElement);
  addEventListener('keydown', onKey, true);
  // What is copied or pasted belongs to the field that the menu was opened for.
  const before = document.activeElement as HTMLElement | null;
  menu.addEventListener('beforetoggle', ({ newState }) => {
    if (newState === 'closed' && root.activeElement) before?.focus({ preventScroll: true });
  });
  menu.addEventListener('toggle', () => {
    if (menu.matches(':popover-open')) return;
    removeEventListener('keydown', onKey, true);
    place.remove();
  });
  document.body.append(place);
  menu.showPopover();
  const { width, height } = menu.getBoundingClientRect();
  const left = Math.max(EDGE, Math.min(x, innerWidth - width - EDGE));
  const top = Math.max(EDGE, y + height > innerHeight - EDGE ? y - height : y);
  // Where the press was is told in the window's pixels; the person may have the page drawn larger.
  menu.style.left = `${left / menu.currentCSSZoom}px`;
  menu.style.top = `${top / menu.currentCSSZoom}px`;
}

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };
const MODIFIERS = ['Shift', 'Control', 'Alt', 'Meta'];

/** The arrows go through the menu; whoever types on has no more use for it. */
function useKey(event: KeyboardEvent, menu: HTMLElement, active: Element | null): void {
  const items = [...menu.querySelectorAll<HTMLElement>('button:enabled')];
  const at = items.indexOf(active as HTMLElement);
  const step = STEPS[event.key];
  if (step) {
    event.preventDefault();
    event.stopPropagation();
    items.at((Math.max(at, step < 0 ? 0 : -1) + step) % items.length)?.focus();
  } else if (event.key === 'Escape') {
    // What the menu stands on stays open.
    event.preventDefault();
    event.stopPropagation();
    menu.hidePopover();
  } else if (at === -1 && !MODIFIERS.includes(event.key)) menu.hidePopover();
}

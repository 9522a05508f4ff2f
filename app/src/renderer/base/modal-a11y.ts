import { focusableIn, nextInside } from './focus-order.ts';

interface OpenDialog {
  readonly overlay: HTMLElement;
  /** What stood in the page when it opened. Later elements, such as toasts, stay live. */
  readonly behind: readonly Element[];
}

interface ModalOptions {
  readonly labelledByEl?: HTMLElement | null | undefined;
  readonly label?: string | undefined;
  readonly initialFocus?: HTMLElement | null | undefined;
  /** Gets the focus back. A click doesn't focus a button everywhere, so callers name it. */
  readonly trigger?: HTMLElement | null | undefined;
}

const NOT_RENDERED = new Set(['SCRIPT', 'STYLE', 'LINK', 'TEMPLATE', 'META', 'BASE', 'TITLE']);
const openDialogs: OpenDialog[] = [];
const before = new Map<Element, { inert: boolean; ariaHidden: string | null }>();
let titles = 0;

/** Works the hidden background out from the dialogs that are open, in whatever order they close. */
function updateBackground(): void {
  const top = openDialogs.at(-1)?.overlay;
  const hidden = new Set(openDialogs.flatMap(({ behind }) => behind));
  if (top) hidden.delete(top);
  for (const element of hidden) {
    if (before.has(element)) continue;
    before.set(element, {
      inert: element.hasAttribute('inert'),
      ariaHidden: element.getAttribute('aria-hidden'),
    });
    element.setAttribute('inert', '');
    element.setAttribute('aria-hidden', 'true');
  }
  for (const [element, { inert, ariaHidden }] of before) {
    if (hidden.has(element)) continue;
    before.delete(element);
    if (!inert) element.removeAttribute('inert');
    if (ariaHidden === null) element.removeAttribute('aria-hidden');
    else element.setAttribute('aria-hidden', ariaHidden);
  }
}

/** Makes a dialog usable from the keyboard alone, everything behind it inert. The answer undoes it all. */
export function installModalA11y(
  overlay: HTMLElement,
  panel: HTMLElement,
  options: ModalOptions = {},
): () => void {
  const page = panel.ownerDocument;
  nameDialog(panel, options);
  const trigger = options.trigger ?? (page.activeElement as HTMLElement | null);
  const behind = [...page.body.children].filter(
    (element) => element !== overlay && !NOT_RENDERED.has(element.tagName),
  );
  const dialog = { overlay, behind };
  openDialogs.push(dialog);
  updateBackground();

  const focus = (element: HTMLElement) => {
    if (element === panel && !panel.hasAttribute('tabindex')) panel.tabIndex = -1;
    element.focus({ preventScroll: true });
  };
  const trap = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || openDialogs.at(-1) !== dialog) return;
    const target = nextInside(panel, page.activeElement, event.shiftKey);
    if (!target) return;
    if (target === panel) focus(panel);
    else target.focus();
    // What can't take the focus leaves the key to the engine, so that nobody is stuck.
    if (target === panel || page.activeElement === target) event.preventDefault();
  };
  page.addEventListener('keydown', trap);
  focus(options.initialFocus ?? focusableIn(panel)[0] ?? panel);

  return () => {
    const at = openDialogs.indexOf(dialog);
    if (at === -1) return;
    openDialogs.splice(at, 1);
    page.removeEventListener('keydown', trap);
    updateBackground();
    returnFocus(trigger);
  };
}

function nameDialog(panel: HTMLElement, { labelledByEl, label }: ModalOptions): void {
  panel.setAttribute('role', 'dialog');
  panel.setAttribute('aria-modal', 'true');
  if (labelledByEl) {
    if (!labelledByEl.id) {
      titles += 1;
      labelledByEl.id = `modal-a11y-title-${titles}`;
    }
    panel.setAttribute('aria-labelledby', labelledByEl.id);
  } else if (label) panel.setAttribute('aria-label', label);
}

/** A menu row is gone once its menu closes: then `data-focus-return` names who gets the focus. */
function returnFocus(trigger: HTMLElement | null): void {
  const selector = trigger?.closest('[data-focus-return]')?.getAttribute('data-focus-return');
  const named = selector ? trigger?.ownerDocument.querySelector<HTMLElement>(selector) : null;
  const target = named ?? trigger;
  if (target?.isConnected && target !== target.ownerDocument.body) target.focus?.();
}

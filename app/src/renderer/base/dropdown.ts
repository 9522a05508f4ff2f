import { button, firstPress } from './buttons.ts';
import { el, icon } from './el.ts';
import { appZoom } from './elements.ts';
import { stepFocus } from './menu-pop.ts';

const TALLEST = 280;
/** The gap to the trigger and the margin to the scroll area's edge. */
const SPARE = 12;

interface DropdownOptions<Filled> {
  /** What screen readers call it. */
  readonly label: string;
  readonly getText: () => string;
  /** Gets the emptied panel. The chosen entry carries `aria-checked="true"`. */
  readonly fillPanel: (panel: HTMLElement) => Filled;
  /** The scroll area that the panel must fit in. */
  readonly content: HTMLElement;
  readonly overlay: HTMLElement;
  readonly onClose?: () => void;
}

/** Downward, unless the list doesn't fit there and there is more room above. */
function place(panel: HTMLElement, trigger: HTMLElement, content: HTMLElement): void {
  const area = content.getBoundingClientRect();
  const at = trigger.getBoundingClientRect();
  const zoom = appZoom();
  if (!area.height) return;
  const below = (area.bottom - at.bottom) / zoom - SPARE;
  const above = (at.top - area.top) / zoom - SPARE;
  const isUp = panel.scrollHeight > below && above > below;
  panel.classList.toggle('up', isUp);
  panel.style.maxHeight = `${Math.round(Math.min(TALLEST, Math.max(0, isUp ? above : below)))}px`;
}

/** A list under its button inside the settings, for entries that a plain select can't hold. */
export function createDropdown<Filled>(options: DropdownOptions<Filled>) {
  const text = el('span', 'cut');
  const panel = el('div', 'dropdown-panel');
  const trigger = button(
    'btn small',
    firstPress(() => (isOpen() ? close() : open())),
    text,
    icon('down'),
  );
  const control = el('div', 'dropdown', trigger, panel);
  const isOpen = () => !panel.hidden;
  const entries = () => [...panel.querySelectorAll<HTMLElement>('button:enabled')];

  function updateText(): void {
    text.textContent = options.getText();
    trigger.setAttribute('aria-label', `${options.label}: ${text.textContent}`);
  }

  function rebuild(): Filled {
    panel.replaceChildren();
    const filled = options.fillPanel(panel);
    updateText();
    return filled;
  }

  function setOpen(is: boolean): void {
    panel.hidden = !is;
    trigger.setAttribute('aria-expanded', String(is));
  }

  function open(): void {
    rebuild();
    setOpen(true);
    place(panel, trigger, options.content);
    (panel.querySelector<HTMLElement>('[aria-checked="true"]') ?? entries()[0])?.focus();
  }

  function close(): void {
    if (!isOpen()) return;
    if (panel.contains(document.activeElement)) trigger.focus();
    setOpen(false);
    options.onClose?.();
  }

  options.overlay.addEventListener('mousedown', ({ target }) => {
    if (!control.contains(target as Node)) close();
  });
  options.overlay.addEventListener('keydown', (event) => {
    if (!isOpen()) return;
    if (event.key !== 'Escape') return stepFocus(entries(), event);
    event.stopPropagation();
    close();
    trigger.focus();
  });
  trigger.setAttribute('aria-haspopup', 'true');
  setOpen(false);
  updateText();
  return { control, trigger, panel, updateText, rebuild, close, isOpen, focus: () => trigger.focus() };
}

import { t } from '../base/i18n.ts';

/** What a screen keeps however far its divider is dragged. */
const LEAST_PX = 40;
const KEY_STEP_PX = 32;

interface Drag {
  readonly left: HTMLElement;
  readonly right: HTMLElement;
  readonly x: number;
  readonly leftWidth: number;
  readonly width: number;
  /** Other screens keep their share of the row. */
  readonly grow: number;
}

/** Lets the person shift the width between the screens on both sides. */
export function wireDivider(divider: HTMLElement): HTMLElement {
  let drag: Drag | undefined;
  divider.role = 'separator';
  divider.ariaOrientation = 'vertical';
  divider.ariaLabel = t('windows.divider');
  divider.ariaValueNow = '50';
  divider.tabIndex = 0;
  divider.addEventListener('pointerdown', (event) => {
    drag = dragOf(divider, event.clientX);
    if (!drag) return;
    event.preventDefault();
    // While it is pressed, the whole page has the divider's pointer.
    divider.setPointerCapture(event.pointerId);
    divider.classList.add('drag');
  });
  divider.addEventListener('pointermove', ({ clientX }) => drag && resize(drag, clientX));
  divider.addEventListener('lostpointercapture', () => {
    drag = undefined;
    divider.classList.remove('drag');
  });
  divider.addEventListener('keydown', (event) => {
    const step = { ArrowLeft: -KEY_STEP_PX, ArrowRight: KEY_STEP_PX }[event.key];
    const pair = step && dragOf(divider, 0);
    if (!pair) return;
    event.preventDefault();
    resize(pair, step);
  });
  return divider;
}

function dragOf(divider: HTMLElement, x: number): Drag | undefined {
  const left = divider.previousElementSibling;
  const right = divider.nextElementSibling;
  if (!(left instanceof HTMLElement && right instanceof HTMLElement)) return undefined;
  // Measured like the pointer: both follow the zoom of the page.
  const leftWidth = left.getBoundingClientRect().width;
  const width = leftWidth + right.getBoundingClientRect().width;
  return { left, right, x, leftWidth, width, grow: growOf(left) + growOf(right) };
}

const growOf = ({ style }: HTMLElement): number => Number.parseFloat(style.flexGrow) || 1;

function resize({ left, right, x, leftWidth, width, grow }: Drag, to: number): void {
  const wanted = Math.max(LEAST_PX, Math.min(leftWidth + to - x, width - LEAST_PX));
  left.style.flexGrow = String((wanted / width) * grow);
  right.style.flexGrow = String((1 - wanted / width) * grow);
  left.nextElementSibling?.setAttribute('aria-valuenow', String(Math.round((wanted / width) * 100)));
}

// What all floating windows share: the three dots of the title bar, and the plates of minimised ones.
import { button, named } from './buttons.ts';
import { el } from './el.ts';
import { appZoom } from './elements.ts';
import { t } from './i18n.ts';
import { svgShapes } from './icons.ts';
import './win-dots.css';

/** The height of the top bar: no floating window goes above it. */
export const WIN_TOP = 44;
const WIN_MIN_W = 200;
const WIN_MIN_W_LOW = 110;
const WIN_MIN_H = 30;
const WIN_MIN_GAP = 8;

const DRAWINGS = { close: 'M4 4l4 4M8 4l-4 4', min: 'M3.5 6h5', full: 'M3.5 3.5h4l-4 4zM8.5 8.5h-4l4-4z' };
type Dot = keyof typeof DRAWINGS;

/** A window's inner size in the page's own pixels, whatever the text size. */
export function pageSize(page = document) {
  const { innerWidth, innerHeight } = page.defaultView ?? window;
  return { w: innerWidth / appZoom(), h: innerHeight / appZoom() };
}

/** A dot without a handler is grey and can't be pressed. */
export function winDotsEl(on: Partial<Record<Dot, () => void>>): HTMLElement {
  const dots = (Object.keys(DRAWINGS) as Dot[]).map((key) => {
    const press = (event: Event) => {
      event.stopPropagation();
      on[key]?.();
    };
    const drawing = svgShapes([['path', { d: DRAWINGS[key] }]], { viewBox: '0 0 12 12', class: '' });
    const dot = named(button(`win-dot win-dot-${key}`, press, drawing), t(`win.${key}`));
    dot.disabled = !on[key];
    return dot;
  });
  return el('span', 'win-dots', ...dots);
}

const BOX = ['left', 'top', 'width', 'height'] as const;
/** The minimised windows, oldest first, each with the box that it gets back. */
const plates = new Map<HTMLElement, readonly string[]>();

export function winSetMin(win: HTMLElement, on: boolean): void {
  if (win.classList.contains('is-win-min') === on) return;
  const before = plates.get(win) ?? [];
  plates.delete(win);
  if (on) {
    plates.set(
      win,
      BOX.map((side) => win.style[side]),
    );
    window.addEventListener('resize', winMinLayout);
  } else for (const [at, side] of BOX.entries()) win.style[side] = before[at] ?? '';
  win.classList.toggle('is-win-min', on);
  winMinLayout();
}

/** Lays the plates out from the bottom right corner to the left. To be called after a floating window closed. */
export function winMinLayout(): void {
  for (const win of plates.keys()) if (!document.contains(win)) plates.delete(win);
  document.body.classList.toggle('has-plates', plates.size > 0);
  if (plates.size === 0) return;
  const page = pageSize();
  const column = document.getElementById('left-drawer')?.getBoundingClientRect();
  const from = (column?.width ? column.right / appZoom() : 0) + WIN_MIN_GAP;
  const to = page.w - WIN_MIN_GAP;
  const fitting = Math.floor((to - from - WIN_MIN_GAP * (plates.size - 1)) / plates.size);
  const width = Math.min(WIN_MIN_W, Math.max(WIN_MIN_W_LOW, fitting));
  for (const [place, win] of [...plates.keys()].entries()) {
    const box = [
      to - width - place * (width + WIN_MIN_GAP),
      page.h - WIN_MIN_H - WIN_MIN_GAP,
      width,
      WIN_MIN_H,
    ];
    for (const [at, side] of BOX.entries()) win.style[side] = `${box[at]}px`;
  }
}

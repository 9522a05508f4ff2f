// Where the panel stands and how large it is. Its element never moves, so the shell and its screen live on.
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgShapes } from '../base/icons.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { pageSize } from '../base/win-dots.ts';
import { planDrag } from '../plan/plan-drag.ts';

/**
 * Keeps the chosen side and the sizes in storage and turns them into classes on `#app` and an
 * inline width or height on the panel. A button replaces `current` and applies it, while a drag
 * resizes along the axis of whatever `current` is then. Left and right share one stored width; the
 * bottom has a height of its own. The caller places the returned buttons and handle.
 */
const POS_KEY = 'term-panel-pos';
const TERM_MAX_FRAC = 0.75;
const HEIGHT = { side: 'height', key: 'term-panel-h', least: 140, room: 'h' } as const;
const WIDTH = { side: 'width', key: 'term-panel-w', least: 280, room: 'w' } as const;

/** `growth` turns the pointer's way into the change of the size. */
const POSITIONS = [
  { pos: 'left', title: 'term.posLeft', line: 'M10 5v14', size: WIDTH, growth: [1, 0] },
  { pos: 'bottom', title: 'term.posBottom', line: 'M4 13.5h16', size: HEIGHT, growth: [0, -1] },
  { pos: 'right', title: 'term.posRight', line: 'M14 5v14', size: WIDTH, growth: [-1, 0] },
] as const;

type Position = (typeof POSITIONS)[number];

export function createTermLayout(panel: HTMLElement) {
  let current: Position = POSITIONS.find(({ pos }) => pos === readStored(POS_KEY)) ?? POSITIONS[1];

  const buttons = POSITIONS.map((position) => {
    const choose = () => {
      current = position;
      writeStored(POS_KEY, position.pos);
      applyPosition();
    };
    const frame = ['rect', { x: 4, y: 5, width: 16, height: 14, rx: 2.5 }] as const;
    const sign = svgShapes([frame, ['path', { d: position.line }]], {});
    const control = named(button('iconbtn term-pos-btn', choose, sign), t(position.title));
    control.dataset.pos = position.pos;
    return control;
  });

  /** A size from a larger screen is brought within this one. */
  function setSize(px: number): number {
    const { side, least, room } = current.size;
    // The least size is applied last, so it wins on a tiny page: a page 160 px high would allow
    // 120, yet the height becomes 140. One of 1000 px caps it at 750.
    const size = Math.round(Math.max(least, Math.min(px, pageSize()[room] * TERM_MAX_FRAC)));
    panel.style[side] = `${size}px`;
    return size;
  }

  function applyPosition(): void {
    const app = document.getElementById('app');
    for (const { pos } of POSITIONS) app?.classList.toggle(`term-pos-${pos}`, pos === current.pos);
    for (const control of buttons) control.ariaPressed = String(control.dataset.pos === current.pos);
    // Both sides are cleared, else a width set at the left would stay on the panel at the bottom.
    Object.assign(panel.style, { width: '', height: '' });
    const stored = Number.parseInt(readStored(current.size.key) ?? '', 10);
    // A missing size parses to NaN and fails this test. The size as brought within the page isn't
    // stored, so a larger one is back on a larger screen.
    if (stored > 0) setSize(stored);
  }

  const handle = el('div', 'term-resize');
  let startSize = 0;
  let lastSize: number | undefined;
  planDrag(
    handle,
    '',
    () => {
      startSize = current.size === HEIGHT ? panel.offsetHeight : panel.offsetWidth;
      lastSize = undefined;
      handle.classList.add('is-dragging');
    },
    (dx, dy) => {
      // At the bottom a drag of 50 px upwards gives dy -50 and growth -1, so 300 becomes 350.
      lastSize = setSize(startSize + dx * current.growth[0] + dy * current.growth[1]);
    },
    () => {
      handle.classList.remove('is-dragging');
      // A press without a move leaves `lastSize` undefined and stores nothing.
      if (lastSize) writeStored(current.size.key, String(lastSize));
    },
  );
  applyPosition();
  return { buttons, handle };
}

/*
 * Builds the bar that resizes a side panel. The width starts from what is stored, follows the
 * pointer during a drag, and is written back once the pointer is let go.
 */
import { clamp } from '../../../shared/house/geometry.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';
import { travel } from '../panels/edit-wrap.ts';

const ARCH_COLS_KEY = 'varnolt.arch.cols';
const ARCH_COLS = { l: { least: 160, most: 460, usual: 212 }, r: { least: 200, most: 520, usual: 264 } };

function archCols(): { l: number; r: number } {
  const stored = readStoredRecord(ARCH_COLS_KEY);
  // A width that is missing, not a number, or not above zero gives way to the usual one of its
  // side.
  const width = (side: 'l' | 'r') =>
    typeof stored[side] === 'number' && stored[side] > 0 ? stored[side] : ARCH_COLS[side].usual;
  return { l: width('l'), r: width('r') };
}

/** Gives a side panel its stored width, and answers the bar that changes it. */
export function archSplitter(panel: HTMLElement, side: 'l' | 'r'): HTMLElement {
  const bar = Object.assign(el('div', 'divider'), { role: 'separator', title: t('arch.split') });
  const { least, most } = ARCH_COLS[side];
  let width = archCols()[side];
  let held: { press: PointerEvent; width: number } | undefined;
  const apply = () => panel.style.setProperty('--size', `${width}px`);
  bar.addEventListener('pointerdown', (press) => {
    held = { press, width: panel.offsetWidth };
    bar.setPointerCapture(press.pointerId);
  });
  bar.addEventListener('pointermove', (event) => {
    if (!held) return;
    // Counted from the width at the press, not from the last move. The right panel grows as the
    // pointer goes left. A left panel of 212 dragged 300 to the right would reach 512 and stops at
    // 460.
    width = clamp(held.width + (side === 'l' ? 1 : -1) * travel(held.press, event)[0], least, most);
    apply();
  });
  bar.addEventListener('lostpointercapture', () => {
    held = undefined;
    // The stored widths are read again here, so the other side's keeps its latest value.
    writeStored(ARCH_COLS_KEY, JSON.stringify({ ...archCols(), [side]: Math.round(width) }));
  });
  apply();
  return bar;
}

import type { Pt } from '../../../shared/house/model.ts';
import { el } from '../../base/el.ts';
import { appZoom } from '../../base/elements.ts';
import { docOf } from '../../base/size-watch.ts';
import { refill } from '../refill.ts';
import type { ArchSheetState } from '../sheet-state.ts';
import { archDelete, archEditPanel } from './props.ts';

/** A press becomes a drag beyond this many screen points. */
export const DRAG_FROM = 3;

/** A view with the properties beside it. */
export function archEditWrap(sheet: ArchSheetState, view: HTMLElement) {
  const props = el('div', 'pane-body');
  view.tabIndex = -1;
  // A field that is being typed in commits before the press changes the selection.
  view.addEventListener('pointerdown', () => view.focus({ preventScroll: true }), true);
  view.addEventListener('keydown', ({ key }) => {
    if ((key === 'Delete' || key === 'Backspace') && sheet.sel) archDelete(sheet);
  });
  return {
    root: el('div', 'studio-row arch-3d-wrap', view, el('aside', 'pane sized arch-props', props)),
    fillPanel: () => refill(props, archEditPanel(sheet)),
  };
}

/** An agent's text may replace the house in the middle of a long drag, which then takes hold of the new one. */
export function lastingDrag<Where>(
  sheet: ArchSheetState,
  take: () => ((where: Where) => void) | undefined,
): ((where: Where) => void) | undefined {
  let drag = take();
  let { readings } = sheet;
  return (
    drag &&
    ((where) => {
      if (readings !== sheet.readings) drag = take();
      readings = sheet.readings;
      drag?.(where);
    })
  );
}

/** The pointer's way since a press, in the page's own points: the text size zooms the whole page. */
export function travel(press: MouseEvent, now: MouseEvent): Pt {
  const zoom = appZoom(docOf(now.target as Node));
  return [(now.clientX - press.clientX) / zoom, (now.clientY - press.clientY) / zoom];
}

// The four facades and the section. On a facade things are selected, and doors and windows dragged.
import { archEachBuilding } from '../../../shared/house/drawings/each-building.ts';
import { ARCH_ELEV_VIEWS, archElevFrame } from '../../../shared/house/drawings/elevation.ts';
import { archElevFacade, archRefOwner } from '../../../shared/house/drawings/facade.ts';
import { archElevSection } from '../../../shared/house/drawings/section.ts';
import { clamp, wallOf } from '../../../shared/house/geometry.ts';
import type { Pt } from '../../../shared/house/model.ts';
import { archSlide } from '../../../shared/house/openings.ts';
import { ARCH_BOUNDS } from '../../../shared/house/read-levels.ts';
import { el } from '../../base/el.ts';
import { appZoom } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { sideNote } from '../controls.ts';
import { archEditWrap, DRAG_FROM, lastingDrag, travel } from '../panels/edit-wrap.ts';
import {
  type ArchSheetState,
  type ArchView,
  archEditSelect,
  archIsSelected,
  archLevel,
  archSave,
  archSelected,
} from '../sheet-state.ts';
import { archLettering, archLevelsNote } from '../show.ts';
import { drawingSvg } from '../svg.ts';
import { captioned } from './unfoldings.ts';

/**
 * Rebuilds every drawing from the model: the facades of each building in turn, then one section
 * through the whole house. The old SVG nodes are thrown away, also in the middle of a drag, so
 * listeners and pointer capture belong on `sheets` and not on a shape.
 */
function drawSheets(sheet: ArchSheetState, sheets: HTMLElement): void {
  const lettering = archLettering(sheet.show);
  const facades = archEachBuilding(sheet.m).flatMap((own, index) => {
    const frame = archElevFrame(own);
    // The first building's captions stay bare; the second's end in " (2)".
    const number = index > 0 ? ` (${index + 1})` : '';
    return Object.entries(ARCH_ELEV_VIEWS).map(
      ([name, f]) => [t(`arch.elev.${name}`) + number, archElevFacade(own, frame, f, lettering)] as const,
    );
  });
  const section = archElevSection(sheet.m, archElevFrame(sheet.m), lettering);
  sheets.replaceChildren(
    ...[...facades, [t('arch.elev.section'), section] as const].map(([caption, drawing]) =>
      captioned(drawingSvg(drawing, 'el'), caption),
    ),
  );
  // Fresh shapes carry no selection, so it is marked again after each replacement.
  for (const shape of sheets.querySelectorAll<SVGElement>('[data-ref]')) {
    shape.classList.toggle('is-selected', archIsSelected(sheet, archRefOwner(shape.dataset.ref)));
  }
}

/** The millimetres in one of the page's points; a drawing keeps its proportions in its box. */
function scaleOf(svg: SVGSVGElement): number {
  const shown = svg.getBoundingClientRect();
  const seen = svg.viewBox.baseVal;
  // The larger ratio is the true one, as the other direction has blank space. A 12000 by 6000 view
  // box shown at 600 by 400 gives 20 and 15, so one point is 20 mm before the zoom is applied.
  return Math.max(seen.width / shown.width, seen.height / shown.height) * appZoom(svg.ownerDocument);
}

/** Moves the selected opening by the pointer's travel. `ks` is how its wall runs on the sheet. */
function openingDrag(sheet: ArchSheetState, scale: number, ks: number): ((way: Pt) => void) | undefined {
  const level = archLevel(sheet);
  const opening = archSelected(sheet, 'open', level.openings);
  const wall = opening && wallOf(level, opening);
  if (!wall) return undefined;
  // Both are taken once, at the start: the travel is counted from the press, so adding it to
  // already moved values would count it twice.
  const { at, sill } = opening;
  const highest = clamp(level.height - opening.h, ...ARCH_BOUNDS.sill);
  const slide = archSlide(level, wall, opening);
  return ([dx, dy]) => {
    // Dividing by `ks` turns travel on the sheet into travel along the wall: with -1, 100 mm to
    // the right lowers the position by 100.
    slide(at + (dx * scale) / ks);
    // Only a window changes height. The page's y grows downwards, hence the minus, and the sill
    // goes in steps of 10 mm: from 900, 7 points up at a scale of 12 make 984, stored as 980.
    if (opening.kind === 'window')
      opening.sill = clamp(Math.round((sill - dy * scale) / 10) * 10, 0, highest);
  };
}

export const archElevView: ArchView = (sheet) => {
  const sheets = el('div', 'arch-sheets');
  const { root, fillPanel } = archEditWrap(
    sheet,
    el(
      'div',
      'pane',
      Object.assign(el('div', 'pane-body', sheets, sideNote(archLevelsNote('arch.elev.note', sheet.show))), {
        tabIndex: 0,
      }),
    ),
  );
  // The press in progress. Without `drag` it can only select; `isMoved` decides at the end whether
  // there is something to save.
  let held:
    | {
        press: PointerEvent;
        ref?: string | undefined;
        drag?: ((way: Pt) => void) | undefined;
        isMoved?: true;
      }
    | undefined;

  sheets.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    const shape = (press.target as Element).closest<SVGElement>('[data-ref]');
    const owner = archRefOwner(shape?.dataset.ref);
    held = { press, ref: shape?.dataset.ref };
    sheets.setPointerCapture(press.pointerId);
    if (owner?.type !== 'open' || !shape?.ownerSVGElement) return;
    // Measured while the shape is still on the page: a redraw replaces the drawing, and a detached
    // one measures zero.
    const scale = scaleOf(shape.ownerSVGElement);
    archEditSelect(sheet, owner);
    const ks = Number(shape.dataset.ks);
    held.drag = lastingDrag(sheet, () => openingDrag(sheet, scale, ks));
  });
  sheets.addEventListener('pointermove', (event) => {
    if (!held?.drag) return;
    const way = travel(held.press, event);
    // The threshold holds only until the first real movement; after that an opening can also be
    // brought back close to where it began.
    if (!held.isMoved && Math.hypot(...way) <= DRAG_FROM) return;
    held.isMoved = true;
    held.drag(way);
    drawSheets(sheet, sheets);
  });
  // Capture is lost on release and on cancel alike, so this one handler ends every press. A moved
  // opening is saved, and an unmoved one was already selected when pressed; anything else is
  // selected here.
  sheets.addEventListener('lostpointercapture', () => {
    if (held?.isMoved) archSave(sheet);
    else if (held && !held.drag) archEditSelect(sheet, archRefOwner(held.ref));
    held = undefined;
  });
  return {
    root,
    redraw() {
      drawSheets(sheet, sheets);
      fillPanel();
    },
  };
};

import {
  archBox,
  boxAround,
  clamp,
  cornersOf,
  grown,
  middleOf,
  overlaps,
  sizeOf,
} from '../../../shared/house/geometry.ts';
import type { Pt } from '../../../shared/house/model.ts';
import { archPlot } from '../../../shared/house/site.ts';
import { appZoom } from '../../base/elements.ts';
import { type ArchSheetState, archLevel, type PlanView } from '../sheet-state.ts';

import { ARCH_RULER_PX } from './grid-figures.ts';

/** Millimetres in a screen point, at the closest and the farthest. */
export const ARCH_ZOOM = [1, 200] as const;
const FIT_MARGIN = 2500;
/** The hint lies over the lower edge of the drawing. */
const HINT_PX = 40;

/** The drawing's area, and how to bring it up to date without the panels. */
export interface Plan {
  readonly sheet: ArchSheetState;
  readonly area: HTMLElement;
  paint(isHouseSame?: boolean): void;
}

/** The plot, the well and the septic tank lie around the house. */
export const archNeedsPlot = ({ stage }: Pick<ArchSheetState, 'stage'>): boolean =>
  ['site', 'water', 'sewer'].includes(stage);

export function archOpenStage(sheet: ArchSheetState, stage: string): void {
  const saw = archNeedsPlot(sheet);
  sheet.stage = stage;
  if (sheet.view?.isFitted && archNeedsPlot(sheet) !== saw) sheet.view = undefined;
}

export function archFit({ sheet, area }: Pick<Plan, 'sheet' | 'area'>): PlanView {
  const [house, plot] = [archBox(archLevel(sheet)), archPlot(sheet.m)];
  const boxes = archNeedsPlot(sheet) ? [plot, house ?? plot] : [house ?? plot];
  const frame = grown(boxAround(boxes.flatMap(cornersOf)), FIT_MARGIN);
  const [width, depth] = sizeOf(frame);
  const [x, y] = middleOf(frame);
  const { left, top } = ARCH_RULER_PX;
  const under = sheet.show.hints ? HINT_PX : 0;
  const [wide, high] = [area.clientWidth - left, area.clientHeight - top - under].map((px) =>
    Math.max(1, px),
  ) as Pt;
  const k = Math.max(width / wide, depth / high);
  return { k, x: x - (left + wide / 2) * k, y: y - (top + high / 2) * k, isFitted: true };
}

/** Whether any of the open floor is on the screen. A blank one has nothing to miss. */
export function archIsInSight({ sheet, area }: Plan): boolean {
  const [{ view }, house] = [sheet, archBox(archLevel(sheet))];
  if (!view || !house || !area.clientWidth) return true;
  const { x, y, k } = view;
  return overlaps(house, { x0: x, y0: y, x1: x + area.clientWidth * k, y1: y + area.clientHeight * k });
}

/** Keeps the point `about` where it is; without one, the middle of the area. */
export function archZoomTo({ sheet, area }: Plan, wanted: number, about?: Pt): void {
  if (!sheet.view) return;
  const { x, y, k: before } = sheet.view;
  const [px, py] = about ?? [x + (area.clientWidth * before) / 2, y + (area.clientHeight * before) / 2];
  const k = clamp(wanted, ...ARCH_ZOOM);
  sheet.view = { k, x: px - ((px - x) * k) / before, y: py - ((py - y) * k) / before };
}

/** The plan point under the pointer. */
export function archAt({ sheet, area }: Plan, event: MouseEvent): Pt {
  const { x = 0, y = 0, k = 1 } = sheet.view ?? {};
  const { left, top } = area.getBoundingClientRect();
  const size = k / appZoom(area.ownerDocument);
  return [x + (event.clientX - left) * size, y + (event.clientY - top) * size];
}

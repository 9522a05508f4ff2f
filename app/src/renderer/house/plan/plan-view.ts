// The plan tab. A pointer move only paints the drawing; the panels follow a change or a choice.
import { type Attrs, circle, type Figure, figure, group } from '../../../shared/house/drawings/figure.ts';
import { archNearWall, minus, placedOpenings } from '../../../shared/house/geometry.ts';
import type { Scale } from '../../../shared/house/grid.ts';
import { archFirstLevel } from '../../../shared/house/layouts.ts';
import type { Box, Level, Pt, Wall } from '../../../shared/house/model.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sizeWatch } from '../../base/size-watch.ts';
import { archProps } from '../panels/props.ts';
import { refill } from '../refill.ts';
import { type ArchSheetState, type ArchView, archLevel, archScale, archSelected } from '../sheet-state.ts';
import { archSvg, fixed, type Part, partsKeeper, viewBoxOf } from '../svg.ts';
import { archBottomBar, archSettings } from './bottom-bar.ts';
import {
  ARCH_RULER_PX,
  archDrawDraft,
  archGridDraw,
  archGuidesDraw,
  archMeasureDraw,
  archRulersDraw,
} from './grid-figures.ts';
import { archPlanWire } from './input.ts';
import { archPlotBelow, archStairVoids, archWallsBelow, levelParts } from './level-figures.ts';
import { archNorthDraw, archSiteDraw } from './site-figures.ts';
import { archSplitter } from './splitter.ts';
import { archSectionsFill } from './stage-panel.ts';
import { archFit, archIsInSight, archNeedsPlot, type Plan } from './viewport.ts';

const AID = { class: 'fp is-aid', 'aria-hidden': 'true' };

/** Where a partition ends at another wall's window, a hand means that one, and would slant the partition. */
const endsAtOpening = (level: Level, partition: Wall, end: Pt, reach: number): boolean =>
  placedOpenings(level).some(({ opening: { at, w }, wall }) => {
    // `s` runs along the other wall and is compared with the opening's middle. An opening 1200
    // wide at 2000 with a reach of 60 covers ends from 1340 to 2660, both limits excluded. The
    // test of `d` first makes sure that the end lies within the wall's thickness.
    const { d, s } = archNearWall(wall, end);
    return wall !== partition && d <= wall.t / 2 && Math.abs(s - at) < w / 2 + reach;
  });

/**
 * Only a selected wall has handles; without one `ends` stays empty, so the fallback point below is
 * never drawn. `k` is plan units per pixel, which keeps a handle's radius at 6 pixels at every
 * zoom. An outer wall keeps both its handles, a partition loses one that ends at an opening.
 */
function handles(sheet: ArchSheetState, k: number): Figure[] {
  const level = archLevel(sheet);
  const wall = archSelected(sheet, 'wall', level.walls);
  const size = 6 * k;
  const ends = (['a', 'b'] as const).filter(
    (end) => wall && (wall.ext || !endsAtOpening(level, wall, wall[end], size)),
  );
  return ends.map((end) =>
    group('fp-handle', [circle(wall?.[end] ?? [0, 0], size)], { 'data-type': 'end', 'data-id': end }),
  );
}

function houseParts(sheet: ArchSheetState, k: number): Part[] {
  // On the lowest level the index is -1, which gives undefined, and nothing is drawn from below.
  const below = sheet.m.levels[sheet.lv - 1];
  const { x = 0, y = 0 } = sheet.view ?? {};
  const { left, top } = ARCH_RULER_PX;
  const first = archFirstLevel(sheet.m);
  const under: Part[] = below
    ? [
        [['plot', first.items, first.rooms], () => archPlotBelow(first)],
        [['below', below.walls], () => archWallsBelow(below)],
        [['voids', below.stairs, below.height], () => archStairVoids(below)],
      ]
    : [];
  // Later parts lie over earlier ones. The handles come last, so that a press on a wall's end
  // reaches the handle and not the wall.
  return [
    ...fixed([archSiteDraw(sheet.m, sheet.show, k, sheet.lv === 0, [x + left * k, y + top * k])]),
    ...levelParts(sheet, k, under),
    ...fixed([archNorthDraw(sheet.m, k), ...handles(sheet, k)]),
  ];
}

function aidParts(sheet: ArchSheetState, scale: Scale, seen: Box): Part[] {
  const { k } = scale;
  const aids = fixed([
    ...archDrawDraft(sheet, k),
    ...archMeasureDraw(sheet, k),
    ...archGuidesDraw(sheet, k, seen),
  ]);
  return [...aids, [[scale, seen], () => archRulersDraw(scale, seen)]];
}

/** Grid, house and aids are three drawings, so that a change in one doesn't have the browser paint the others again. */
function layer(attrs: Attrs) {
  const svg = archSvg(figure('svg', attrs));
  const keep = partsKeeper(svg);
  // Without `parts` only the visible box and the scale change, and the figures stay as they were
  // last drawn.
  function show(seen: Box, k: number, parts?: readonly Part[]): void {
    if (svg.getAttribute('viewBox') !== viewBoxOf(seen)) svg.setAttribute('viewBox', viewBoxOf(seen));
    svg.style.setProperty('--k', String(k));
    if (parts) keep(parts);
  }
  return { svg, show };
}

export const archPlanView: ArchView = (sheet, signal) => {
  const [grid, aids] = [layer(AID), layer(AID)];
  const house = layer({ class: 'fp', role: 'img', 'aria-label': t('arch.view.plan') });
  const stages = el('div', 'pane-body');
  const props = el('div', 'pane-body');
  const bar = el('div', 'toolbar');
  const hint = el('div', 'stage-hint');
  const settings = el('div', 'arch-settings');
  const area = el('div', 'pane arch-drawing', grid.svg, house.svg, aids.svg, hint);
  const [left, right] = [
    el('aside', 'pane sized arch-stages', stages),
    el('aside', 'pane sized arch-props', props),
  ];
  const row = el('div', 'studio-row', left, archSplitter(left, 'l'), area, archSplitter(right, 'r'), right);
  const root = el('div', 'arch-plan', row, el('div', 'pane arch-bar', bar), settings);
  root.tabIndex = -1;
  bar.role = 'toolbar';
  settings.hidden = true;

  // Width and height of the plot at the last paint, in one string so that one comparison covers
  // both.
  let plotSize = '';
  // With `isHouseSame` the house's figures are not built again. They depend on the selection, on
  // the zoom and on the view's corner as well as on the model, so after a change in one of these
  // they would show the old state.
  function paint(isHouseSame = false): void {
    const [width, height] = [area.clientWidth, area.clientHeight];
    if (!width || signal.aborted) return;
    const { w, h } = sheet.m.site;
    // A plot of another size is shown whole again.
    if (sheet.view?.isFitted && archNeedsPlot(sheet) && plotSize !== `${w} ${h}`) sheet.view = undefined;
    plotSize = `${w} ${h}`;
    // Clearing `sheet.view` is how the rest of this view asks for a new fit; a view that is still
    // set keeps its place and zoom.
    sheet.view ??= archFit(plan);
    sheet.view.hasHouse = archIsInSight(plan);
    const { k, x, y } = sheet.view;
    // From pixels to plan units: 800 pixels at `k` 10 from x -500 reach to 7500. At least one
    // pixel of height is kept, because an SVG with a view box of no height draws nothing.
    const seen = { x0: x, y0: y, x1: x + width * k, y1: y + Math.max(1, height) * k };
    const scale = archScale(sheet);
    grid.show(seen, k, [[[scale, seen], () => archGridDraw(scale, seen)]]);
    house.show(seen, k, isHouseSame ? undefined : houseParts(sheet, k));
    aids.show(seen, k, aidParts(sheet, scale, seen));
  }
  // `paint` reads `plan` and `plan` holds `paint`, so `paint` must not run before this line.
  const plan: Plan = { sheet, area, paint };

  function showScale(): void {
    paint();
    refill(bar, archBottomBar(plan, settings));
  }

  let size: Pt | undefined;
  const watch = sizeWatch(() => {
    const now: Pt = [area.clientWidth, area.clientHeight];
    if (!now[0]) return;
    // Old size minus new, and zero the first time. From 1000 to 800 pixels at `k` 10, x grows by
    // 1000 and the middle stays at the old x plus 5000.
    const [dx, dy] = minus(size ?? now, now);
    // Kept only once the pane has a width, so one that was hidden and comes back at the same size
    // doesn't shift the drawing.
    size = now;
    const { view } = sheet;
    if (view?.isFitted && (dx || dy)) sheet.view = undefined;
    else if (view) {
      // What was in the middle stays there, also when the chat opens beside it.
      view.x += (dx * view.k) / 2;
      view.y += (dy * view.k) / 2;
    }
    showScale();
  });
  watch.observe(area);
  signal.addEventListener('abort', () => watch.disconnect());
  // Added before `archPlanWire` gets `root`: listeners on one element run in the order they were
  // added, and only later ones can be held back.
  root.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || settings.hidden) return;
    event.preventDefault();
    // The tool in hand stays for the next Escape.
    event.stopImmediatePropagation();
    // Hidden before the redraw, which empties or fills the settings by this flag.
    settings.hidden = true;
    sheet.redraw();
  });
  archPlanWire(plan, root, showScale);
  return {
    root,
    // The view is dropped only if the house was in sight at the last paint and no longer is.
    // Someone who had moved away from the house keeps their place. This comes before `showScale`,
    // whose paint makes the new fit.
    redraw() {
      // Another layout may stand elsewhere on the plot, or an agent has moved the house.
      if (sheet.view?.hasHouse && !archIsInSight(plan)) sheet.view = undefined;
      showScale();
      area.dataset.tool = sheet.tool;
      const isOnPlot = sheet.tool === 'select' && sheet.stage === 'site';
      hint.textContent = t(`arch.hint.${isOnPlot ? 'site' : sheet.tool}`);
      hint.hidden = !sheet.show.hints;
      refill(stages, archSectionsFill(sheet));
      refill(props, archProps(sheet));
      refill(settings, settings.hidden ? [] : archSettings(sheet));
    },
  };
};

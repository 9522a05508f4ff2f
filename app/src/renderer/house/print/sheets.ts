// The content of the printed set: drawings at their true scale, and the estimate in tables that fit a sheet.

import { archBuildings, archNearestBuilding, type Building } from '../../../shared/house/buildings.ts';
import { archEachBuilding } from '../../../shared/house/drawings/each-building.ts';
import { ARCH_ELEV_VIEWS, archElevFrame, type ElevName } from '../../../shared/house/drawings/elevation.ts';
import { archElevFacade } from '../../../shared/house/drawings/facade.ts';
import type { Drawing } from '../../../shared/house/drawings/figure.ts';
import { archElevSection } from '../../../shared/house/drawings/section.ts';
import type { Lettering } from '../../../shared/house/drawings/upright.ts';
import { archEstimate } from '../../../shared/house/estimate/estimate.ts';
import { archItemRect } from '../../../shared/house/furniture.ts';
import {
  archBox,
  archCentroid,
  archInPoly,
  boxAround,
  cornersOf,
  distance,
  grown,
  sizeOf,
  sum,
} from '../../../shared/house/geometry.ts';
import { archChoiceLabel } from '../../../shared/house/item-names.ts';
import { archFirstLevel } from '../../../shared/house/layouts.ts';
import type { Box, HouseModel, Item, Level, Pt, Stair } from '../../../shared/house/model.ts';
import { ARCH_SETUP, archGet, type Stage } from '../../../shared/house/setup.ts';
import { archPlot } from '../../../shared/house/site.ts';
import { archStairParts, archStairSteps } from '../../../shared/house/stairs.ts';
import { archVariant } from '../../../shared/house/variants.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { archRowTexts, archStageSum, archStageTitle, NO_FIGURE } from '../names.ts';
import { TEXT } from '../plan/grid-figures.ts';
import { halved } from '../plan/half-outdoors.ts';
import { archStairVoids, levelParts, type PlanScene } from '../plan/level-figures.ts';
import { archNorthDraw, archSiteDraw, archUtilsDraw } from '../plan/site-figures.ts';
import {
  type ArchShow,
  archFmtLen,
  archFmtLenU,
  archFmtStep,
  archLettering,
  archLevelName,
  archLevelsNote,
  archMoney,
  archNumber,
} from '../show.ts';
import { drawingSvg, fixed } from '../svg.ts';
import { archEstimateNotes } from '../views/estimate.ts';
import { captioned, roomTitle, unfolded } from '../views/unfoldings.ts';
import { openingRow, partitionSizes, plotSizes, sectionMarks } from './plan-sizes.ts';

/** The drawing field, in millimetres of paper. */
const ARCH_PRINT_AREA: Pt = [380, 220];
/** What the walls of a plan may take up. Their sizes and the section's letters need the same paper at every scale. */
const WALLS_AREA: Pt = [340, 200];
/**
 * Denominators from the largest drawing to the smallest. The search in largestScale takes the
 * first that fits, so the list has to stay ascending.
 */
const ARCH_PRINT_SCALES = [100, 200, 250, 500];
/**
 * Rows of the estimate on one page. The row of column heads comes on top of this number.
 */
const ARCH_PRINT_ROWS = 44;
/**
 * In millimetres of the house, not of paper, so its width on the sheet shrinks with the scale.
 */
const PLAN_MARGIN = 2000;
/** Every text of a drawing is this high on paper, in millimetres; one of the plan's points is a quarter of one. */
const LETTERS = 3;
const POINT = 0.25;

export interface Sheet {
  readonly title: string;
  /** The denominator; 0 for a table. */
  readonly scale: number;
  /**
   * Goes straight into the page's field when the set is mounted. An element has one parent, so two
   * sheets can't share one.
   */
  readonly content: readonly Element[];
  /** Stands beside the title block. */
  readonly note?: string;
}

/**
 * Takes the house's millimetres and the paper's. Against WALLS_AREA, walls of 30000 × 12000 come
 * to 300 × 120 mm at 1:100 and fit; at 36000 wide they would need 360 mm, so 1:200 is taken. The
 * 1000 at the end is a last resort that isn't measured against the paper.
 */
const largestScale = ([width, height]: Pt, [right, bottom]: Pt): number =>
  ARCH_PRINT_SCALES.find((scale) => width / scale <= right && height / scale <= bottom) ?? 1000;

/** The largest scale at which the windows fit the field side by side. */
export function archPrintScale(...windows: Box[]): number {
  // Side by side the widths add up while the tallest window sets the height. Two windows of 20000
  // × 9000 need 400 mm at 1:100, over the 380 of the field, so both get 1:200.
  const sizes = windows.map(sizeOf);
  return largestScale([sum(sizes, ([w]) => w), Math.max(...sizes.map(([, h]) => h))], ARCH_PRINT_AREA);
}

/**
 * The size in real millimetres is what makes the scale true: a window 21000 wide at 1:100 becomes
 * 210.0mm. The scale must be the one that the drawing's texts were sized for.
 */
function archPrintFit(drawing: Drawing, look: string, scale: number): SVGElement {
  const svg = drawingSvg(drawing, look);
  const [width, height] = sizeOf(drawing.window).map((mm) => `${(mm / scale).toFixed(1)}mm`);
  Object.assign(svg.style, { width, height });
  // Millimetres of the house in one point, the same k that archPrintPlan hands to its figures: 25
  // at 1:100, 50 at 1:200.
  svg.style.setProperty('--k', String(scale * POINT));
  return svg;
}

/** The flights of a turning stair may have other treads. */
function stairNote(stair: Stair, level: Level, show: ArchShow): string {
  const n = archStairSteps(level);
  const steps = archStairParts(stair, n).steps.map(archCentroid);
  // The first two steps from the bottom and the first two from the top, centre to centre; the
  // steps between them aren't measured. With fewer than two steps the tread counts as 0.
  const treads = [steps, steps.toReversed()].map(([at, next]) => (at && next ? distance(at, next) : 0));
  // Rounded before the set removes doubles, so treads of 249.8 and 250.1 are named once as 250,
  // while 250 and 280 stand side by side with a slash.
  const run = [...new Set(treads.map(Math.round))].map((tread) => archFmtStep(show, tread)).join(' / ');
  return t('arch.print.stairNote', { n, rise: archFmtStep(show, level.height / n), run });
}

/** How these stages are to be built: "Strip width: 500 mm". */
const settings = (m: HouseModel, show: ArchShow, ...stages: Stage[]): string =>
  stages
    .flatMap((stage) => ARCH_SETUP[stage])
    .filter(({ when }) => when?.(m) ?? true)
    .map((field) => {
      // Has a meaning just for fields that hold a number. For a choice the text comes from
      // archVariant instead, and this value goes unused unless the unit is degrees.
      const value = Number(archGet(m, field.p));
      const text =
        'opt' in field ? archChoiceLabel(field.p, archVariant(m, field.p)) : archFmtLenU(show, value);
      return `${t(`arch.f.${field.p}`)}: ${'unit' in field && field.unit === 'deg' ? `${value}°` : text}`;
    })
    .join(' · ');

/** Of this level, all that stands on one sheet: a sauna behind the garden has its own where the house would get too small. */
function sheetsOf(level: Level): Level[] {
  const scaleOf = (box: Box) => largestScale(sizeOf(box), WALLS_AREA);
  // Buildings are taken one after another, and each joins the first group that keeps its scale
  // with it. If a house at 1:100 and a sauna span 30000 together, they share a sheet; at 40000 the
  // pair would drop to 1:200, so the sauna starts a group of its own.
  const groups: Building[] = [];
  for (const { walls, box } of archBuildings(level.walls)) {
    const withIt = groups.map((group) => ({
      walls: [...group.walls, ...walls],
      box: boxAround([group.box, box].flatMap(cornersOf)),
    }));
    // Compared with the scale of the group before joining, not with that of the newcomer. The
    // positions in withIt and groups match, which the replacement below relies on.
    const at = withIt.findIndex(
      (joined, index) => scaleOf(joined.box) === scaleOf((groups[index] as Building).box),
    );
    if (at < 0) groups.push({ walls, box });
    else groups[at] = withIt[at] as Building;
  }
  // Also the way out for a level without walls, which has no group but still gets its sheet. The
  // level is handed on untouched.
  if (groups.length < 2) return [level];
  // Walls are matched by identity, so the groups must hold the level's own wall objects. Rooms and
  // stairs go to the nearest group, hence to exactly one sheet. Items stay with all parts here;
  // archPrintPlan drops those that its window would cut.
  return groups.map((group) => ({
    ...level,
    walls: level.walls.filter((wall) => group.walls.includes(wall)),
    rooms: level.rooms.filter(({ pts }) => archNearestBuilding(groups, ...pts) === group),
    stairs: level.stairs.filter(({ x, y }) => archNearestBuilding(groups, [x, y]) === group),
  }));
}

/** The plan of what stands on one sheet; without it the site plan. */
function archPrintPlan(m: HouseModel, show: ArchShow, lv: number, title: string, drawn?: Level): Sheet {
  const withSite = !drawn;
  const own = drawn ?? m.levels[lv];
  // Undefined for the site plan, and then the plot takes its place for both window and scale.
  const walls = withSite ? undefined : archBox(own);
  const window = grown(walls ?? archPlot(m), PLAN_MARGIN);
  // For a plan the walls alone decide, without the margin; for the site the margin counts too.
  const scale = walls ? largestScale(sizeOf(walls), WALLS_AREA) : archPrintScale(window);
  const k = scale * POINT;
  const below = m.levels[lv - 1];
  // A terrace or a tree that the window would cut through is left to the site plan.
  const isSeenWhole = (item: Item) =>
    cornersOf(archItemRect(item)).every((p) => archInPoly(cornersOf(window), p));
  // Copies, so the model keeps all its items. The level at lv is replaced by the part drawn here,
  // and the others keep their walls.
  const levels = m.levels.map((level, index) => ({
    ...(index === lv ? own : level),
    items: level.items.filter((item) => withSite || isSeenWhole(item)),
  })) as Level[];
  // The height of a label in millimetres of the house. It grows with the scale's denominator, so
  // texts come out equally large on paper at 1:100 and 1:500.
  const fs = TEXT * k;
  // Made before the scene, which needs their boxes; their figures join the drawing at the end.
  const marks = withSite || !own ? [] : sectionMarks(m, own, fs);
  // Sizes and items are shown on paper whatever the screen has switched off. The site plan gets no
  // openingRow, as its sizes come from plotSizes.
  const scene: PlanScene = {
    m: { ...m, levels },
    lv,
    stage: '',
    show: { ...show, dims: true, items: true },
    isSite: withSite,
    marks: marks.map(({ box }) => box),
    ...(!withSite && own && { openingRow: (level, wall, place) => openingRow(level, wall, place, show, fs) }),
  };
  const house = levelParts(scene, k, fixed(below ? [archStairVoids(below)] : [])).map(([, make]) => make());
  const figures = withSite
    ? [
        archSiteDraw(m, show, k, true),
        ...house,
        archNorthDraw(m, k),
        ...['water', 'sewer'].flatMap((section) => archUtilsDraw(m, archFirstLevel(m), section, k)),
        ...plotSizes(m, show, fs),
      ]
    : [...house, ...(own ? partitionSizes(halved(own), show, fs) : []), ...marks.map((mark) => mark.drawn)];
  // Each thickness once, the thickest first. Without a level the set is empty and the note is left
  // out.
  const thick = [...new Set(own?.walls.map((wall) => wall.t))].sort((one, other) => other - one);
  const notes = [
    ...(thick.length > 0
      ? [t('arch.print.thickNote', { list: thick.map((mm) => archFmtLen(show, mm)).join('; ') })]
      : []),
    ...(own?.stairs ?? []).map((stair) => stairNote(stair, own as Level, show)),
  ];
  return {
    title,
    scale,
    content: [archPrintFit({ window, figures }, 'fp', scale)],
    note: [
      archLevelsNote(withSite ? 'arch.print.siteNote' : 'arch.print.planNote', show),
      ...(withSite ? [] : notes),
    ].join(' '),
  };
}

/** Drawings that share a sheet share a scale. They are measured bare first, since the size of their texts follows it. */
function archPrintElev(show: ArchShow, ...makers: ((lettering: Lettering) => Drawing)[]) {
  // Makers are functions because each drawing is made twice: once with letters for 1:100 to find
  // the scale, then with letters for the scale found. At 1:200 they are 600 high in the house,
  // which is 3 mm on paper.
  const drawn = (size: number) => makers.map((make) => make({ ...archLettering(show), size }));
  const scale = archPrintScale(...drawn(LETTERS * 100).map(({ window }) => window));
  return { scale, content: drawn(LETTERS * scale).map((drawing) => archPrintFit(drawing, 'el', scale)) };
}

/** Of a plan or a building that isn't the only one. */
const numberedTitle = (title: string, index: number) => (index > 0 ? `${title} (${index + 1})` : title);

function facadeSheet(m: HouseModel, show: ArchShow, index: number, key: string, names: ElevName[]): Sheet {
  const makers = names.map(
    (name) => (lettering: Lettering) => archElevFacade(m, archElevFrame(m), ARCH_ELEV_VIEWS[name], lettering),
  );
  const { scale, content } = archPrintElev(show, ...makers);
  // The content keeps the order of the makers, so the names match by position. This index counts
  // views and hides the outer one, which counts buildings and numbers the title.
  const figures = content.map((svg, index) => captioned(svg, t(`arch.elev.${names[index]}`)));
  return {
    title: numberedTitle(t(`arch.print.facades.${key}`), index),
    scale,
    content: [el('div', 'arch-pair', ...figures)],
    note: `${archLevelsNote('arch.print.elevNote', show)}\n${settings(m, show, 'facade')}`,
  };
}

function archPrintEstimate(m: HouseModel, show: ArchShow): Sheet[] {
  const estimate = archEstimate(m);
  const { stages, total, missing } = estimate;
  const line = (look: string, cells: string[], tag: 'td' | 'th' = 'td') =>
    el('tr', look, ...cells.map((text) => el(tag, '', text)));
  // A stage that is off or empty gives no rows, but the index still counts it, so the stages after
  // it keep their place in the numbering.
  const rows = stages.flatMap((stage, index) => {
    if (stage.off || stage.rows.length === 0) return [];
    const items = stage.rows.map((row) => {
      const { name, unit, qty, price, sum: amount } = archRowTexts(m, show, row);
      return line('', [name, unit, qty, price === undefined ? NO_FIGURE : archNumber(price, 2), amount]);
    });
    // Five cells as in the rows below, to keep the columns. The page break looks for the class
    // is-stage.
    return [
      line('is-stage', [
        archStageTitle(stage.stage, index),
        '',
        '',
        '',
        archStageSum(stage.total, m.currency),
      ]),
      ...items,
    ];
  });
  const sums = [t('arch.est.total', { sum: archMoney(total, m.currency) })];
  if (missing > 0) sums.push(t('arch.est.missing', { n: missing }));
  // The total is a row like the others and counts towards the page. It also means that there is at
  // least one page, even for an empty estimate.
  rows.push(line('is-total', [sums.join(' · '), '', '', '', '']));
  const pages: HTMLElement[][] = [];
  while (rows.length > 0) {
    // A heading mustn't end a page while its rows start the next. With 60 rows and a heading as
    // the 44th, the first page takes 43, and the second opens with the heading and holds 17.
    const isHeadingLast = rows.length > ARCH_PRINT_ROWS && rows[ARCH_PRINT_ROWS - 1]?.matches('.is-stage');
    pages.push(rows.splice(0, ARCH_PRINT_ROWS - (isHeadingLast ? 1 : 0)));
  }
  return pages.map((own, index) => {
    // Built anew for each page, since one element can't stand in several tables.
    const head = line(
      '',
      ['item', 'unit', 'qty', 'price', 'sum'].map((column) => t(`arch.est.${column}`)),
      'th',
    );
    return {
      title: t('arch.view.estimate'),
      scale: 0,
      content: [el('table', 'arch-bill', head, ...own)],
      ...(index === pages.length - 1 && { note: archEstimateNotes({ m, show }, estimate).join(' ') }),
    };
  });
}

/**
 * The order here is the order of printing, and the title block numbers the sheets by it. The first
 * call passes no level and so yields the site plan. Façades are drawn per building, the section
 * once for the whole house.
 */
export const archPrintSheets = (m: HouseModel, show: ArchShow): Sheet[] => [
  archPrintPlan(m, show, 0, t('arch.print.site')),
  ...m.levels.flatMap((level, lv) => {
    const title = t('arch.print.plan', { name: archLevelName(level, lv) });
    // A level split over several sheets keeps its plain title on the first; the next gets "(2)".
    return sheetsOf(level).map((own, index) => archPrintPlan(m, show, lv, numberedTitle(title, index), own));
  }),
  ...archEachBuilding(m).flatMap((own, index) => [
    facadeSheet(own, show, index, 'fb', ['front', 'back']),
    facadeSheet(own, show, index, 'rl', ['right', 'left']),
  ]),
  {
    title: t('arch.elev.section'),
    ...archPrintElev(show, (lettering) => archElevSection(m, archElevFrame(m), lettering)),
    note: `${archLevelsNote('arch.print.elevNote', show)}\n${settings(m, show, 'foundation', 'walls', 'floors', 'roof')}`,
  },
  ...m.levels.flatMap((level) =>
    level.rooms.map((room) => ({
      title: roomTitle('arch.print.unfold', room, level),
      ...archPrintElev(show, ({ size }) => unfolded(m, show, level, room, size)),
      note: archLevelsNote('arch.print.unfoldNote', show),
    })),
  ),
  ...archPrintEstimate(m, show),
];

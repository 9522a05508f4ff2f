// What the sheet knows of one house file besides the house: it lasts as long as the studio is open.
import { archUnwalled } from '../../shared/house/draw-wall.ts';
import {
  ARCH_FILE_BYTES,
  archHouseOf,
  archPassedLimit,
  archSerialize,
  parseArch,
} from '../../shared/house/file.ts';
import { archOverStairs } from '../../shared/house/floor-openings.ts';
import type { Scale, Snapped } from '../../shared/house/grid.ts';
import { archFirstLevel, archHasSwitched } from '../../shared/house/layouts.ts';
import {
  ARCH_LISTS,
  ARCH_MAX,
  type ElementType,
  type HouseModel,
  type Level,
  type Owner,
  type Pt,
  rowOf,
  type StairKind,
  type Wall,
} from '../../shared/house/model.ts';
import { archBlocked } from '../../shared/house/openings.ts';
import { archLevelsParse } from '../../shared/house/read-levels.ts';
import { archRidgeTurned } from '../../shared/house/roofs.ts';
import type { Camera } from '../../shared/house/scene/camera.ts';
import { ARCH_LIFT_SEEN, archUnderHouse } from '../../shared/house/site.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { keepStep } from '../studio/kept-step.ts';
import { studioLook, studioSave } from '../studio/studio-save.ts';
import { STUDIO_HISTORY_MAX, type StudioState } from '../studio/studio-state.ts';
import { type ArchShow, archShow } from './show.ts';

export const ARCH_VIEWS = ['plan', '3d', 'elev', 'unfold', 'setup', 'estimate'] as const;
export type Tool = 'select' | 'wall' | 'room' | 'door' | 'window' | 'stairs' | 'item' | 'measure';

/** The plan point at the drawing's top-left corner, and the millimetres in one screen point. */
export interface PlanView {
  k: number;
  x: number;
  y: number;
  /** Until the person zooms or pans, the view follows the size of its area. */
  isFitted?: true;
  /** Whether the house was in sight when it was last drawn. */
  hasHouse?: boolean;
}

export interface ArchSheetState {
  readonly studio: StudioState;
  readonly path: string;
  /** The house of the last text that could be read. Editors change it in place and call `archSave`. */
  m: HouseModel;
  /** The text that `m` stands for; absent until one could be read. */
  text?: string;
  /** The same house as the sheet would write it: an agent's text may differ without another house. */
  written?: string;
  /** Counts the readings. Controls hold parts of `m`, so they are made anew after each. */
  readings: number;
  show: ArchShow;
  tab: (typeof ARCH_VIEWS)[number];
  lv: number;
  sel?: { readonly type: ElementType; readonly id: string } | undefined;
  sel3?: 'roof' | undefined;
  view?: PlanView | undefined;
  /** The open section of the stage panel; the plan shows its layer. */
  stage: string;
  tool: Tool;
  wallT: number;
  wallExt: boolean;
  /** The thicknesses that the person chose: for outer walls, for partitions, and before a tool was taken. */
  readonly chosenT: Map<boolean | 'next', number>;
  stairKind: StairKind;
  itemKind: string;
  /** The corners of the wall or room being drawn. */
  draft: Pt[];
  /** The snapped pointer, while a tool is in hand. */
  cur?: Snapped | undefined;
  measure?: [Pt, Pt] | undefined;
  rulers: [Pt, Pt][];
  v3?: { roof: boolean; upto: number; readonly camera: Camera };
  /** Where the person made the last edits, each by the texts before and after it. */
  readonly places: (Pick<ArchSheetState, 'tab' | 'stage'> & { readonly from: string; to: string })[];
  /** Brings the open tab and the sheet's head up to date. */
  redraw(): void;
}

/** One tab of the sheet. It lives until `signal` is aborted. */
export type ArchView = (
  sheet: ArchSheetState,
  signal: AbortSignal,
) => { readonly root: HTMLElement; redraw(): void };

const states = new WeakMap<StudioState, Map<string, ArchSheetState>>();

export function archState(studio: StudioState, path: string): ArchSheetState {
  const ofStudio = states.get(studio) ?? new Map<string, ArchSheetState>();
  const sheet: ArchSheetState = ofStudio.get(path) ?? {
    studio,
    path,
    m: archHouseOf({}, archLevelsParse([{}])),
    readings: 0,
    show: archShow(),
    tab: 'plan',
    lv: 0,
    stage: 'walls',
    tool: 'select',
    wallT: 200,
    wallExt: false,
    chosenT: new Map(),
    stairKind: 'straight',
    itemKind: '',
    draft: [],
    rulers: [],
    places: [],
    redraw() {},
  };
  states.set(studio, ofStudio.set(path, sheet));
  return sheet;
}

/** A chain of walls goes on from its last corner that still has a wall: an undo takes back one after the other. */
function shortenChain(sheet: ArchSheetState): void {
  const isWall = ([a, b]: readonly Pt[]) =>
    a && b && archUnwalled(archLevel(sheet), { a, b, t: sheet.wallT, ext: sheet.wallExt }).length === 0;
  while (sheet.draft.length > 1 && !isWall(sheet.draft.slice(-2))) sheet.draft.pop();
}

/** What is selected stays so, though an agent's new element may have its id now. */
function followSelected({ m, lv, sel }: ArchSheetState, now: HouseModel): ArchSheetState['sel'] {
  if (!sel) return undefined;
  const looks = (level: Level | undefined) =>
    new Map<string, string>(
      level?.[ARCH_LISTS[sel.type]].map((each) => [each.id, JSON.stringify({ ...each, id: '' })]),
    );
  const [before, after] = [looks(m.levels[lv]).get(sel.id), looks(now.levels[lv])];
  if (after.get(sel.id) === before) return sel;
  const [id = sel.id] = [...after].find(([, look]) => look === before) ?? [];
  return { ...sel, id };
}

/** False when the text is no house; the last one then stays. */
export function archRead(sheet: ArchSheetState, text: string): boolean {
  const house = parseArch(text);
  if (!house) return false;
  sheet.sel = followSelected(sheet, house);
  const isOther = archHasSwitched(sheet.m, house);
  sheet.m = house;
  sheet.text = text;
  sheet.written = archSerialize(house);
  sheet.readings += 1;
  // Who takes back a new floor goes on where it was put up.
  if (sheet.lv >= house.levels.length) {
    sheet.lv = isOther ? 0 : house.levels.length - 1;
    sheet.sel = undefined;
  }
  if (sheet.tool === 'wall') shortenChain(sheet);
  return true;
}

export const archLevel = ({ m, lv }: Pick<ArchSheetState, 'm' | 'lv'>): Level =>
  m.levels[lv] ?? archFirstLevel(m);

/** The walls of the floor below, which the plan shows so that others can be placed over them. */
export const archWallsUnder = ({ m, lv }: ArchSheetState): readonly Wall[] => m.levels[lv - 1]?.walls ?? [];

export const archScale = ({ view, show }: ArchSheetState): Scale => ({
  k: view?.k ?? 1,
  feet: show.unit === 'ft',
});

export const archTell = (sheet: ArchSheetState, text: string): void => flashStatus(text, sheet.studio.sheet);

const HIDDEN_ON_PLAN = {
  'arch.blocked': archBlocked,
  'arch.overStairs': ({ levels }: HouseModel) =>
    levels.flatMap((level, lv) => archOverStairs(levels, lv).map(({ id }) => `${level.id} ${id}`)),
  'arch.lifted': (house: HouseModel) => (archUnderHouse(house).lift >= ARCH_LIFT_SEEN ? ['house'] : []),
};

/** On the plan a wall in front of a window, or a house on a high pedestal, looks right. The person hears of what is new. */
function tellHidden(sheet: ArchSheetState, before: string): void {
  const was = parseArch(before);
  if (!was || was.layoutName !== sheet.m.layoutName) return;
  for (const [words, pairsOf] of Object.entries(HIDDEN_ON_PLAN)) {
    const known = pairsOf(was);
    if (pairsOf(sheet.m).some((pair) => !known.includes(pair))) archTell(sheet, t(words));
  }
  if (archRidgeTurned(was, sheet.m)) archTell(sheet, t('arch.ridgeTurned'));
}

function notePlace({ places, tab, stage }: ArchSheetState, from: string, to: string): void {
  places.push({ from, to, tab, stage });
  if (places.length > STUDIO_HISTORY_MAX) places.shift();
}

/**
 * Saves the changed house and shows it. What the next reading would lose is refused, and the house is as before. A look at
 * another layout is no step that undo takes back.
 */
export function archSave(sheet: ArchSheetState, isLook = false): boolean {
  const { file } = sheet.studio;
  // A field may commit while the studio is already showing another document, or an agent's newer text.
  if (file?.path !== sheet.path || file.text !== sheet.text) {
    archRead(sheet, sheet.text ?? '');
    return false;
  }
  const text = archSerialize(sheet.m);
  const passed = new Blob([text]).size > ARCH_FILE_BYTES ? 'bytes' : archPassedLimit(sheet.m);
  if (passed) {
    archTell(sheet, t(`arch.limit.${passed}`, { n: rowOf(ARCH_MAX, passed) }));
    archRead(sheet, file.text);
  } else if (text !== sheet.written) {
    sheet.text = text;
    sheet.written = text;
    if (isLook) {
      for (const place of sheet.places) if (place.to === file.text) place.to = text;
      studioLook(sheet.studio, file, text);
    } else {
      notePlace(sheet, file.text, text);
      tellHidden(sheet, file.text);
      void studioSave(sheet.studio, file, text);
    }
  }
  sheet.redraw();
  return !passed;
}

/** For a change that asks nothing and whose words promise that undo takes it back: that holds after a crash, too. */
export function archSaveTold(sheet: ArchSheetState, words: string): void {
  const { path, text: before = '' } = sheet;
  if (!archSave(sheet)) return;
  if (sheet.text !== undefined && sheet.text !== before) keepStep(path, before, sheet.text);
  archTell(sheet, words);
}

export function archSet(sheet: ArchSheetState, edit: () => void): void {
  edit();
  archSave(sheet);
}

/** Drops the selection and the outline in progress: they belong to what was shown before. */
export function archOpenLevel(sheet: ArchSheetState, lv: number): void {
  sheet.lv = lv;
  sheet.sel = undefined;
  sheet.draft = [];
}

export function archEditSelect(sheet: ArchSheetState, owner: Owner | undefined): void {
  const element = owner?.type === 'roof' ? undefined : owner;
  if (element && element.lv !== sheet.lv) archOpenLevel(sheet, element.lv);
  sheet.sel = element && { type: element.type, id: element.id };
  sheet.sel3 = owner?.type === 'roof' ? 'roof' : undefined;
  sheet.redraw();
}

export const archIsSelected = ({ sel, sel3, lv }: ArchSheetState, owner: Owner | undefined): boolean =>
  owner?.type === 'roof'
    ? sel3 === 'roof' && !sel
    : Boolean(owner && owner.lv === lv && owner.type === sel?.type && owner.id === sel.id);

/** The selected element of the open level, when it is of this type and still there. */
export function archSelected<T extends { id: string }>(
  sheet: ArchSheetState,
  type: ElementType,
  list: readonly T[],
): T | undefined {
  return sheet.sel?.type === type ? list.find(({ id }) => id === sheet.sel?.id) : undefined;
}

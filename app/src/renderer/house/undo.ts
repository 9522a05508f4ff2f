// Undo and redo of a house. They lead to where the step was made, so that one sees what goes and what comes back.
import { archLayoutName, archLayouts } from '../../shared/house/layouts.ts';
import type { HouseModel, Level } from '../../shared/house/model.ts';
import { archLevelsShown } from '../../shared/house/scene/faces.ts';
import { studioRedo, studioUndo } from '../studio/studio-save.ts';
import { studioRender } from '../studio/studio-window.ts';
import { tellUndone } from '../studio/undo-keys.ts';
import { archLayoutOpen } from './layout-row.ts';
import { numbered } from './names.ts';
import { archOpenStage } from './plan/viewport.ts';
import { type ArchSheetState, archOpenLevel, archRead } from './sheet-state.ts';

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** `place` is where the person made the step; an agent's has none. */
function tabOf(
  { tab, m }: ArchSheetState,
  was: HouseModel,
  isOnFloor: boolean,
  place?: ArchSheetState['tab'],
) {
  if (isOnFloor && tab === 'plan') return tab;
  if (place) return place;
  if (!isOnFloor && !isSame(m.prices, was.prices)) return 'estimate';
  if (tab === '3d') return tab;
  return isOnFloor ? 'plan' : 'setup';
}

/** The person may have made the same text twice. Of a burst of edits, which is one step, the last one counts. */
function placeOf({ places }: ArchSheetState, from: string, to: string) {
  const made = places.filter((place) => place.to === to);
  return made.find((place) => place.from === from) ?? made.at(-1);
}

/** Opens the layout in which something has changed, and gives its floors as they were. */
function openChanged(sheet: ArchSheetState, was: HouseModel): readonly Level[] {
  const before = new Map(archLayouts(was, numbered));
  const at = archLayouts(sheet.m, numbered).findIndex(
    ([name, levels]) => before.has(name) && !isSame(levels, before.get(name)),
  );
  if (at > 0) archLayoutOpen(sheet, at - 1);
  return before.get(archLayoutName(sheet.m, numbered)) ?? was.levels;
}

function showStep(sheet: ArchSheetState, was: HouseModel, place: ReturnType<typeof placeOf>): void {
  const old = openChanged(sheet, was);
  const { levels, alts } = sheet.m;
  const longer = levels.length > old.length ? levels : old;
  const changed = [...longer.keys()].filter((lv) => !isSame(levels[lv], old[lv]));
  const [first] = changed;
  const isDrawn = first !== undefined || alts?.length !== was.alts?.length;
  sheet.tab = tabOf(sheet, was, isDrawn, place?.tab);
  if (first !== undefined && !changed.includes(sheet.lv))
    archOpenLevel(sheet, Math.min(first, levels.length - 1));
  const { tab, v3, lv } = sheet;
  if (first !== undefined && tab === '3d' && v3 && lv >= archLevelsShown(sheet.m, v3)) v3.upto = lv + 1;
  if (first === undefined && place?.tab === 'plan') archOpenStage(sheet, place.stage);
}

/**
 * On the plan the last corner that no wall stands on yet goes first: what was drawn before is not meant. The sheet
 * takes the other text at once, so that no edit can start from the one before.
 */
export function archUndo(sheet: ArchSheetState, isRedo: boolean): void {
  const { studio, tab, tool, draft, m: was, text: before = '' } = sheet;
  if (!isRedo && tab === 'plan' && draft.length > 0 && (tool === 'room' || draft.length === 1)) {
    draft.pop();
    sheet.redraw();
    return;
  }
  (isRedo ? studioRedo : studioUndo)(studio);
  const { text = before } = studio.file ?? {};
  if (text !== before && archRead(sheet, text))
    showStep(sheet, was, isRedo ? placeOf(sheet, before, text) : placeOf(sheet, text, before));
  studioRender(studio);
  // Only the plan has a button for the way forward.
  if (!isRedo && text !== before && sheet.tab !== 'plan') tellUndone(studio, before);
}

// A person and an agent have changed one house at the same time. Both edits stay; where they meet, the person's counts.
import { mergeRecords } from '../merge-records.ts';
import { recordOf } from '../values.ts';
import { archNewId } from './elements.ts';
import { archSerialize, parseArch } from './file.ts';
import { minus } from './geometry.ts';
import { archHasSwitched } from './layouts.ts';
import { archMergeRooms } from './merge-rooms.ts';
import { ARCH_LISTS, type ElementType, type HouseModel, type Level, type Pt } from './model.ts';
import { archHouseShift, archHouseStep } from './move.ts';

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
const withId = <T extends { readonly id: string }>(list: readonly T[], wanted: string): T | undefined =>
  list.find(({ id }) => id === wanted);

/**
 * Both sides may have given a new element the same id, or an agent that furnishes anew the id of an old one. The agent's gets
 * another one, for the person's may be selected.
 */
function tellApart(base: Level, mine: Level, theirs: Level): void {
  for (const type of Object.keys(ARCH_LISTS) as ElementType[]) {
    const list = ARCH_LISTS[type];
    for (const element of theirs[list]) {
      const { id } = element;
      const before = withId<{ id: string }>(base[list], id);
      const isKnown = before
        ? recordOf(before).kind === recordOf(element).kind
        : !withId<{ id: string }>(mine[list], id);
      if (isKnown) continue;
      element.id = archNewId({ ...mine, [list]: [...base[list], ...mine[list], ...theirs[list]] }, type);
      if (type !== 'wall') continue;
      for (const opening of theirs.openings) if (opening.wall === id) opening.wall = element.id;
    }
  }
}

/** Whoever moves the whole house takes along what the other side has drawn in it meanwhile. */
function moveAlong(base: HouseModel, mine: HouseModel, theirs: HouseModel): void {
  const steps = [mine, theirs].map((side) => archHouseStep(base.levels, side.levels)) as [Pt, Pt];
  const to = steps.find((step) => step.some(Boolean));
  if (!to) return;
  archHouseShift(base.levels)(...to);
  archHouseShift(mine.levels)(...minus(to, steps[0]));
  archHouseShift(theirs.levels)(...minus(to, steps[1]));
}

const storeysOf = ({ levels }: HouseModel) => levels.map(({ id }) => id);

/** Nothing when the two can't be brought together: other layouts were opened, or both sides have added or removed floors. */
export function archMerge(before: string, own: string, other: string): string | undefined {
  const [base, mine, theirs] = [before, own, other].map(parseArch);
  if (!base || !mine || !theirs) return undefined;
  const sides = [mine, theirs];
  if (sides.some((side) => archHasSwitched(base, side))) return undefined;
  if (sides.every((side) => !isSame(storeysOf(side), storeysOf(base)))) return undefined;
  moveAlong(base, mine, theirs);
  for (const level of theirs.levels) {
    const [was, is] = [withId(base.levels, level.id), withId(mine.levels, level.id)];
    if (was && is) tellApart(was, is, level);
  }
  const merged = mergeRecords(base, mine, theirs) as HouseModel;
  for (const level of merged.levels) {
    const [was, own, other] = [base, mine, theirs].map(({ levels }) => withId(levels, level.id));
    if (was && own && other) archMergeRooms(level, was, own, other);
  }
  return archSerialize(merged);
}

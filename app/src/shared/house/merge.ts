// A person and an agent have changed one house at the same time. Both edits stay; where they meet, the person's counts.
import { isRecord, recordOf, textOf } from '../values.ts';
import { archNewId } from './elements.ts';
import { archSerialize, parseArch } from './file.ts';
import { minus } from './geometry.ts';
import { archHasSwitched } from './layouts.ts';
import { archMergeRooms } from './merge-rooms.ts';
import { ARCH_LISTS, type ElementType, type HouseModel, type Level, type Pt } from './model.ts';
import { archHouseShift, archHouseStep } from './move.ts';

type Named = Readonly<Record<string, unknown>> & { readonly id: string };

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
const withId = <T extends { readonly id: string }>(list: readonly T[], wanted: string): T | undefined =>
  list.find(({ id }) => id === wanted);

/** Whether the entries can be told apart by their ids. */
function areNamed(list: readonly unknown[]): list is readonly Named[] {
  const ids = list.map((entry) => textOf(recordOf(entry).id));
  return ids.every(Boolean) && new Set(ids).size === ids.length;
}

/** What either side has removed is gone. */
function mergeNamed(base: readonly Named[], mine: readonly Named[], theirs: readonly Named[]): unknown[] {
  const kept = theirs.flatMap((their) => {
    const [before, own] = [withId(base, their.id), withId(mine, their.id)];
    return before && !own ? [] : [merge(before, own ?? their, their)];
  });
  return [...kept, ...mine.filter(({ id }) => !withId(base, id) && !withId(theirs, id))];
}

function merge(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(theirs, base)) return mine;
  if (isSame(mine, base)) return theirs;
  if (Array.isArray(base) && Array.isArray(mine) && Array.isArray(theirs)) {
    if (areNamed(base) && areNamed(mine) && areNamed(theirs)) return mergeNamed(base, mine, theirs);
    const isSameLength = base.length === mine.length && base.length === theirs.length;
    return isSameLength ? mine.map((own, index) => merge(base[index], own, theirs[index])) : mine;
  }
  if (!isRecord(mine) || !isRecord(theirs)) return mine;
  const before = isRecord(base) ? base : {};
  const keys = new Set([...Object.keys(mine), ...Object.keys(theirs)]);
  return Object.fromEntries([...keys].map((key) => [key, merge(before[key], mine[key], theirs[key])]));
}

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
  const merged = merge(base, mine, theirs) as HouseModel;
  for (const level of merged.levels) {
    const [was, own, other] = [base, mine, theirs].map(({ levels }) => withId(levels, level.id));
    if (was && own && other) archMergeRooms(level, was, own, other);
  }
  return archSerialize(merged);
}

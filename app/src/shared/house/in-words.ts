// What a change does to a house, in words: the coordinates of its file tell nobody anything.
import { toldDifferences } from '../change-words.ts';
import { t } from '../t.ts';
import { archHouseOf, parseArch } from './file.ts';
import { distance, minus } from './geometry.ts';
import { archLayoutPick, archLayouts } from './layouts.ts';
import type { HouseModel, Level, Pt } from './model.ts';
import { archHouseShift, archHouseStep, thingsIn } from './move.ts';
import { type HouseThing, houseThings, levelThings, long } from './things.ts';

/** Millimetres that nobody sees. */
const LEAST_MOVE = 5;

const withId = <Kind extends { readonly id: string }>(list: readonly Kind[], id: string) =>
  list.find((entry) => entry.id === id);

function movedBy([x, y]: Pt): string {
  const ways = [
    [Math.abs(y), y < 0 ? 'north' : 'south'],
    [Math.abs(x), x < 0 ? 'west' : 'east'],
  ] as const;
  const told = ways.flatMap(([by, way]) =>
    by < LEAST_MOVE ? [] : t(`arch.change.${way}`, { by: long(by) }),
  );
  return told.length > 0 ? t('arch.change.moves', { by: told.join(', ') }) : '';
}

/** How far a thing has gone. A room that got another shape tells its area. */
function stepOf(before: HouseThing, after: HouseThing): Pt {
  if (before.at && after.at) return minus(after.at, before.at);
  const [was, now] = [before.outline ?? [], after.outline ?? []];
  const steps = was.length === now.length ? now.map((p, index) => minus(p, was[index] as Pt)) : [];
  const [step = [0, 0]] = steps;
  return steps.every((other) => distance(other, step) < 1) ? step : [0, 0];
}

const differences = (was: readonly HouseThing[], now: readonly HouseThing[]) =>
  toldDifferences(was, now, (before, after) => movedBy(stepOf(before, after)));

/** The rooms of a floor or a layout, which is then one thing. */
function roomsIn(...levels: readonly Level[]): Pick<HouseThing, 'size'> {
  const rooms = levels.flatMap((level) =>
    levelThings({ ...level, walls: [], openings: [], stairs: [], items: [] }),
  );
  return rooms.length > 0 ? { size: `(${rooms.map(({ what, size }) => `${what} ${size}`).join(', ')})` } : {};
}

const levelThing = (level: Level): HouseThing => ({
  id: level.id,
  what: level.name,
  ...roomsIn(level),
  facts: { [t('arch.prop.name')]: level.name, [t('arch.prop.levelH')]: long(level.height) },
});

/** Moves the house as it was to where it is now, but for what stays: an agent may send its furniture after it. */
function moveAlong(was: readonly Level[], now: readonly Level[], shift: Pt): void {
  const stay = was.flatMap((level) => {
    const other = withId(now, level.id);
    const standing = [...(other?.stairs ?? []), ...(other?.items ?? [])];
    const things = thingsIn(level).filter((thing) =>
      standing.some(({ id, x, y }) => id === thing.id && x === thing.x && y === thing.y),
    );
    const rooms = level.rooms.filter(
      ({ id, pts }) => String(withId(other?.rooms ?? [], id)?.pts) === String(pts),
    );
    return [
      ...things.map((thing) => ({ thing, place: { x: thing.x, y: thing.y } })),
      ...rooms.map((thing) => ({ thing, place: { pts: thing.pts.map((p): Pt => [...p]) } })),
    ];
  });
  archHouseShift(was)(...shift);
  for (const { thing, place } of stay) Object.assign(thing, place);
}

/** Of a new house only what is not as in any other. */
function ownSettings(house: HouseModel): string[] {
  const usual = houseThings(archHouseOf({}, []));
  const own = houseThings(house).map((thing) => {
    const facts = withId(usual, thing.id)?.facts ?? {};
    const differing = Object.entries(thing.facts).filter(([name, value]) => facts[name] !== value);
    return { ...thing, facts: Object.fromEntries(differing) };
  });
  return differences(
    usual.map((thing) => ({ ...thing, facts: {} })),
    own,
  );
}

/** What becomes of the floors of one layout, and of what is on them. */
function layoutInWords(was: readonly Level[], now: readonly Level[]): string[] {
  const shift = archHouseStep(was, now);
  moveAlong(was, now, shift);
  const move = movedBy(shift);
  const inLevels = was.flatMap((level) => {
    const other = withId(now, level.id);
    const lines = other ? differences(levelThings(level), levelThings(other)) : [];
    return now.length > 1 ? lines.map((line) => `${level.name} · ${line}`) : lines;
  });
  const storeys = new Set([...was, ...now].map(({ id }) => id));
  const levelIn = (levels: readonly Level[], storey: string) =>
    levels.filter(({ id }) => id === storey).map(levelThing);
  return [
    ...(move ? [t('change.differs', { what: t('arch.prop.house'), how: move })] : []),
    ...[...storeys].flatMap((id) => differences(levelIn(was, id), levelIn(now, id))),
    ...inLevels,
  ];
}

const numbered = (n: number) => t('arch.layout.n', { n });

/** "Layout 2" and "Layout B" say by themselves what they are. */
function layoutText(name: string): string {
  const words = [t('arch.layout.name'), t('arch.layout.n', { n: '' }).trim()];
  const isTold = words.some((word) => name.toLowerCase().startsWith(word.toLowerCase()));
  return isTold ? name : `${words[0]} ${name}`;
}

/** The layouts that wait beside the open one. */
const otherLayouts = (house: HouseModel) =>
  archLayouts(house, numbered)
    .slice(1)
    .map(([id, levels]) => ({ id, what: layoutText(id), ...roomsIn(...levels), facts: {}, levels }));

function otherLayoutsInWords(was: HouseModel, now: HouseModel): string[] {
  const [before, after] = [otherLayouts(was), otherLayouts(now)];
  const inLayouts = before.flatMap(({ id, what, levels }) => {
    const other = withId(after, id);
    const lines = other ? layoutInWords(levels, other.levels) : [];
    return lines.map((line) => `${what} · ${line}`);
  });
  return [...inLayouts, ...toldDifferences(before, after)];
}

/** As on the buttons of the plan, a floor without a name is "Floor 2". */
function nameFloors({ levels, alts = [] }: HouseModel): void {
  for (const layout of [levels, ...alts.map((other) => other.levels)])
    for (const [index, level] of layout.entries()) level.name ||= t('arch.levelN', { n: index + 1 });
}

/** One line for each thing that changes; none where the house can't be read or stays the same. */
export function houseInWords(before: string | undefined, after: string): string[] {
  const now = parseArch(after);
  const was = before === undefined ? archHouseOf({}, []) : parseArch(before);
  if (!now || !was) return [];
  for (const house of [was, now]) nameFloors(house);
  const settings = before === undefined ? ownSettings(now) : differences(houseThings(was), houseThings(now));
  // Each layout is compared with itself, whichever is open.
  archLayoutPick(was, was.alts?.findIndex(({ name }) => name === now.layoutName) ?? -1, numbered);
  return [...layoutInWords(was.levels, now.levels), ...settings, ...otherLayoutsInWords(was, now)];
}

// The check looks at what the agent wrote, not at what the reader would make of it, so its tests are looser.
import patterns from '../../../../data/arch-check.json' with { type: 'json' };
import { archUnfoldOpen } from '../../../shared/house/drawings/unfold.ts';
import type { Entry } from '../../../shared/house/dropped.ts';
import { ARCH_IN_PAVILION, archKindOf, isGate, isOfPlot } from '../../../shared/house/furniture.ts';
import {
  archAlong,
  archInPoly,
  archLen,
  archNearWall,
  archSides,
  boxAround,
  clamp,
  middleOf,
  sizeOf,
} from '../../../shared/house/geometry.ts';
import type { Pt, Wall } from '../../../shared/house/model.ts';
import { archStairsParse } from '../../../shared/house/read-levels.ts';
import { ARCH_GATE_REACH } from '../../../shared/house/site.ts';
import { archStairParts, archStairSteps } from '../../../shared/house/stairs.ts';
import { isRecord, listOf, textOf } from '../../../shared/values.ts';

/**
 * How near an outer wall's end must come to another wall to count as joined to it.
 */
const NEAR = 30;
const NARROWEST_ROOM = 900;
/** Who goes from one room into the next without a door needs so much. */
const PASSABLE = 600;
/** From one room's outline to the next, where a wall was taken away. */
const PAST_WALL = 450;
/** From a gate's middle: farther off, the fence runs on behind it. */
const OFF_FENCE = ARCH_GATE_REACH + 100;
/** From a radiator's middle to the face of its wall. */
const OFF_WALL = 400;
/**
 * Tested against room names, ignoring case. Leave out the "g" flag: with it test() would remember
 * a position from one room to the next.
 */
const PASSAGE = new RegExp(patterns.passage, 'iu');
const LIVING = new RegExp(patterns.living, 'iu');

/** A problem, and the entry that it is about. */
export type Report = (problem: string, entry?: Entry) => void;
/**
 * Undefined where no plot is known; the tests against its edges then stay silent.
 */
export type Plot = { readonly w: number; readonly h: number } | undefined;
/** An opening's centre, and how far from it a room's edge may lie. */
type Centre = {
  readonly p: Pt;
  /**
   * Compared with the distance from the opening's centre to the sides of a room's outline.
   */
  readonly reach: number;
  readonly isDoor: boolean;
  readonly isWindow: boolean;
};

/**
 * Further numbers after the first two are allowed, but one entry that is no finite number spoils
 * the point.
 */
const isPoint = (value: unknown): value is Pt =>
  Array.isArray(value) && value.length >= 2 && value.every(Number.isFinite);
export const hasEnds = (wall: Entry): wall is Entry & { a: Pt; b: Pt } => isPoint(wall.a) && isPoint(wall.b);
/**
 * A number in quotes counts as 0 too, so a wall with "t": "300" is reported as having no
 * thickness.
 */
export const numberOf = (value: unknown): number => (typeof value === 'number' ? value : 0);
export const entriesOf = (list: unknown): Entry[] => listOf(list).filter(isRecord);
/** A value of the file inside a sentence. */
export const said = (value: unknown): string =>
  (typeof value === 'string' ? value : (JSON.stringify(value) ?? '?')).slice(0, 80);

const isIndoor = ({ kind }: Entry) =>
  ['furniture', 'plumbing', 'heat'].includes(archKindOf(kind)?.group ?? '');
/**
 * Undefined unless both x and y are finite numbers, so callers have to test it before use.
 */
export const centreOf = ({ x, y }: Entry) => [[x, y]].find(isPoint) as Pt | undefined;
/**
 * Bad points are dropped silently here. checkRoom finds them by comparing the length with that of
 * the raw list.
 */
export const outlineOf = ({ pts }: Entry) => listOf(pts).filter(isPoint);

function checkWalls(walls: Entry[], report: Report): void {
  const whole = walls.filter(hasEnds);
  const outerEnds: Pt[] = [];
  const ids = new Set<unknown>();
  for (const wall of walls) {
    // Walls without any id share the id undefined, so the second of them is reported as well.
    if (ids.has(wall.id)) report(`two walls have the id ${said(wall.id)}, give the new one another`, wall);
    ids.add(wall.id);
    // Even a wall that is too short stays in the list used for the loose ends, as long as both its
    // ends are points.
    if (!hasEnds(wall) || archLen(wall) < 50) {
      report(`wall ${said(wall.id)} has bad or zero-length ends`, wall);
      continue;
    }
    if (numberOf(wall.t) <= 0) report(`wall ${said(wall.id)} has no thickness "t"`, wall);
    if (wall.ext !== false) outerEnds.push(wall.a, wall.b);
  }
  // An end lies at distance 0 from its own wall, so a count below 2 means that no other wall comes
  // near. Inner walls count as neighbours too.
  const loose = outerEnds.filter(
    (end) => whole.filter((wall) => archNearWall(wall, end).d < NEAR).length < 2,
  );
  // Four places are enough to find the gap; the rest would only lengthen the message.
  const places = loose.slice(0, 4).map((end) => `[${end.join(',')}]`);
  if (loose.length > 0) report(`exterior walls do not close: loose ends at ${places.join(' ')}`);
}

/**
 * Reports the openings and returns their centres for accessOf. One that doesn't fit its wall is
 * still returned, so its room isn't blamed for having no door as well.
 */
function checkOpenings(level: Entry, report: Report): Centre[] {
  const walls = new Map(entriesOf(level.walls).map((wall) => [wall.id, wall]));
  const height = numberOf(level.height) || 2800;
  return entriesOf(level.openings).flatMap((opening) => {
    const id = said(opening.id);
    const wall = walls.get(opening.wall);
    if (!wall || !hasEnds(wall)) {
      report(`opening ${id} is on missing wall "${said(opening.wall)}"`, opening);
      return [];
    }
    const length = archLen(wall);
    const width = numberOf(opening.w);
    const at = numberOf(opening.at);
    // "at" is the opening's middle. A door 900 wide at 400 would start at 400 - 450 = -50, before
    // the wall does.
    if (width <= 0 || at - width / 2 < 0 || at + width / 2 > length) {
      const sizes = `(w ${said(opening.w)}, at ${said(opening.at)})`;
      report(
        `opening ${id} ${sizes} does not fit wall ${said(wall.id)} of length ${Math.round(length)}`,
        opening,
      );
    }
    // Filling the height exactly is allowed. A missing sill or h counts as 0 and is not reported
    // here.
    if (numberOf(opening.sill) + numberOf(opening.h) > height) {
      report(`opening ${id} is taller than the level (sill + h > ${height})`, opening);
    }
    // Whatever is not a door counts as a window, an opening without a kind included.
    const isWindow = opening.kind !== 'door';
    // A glass door is a window without a sill.
    const isDoor = !isWindow || opening.sill === 0;
    // Outlines may follow a wall's face, half a thickness from the line that the centre is on, so
    // the full thickness leaves room for that. The fixed numbers serve walls without a thickness.
    const reach = numberOf(wall.t) || (isWindow ? 300 : 200);
    // An opening placed past the end is pulled back onto the wall, so that it still counts for the
    // room there.
    return [{ p: archAlong(wall, clamp(at, 0, length)), reach, isDoor, isWindow }];
  });
}

interface Access {
  readonly isReached: boolean;
  readonly isLit: boolean;
}

/** How one gets into each room, and its light. Where no wall parts it from the next one, both may come from there. */
function accessOf(
  rooms: readonly Entry[],
  walls: readonly Entry[],
  centres: readonly Centre[],
  arrivals: readonly Pt[],
): Map<Entry, Access> {
  const level = { walls: walls.filter(hasEnds).map((wall) => ({ ...wall, t: numberOf(wall.t) })) as Wall[] };
  const all = rooms.map((room) => {
    const outline = outlineOf(room);
    const sides = archSides(outline);
    // A door in a wall between two rooms is near both outlines, so it counts for each of them.
    const around = centres.filter(({ p, reach }) => sides.some((side) => archNearWall(side, p).d <= reach));
    // Stretches of the outline that archUnfoldOpen finds open, as long as one can walk through.
    // Their middles stand for them below.
    const openings = sides
      .filter((side) => archLen(side) >= PASSABLE)
      .flatMap((side) =>
        archUnfoldOpen(level, side.a, side.b)
          .filter(([from, to]) => to - from >= PASSABLE)
          .map(([from, to]) => archAlong(side, (from + to) / 2)),
      );
    // A stair that ends inside the room is a way in, just as a door is.
    const isReached = around.some(({ isDoor }) => isDoor) || arrivals.some((p) => archInPoly(outline, p));
    return { room, sides, openings, isReached, isLit: around.some(({ isWindow }) => isWindow) };
  });
  type Own = (typeof all)[number];
  // The next outline may lie a wall's thickness away, so the gap's middle only has to come near
  // one of its sides. A room also leads to itself, which does no harm in a set.
  const leadsTo = ({ openings }: Own, next: Own) =>
    openings.some((p) => next.sides.some((side) => archNearWall(side, p).d <= PAST_WALL));
  const beside = new Map(all.map((own) => [own, all.filter((next) => leadsTo(own, next))]));
  // Keyed by the room objects themselves, so checkLevel must look them up with the same objects
  // that it passed in.
  return new Map(
    all.map((own) => {
      const space = new Set([own]);
      // A set's loop also visits what is added while it runs, so this follows open rooms one after
      // another and ends when no new one turns up. A kitchen open to a dining room that is open to
      // a hall gets the hall's door.
      for (const part of space) for (const next of beside.get(part) ?? []) space.add(next);
      // Door and light are looked up separately, so they may come from different rooms of the
      // space.
      const has = (what: keyof Access) => [...space].some((part) => part[what]);
      return [own.room, { isReached: has('isReached'), isLit: has('isLit') }];
    }),
  );
}

function checkRoom(room: Entry, access: Access | undefined, furniture: Pt[], report: Report): void {
  const name = said(room.name || room.id);
  const outline = outlineOf(room);
  // A single bad point is enough to stop: the outline without it would have another shape, and the
  // tests below would judge that.
  if (outline.length < 3 || outline.length < listOf(room.pts).length) {
    report(`room ${name} needs "pts" with 3+ points`, room);
    return;
  }
  const say = (problem: string) => report(`room "${name}" ${problem}`, room);
  // Measures the box around the room, so a narrow arm of an L-shaped room isn't noticed.
  if (Math.min(...sizeOf(boxAround(outline))) < NARROWEST_ROOM)
    say('is narrower than 900 mm, check its "pts"');
  if (!access?.isReached) say('has no door on its boundary');
  if (LIVING.test(textOf(room.name)) && !access?.isLit) say('has no window');
  const isEmpty = !furniture.some((p) => archInPoly(outline, p));
  if (isEmpty && !PASSAGE.test(textOf(room.name))) say('is empty, add its furniture or fixtures');
}

function checkItem(item: Entry, rooms: { pts: Pt[] }[], walls: Entry[], plot: Plot, report: Report): void {
  const p = centreOf(item);
  if (!p) {
    report(`item ${said(item.id)} has no x/y`, item);
    return;
  }
  const say = (problem: string) => report(`${said(item.kind)} ${said(item.id)} ${problem}`, item);
  const isInRoom = rooms.some(({ pts }) => archInPoly(pts, p));
  // A level that has no rooms yet would otherwise draw this complaint for each piece of furniture.
  if (isIndoor(item) && rooms.length > 0 && !isInRoom) say('stands outside every room');
  // archNearWall measures to the wall's middle line, hence the half thickness on top of the
  // distance to its face.
  const isOnWall = walls.some(
    (wall) => hasEnds(wall) && archNearWall(wall, p).d <= numberOf(wall.t) / 2 + OFF_WALL,
  );
  if (item.kind === 'radiator' && !isOnWall) say('hangs on no wall, move it along with its wall');
  if (isInRoom && isOfPlot({ kind: textOf(item.kind), x: p[0], y: p[1] }, rooms)) say('stands inside a room');
  // Distance to the nearest edge of the plot. On one of 20000 by 30000 a gate at [19000, 5000] is
  // 1000 from it. Without a plot it is 0, which passes the test for gates.
  const toFence = plot ? Math.min(p[0], plot.w - p[0], p[1], plot.h - p[1]) : 0;
  if (isGate(item) && toFence > OFF_FENCE)
    say("stands in the yard, move it to the plot's edge and draw the path that far");
  if (plot && (p[0] < 0 || p[0] > plot.w || p[1] < 0 || p[1] > plot.h)) say('is outside the plot');
}

/** Where the stairs of the level below end. */
function arrivalsFrom(below: Entry): Pt[] {
  // Takes the same height for a level without one as checkOpenings does.
  const risers = archStairSteps({ height: numberOf(below.height) || 2800 });
  return archStairsParse(below.stairs).map((stair) =>
    middleOf(boxAround(archStairParts(stair, risers).steps.at(-1) ?? [])),
  );
}

export function checkLevel(level: Entry, plot: Plot, report: Report, below: Entry): void {
  // Stops here, as without walls the rooms would only add complaints that follow from this one.
  if (listOf(level.walls).length === 0) {
    report('no walls');
    return;
  }
  const [rooms, items] = [entriesOf(level.rooms), entriesOf(level.items)];
  const walls = entriesOf(level.walls);
  checkWalls(walls, report);
  const centres = checkOpenings(level, report);
  // What makes a room count as furnished. Kinds for a pavilion are added because they may be the
  // only things standing in one.
  const furniture = items
    .filter((item) => isIndoor(item) || ARCH_IN_PAVILION.includes(item.kind))
    .map(centreOf)
    .filter(isPoint);
  // Needs the centres from checkOpenings, so the openings have to be checked before the rooms.
  const access = accessOf(rooms, walls, centres, arrivalsFrom(below));
  for (const room of rooms) checkRoom(room, access.get(room), furniture, report);
  const outlines = rooms.map((room) => ({ pts: outlineOf(room) }));
  for (const item of items) checkItem(item, outlines, walls, plot, report);
}

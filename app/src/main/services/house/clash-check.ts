// What each looks right by itself, but stands in another one's place.
import type { Entry } from '../../../shared/house/dropped.ts';
import { ARCH_GROUND_COVERS, archItemRect, archKindOf } from '../../../shared/house/furniture.ts';
import {
  archAlong,
  archDir,
  archInPoly,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  boxAround,
  dot,
  grown,
  minus,
  moved,
  overlaps,
} from '../../../shared/house/geometry.ts';
import { archIndoors, archIsIn } from '../../../shared/house/indoors.ts';
import type { Item, Pt } from '../../../shared/house/model.ts';
import { archIsBefore } from '../../../shared/house/openings.ts';
import { archItemsParse } from '../../../shared/house/read-levels.ts';
import { entriesOf, hasEnds, numberOf, outlineOf, type Report, said } from './level-check.ts';

/**
 * A wall entry whose ends have been proved to be points. checkClashes filters the level's walls to
 * this type once and hands that list to the other checks here. The remaining fields are still raw,
 * so a thickness goes through numberOf before it is used.
 */
type Placed = Entry & { a: Pt; b: Pt };

/** Less than this in common is a joint. */
const SHARED = 100;
/** Of an opening that names none: no window stands above it by its sill alone. */
const LEAST_HEIGHT = 1400;
/** Off a room's outline: within its wall, and so far that no careless outline leaves as much. */
const STRIP = [60, 300];
/** Who walks through a gap needs more. */
const GAP = 400;

/**
 * archIsBefore gets a wall whose t is surely a number; a missing one counts as 0. The result is a
 * copy, so compare walls by identity before this call, not after it.
 */
const thick = (wall: Placed) => ({ ...wall, t: numberOf(wall.t) });
const nameOf = (room: Entry) => `"${said(room.name || room.id)}"`;
/**
 * Gives each unordered pair once: [a, b, c] becomes ab, ac, bc. Fewer than two entries give no
 * pair, so the loops over it then do nothing.
 */
const pairs = <T>(list: readonly T[]): [T, T][] =>
  list.flatMap((one, index) => list.slice(index + 1).map((other): [T, T] => [one, other]));

/** How much of two walls stands in one place. */
function sharedLength(one: Placed, other: Placed): number {
  // Both ends of the other wall, measured along this one from its end a. The other wall may be
  // drawn the opposite way, so from can be the larger number.
  const [from, to] = [other.a, other.b].map((end) => dot(minus(end, one.a), archDir(one))) as Pt;
  // One end more than 1 mm off this wall's line is enough to rule the pair out, so walls that
  // cross or meet at an angle share nothing here.
  const isBeside = [other.a, other.b].some((end) => Math.abs(dot(minus(end, one.a), archNormal(one))) > 1);
  // For a wall of 5000 and another from 6000 back to 4000 this is min(5000, 6000) - max(0, 4000) =
  // 1000. Walls in one line with a gap between them come out negative, which stays below SHARED.
  return isBeside ? 0 : Math.min(archLen(one), Math.max(from, to)) - Math.max(0, Math.min(from, to));
}

function checkOpenings(openings: readonly Entry[], walls: readonly Placed[], report: Report): void {
  const half = ({ w }: Entry) => numberOf(w) / 2;
  // Asked both ways round, since two openings share height only if each one's top is above the
  // other's sill. A door of 2000 under a window with its sill at 2100 fails the first way, so the
  // two may share a place along the wall.
  const reachesOver = ({ sill, h }: Entry, other: Entry) =>
    numberOf(sill) + (numberOf(h) || LEAST_HEIGHT) > numberOf(other.sill);
  for (const [one, other] of pairs(openings)) {
    // The space between the nearer edges, negative where they overlap. Centres at 1000 and 1800
    // with widths of 900 give 800 - 450 - 450 = -100. Openings that just touch pass, with 1 mm
    // left for rounding.
    const apart = Math.abs(numberOf(one.at) - numberOf(other.at)) - half(one) - half(other);
    if (one.wall === other.wall && apart < -1 && reachesOver(one, other) && reachesOver(other, one))
      report(`openings ${said(one.id)} and ${said(other.id)} overlap in wall ${said(one.wall)}`);
  }
  for (const opening of openings) {
    const host = walls.find(({ id }) => id === opening.wall);
    // The level check already complains about an opening without a usable wall, and about walls as
    // short as those left out here.
    if (!host) continue;
    const [at, kind, own] = [numberOf(opening.at), said(opening.kind), said(opening.id)];
    for (const wall of walls) {
      if (wall !== host && archIsBefore(thick(wall), thick(host), { at, w: numberOf(opening.w) }))
        report(`wall ${said(wall.id)} stands in front of ${kind} ${own}, move one of them`);
    }
  }
}

function checkRooms(rooms: readonly Entry[], walls: readonly Placed[], report: Report): void {
  // Fewer than three usable points enclose nothing, so such rooms drop out of both tests below.
  const outlined = rooms
    .map((room) => ({ room, pts: outlineOf(room) }))
    .filter(({ pts }) => pts.length > 2)
    .map((each) => ({ ...each, box: boxAround(each.pts) }));
  // Comparing boxes first is cheap and spares distant rooms the test of their corners.
  for (const [one, other] of pairs(outlined).filter((pair) => overlaps(pair[0].box, pair[1].box))) {
    // Each corner is tried 100 mm inwards and outwards on both axes. Next to a shared edge such a
    // point lies in one room or the other, not in both. If rooms overlap by 300, a corner moved by
    // 100 still lies in both; an overlap of 50 goes unreported.
    const corners = [...one.pts, ...other.pts].flatMap(([x, y]) =>
      [-SHARED, SHARED].flatMap((dx) => [-SHARED, SHARED].map((dy): Pt => [x + dx, y + dy])),
    );
    if (corners.some((p) => archInPoly(one.pts, p) && archInPoly(other.pts, p)))
      report(`rooms ${nameOf(one.room)} and ${nameOf(other.room)} overlap, their areas count twice`);
  }
  for (const { room, pts } of outlined) {
    const away = (p: Pt) => Math.min(...archSides(pts).map((side) => archNearWall(side, p).d));
    for (const wall of walls) {
      const middle = archAlong(wall, archLen(wall) / 2);
      // The middle has to be clear of the outline by more than the wall's thickness and 100 mm, so
      // a wall along the room's edge doesn't count. At a thickness of 120 that is 220.
      const isInside = archInPoly(pts, middle) && away(middle) > numberOf(wall.t) + SHARED;
      // A wall that ends 400 mm or more from the outline leaves a way round it, and may stand free
      // in the room.
      if (isInside && away(wall.a) < GAP && away(wall.b) < GAP)
        report(
          `wall ${said(wall.id)} runs through room ${nameOf(room)}, draw its "pts" along the walls again`,
        );
    }
  }
}

/** Behind a wall that was moved outwards without the room's outline a strip has no floor, and counts nowhere. */
function checkFloors(rooms: readonly Entry[], walls: readonly Placed[], report: Report): void {
  // A wall without "ext" counts as an outer one, as it does in the level check.
  const outer = walls.filter(({ ext }) => ext !== false);
  const indoors = archIndoors(outer.map(({ a, b, t }) => ({ id: '', a, b, t: numberOf(t), ext: true })));
  const outlines = rooms.map(outlineOf);
  // Floor that belongs to nobody: indoors, in no room's outline and not within the thickness of a
  // wall.
  const isBare = (p: Pt) =>
    archIsIn(indoors, p) &&
    !outlines.some((pts) => archInPoly(pts, p)) &&
    !walls.some((wall) => archNearWall(wall, p).d <= numberOf(wall.t) / 2);
  for (const [index, pts] of outlines.entries()) {
    const isOff = archSides(pts).some((side) => {
      const middle = archAlong(side, archLen(side) / 2);
      // Which way the normal points depends on how the outline was drawn, so both sides are tried.
      // Both distances must be bare: with a strip of 200 before a wall 300 thick, the point at 300
      // falls into the wall and nothing is reported.
      return [1, -1].some((way) => STRIP.every((off) => isBare(moved(middle, archNormal(side), way * off))));
    });
    if (isOff)
      report(`room ${nameOf(rooms[index] ?? {})} does not reach its walls, draw its "pts" along them again`);
  }
}

/** What an agent builds may come to stand in the garden's barbecue or tree. At its edge that may be meant. */
function checkGarden(items: unknown, walls: readonly Placed[], report: Report): void {
  const isStanding = ({ kind }: Item) =>
    archKindOf(kind)?.group === 'site' && !ARCH_GROUND_COVERS.includes(kind);
  for (const item of archItemsParse(items).filter(isStanding)) {
    // Half the size around the same centre, so that a wall may touch the item's outer part. Of a
    // tree 3000 wide the inner 1500 count.
    const core = archItemRect({ ...item, w: item.w / 2, d: item.d / 2 });
    const isThrough = (wall: Placed) => {
      // The wall's point nearest to the item's centre stands for the whole wall. It is a box
      // without size, so the wall's half thickness is added to the core instead.
      const nearest = archAlong(wall, archNearWall(wall, [item.x, item.y]).s);
      return overlaps(grown(core, numberOf(wall.t) / 2), boxAround([nearest]));
    };
    const wall = walls.find(isThrough);
    if (wall) report(`wall ${said(wall.id)} runs through ${item.kind} ${item.id}, move one of them`);
  }
}

export function checkClashes(level: Entry, report: Report): void {
  // Ends that coincide give a wall no direction, and the measurements along and across it need
  // one.
  const walls = entriesOf(level.walls).filter((wall): wall is Placed => hasEnds(wall) && archLen(wall) >= 1);
  for (const [one, other] of pairs(walls)) {
    if (sharedLength(one, other) > SHARED)
      report(`walls ${said(one.id)} and ${said(other.id)} stand in one place, leave one of them out there`);
  }
  checkOpenings(entriesOf(level.openings), walls, report);
  checkRooms(entriesOf(level.rooms), walls, report);
  checkFloors(entriesOf(level.rooms), walls, report);
  checkGarden(level.items, walls, report);
}

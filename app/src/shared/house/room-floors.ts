// A room that is drawn where another one is takes that floor over: both would count it, on paper and in the estimate.
import { archNewId } from './elements.ts';
import {
  archArea,
  archBand,
  archDir,
  archInPoly,
  archLen,
  archNearWall,
  archNormal,
  archSides,
  archSignedArea,
  boxAround,
  dot,
  sizeOf,
  sum,
} from './geometry.ts';
import type { Level, Pt, Room } from './model.ts';
import { straightened } from './room-steps.ts';

/** A narrower strip is an outline that was not drawn quite along the wall. */
const STRIP = 150;
const NARROWEST = 600;

const isSquare = (outline: readonly Pt[]): boolean =>
  archSides(outline).every(({ a, b }) => Math.abs(a[0] - b[0]) < 1 || Math.abs(a[1] - b[1]) < 1);

/** The closed lines around a grid's cells, each clockwise on the plan; those around a hole go the other way. */
function linesAround(xs: readonly number[], ys: readonly number[], isFull: (p: Pt) => boolean): Pt[][] {
  const middle = (list: readonly number[], at: number) =>
    ((list[at] ?? Number.NaN) + (list[at + 1] ?? Number.NaN)) / 2;
  const has = (i: number, j: number) => isFull([middle(xs, i), middle(ys, j)]);
  const edges = xs.slice(1).flatMap((x1, i) =>
    ys.slice(1).flatMap((y1, j): [Pt, Pt][] => {
      const [x0, y0] = [xs[i] as number, ys[j] as number];
      if (!has(i, j)) return [];
      return [
        ...(has(i, j - 1)
          ? []
          : [
              [
                [x0, y0],
                [x1, y0],
              ] as [Pt, Pt],
            ]),
        ...(has(i + 1, j)
          ? []
          : [
              [
                [x1, y0],
                [x1, y1],
              ] as [Pt, Pt],
            ]),
        ...(has(i, j + 1)
          ? []
          : [
              [
                [x1, y1],
                [x0, y1],
              ] as [Pt, Pt],
            ]),
        ...(has(i - 1, j)
          ? []
          : [
              [
                [x0, y1],
                [x0, y0],
              ] as [Pt, Pt],
            ]),
      ];
    }),
  );
  const closed: Pt[][] = [];
  for (let next = edges.shift(); next; next = edges.shift()) {
    const line = [next[0]];
    for (let [, end] = next; String(end) !== String(line[0]); ) {
      line.push(end);
      const [edge] = edges.splice(
        edges.findIndex(([start]) => String(start) === String(end)),
        1,
      );
      end = edge?.[1] ?? (line[0] as Pt);
    }
    closed.push(straightened(line));
  }
  return closed;
}

/** What other shapes leave of an outline, the largest part first. Nothing is told of slanted ones, and of one with a hole. */
function leftOf(outline: readonly Pt[], shapes: readonly (readonly Pt[])[]): Pt[][] | undefined {
  if (![outline, ...shapes].every(isSquare)) return undefined;
  const onOutline = (p: Pt) =>
    p.map(
      (mm, axis) => outline.find((own) => Math.abs((own[axis] as number) - mm) <= STRIP)?.[axis] ?? mm,
    ) as Pt;
  const cut = shapes.map((shape) => shape.map(onOutline));
  const places = (axis: 0 | 1) =>
    [...new Set([outline, ...cut].flat().map((p) => p[axis]))].sort((one, other) => one - other);
  const isLeft = (p: Pt) => archInPoly(outline, p) && !cut.some((shape) => archInPoly(shape, p));
  const parts = linesAround(places(0), places(1), isLeft);
  if (parts.some((part) => archSignedArea(part) < 0)) return undefined;
  return parts
    .filter((part) => Math.min(...sizeOf(boxAround(part))) >= NARROWEST)
    .sort((one, other) => archArea(other) - archArea(one));
}

/** The walls along an outline, which part it from what is left beside it. */
const wallsAlong = ({ walls }: Level, outline: readonly Pt[]): Pt[][] =>
  walls
    .filter((wall) =>
      archSides(outline).some(
        (side) =>
          Math.abs(dot(archDir(side), archNormal(wall))) < 0.02 &&
          [side.a, side.b].every((end) => archNearWall(wall, end).d <= wall.t / 2 + 1),
      ),
    )
    .map((wall) => archBand(wall, 0, archLen(wall), wall.t));

/** The new room; or, where one lies under all of it, that one with its name and the new outline. */
export function archAddRoom(level: Level, pts: Pt[], name: string): Room {
  const covered: Room[] = [];
  for (const room of [...level.rooms]) {
    const before = archArea(room.pts);
    const shared = before - sum(leftOf(room.pts, [pts]) ?? [room.pts], archArea);
    const left =
      shared > STRIP * before ** 0.5 ? leftOf(room.pts, [pts, ...wallsAlong(level, pts)]) : undefined;
    const [first, ...others] = left ?? [room.pts];
    if (!first) covered.push(room);
    else room.pts = first;
    for (const part of others) level.rooms.push({ ...room, id: archNewId(level, 'room'), pts: part });
  }
  const [own] = covered.sort((one, other) => archArea(other.pts) - archArea(one.pts));
  level.rooms = level.rooms.filter((room) => room === own || !covered.includes(room));
  if (own) return Object.assign(own, { pts });
  const room = { id: archNewId(level, 'room'), name, pts };
  level.rooms.push(room);
  return room;
}

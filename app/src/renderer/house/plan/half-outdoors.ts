// A wall between the main part of a house and a low wing often goes on outdoors. Its sizes would lie across the wing.
import {
  archAlong,
  archIsParallel,
  archJoints,
  archLen,
  archNearWall,
} from '../../../shared/house/geometry.ts';
import { archOutline } from '../../../shared/house/indoors.ts';
import type { Level, Pt, Wall } from '../../../shared/house/model.ts';

/** Beside a garage hardly anything of a wall is left outdoors, and its sizes stand in the garage. */
const LEAST_OUTDOORS = 0.4;

/** Each of these walls, with the place along it where it comes out or goes in. It is outdoors from there to its end, or before. */
export function halfOutdoors(level: Level): Map<Wall, { joint: number; isAhead: boolean }> {
  const outer = level.walls.filter((wall) => wall.ext && archLen(wall) > 0);
  const joined = outer.filter((wall) => archJoints(level, wall).length > 0);
  const outline = joined.length > 0 ? archOutline(outer) : [];
  return new Map(
    joined.flatMap((wall) => {
      const length = archLen(wall);
      const stretches = outline
        .filter((side) => archIsParallel(wall, side))
        .filter((side) => [side.a, side.b].every((end) => archNearWall(wall, end).d < 1))
        .map((side) => [side.a, side.b].map((end) => archNearWall(wall, end).s) as Pt)
        .map(([from, to]): Pt => [Math.min(from, to), Math.max(from, to)])
        .sort((one, other) => one[0] - other[0]);
      const [from, to] = [stretches[0]?.[0] ?? 0, stretches.at(-1)?.[1] ?? 0];
      const isWhole = stretches.every(([start], at) => at === 0 || start - (stretches[at - 1]?.[1] ?? 0) < 1);
      const isHalf = isWhole && to - from >= LEAST_OUTDOORS * length && to - from < length - 1;
      if (!isHalf || (from > 1 && to < length - 1)) return [];
      return [[wall, from > 1 ? { joint: from, isAhead: true } : { joint: to, isAhead: false }] as const];
    }),
  );
}

/** The level with each of these walls in two: what is indoors counts as a partition. */
export function halved(level: Level): Level {
  const halves = halfOutdoors(level);
  const inner = ({ id }: Wall) => `${id} indoors`;
  const openings = level.openings.map((opening) => {
    const [wall, half] = [...halves].find(([{ id }]) => id === opening.wall) ?? [];
    if (!wall || !half) return opening;
    const isBeyond = opening.at > half.joint;
    const at = isBeyond ? opening.at - half.joint : opening.at;
    return { ...opening, at, wall: isBeyond === half.isAhead ? wall.id : inner(wall) };
  });
  const walls = level.walls.flatMap((wall) => {
    const half = halves.get(wall);
    if (!half) return [wall];
    const joint = archAlong(wall, half.joint);
    const [before, beyond] = [
      { ...wall, b: joint },
      { ...wall, a: joint },
    ];
    const indoors = half.isAhead ? before : beyond;
    return [before, beyond].map((own) => (own === indoors ? { ...own, id: inner(wall), ext: false } : own));
  });
  return halves.size > 0 ? { ...level, walls, openings } : level;
}

// What stood against a wall that an agent has moved, and stays where it was: a kitchen half a metre off its wall.
import type { Entry } from '../../../shared/house/dropped.ts';
import type { Level, Wall } from '../../../shared/house/model.ts';
import { archHangingOn } from '../../../shared/house/move.ts';
import { archLevelsParse } from '../../../shared/house/read-levels.ts';

/** The wall that each thing is against, by what and where it is. */
const wallsBehind = (level: Level): Map<string, Wall> =>
  new Map(
    level.walls.flatMap((wall) =>
      archHangingOn(level, wall)
        // The check of the level tells of a radiator that hangs on no wall.
        .filter(({ kind }) => kind !== 'radiator')
        .map((thing) => [nameOf(thing), wall]),
    ),
  );

const nameOf = (thing: Level['items'][number] | Level['stairs'][number]): string =>
  `${'d' in thing ? thing.kind : 'stair'} ${thing.id} at [${thing.x},${thing.y}]`;

export function archLeftBehind(was: Entry, now: Entry): string[] {
  const before = archLevelsParse(was.levels);
  return archLevelsParse(now.levels).flatMap((level) => {
    const earlier = before.find(({ id }) => id === level.id);
    if (!earlier) return [];
    const things = [...level.items, ...level.stairs].map(nameOf);
    const behind = wallsBehind(level);
    const hasMoved = ({ id, a, b }: Wall) =>
      level.walls.some((wall) => wall.id === id && String([wall.a, wall.b]) !== String([a, b]));
    return [...wallsBehind(earlier)]
      .filter(([name, wall]) => things.includes(name) && !behind.has(name) && hasMoved(wall))
      .map(
        ([name, { id }]) =>
          `level ${level.name || level.id}: ${name} stood against wall ${id}, move it along with that wall`,
      );
  });
}

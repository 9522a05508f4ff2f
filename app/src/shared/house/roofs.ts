// A house has a roof over each of its wings. All are equally steep, so that the widest wing has the highest one, and the
// ridges of the others run up to it.
import { grown, sizeOf } from './geometry.ts';
import { archTopLevel } from './layouts.ts';
import type { Box, HouseModel, Pt } from './model.ts';
import { archWings } from './wings.ts';

/** In a valley the ridge runs on into the slope of a higher roof, and the eaves stop at that one's. */
export type RoofEnd = 'gable' | 'hip' | 'valley';

export interface Roof {
  /** On the plan, with its overhang. */
  readonly box: Box;
  /** Whether the ridge runs along the plan's x. */
  readonly alongX: boolean;
  /** Half the roof across its ridge. */
  readonly half: number;
  readonly ends: readonly [RoofEnd, RoofEnd];
}

const AXES = { x: ['x0', 'x1'], y: ['y0', 'y1'] } as const;

const runsAlongX = (box: Box): boolean => sizeOf(box)[0] >= sizeOf(box)[1];

/** The widest first. A top level without walls has none. */
export function archRoofs(house: HouseModel): Roof[] {
  const { type, overhang } = house.roof;
  const free = type === 'hip' ? 'hip' : 'gable';
  return archWings(archTopLevel(house)).flatMap((wing, index, wings) => {
    const [alongX, eaves] = [runsAlongX(wing), grown(wing, overhang)];
    const [[start, end], [left, right]] = alongX ? [AXES.x, AXES.y] : [AXES.y, AXES.x];
    const half = (wing[right] - wing[left]) / 2;
    // Where the ridge lies half the wing's width inside a wider one on all sides, that one's roof is higher.
    const hosts = wings
      .slice(0, index)
      .filter((host) => host[left] <= wing[left] && host[right] >= wing[right])
      .map((host) => ({ host, from: host[start] + half, to: host[end] - half }));
    const ridges = hosts.reduce<Pt[]>(
      (shown, { from, to }) =>
        shown.flatMap(([a, b]): Pt[] => {
          const isApart = from > b || to < a;
          return isApart
            ? [[a, b]]
            : (
                [
                  [a, from],
                  [to, b],
                ] as Pt[]
              ).filter((piece) => piece[1] > piece[0]);
        }),
      [[wing[start] + half, wing[end] - half]],
    );
    const endOf = (ridge: number, near: keyof Box, far: keyof Box): [number, RoofEnd] => {
      const met = hosts.find(({ from, to }) => from <= ridge && ridge <= to)?.host;
      if (!met) return [eaves[near], free];
      // A garage's roof goes on to the gable wall of the house, and its end is hidden in there.
      const isAtGable = free === 'gable' && runsAlongX(met) === alongX;
      return isAtGable ? [grown(met, -overhang)[far], free] : [ridge, 'valley'];
    };
    return ridges.flatMap(([from, to]): Roof[] => {
      const [[first, before], [last, after]] = [endOf(from, start, end), endOf(to, end, start)];
      const box = { ...eaves, [start]: first, [end]: last };
      return first < last ? [{ box, alongX, half: half + overhang, ends: [before, after] }] : [];
    });
  });
}

/** The ends in the order in which an axis along the ridge meets them. */
export const archEndsAlong = ({ ends: [from, to], alongX }: Roof, axis: Pt): Roof['ends'] =>
  axis[alongX ? 0 : 1] < 0 ? [to, from] : [from, to];

/**
 * A slope from end to end: where its lower and its upper edge lie along the ridge between `from` and `to`, and how far
 * inside the eaves the lower one begins. Between two valleys that meet there that is more than 0.
 */
export function archSlope(half: number, ends: Roof['ends'], [from, to]: Pt) {
  const inset = (kind: RoofEnd) => ends.map((end) => (end === kind ? half : 0)) as Pt;
  const [[before, after], [hipBefore, hipAfter]] = [inset('valley'), inset('hip')];
  const share = Math.min(1, (to - from) / Math.max(1, before + after));
  return {
    foot: half * (1 - share),
    lower: [from + before * share, to - after * share] as Pt,
    upper: [from + hipBefore, to - hipAfter] as Pt,
  };
}

/** How far a point of the plan lies inside the eaves that the slopes rise from; below 0 outside of the roof. */
export function archInEaves({ box, alongX, ends }: Roof, [x, y]: Pt): number {
  const [byX, byY] = [
    [x - box.x0, box.x1 - x],
    [y - box.y0, box.y1 - y],
  ];
  const [toEaves, toEnds] = alongX ? [byY, byX] : [byX, byY];
  return Math.min(...toEaves, ...toEnds.filter((to, end) => ends[end] === 'hip' || to < 0));
}

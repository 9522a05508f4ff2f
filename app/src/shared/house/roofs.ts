// A house has a roof over each of its wings. All are equally steep, so that the widest wing has the highest one, and the
// ridges of the others run up to it.
import { grown, sizeOf } from './geometry.ts';
import { archIndoors } from './indoors.ts';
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

const isLongAlongX = (box: Box): boolean => sizeOf(box)[0] >= sizeOf(box)[1];

/** The ridge of the house itself. Those of its other wings run along them. */
export const archRidgeAlongX = ({ roof: { type, ridge } }: HouseModel, box: Box): boolean =>
  type === 'gable' && ridge !== 'longerSide' ? ridge === 'eastWest' : isLongAlongX(box);

type Wing = Box & Pick<Roof, 'alongX'>;

const axesOf = ({ alongX }: Wing) => (alongX ? ([AXES.x, AXES.y] as const) : ([AXES.y, AXES.x] as const));

/**
 * Whether a ridge of about the same height runs beside the wing's and on past its end. A gable there would stand in the
 * valley between the two.
 */
function endsBeside(wing: Wing, at: keyof Box, wings: readonly Wing[]): boolean {
  const [[start, end], [left, right]] = axesOf(wing);
  const widthOf = (box: Box) => box[right] - box[left];
  return wings.some((other) => {
    const isPast = other[start] < wing[at] && wing[at] < other[end];
    const isMet = other[left] < wing[right] && wing[left] < other[right];
    const isAside = other[left] < wing[left] !== other[right] > wing[right];
    const isAlike = other.alongX === wing.alongX && 2 * widthOf(other) > widthOf(wing);
    return isPast && isMet && isAside && isAlike;
  });
}

/** The widest first. A top level without walls has none. */
export function archRoofs(house: HouseModel): Roof[] {
  const { type, overhang } = house.roof;
  const wings = archWings(archTopLevel(house)).map((box, index): Wing => {
    const alongX = index === 0 ? archRidgeAlongX(house, box) : isLongAlongX(box);
    return { ...box, alongX };
  });
  const freeEnd = (wing: Wing, at: keyof Box) =>
    type === 'hip' || endsBeside(wing, at, wings) ? 'hip' : 'gable';
  return wings.flatMap((wing, index) => {
    const [{ alongX }, eaves] = [wing, grown(wing, overhang)];
    const [[start, end], [left, right]] = axesOf(wing);
    const half = (wing[right] - wing[left]) / 2;
    // Where the ridge lies half the wing's width inside a wider one on all sides, that one's roof is higher.
    const hosts = wings
      .slice(0, index)
      .filter((host) => host[left] <= wing[left] && host[right] >= wing[right])
      .map((host) => ({ host, from: host[start] + half, to: host[end] - half }));
    let ridges: Pt[] = [[wing[start] + half, wing[end] - half]];
    for (const { from, to } of hosts) {
      const beside = ([a, b]: Pt): Pt[] => [
        [a, Math.min(b, from)],
        [Math.max(a, to), b],
      ];
      ridges = ridges.flatMap((ridge) =>
        from > ridge[1] || to < ridge[0] ? [ridge] : beside(ridge).filter(([a, b]) => a < b),
      );
    }
    const endOf = (ridge: number, near: keyof Box, far: keyof Box): [number, RoofEnd] => {
      const met = hosts.find(({ from, to }) => from <= ridge && ridge <= to)?.host;
      if (!met) return [eaves[near], freeEnd(wing, near)];
      // A garage's roof goes on to the gable wall of the house, and its end is hidden in there.
      const isAtGable = met.alongX === alongX && freeEnd(met, far) === 'gable';
      return isAtGable ? [grown(met, -overhang)[far], 'gable'] : [ridge, 'valley'];
    };
    return ridges.flatMap(([from, to]): Roof[] => {
      const [[first, before], [last, after]] = [endOf(from, start, end), endOf(to, end, start)];
      const box = { ...eaves, [start]: first, [end]: last };
      return first < last ? [{ box, alongX, half: half + overhang, ends: [before, after] }] : [];
    });
  });
}

/** Whether the ridge has turned with the longer side of the house. Before there are rooms there is no roof to speak of. */
export function archRidgeTurned(was: HouseModel, now: HouseModel): boolean {
  const [before, after] = [was, now].map((house) => {
    const follows = house.roof.type === 'gable' && house.roof.ridge === 'longerSide';
    return follows && archIndoors(archTopLevel(house).walls).length > 0
      ? archRoofs(house)[0]?.alongX
      : undefined;
  });
  return before !== undefined && after !== undefined && before !== after;
}

/** The ends in the order in which an axis along the ridge meets them. */
export const archEndsAlong = ({ ends: [from, to], alongX }: Roof, axis: Pt): Roof['ends'] =>
  axis[alongX ? 0 : 1] < 0 ? [to, from] : [from, to];

/** How far a point of the plan lies inside the eaves that the slopes rise from; below 0 outside of the roof. */
export function archInEaves({ box, alongX, ends }: Roof, [x, y]: Pt): number {
  const [byX, byY] = [
    [x - box.x0, box.x1 - x],
    [y - box.y0, box.y1 - y],
  ];
  const [toEaves, toEnds] = alongX ? [byY, byX] : [byX, byY];
  return Math.min(...toEaves, ...toEnds.filter((to, end) => ends[end] === 'hip' || to < 0));
}

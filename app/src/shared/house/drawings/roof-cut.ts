// The roof on the section. Where the roofs of wings cross, the highest one is what is cut.
import { moved, radians } from '../geometry.ts';
import { archTopLevel } from '../layouts.ts';
import type { HouseModel, Pt } from '../model.ts';
import { archEndsAlong, archInEaves, type Roof } from '../roofs.ts';
import { ARCH_FLAT_ROOF, archElevSpan, type ElevFrame, type Sight } from './elevation.ts';
import type { Figure } from './figure.ts';
import { panel, shape, strokes } from './upright.ts';

const ROOF_THICKNESS = 250;

/** One roof along the sheet: its ends, the places where its line may bend, and its rise at a place between them. */
interface Slice {
  readonly ends: Pt;
  readonly bends: readonly number[];
  /** Where gables are cut from top to bottom. */
  readonly gables: readonly number[];
  rise(u: number): number;
}

function sliceOf(roof: Roof, { r, depth }: Sight, f: Pt, { overhang }: HouseModel['roof']): Slice[] {
  const [near, far] = archElevSpan(roof.box, f);
  if (depth <= near || depth >= far) return [];
  const [u0, u1] = archElevSpan(roof.box, r);
  const isAcross = Math.abs(r[roof.alongX ? 0 : 1]) < 0.5;
  const ends = archEndsAlong(roof, isAcross ? f : r);
  const toFaces = [depth - near, far - depth].filter((_, end) => !isAcross || ends[end] === 'hip');
  const toFace = Math.min(...toFaces, (u1 - u0) / 2);
  // A gable ends upright: another roof may go on from there.
  const bendAt = (end: 0 | 1) => (isAcross || ends[end] === 'hip' ? toFace : -1);
  const rise = (u: number) => archInEaves(roof, moved(moved([0, 0], r, u), f, depth));
  const gables = isAcross ? [] : [u0 + overhang, u1 - overhang].filter((_, end) => ends[end] === 'gable');
  return [{ ends: [u0, u1], bends: [u0, u0 + bendAt(0), u1 - bendAt(1), u1], gables, rise }];
}

/** Slices that touch are one cut; between the legs of a U there is none. */
function joined(slices: readonly Slice[]): Slice[][] {
  const groups: Slice[][] = [];
  for (const slice of slices.toSorted((one, other) => one.ends[0] - other.ends[0])) {
    const last = groups.at(-1);
    if (last && slice.ends[0] <= Math.max(...last.map(({ ends }) => ends[1]))) last.push(slice);
    else groups.push([slice]);
  }
  return groups;
}

/** The places at which the highest line bends: those of each roof, and where one rises over another. */
function bendsOf(slices: readonly Slice[]): number[] {
  const ascending = (places: readonly number[]) => [...new Set(places)].sort((one, other) => one - other);
  const own = ascending(slices.flatMap(({ bends }) => bends));
  const crossings = own.slice(1).flatMap((to, index) => {
    const from = own[index] as number;
    return slices.flatMap((one, at) =>
      slices.slice(at + 1).flatMap((other) => {
        const [before, after] = [from, to].map((u) => one.rise(u) - other.rise(u)) as Pt;
        return before * after < 0 ? [from + ((to - from) * before) / (before - after)] : [];
      }),
    );
  });
  return ascending([...own, ...crossings]);
}

/** The highest line of the roofs that touch, with its bends from left to right. */
function topLine(slices: readonly Slice[], { eave }: ElevFrame, { pitch }: HouseModel['roof']) {
  const ends = slices.flatMap((slice) => slice.ends);
  const [first, last] = [Math.min(...ends), Math.max(...ends)];
  const top = (u: number) =>
    eave + Math.tan(radians(pitch)) * Math.max(0, ...slices.map(({ rise }) => rise(u)));
  return { first, last, top, bends: bendsOf(slices).filter((u) => u >= first && u <= last) };
}

export function roofCut(house: HouseModel, frame: ElevFrame, sight: Sight, f: Pt): Figure[] {
  const { eave, roofs } = frame;
  const half = Math.max(0, ...archTopLevel(house).walls.map(({ ext, t }) => (ext ? t / 2 : 0)));
  return joined(roofs.flatMap((roof) => sliceOf(roof, sight, f, house.roof))).flatMap((slices) => {
    const { first, last, top, bends } = topLine(slices, frame, house.roof);
    if (house.roof.type === 'flat') return [panel('el-cut', first, last, eave, eave + ARCH_FLAT_ROOF)];
    const over = bends.flatMap((u) => [u, top(u)]);
    const under = bends.toReversed().flatMap((u) => [u, top(u) - ROOF_THICKNESS]);
    const gables = slices.flatMap((slice) => slice.gables);
    return [
      ...gables.map((u) => panel('el-cut', u - half, u + half, eave, top(u))),
      shape('el-cut', ...over, ...under),
    ];
  });
}

/** What rises behind the cut, and how high the roof is from there on. A roof is highest in its middle. */
export function roofBeyond(house: HouseModel, frame: ElevFrame, sight: Sight, f: Pt) {
  if (house.roof.type === 'flat') return { figures: [], ridge: frame.ridge };
  const slices = frame.roofs.flatMap((roof) => {
    const [near, far] = archElevSpan(roof.box, f);
    return sliceOf(roof, { ...sight, depth: Math.max(sight.depth, (near + far) / 2) }, f, house.roof);
  });
  const tops = joined(slices).map((group) => {
    const { first, last, top, bends } = topLine(group, frame, house.roof);
    // A gable ends upright.
    return [[first, frame.eave], ...bends.map((u) => [u, top(u)]), [last, frame.eave]] as Pt[];
  });
  return {
    figures: tops.map((line) => strokes('el-beyond', line.flat())),
    ridge: Math.max(frame.eave, ...tops.flat().map(([, z]) => z)),
  };
}

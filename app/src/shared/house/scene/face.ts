// The 3D house is a list of flat faces in millimetres of the model, with z up from the first floor.
import { archBand, archDir, archNormal, moved, times, turned } from '../geometry.ts';
import type { Owner, Pt, Turn, Wall } from '../model.ts';

export type Vec = [number, number, number];

export interface Face {
  readonly pts: readonly Vec[];
  /** The outward unit normal. */
  readonly n: Vec;
  readonly mat: string;
  readonly ref: Owner | undefined;
}

/** Adds one face, which belongs to the owner that the function was made for. */
export type Quad = (pts: Vec[], n: Vec, mat: string) => void;

const END_INSET = 4;

export const UP: Vec = [0, 0, 1];
export const DOWN: Vec = [0, 0, -1];
export const lifted = (points: readonly Pt[], z: number): Vec[] => points.map(([x, y]) => [x, y, z]);
export const upright = (p: Pt, q: Pt, z0: number, z1: number): Vec[] => [
  [p[0], p[1], z0],
  [q[0], q[1], z0],
  [q[0], q[1], z1],
  [p[0], p[1], z1],
];

export const less = (p: Vec, q: Vec): Vec => [p[0] - q[0], p[1] - q[1], p[2] - q[2]];
export const dot3 = (p: Vec, q: Vec): number => p[0] * q[0] + p[1] * q[1] + p[2] * q[2];
export const cross = (p: Vec, q: Vec): Vec => [
  p[1] * q[2] - p[2] * q[1],
  p[2] * q[0] - p[0] * q[2],
  p[0] * q[1] - p[1] * q[0],
];
export const scaled = (p: Vec, by: number): Vec => [p[0] * by, p[1] * by, p[2] * by];
export const unit = (p: Vec): Vec => scaled(p, 1 / (Math.hypot(...p) || 1));

/** A piece of wall between two positions along its axis and two heights. It has no bottom. */
export function prism(
  quad: Quad,
  wall: Wall,
  s0: number,
  s1: number,
  z0: number,
  z1: number,
  mat: string,
): void {
  if (s1 - s0 < 1 || z1 - z0 < 1) return;
  const [a, b, c, d] = archBand(wall, s0, s1, wall.t);
  const [ux, uy] = archDir(wall);
  const [mx, my] = archNormal(wall);
  quad(upright(a, b, z0, z1), [mx, my, 0], mat);
  quad(upright(d, c, z0, z1), [-mx, -my, 0], mat);
  // An end that reached the sides would show through them as a seam where two pieces meet.
  const [e, f, g, h] = archBand(wall, s0, s1, wall.t - 2 * END_INSET);
  quad(upright(e, h, z0, z1), [-ux, -uy, 0], mat);
  quad(upright(f, g, z0, z1), [ux, uy, 0], mat);
  quad(lifted([a, b, c, d], z1), UP, mat);
}

interface ConeLook {
  readonly sides?: number;
  readonly cap?: boolean;
  readonly turn?: number;
}

/** Where something stands, and how it is turned; what belongs to a slanting wall by the way that its front looks. */
type Stand = { readonly x: number; readonly y: number } & ({ readonly rot: Turn } | { readonly front: Pt });

/** Builds boxes and cones in the own axes of something that stands at a point and a height. */
export function arch3dShaper(stand: Stand, base: number, quad: Quad) {
  const { x, y } = stand;
  const [yx, yy] = 'front' in stand ? stand.front : turned([0, 1], stand.rot);
  const [xx, xy] = [yy, -yx];
  const turn = (p: Vec): Vec => [p[0] * xx + p[1] * yx, p[0] * xy + p[1] * yy, p[2]];
  const place = (p: Vec): Vec => [x + p[0] * xx + p[1] * yx, y + p[0] * xy + p[1] * yy, base + p[2]];
  const face = (pts: Vec[], n: Vec, mat: string) => quad(pts.map(place), turn(n), mat);

  function box(x0: number, y0: number, x1: number, y1: number, za: number, zb: number, mat: string): void {
    if (x1 - x0 < 1 || y1 - y0 < 1 || zb - za < 1) return;
    const a: Pt = [x0, y0];
    const b: Pt = [x1, y0];
    const c: Pt = [x1, y1];
    const d: Pt = [x0, y1];
    face(lifted([a, b, c, d], zb), UP, mat);
    face(upright(a, b, za, zb), [0, -1, 0], mat);
    face(upright(d, c, za, zb), [0, 1, 0], mat);
    face(upright(a, d, za, zb), [-1, 0, 0], mat);
    face(upright(b, c, za, zb), [1, 0, 0], mat);
  }

  /** The radius is `r0` at the height `za` and `r1` at `zb`. */
  function cone(
    centre: Pt,
    r0: number,
    r1: number,
    za: number,
    zb: number,
    mat: string,
    look: ConeLook = {},
  ): void {
    const { sides = 10, cap = true, turn: start = 0 } = look;
    const heading = (i: number): Pt => {
      const angle = start + (i * 2 * Math.PI) / sides;
      return [Math.cos(angle), Math.sin(angle)];
    };
    const rim = (i: number, radius: number) => moved(centre, heading(i), radius);
    const lean = (r0 - r1) / Math.max(1, zb - za);
    for (let i = 0; i < sides; i++) {
      const top = r1 > 0 ? [rim(i + 1, r1), rim(i, r1)] : [centre];
      face(
        [...lifted([rim(i, r0), rim(i + 1, r0)], za), ...lifted(top, zb)],
        unit([...heading(i + 0.5), lean]),
        mat,
      );
    }
    if (cap && r1 > 0)
      face(
        lifted(
          times(sides, (i) => rim(i, r1)),
          zb,
        ),
        UP,
        mat,
      );
  }

  /** A roof of four slopes, which meet over the middle. */
  function tent(w: number, d: number, za: number, zb: number, mat: string): void {
    const [x, y] = [w / 2, d / 2];
    const corners: Pt[] = [
      [-x, -y],
      [x, -y],
      [x, y],
      [-x, y],
    ];
    for (const [i, corner] of corners.entries()) {
      const next = corners[(i + 1) % 4] as Pt;
      const [mx, my] = [(corner[0] + next[0]) / 2, (corner[1] + next[1]) / 2];
      const slope = unit([mx * (zb - za), my * (zb - za), mx * mx + my * my]);
      face([...lifted([corner, next], za), [0, 0, zb]], slope, mat);
    }
  }

  /** Four legs, `t` square, in the inner corners of a rectangle. */
  function legs(x0: number, y0: number, x1: number, y1: number, h: number, t: number, mat: string): void {
    for (const top of [y0, y1 - t])
      for (const left of [x0, x1 - t]) box(left, top, left + t, top + t, 0, h, mat);
  }
  return { box, cone, legs, tent };
}

export type Shaper = ReturnType<typeof arch3dShaper>;

/** What an item's shape is built with: its sizes, its edges (the back is `y0`), and a box over its whole footprint. */
export interface Kit extends Shaper {
  readonly w: number;
  readonly d: number;
  readonly h: number;
  readonly x0: number;
  readonly x1: number;
  readonly y0: number;
  readonly y1: number;
  full(za: number, zb: number, mat: string): void;
  /** From where to where the wall behind it has no window or door between two heights. */
  solid(za: number, zb: number): Pt[];
}

export type Shapes = Readonly<Record<string, (kit: Kit) => void>>;

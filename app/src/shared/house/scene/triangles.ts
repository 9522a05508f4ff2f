import { archSignedArea, sum } from '../geometry.ts';
import type { Pt } from '../model.ts';
import { cross, dot3, type Face, less, type Vec } from './face.ts';

type Triangle = [number, number, number];

const turn = (a: Pt, b: Pt, c: Pt) => (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
const isSame = (p: Pt, q: Pt) => p[0] === q[0] && p[1] === q[1];

/** The face on the plane in which it is largest. */
function flattened(pts: readonly Vec[], n: Vec): Pt[] {
  const [x, y, z] = n.map(Math.abs) as Vec;
  if (x >= y && x >= z) return pts.map((p) => [p[1], p[2]]);
  return pts.map((p) => [p[0], y >= z ? p[2] : p[1]]);
}

/** Cuts ears off an outline; what can't be cut so (it crosses itself) is closed with a fan. Answers indices into `pts`. */
export function arch3dTris(pts: readonly Vec[], n: Vec): Triangle[] {
  const flat = flattened(pts, n);
  const left = flat.map((_, index) => index);
  if (archSignedArea(flat) < 0) left.reverse();
  const cornerAt = (place: number): Triangle =>
    [left.at(place - 1), left[place], left[(place + 1) % left.length]] as Triangle;
  const isEar = (_: number, place: number) => {
    const [a, b, c] = cornerAt(place).map((index) => flat[index]) as [Pt, Pt, Pt];
    // A corner on the ear's edge blocks it too: the inner corner of an L lies on a diagonal.
    const blocks = (p: Pt) =>
      turn(a, b, p) >= 0 &&
      turn(b, c, p) >= 0 &&
      turn(c, a, p) >= 0 &&
      ![a, b, c].some((own) => isSame(own, p));
    return turn(a, b, c) > 0 && !left.some((index) => blocks(flat[index] as Pt));
  };
  const triangles: Triangle[] = [];
  while (left.length > 3) {
    const ear = left.findIndex(isEar);
    if (ear < 0) break;
    triangles.push(cornerAt(ear));
    left.splice(ear, 1);
  }
  return [...triangles, ...left.slice(2).map((index, i) => [left[0], left[i + 1], index] as Triangle)];
}

const HALVES: readonly Triangle[] = [
  [0, 1, 2],
  [0, 2, 3],
];

/** Nearly every face has four corners that bulge outwards, and such a one is simply halved. */
function trianglesOf({ pts, n }: Face): readonly Triangle[] {
  if (pts.length !== 4) return arch3dTris(pts, n);
  const [a, b, c, d] = pts as [Vec, Vec, Vec, Vec];
  const diagonal = less(c, a);
  return dot3(cross(less(b, a), diagonal), cross(diagonal, less(d, a))) > 0 ? HALVES : arch3dTris(pts, n);
}

export const cornersOfTriangles = (face: Face): [Vec, Vec, Vec][] =>
  trianglesOf(face).map(
    (triangle) => [face.pts[triangle[0]], face.pts[triangle[1]], face.pts[triangle[2]]] as [Vec, Vec, Vec],
  );

/** Faces as one list of triangles in scene metres: x east, y north, z up. A texture's tile covers `size` metres. */
export function arch3dGeometry(faces: readonly Face[], size: number) {
  const count = 3 * sum(faces, ({ pts }) => pts.length - 2);
  const positions = new Float32Array(3 * count);
  const normals = new Float32Array(3 * count);
  const uvs = new Float32Array(2 * count);
  let at = 0;
  function add(p: Vec, n: Vec): void {
    const x = p[0] / 1000;
    const y = -p[1] / 1000;
    const level = Math.sqrt(n[0] * n[0] + n[1] * n[1]);
    for (let axis = 0; axis < 3; axis++) {
      const sign = axis === 1 ? -1 : 1;
      positions[3 * at + axis] = (sign * (p[axis] as number)) / 1000;
      normals[3 * at + axis] = sign * (n[axis] as number);
    }
    // On a gentle slope the pattern follows the fall line, whichever way the ridge runs.
    const up = Math.abs(n[2]) > 0.7 ? (y * n[1] - x * n[0]) / level : p[2] / 1000;
    uvs[2 * at] = (level ? (y * n[0] + x * n[1]) / level : x) / size;
    uvs[2 * at + 1] = (level ? up : y) / size;
    at += 1;
  }
  for (const face of faces) {
    for (const [a, b, c] of cornersOfTriangles(face)) {
      // Turning y round mirrors the model, and with it the way a triangle winds.
      const isReversed = dot3(cross(less(b, a), less(c, a)), face.n) > 0;
      add(a, face.n);
      add(isReversed ? c : b, face.n);
      add(isReversed ? b : c, face.n);
    }
  }
  return { positions, normals, uvs };
}

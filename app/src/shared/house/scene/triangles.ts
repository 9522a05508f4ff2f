import { archSignedArea } from '../geometry.ts';
import type { Pt } from '../model.ts';
import { cross, dot3, type Face, less, type Vec } from './face.ts';

export type Triangle = [number, number, number];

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

export const cornersOfTriangles = ({ pts, n }: Pick<Face, 'pts' | 'n'>): [Vec, Vec, Vec][] =>
  arch3dTris(pts, n).map((triangle) => triangle.map((index) => pts[index]) as [Vec, Vec, Vec]);

/** Faces as one list of triangles in scene metres: x east, y north, z up. A texture's tile covers `size` metres. */
export function arch3dGeometry(faces: readonly Face[], size: number) {
  const [positions, normals, uvs] = [[], [], []] as [number[], number[], number[]];
  for (const face of faces) {
    const n: Vec = [face.n[0], -face.n[1], face.n[2]];
    const pts = face.pts.map(([x, y, z]): Vec => [x / 1000, -y / 1000, z / 1000]);
    const level = Math.hypot(n[0], n[1]) || 1;
    for (const [a, b, c] of cornersOfTriangles({ pts, n })) {
      for (const [x, y, z] of dot3(cross(less(b, a), less(c, a)), n) < 0 ? [a, c, b] : [a, b, c]) {
        const along = (y * n[0] - x * n[1]) / level;
        positions.push(x, y, z);
        normals.push(...n);
        if (n[2] === 1) uvs.push(x / size, y / size);
        // On a gentle slope the pattern follows the fall line, whichever way the ridge runs.
        else if (Math.abs(n[2]) > 0.7) uvs.push(along / size, -(x * n[0] + y * n[1]) / level / size);
        else uvs.push(along / size, z / size);
      }
    }
  }
  return {
    positions: new Float32Array(positions),
    normals: new Float32Array(normals),
    uvs: new Float32Array(uvs),
  };
}

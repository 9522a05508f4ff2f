// The camera circles a fixed point of the house; picking shoots a ray through the faces themselves.
import { archBox, archDir, archFloorOf, archNormal, dot, middleOf, minus, sizeOf } from '../geometry.ts';
import type { HouseModel, Pt, Wall } from '../model.ts';
import { archPlot } from '../site.ts';
import { cross, dot3, type Face, less, scaled, UP, unit, type Vec } from './face.ts';
import { cornersOfTriangles } from './triangles.ts';

/** The vertical field of view, in radians. */
export const ARCH3D_FOV = 0.9;
const TINY = 1e-9;

/** Angles in radians; lengths in scene metres. */
export interface Camera {
  yaw: number;
  pitch: number;
  dist: number;
  readonly target: Vec;
}

/** In model millimetres. */
export interface Ray {
  readonly o: Vec;
  readonly d: Vec;
}

/** The house's middle in scene metres, its larger side and its height. */
export function arch3dExtents(house: HouseModel): { centre: Pt; size: number; height: number } {
  const box = archBox({ walls: house.levels.flatMap(({ walls }) => walls) }) ?? archPlot(house);
  const [x, y] = middleOf(box);
  const height = archFloorOf(house.levels, house.levels.length) / 1000;
  return { centre: [x / 1000, -y / 1000], size: Math.max(1000, ...sizeOf(box)) / 1000, height };
}

/** From the south-west and somewhat above. */
export function arch3dFirstView(house: HouseModel): Camera {
  const { centre, size, height } = arch3dExtents(house);
  return { yaw: -2.2, pitch: 0.5, dist: 2.4 * Math.max(size, height), target: [...centre, height / 3] };
}

/** Turns to a house that was moved on its plot, or whose other layout stands elsewhere: it may be out of sight. */
export function arch3dFollow(camera: Camera, house: HouseModel): void {
  const { target, dist } = arch3dFirstView(house);
  const away = Math.hypot(target[0] - camera.target[0], target[1] - camera.target[1]);
  if (away > arch3dExtents(house).size / 2) Object.assign(camera, { target, dist });
}

export function arch3dCam({ yaw, pitch, dist, target }: Camera) {
  const z: Vec = [Math.cos(pitch) * Math.cos(yaw), Math.cos(pitch) * Math.sin(yaw), Math.sin(pitch)];
  const x = unit(cross(UP, z));
  return { eye: less(target, scaled(z, -dist)), x, y: cross(z, x), z, f: 1 / Math.tan(ARCH3D_FOV / 2) };
}

/** Through the point of the picture that lies at these shares of its width and height. */
export function arch3dRay(camera: Camera, [across, down]: Pt, aspect: number): Ray {
  const { eye, x, y, z, f } = arch3dCam(camera);
  const d = less(less(scaled(x, ((2 * across - 1) * aspect) / f), scaled(y, (2 * down - 1) / f)), z);
  return { o: [1000 * eye[0], -1000 * eye[1], 1000 * eye[2]], d: [d[0], -d[1], d[2]] };
}

/** The test of Möller and Trumbore; infinitely far when the ray misses. */
function distanceTo([p0, p1, p2]: [Vec, Vec, Vec], { o, d }: Ray): number {
  const [e1, e2, s] = [less(p1, p0), less(p2, p0), less(o, p0)];
  const [h, q] = [cross(d, e2), cross(s, e1)];
  const det = dot3(e1, h);
  if (Math.abs(det) < TINY) return Infinity;
  const [u, v, t] = [dot3(s, h) / det, dot3(d, q) / det, dot3(e2, q) / det];
  return u >= 0 && v >= 0 && u + v <= 1 && t > 1 ? t : Infinity;
}

export function arch3dPick(faces: readonly Face[], ray: Ray): { face: Face; t: number } | undefined {
  let nearest: { face: Face; t: number } | undefined;
  for (const face of faces) {
    for (const triangle of cornersOfTriangles(face)) {
      const t = distanceTo(triangle, ray);
      if (t < (nearest?.t ?? Infinity)) nearest = { face, t };
    }
  }
  return nearest;
}

const onPlan = ({ o, d }: Ray, k: number): Pt => [o[0] + d[0] * k, o[1] + d[1] * k];

export const arch3dOnFloor = (ray: Ray, z: number): Pt => onPlan(ray, (z - ray.o[2]) / (ray.d[2] || TINY));

/** How far along the wall the ray meets its upright plane. */
export function arch3dOnWall(ray: Ray, wall: Wall): number {
  const n = archNormal(wall);
  const k = dot(minus(wall.a, onPlan(ray, 0)), n) / (dot([ray.d[0], ray.d[1]], n) || TINY);
  return dot(minus(onPlan(ray, k), wall.a), archDir(wall));
}

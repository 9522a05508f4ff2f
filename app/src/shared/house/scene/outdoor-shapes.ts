/*
 * Builds what stands on the plot, in the same kit coordinates as the indoor pieces, with heights
 * counted from the ground. Trees and bushes share one routine that stacks cones along a profile
 * given in shares, so a single profile fits plants of every size. The parking place adds a car
 * only where there is room, and the gate and the wicket are one shape at two widths.
 */
import { through } from '../drawings/figure.ts';
import { bushesIn } from '../furniture.ts';
import type { Pt } from '../model.ts';
import type { Kit, Shapes } from './face.ts';

/** A crown's tiers, each as shares of its radius and of its height. */
const TREE_TIERS = through(0.55, 0.42, 0.95, 0.56, 1, 0.7, 0.82, 0.84, 0.45, 0.95, 0, 1);
const BUSH_TIERS = through(0.7, 0, 1, 0.35, 0.85, 0.7, 0.35, 0.95, 0, 1);

function crown(
  { cone }: Kit,
  centre: Pt,
  tiers: Pt[],
  [radius, height]: Pt,
  mats: [string, string],
  sides: number,
  twist: number,
) {
  for (const [i, [r1, z1]] of tiers.slice(1).entries()) {
    // The slice dropped the first tier, so index i is the tier below the current one. Six tiers
    // make five cones, each starting at the radius where the last one ended, and the final radius
    // of 0 closes the top.
    const [r0, z0] = tiers[i] as Pt;
    const look = { sides, cap: false, turn: twist * i };
    cone(centre, r0 * radius, r1 * radius, z0 * height, z1 * height, mats[i % 2 ? 1 : 0], look);
  }
}

function arch3dGateParts({ box, x0, x1, y0, y1 }: Kit): void {
  for (const left of [x0, x1 - 120]) box(left, y0, left + 120, y1, 0, 2000, 'post');
  box(x0 + 140, -25, x1 - 140, 25, 100, 1800, 'fence_profile');
}

function car({ box }: Kit, width: number, length: number): void {
  const side = width / 2;
  const end = length / 2;
  const road = 50;
  for (const top of [650 - end, end - 950]) {
    for (const left of [-side - 10, side - 220])
      box(left, top, left + 230, top + 650, road, road + 650, 'black');
  }
  box(-side, -end, side, end, road + 280, road + 900, 'car');
  box(80 - side, 0.28 * length - end, side - 80, end - 0.18 * length, road + 900, road + 1420, 'carglass');
  box(110 - side, 0.3 * length - end, side - 110, end - 0.2 * length, road + 1420, road + 1460, 'car');
}

export const OUTDOOR_SHAPES: Shapes = {
  tree(kit) {
    const height = Math.max(3500, 1.6 * kit.w);
    // The trunk ends at 0.42 of the height, the share at which the lowest tier of the crown
    // begins; change both together.
    kit.cone([0, 0], 150, 110, 0, 0.42 * height, 'trunk', { sides: 7 });
    crown(kit, [0, 0], TREE_TIERS, [kit.w / 2, height], ['leaf', 'leaf2'], 11, 0.3);
  },
  bush(kit) {
    const radius = Math.min(kit.w, kit.d) / 2;
    for (const centre of bushesIn(kit))
      crown(kit, centre, BUSH_TIERS, [radius, Math.min(1400, 1.5 * radius)], ['bush', 'leaf'], 9, 0.4);
  },
  flowerbed({ cone, full, w, d, x0, y0 }) {
    const [columns, rows] = [Math.max(2, Math.round(w / 350)), Math.max(1, Math.round(d / 350))];
    full(0, 140, 'soil');
    for (let i = 0; i < columns; i++) {
      for (let j = 0; j < rows; j++) {
        const centre: Pt = [x0 + ((i + 0.5) * w) / columns, y0 + ((j + 0.5) * d) / rows];
        // Every third diagonal gets the second colour.
        cone(centre, 110, 60, 140, 380, (i + j) % 3 ? 'flower' : 'flower2', { sides: 6 });
      }
    }
  },
  lawn: ({ full }) => full(0, 25, 'grass'),
  path: ({ full }) => full(0, 45, 'paver'),
  terrace: ({ full }) => full(0, 180, 'deck'),
  pond({ box, full, x0, x1, y0, y1 }) {
    full(0, 40, 'stone');
    box(x0 + 150, y0 + 150, x1 - 150, y1 - 150, 40, 50, 'water');
  },
  parking(kit) {
    // Leaves 200 free beside the car and 300 at each end: a place of 2500 by 5300 holds the full
    // 1850 by 4600. Below 1600 by 3600 it stays empty.
    const [width, length] = [Math.min(1850, kit.w - 400), Math.min(4600, kit.d - 600)];
    kit.full(0, 50, 'asphalt');
    if (width >= 1200 && length >= 3000) car(kit, width, length);
  },
  gate: arch3dGateParts,
  wicket: arch3dGateParts,
  gazebo({ tent, full, legs, w, d, h, x0, x1, y0, y1 }) {
    full(0, 150, 'deck');
    legs(x0 + 100, y0 + 100, x1 - 100, y1 - 100, h, 130, 'wood');
    // The rise follows the shorter side, so a long roof does not grow taller.
    tent(1.12 * w, 1.12 * d, h, h + 0.35 * Math.min(w, d), 'roof');
  },
  shed({ box, tent, full, w, d, h, y1 }) {
    full(0, 0.8 * h, 'wood');
    box(-450, y1, 450, y1 + 20, 0, 1950, 'wood2');
    tent(1.1 * w, 1.1 * d, 0.8 * h, 1.15 * h, 'roof');
  },
  bbq({ full }) {
    full(0, 800, 'wall_brick');
    full(800, 830, 'black');
  },
  bench({ box, legs, x0, x1, y0, y1 }) {
    box(x0, y0 + 80, x1, y1, 400, 450, 'wood');
    legs(x0 + 60, y0 + 80, x1 - 60, y1, 400, 60, 'metal');
    box(x0, y0, x1, y0 + 50, 450, 850, 'wood');
  },
};

import { archInPoly, times } from './geometry.ts';
import { type Box, type Item, type Pt, type Room, rowOf } from './model.ts';

type ItemGroup = 'furniture' | 'plumbing' | 'elec' | 'vent' | 'heat' | 'site';

export interface ItemKind {
  readonly group: ItemGroup;
  readonly w: number;
  readonly d: number;
  /** 0 for a flat sign. */
  readonly h: number;
}

/** In the order of the tool buttons. Electric and air signs are larger than life, to be seen on a plan. */
export const ARCH_FURN: Readonly<Record<string, ItemKind>> = {
  bed: { group: 'furniture', w: 1600, d: 2000, h: 500 },
  sofa: { group: 'furniture', w: 2000, d: 900, h: 800 },
  table: { group: 'furniture', w: 1200, d: 800, h: 750 },
  chair: { group: 'furniture', w: 450, d: 450, h: 900 },
  wardrobe: { group: 'furniture', w: 1200, d: 600, h: 2100 },
  desk: { group: 'furniture', w: 1200, d: 600, h: 750 },
  kitchen: { group: 'furniture', w: 2400, d: 600, h: 900 },
  stove: { group: 'furniture', w: 600, d: 600, h: 900 },
  fridge: { group: 'furniture', w: 600, d: 650, h: 1800 },
  toilet: { group: 'plumbing', w: 400, d: 700, h: 750 },
  sink: { group: 'plumbing', w: 600, d: 450, h: 850 },
  bath: { group: 'plumbing', w: 1700, d: 750, h: 600 },
  shower: { group: 'plumbing', w: 900, d: 900, h: 2000 },
  washer: { group: 'plumbing', w: 600, d: 600, h: 850 },
  socket: { group: 'elec', w: 250, d: 250, h: 0 },
  switch: { group: 'elec', w: 250, d: 250, h: 0 },
  light: { group: 'elec', w: 400, d: 400, h: 0 },
  panel: { group: 'elec', w: 400, d: 200, h: 0 },
  hood: { group: 'vent', w: 600, d: 500, h: 0 },
  grille: { group: 'vent', w: 300, d: 200, h: 0 },
  radiator: { group: 'heat', w: 1000, d: 150, h: 0 },
  boiler: { group: 'heat', w: 450, d: 350, h: 0 },
  tree: { group: 'site', w: 3000, d: 3000, h: 0 },
  bush: { group: 'site', w: 1200, d: 1200, h: 0 },
  flowerbed: { group: 'site', w: 2000, d: 1000, h: 0 },
  lawn: { group: 'site', w: 5000, d: 5000, h: 0 },
  path: { group: 'site', w: 1000, d: 4000, h: 0 },
  parking: { group: 'site', w: 3000, d: 5500, h: 0 },
  terrace: { group: 'site', w: 4000, d: 3000, h: 0 },
  gate: { group: 'site', w: 4000, d: 200, h: 0 },
  wicket: { group: 'site', w: 1000, d: 200, h: 0 },
  gazebo: { group: 'site', w: 3000, d: 3000, h: 2500 },
  shed: { group: 'site', w: 3000, d: 4000, h: 2500 },
  pond: { group: 'site', w: 3000, d: 2000, h: 0 },
  bbq: { group: 'site', w: 1200, d: 600, h: 900 },
  bench: { group: 'site', w: 1500, d: 500, h: 450 },
};

export const ARCH_FURN_MIN = 200;
export const ARCH_FURN_MAX = 20_000;

export const archKindOf = (kind: unknown): ItemKind | undefined => rowOf(ARCH_FURN, kind);

/** Of the plot's things these may stand in a pavilion or a sauna, too. */
export const ARCH_IN_PAVILION: readonly unknown[] = ['bench', 'bbq'];

/** They lie on the ground, and follow its fall. */
export const ARCH_GROUND_COVERS: readonly string[] = ['lawn', 'path', 'parking', 'flowerbed', 'pond'];

/** Whether an item belongs to the plot, not to the house. */
export const isOfPlot = (
  { kind, x, y }: Pick<Item, 'kind' | 'x' | 'y'>,
  rooms: readonly Pick<Room, 'pts'>[],
) =>
  archKindOf(kind)?.group === 'site' &&
  !(ARCH_IN_PAVILION.includes(kind) && rooms.some(({ pts }) => archInPoly(pts, [x, y])));

export const isGate = ({ kind }: { readonly kind?: unknown }): boolean =>
  kind === 'gate' || kind === 'wicket';

/** The middles of its bushes, around its own: a long one is a hedge. */
export function bushesIn({ w, d }: Pick<Item, 'w' | 'd'>): Pt[] {
  const length = Math.max(w, d);
  const count = Math.round(length / Math.min(w, d));
  return times(count, (i) => {
    const at = ((i + 0.5) / count - 0.5) * length;
    return w > d ? [at, 0] : [0, at];
  });
}

/** The item's footprint on the plan. */
export function archItemRect({ x, y, w, d, rot }: Item): Box {
  const [alongX, alongY] = rot % 180 ? [d, w] : [w, d];
  return { x0: x - alongX / 2, y0: y - alongY / 2, x1: x + alongX / 2, y1: y + alongY / 2 };
}

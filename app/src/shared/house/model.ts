// A house as its file holds it. Lengths are millimetres; x runs right, y down, and the top of the plan is north.

export type Pt = [number, number];
export type Turn = 0 | 90 | 180 | 270;

export interface Box {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** The body reaches half the thickness `t` to each side of the axis from `a` to `b`. */
export interface Wall {
  id: string;
  a: Pt;
  b: Pt;
  t: number;
  ext: boolean;
}

export interface Opening {
  id: string;
  wall: string;
  kind: 'door' | 'window';
  /** From the wall's end `a` to the opening's middle. */
  at: number;
  w: number;
  h: number;
  sill: number;
}

export interface Room {
  id: string;
  name: string;
  pts: Pt[];
  floor?: string;
  ceiling?: string;
  walls?: string;
  warm?: true;
}

export type StairKind = 'straight' | 'l' | 'u' | 'spiral';

/** `x` and `y` are the top-left corner of the stair's frame after its rotation. */
export interface Stair {
  id: string;
  kind: StairKind;
  x: number;
  y: number;
  w: number;
  l: number;
  l2: number;
  rot: Turn;
}

/** `x` and `y` are the centre; at rotation 0 the back faces the top of the plan. */
export interface Item {
  id: string;
  kind: string;
  x: number;
  y: number;
  w: number;
  d: number;
  rot: Turn;
}

export interface Level {
  id: string;
  name: string;
  height: number;
  walls: Wall[];
  openings: Opening[];
  rooms: Room[];
  stairs: Stair[];
  items: Item[];
}

interface Site {
  w: number;
  h: number;
  fall: number;
  fallDir: string;
  plinth: number;
  setback: number;
  fence: string;
  well?: Pt;
  septic?: Pt;
}

/** By the estimate's item codes. */
export type Prices = Record<string, { price: number; note: string }>;

export interface HouseModel {
  app: 'varnolt-arch';
  version: 1;
  name: string;
  region: string;
  currency: string;
  site: Site;
  levels: Level[];
  roof: { type: string; ridge: string; pitch: number; overhang: number; cover: string; insulT: number };
  foundation: { type: string; depth: number; w: number; slabT: number; pileStep: number };
  build: {
    walls: { material: string };
    floors: { type: string };
    openings: { frame: string };
    util: { baths: number; water: string; sewer: string; heat: string; floorHeat: string; vent: string };
    facade: { insul: string; insulT: number; finish: string };
    interior: { walls: string; floor: string; ceiling: string };
    /** The stages that the estimate leaves out. */
    off: string[];
  };
  prices: Prices;
  /** Those of the materials that were chosen before, by variant; under '' stand those of the main kinds. */
  otherPrices?: Record<string, Prices>;
  variants: Record<string, string>;
  layoutName?: string;
  alts?: { name: string; levels: Level[] }[];
}

/** Each kind of element, and the list of a level that holds it. */
export const ARCH_LISTS = {
  wall: 'walls',
  open: 'openings',
  room: 'rooms',
  stair: 'stairs',
  item: 'items',
} as const;
export type ElementType = keyof typeof ARCH_LISTS;

/** What a face in 3D or a shape on a facade belongs to. */
export type Owner = { type: ElementType; id: string; lv: number } | { type: 'roof' };

export const ARCH_MAX = {
  levels: 6,
  walls: 400,
  openings: 400,
  rooms: 200,
  pts: 64,
  stairs: 10,
  items: 300,
  alts: 5,
  prices: 200,
} as const;

export const ARCH_REACH = 1_000_000;
export const ARCH_PRICE_MAX = 1_000_000_000;
export const ARCH_CURRENCY = '₽';
const ARCH_ID_RE = /^[A-Za-z0-9_-]{1,24}$/;
export const ARCH_TURNS: readonly Turn[] = [0, 90, 180, 270];

/** A wall at least this thick bears load; a thinner one is a partition. */
export const ARCH_THIN = 200;

/** The finishes that one room may have instead of the house's. */
export const ARCH_ROOM_FIN = {
  floor: ['laminate', 'tile', 'parquet'],
  ceiling: ['stretch', 'paint', 'gkl'],
  walls: ['paint', 'wallpaper', 'tile'],
} as const;
export const ARCH_ROOM_SURFACES = ['floor', 'ceiling', 'walls'] as const;

export const archNum = (value: unknown, lo: number, hi: number): value is number =>
  typeof value === 'number' && value >= lo && value <= hi;

export const archCoord = (value: unknown): value is number => archNum(value, -ARCH_REACH, ARCH_REACH);

export const archPt = (value: unknown): value is Pt =>
  Array.isArray(value) && value.length === 2 && value.every(archCoord);

export const archText = (value: unknown, max: number): string =>
  typeof value === 'string' ? value.slice(0, max) : '';

export const archId = (value: unknown): value is string =>
  typeof value === 'string' && ARCH_ID_RE.test(value);

/** A table's own row: "constructor" in a file is no key of any table. */
export const rowOf = <T>(table: Readonly<Record<string, T>>, key: unknown): T | undefined =>
  typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined;

export const archIsHouseFile = (path: string): boolean => /\.arch\.json$/i.test(path);

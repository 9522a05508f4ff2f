// The nine stages of building and their settings: the reader, the panels and the agents' rule all follow this table.
import { isRecord } from '../values.ts';
import { archNum, type HouseModel } from './model.ts';

/**
 * The order counts, as archFields lists the fields stage by stage in it. Because of `as const` the
 * names also make up the Stage type, so a stage added here won't compile until ARCH_SETUP has an
 * entry for it.
 */
export const ARCH_STAGES = [
  'site',
  'foundation',
  'walls',
  'floors',
  'roof',
  'openings',
  'utilities',
  'facade',
  'interior',
] as const;
export type Stage = (typeof ARCH_STAGES)[number];

interface Field {
  /** The dotted path in the model and in the file. */
  readonly p: string;
  /** When the editors show the field; a hidden one keeps its value. */
  readonly when?: (house: HouseModel) => boolean;
}
export interface ChoiceField extends Field {
  /** The main kinds, the default first. */
  readonly opt: readonly [string, ...string[]];
}
export interface NumberField extends Field {
  /**
   * All three are in model units, not in the shown unit: site.w with [5000, 500_000, 20_000] and a
   * scale of 1000 reads as 5 to 500 m, and 20 m by default.
   */
  readonly num: readonly [least: number, most: number, usual: number];
  readonly unit: 'm' | 'mm' | 'deg' | 'pcs';
  /** Model units in one shown unit. */
  readonly scale?: number;
}
export type SetupField = ChoiceField | NumberField;

const founded = (type: string) => (house: HouseModel) => house.foundation.type === type;
const isPitched = (house: HouseModel) => house.roof.type !== 'flat';
/**
 * Goes with archInsulation, which counts no insulation on a frame, whatever the facade's fields
 * still hold.
 */
const isSolid = (house: HouseModel) => house.build.walls.material !== 'frame';

/**
 * The paths are plain strings, so the compiler doesn't notice one that no longer fits HouseModel.
 * The first of `opt` and the last of `num` are what archSetupValue falls back to, so moving them
 * changes a default.
 */
export const ARCH_SETUP: Readonly<Record<Stage, readonly SetupField[]>> = {
  site: [
    { p: 'site.w', num: [5000, 500_000, 20_000], unit: 'm', scale: 1000 },
    { p: 'site.h', num: [5000, 500_000, 25_000], unit: 'm', scale: 1000 },
    { p: 'site.fall', num: [0, 10_000, 0], unit: 'mm' },
    { p: 'site.fallDir', opt: ['s', 'n', 'e', 'w'], when: (house) => house.site.fall > 0 },
    { p: 'site.plinth', num: [0, 1500, 500], unit: 'mm' },
    { p: 'site.setback', num: [0, 10_000, 3000], unit: 'm', scale: 1000 },
    { p: 'site.fence', opt: ['none', 'profile', 'wood', 'mesh', 'brick'] },
  ],
  foundation: [
    { p: 'foundation.type', opt: ['strip', 'slab', 'piles'] },
    { p: 'foundation.depth', num: [300, 3000, 1500], unit: 'mm', when: founded('strip') },
    { p: 'foundation.w', num: [200, 1200, 500], unit: 'mm', when: founded('strip') },
    { p: 'foundation.slabT', num: [150, 600, 300], unit: 'mm', when: founded('slab') },
    { p: 'foundation.pileStep', num: [1000, 3500, 2000], unit: 'mm', when: founded('piles') },
  ],
  walls: [{ p: 'build.walls.material', opt: ['gasblock', 'ceramic', 'brick', 'timber', 'frame'] }],
  floors: [{ p: 'build.floors.type', opt: ['rc', 'hollow', 'timber'] }],
  roof: [
    { p: 'roof.type', opt: ['gable', 'hip', 'flat'] },
    {
      p: 'roof.ridge',
      opt: ['longerSide', 'eastWest', 'northSouth'],
      // Narrower than isPitched: a hip roof has a pitch and a cover to set, but no ridge
      // direction.
      when: (house) => house.roof.type === 'gable',
    },
    { p: 'roof.pitch', num: [5, 60, 30], unit: 'deg', when: isPitched },
    { p: 'roof.overhang', num: [0, 1500, 500], unit: 'mm' },
    { p: 'roof.cover', opt: ['metal', 'soft', 'profile', 'seam'], when: isPitched },
    { p: 'roof.insulT', num: [0, 400, 200], unit: 'mm' },
  ],
  openings: [{ p: 'build.openings.frame', opt: ['pvc', 'wood', 'alu'] }],
  utilities: [
    { p: 'build.util.baths', num: [0, 10, 1], unit: 'pcs' },
    { p: 'build.util.water', opt: ['well', 'central'] },
    { p: 'build.util.sewer', opt: ['septic', 'central'] },
    { p: 'build.util.heat', opt: ['gas', 'electric', 'solid', 'none'] },
    {
      p: 'build.util.floorHeat',
      opt: ['baths', 'all', 'no'],
      when: (house) => house.build.util.heat !== 'none',
    },
    { p: 'build.util.vent', opt: ['natural', 'recovery'] },
  ],
  facade: [
    { p: 'build.facade.insul', opt: ['none', 'mineral', 'eps'], when: isSolid },
    {
      p: 'build.facade.insulT',
      num: [50, 200, 100],
      unit: 'mm',
      // Both conditions are needed: a hidden field keeps its value, so a frame may still hold
      // 'mineral' and would show a thickness if only `insul` were asked.
      when: (house) => isSolid(house) && house.build.facade.insul !== 'none',
    },
    { p: 'build.facade.finish', opt: ['plaster', 'brick', 'siding', 'none'] },
  ],
  interior: [
    { p: 'build.interior.walls', opt: ['paint', 'wallpaper'] },
    { p: 'build.interior.floor', opt: ['laminate', 'tile', 'parquet'] },
    { p: 'build.interior.ceiling', opt: ['stretch', 'paint', 'gkl'] },
  ],
};

export const archFields = (): SetupField[] => ARCH_STAGES.flatMap((stage) => ARCH_SETUP[stage]);

export const archFieldDef = (path: string): SetupField | undefined =>
  archFields().find(({ p }) => p === path);

/**
 * Goes down key by key; from the first step that is no record the answer is undefined, so a path
 * through an absent part needs no check beforehand.
 */
export const archGet = (record: unknown, path: string): unknown =>
  path.split('.').reduce((step, key) => (isRecord(step) ? step[key] : undefined), record);

/**
 * Changes the record in place. A path without a dot skips the loop and is set on the record
 * itself.
 */
export function archPut(record: object, path: string, value: unknown): void {
  const keys = path.split('.');
  let step = record as Record<string, unknown>;
  for (const key of keys.slice(0, -1)) {
    // What is no record, be it absent or a plain value, gives way to an empty one, so that the
    // next key has something to be set on. A plain value in the way is lost.
    if (!isRecord(step[key])) step[key] = {};
    step = step[key] as Record<string, unknown>;
  }
  // Splitting gives at least one key, so the fallback only satisfies the type.
  step[keys.at(-1) ?? path] = value;
}

/** The value when the field may hold it, else the field's default. */
export function archSetupValue(field: SetupField, value: unknown): string | number {
  if ('opt' in field) return field.opt.find((kind) => kind === value) ?? field.opt[0];
  const [least, most, usual] = field.num;
  // A number that archNum refuses isn't moved to the nearest limit: if 4000 is refused for site.w,
  // the answer is 20 000 and not 5000.
  return archNum(value, least, most) ? value : usual;
}

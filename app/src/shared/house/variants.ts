// A choice field always holds a main kind, by which things are counted. A finer choice stands beside it in `variants`.
import { archIsWork } from './estimate/item-codes.ts';
import { type HouseModel, type Prices, rowOf } from './model.ts';
import { archFieldDef, archGet, archPut, type ChoiceField } from './setup.ts';

/** For each field, its variants with the main kind that each counts as. */
export const ARCH_MORE: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  'foundation.type': {
    stripFbs: 'strip',
    stripShallow: 'strip',
    ush: 'slab',
    bored: 'piles',
    screw: 'piles',
    tise: 'piles',
    column: 'piles',
  },
  'build.walls.material': {
    foamblock: 'gasblock',
    polyconcrete: 'gasblock',
    arbolit: 'gasblock',
    claycrete: 'gasblock',
    cinder: 'gasblock',
    silicateBlock: 'gasblock',
    silicate: 'brick',
    clinker: 'brick',
    glulam: 'timber',
    log: 'timber',
    handlog: 'timber',
    sip: 'frame',
    lstk: 'frame',
    halfTimber: 'frame',
  },
  'build.floors.type': {
    ribbed: 'rc',
    deck: 'rc',
    prefabMono: 'hollow',
    ibeam: 'timber',
    glulamBeams: 'timber',
  },
  'roof.type': { halfHip: 'hip', tent: 'hip', mansard: 'gable' },
  'roof.cover': {
    ceramicTile: 'metal',
    cementTile: 'metal',
    composite: 'metal',
    slateStone: 'metal',
    copper: 'seam',
    slate: 'profile',
    ondulin: 'profile',
  },
  'build.openings.frame': { pvcTriple: 'pvc', woodAlu: 'wood', warmAlu: 'alu', panoramic: 'alu' },
  'build.util.water': { sandWell: 'well', dugWell: 'well', tank: 'well' },
  'build.util.sewer': { station: 'septic', rings: 'septic', cesspool: 'septic' },
  'build.util.heat': {
    gasHolder: 'gas',
    heatPump: 'electric',
    airHeat: 'electric',
    pellet: 'solid',
    diesel: 'solid',
    stove: 'solid',
  },
  'build.util.vent': { mechExhaust: 'natural', supply: 'recovery' },
  'build.facade.insul': { xps: 'eps', pir: 'eps', glasswool: 'mineral', ecowool: 'mineral' },
  'build.facade.finish': {
    fiberCement: 'siding',
    planken: 'siding',
    blockhouse: 'siding',
    metalSiding: 'siding',
    ventPorcelain: 'siding',
    hpl: 'siding',
    stone: 'plaster',
    clinkerTile: 'plaster',
  },
  'build.interior.walls': {
    decorPlaster: 'paint',
    microcement: 'paint',
    panels: 'wallpaper',
    woodLining: 'wallpaper',
  },
  'build.interior.floor': {
    engineered: 'parquet',
    massive: 'parquet',
    vinyl: 'laminate',
    linoleum: 'laminate',
    cork: 'laminate',
    carpet: 'laminate',
    porcelain: 'tile',
    selfLevel: 'tile',
  },
  'build.interior.ceiling': { woodLining: 'gkl', suspended: 'gkl', rack: 'gkl' },
};

/** The estimate's items that carry a field's variant in their name. */
const ARCH_ITEM_FIELD: Readonly<Record<string, readonly string[]>> = {
  'build.walls.material': ['block', 'ceramic', 'brick', 'timber', 'osb', 'w_masonry', 'w_frame'],
  'foundation.type': ['concrete', 'pile'],
  'build.floors.type': ['slabConcrete', 'hollow', 'beams'],
  'roof.cover': ['cover_metal', 'cover_soft', 'cover_profile', 'cover_seam'],
  'build.openings.frame': ['window_pvc', 'window_wood', 'window_alu'],
  'build.util.water': ['well'],
  'build.util.sewer': ['septic'],
  'build.util.heat': ['boiler_gas', 'boiler_electric', 'boiler_solid'],
  'build.util.vent': ['recuperator'],
  'build.facade.insul': ['facadeInsul_mineral', 'facadeInsul_eps'],
  'build.facade.finish': ['facadePlaster', 'facingBrick', 'siding'],
  'build.interior.walls': ['wallPaint', 'wallpaper'],
  'build.interior.floor': ['floor_laminate', 'floor_tile', 'floor_parquet'],
  'build.interior.ceiling': ['ceil_stretch', 'ceil_paint', 'ceil_gkl'],
};

export const ARCH_CUSTOM_MAX = 60;

/** A variant in the person's own words, cleaned; the empty text when the value is none. */
export function archCustomText(value: unknown): string {
  const text = typeof value === 'string' ? value.trim() : '';
  // Trimming comes first, so a line break at the end does no harm, but one inside makes the whole
  // text empty. The limit counts UTF-16 units and cuts longer texts without an error.
  return [...text].some((sign) => sign < ' ') ? '' : text.slice(0, ARCH_CUSTOM_MAX);
}

/** The main kinds of a field and its catalogue, in the order of a list. */
export function archKnownChoices(path: string): string[] {
  const field = archFieldDef(path);
  // Empty for an unknown path and for a field that holds a number or the like instead of a choice.
  return field && 'opt' in field ? [...field.opt, ...Object.keys(ARCH_MORE[path] ?? {})] : [];
}

/**
 * Tries the main kinds, then the catalogue, then the person's own words. For the walls `gasblock`
 * gives only a kind, `foamblock` gives the kind `gasblock` with itself as variant, and `cob` only
 * a variant. What is no text, or an empty one, gives neither.
 */
function recognised(field: ChoiceField, value: unknown): { kind?: string; variant?: string } {
  const main = field.opt.find((kind) => kind === value);
  if (main) return { kind: main };
  const kind = rowOf(ARCH_MORE[field.p] ?? {}, value);
  if (kind) return { kind, variant: String(value) };
  const own = archCustomText(value);
  return own ? { variant: own } : {};
}

export function archChoiceParse(field: ChoiceField, raw: unknown, variant: unknown, house: HouseModel): void {
  const [inField, beside] = [recognised(field, raw), recognised(field, variant)];
  // The field's own value decides the kind, then what the variant counts as, then the first
  // option, so there is a kind whatever came in.
  const kind = inField.kind ?? beside.kind ?? field.opt[0];
  // The other way round than for the kind: the value beside goes first. With `cob` in the field
  // and `log` beside it, the kind is `timber` and the variant `log`.
  const finer = beside.variant ?? inField.variant;
  archPut(house, field.p, kind);
  // A variant can equal the kind when it came with spaces around it: ` gasblock ` is no exact main
  // kind, but trimmed it says the same and isn't stored.
  if (finer && finer !== kind) house.variants[field.p] = finer;
}

/**
 * With `||` an empty variant also falls back to the main kind.
 */
export const archVariant = (house: HouseModel, path: string): string =>
  house.variants[path] || String(archGet(house, path));

/** A finer material starts without a price. That of the one before waits until it is chosen again; the work's stays. */
export function archChoose(house: HouseModel, path: string, value: string): void {
  const field = archFieldDef(path);
  if (!field || !('opt' in field)) return;
  // Own words have no main kind, so the present one stays: `cob` chosen in a brick house still
  // counts as `brick`.
  const kind = recognised(field, value).kind ?? archGet(house, path);
  archPut(house, path, kind);
  // The empty text stands for the plain main kind. From `gasblock` to `brick` both are empty, so
  // the prices stay; from `gasblock` to `foamblock` they change.
  const [before, now] = [house.variants[path] ?? '', value === kind ? '' : value];
  if (now) house.variants[path] = now;
  else delete house.variants[path];
  if (before !== now) changePrices(house, path, before, now);
}

/**
 * Swaps the prices of one field's materials. Say `block` is a material at 100 and `foamblock` is
 * chosen after `gasblock`: the 100 waits under the empty key and `block` has no price. Choosing
 * `gasblock` again brings the 100 back.
 */
function changePrices(house: HouseModel, path: string, before: string, now: string): void {
  const waiting = new Map(Object.entries(house.otherPrices ?? {}));
  // Starts from what already waits, because the lists are keyed by variant and not by field: the
  // one under the empty key can hold prices of several fields. A new list there would lose the
  // others.
  const [kept, back] = [{ ...waiting.get(before) }, { ...waiting.get(now) }];
  // Touches this field's items only. A field without any, such as `roof.type`, moves no prices.
  for (const code of ARCH_ITEM_FIELD[path] ?? []) {
    if (archIsWork(code)) continue;
    const [old, price] = [house.prices[code], back[code]];
    delete house.prices[code];
    // What comes back must stop waiting, or the same price would stand in both places.
    delete back[code];
    if (old) kept[code] = old;
    if (price) house.prices[code] = price;
  }
  // The two keys must differ, as `archChoose` makes sure: with equal ones the second `set` would
  // replace the first, and the prices just put aside would be gone.
  archKeepPrices(house, [...waiting.set(before, kept).set(now, back)]);
}

/** Most houses have none, and then no such entry. */
export function archKeepPrices(house: HouseModel, lists: readonly [string, Prices][]): void {
  // Lists that gave back their last price are dropped here, so that empty ones don't pile up.
  const priced = lists.filter(([, prices]) => Object.keys(prices).length > 0);
  if (priced.length > 0) house.otherPrices = Object.fromEntries(priced);
  else delete house.otherPrices;
}

/** The field whose variant stands in an item's name. */
export const archFieldOfItem = (code: string): string | undefined =>
  Object.keys(ARCH_ITEM_FIELD).find((path) => ARCH_ITEM_FIELD[path]?.includes(code));

// How each material key looks. The colours are those of the materials in life, not of the interface.
import { rowOf } from '../model.ts';
import type { TextureSet } from './paint.ts';

/** With `painted` the colour tints the set only until a photo of it has arrived. */
export type Textured = { readonly set: TextureSet; readonly tint?: 'always' | 'painted' };
/**
 * A surface in one even colour, without a picture. A textured row leaves its roughness and
 * metalness to its set in ARCH3D_SETS, so a smooth one has to state both itself. The three kinds
 * of look carry no tag: `set`, `roughness` or `glass` tells them apart, and a row should hold just
 * one of these. An `opacity` is for a surface that is partly see-through without being glass, as
 * the mesh of a fence at 0.5.
 */
type Smooth = { readonly roughness: number; readonly metalness: number; readonly opacity?: number };
/** `glass` is the opacity of a transparent material. */
type Look = { readonly colour: string } & (Textured | Smooth | { readonly glass: number });

/**
 * The part of a key before the first underscore has a meaning: `wall`, `roof` and `floor` also
 * lend their colour to variants that have no row, so renaming one of them changes those too. The
 * rows without a tint use brick, wood_floor, tile, bark, paver or deck, whose painters bring their
 * own colours. Plaster, concrete, metal_roof, tiles_roof, fabric and paint are painted in greys,
 * and there the tint supplies the colour. `satisfies` checks every row while keeping the exact
 * keys, so `ARCH3D_MAT.inner` is known to exist.
 */
const ARCH3D_MAT = {
  wall: { colour: '#d9d4c9', set: 'plaster', tint: 'always' },
  wall_plaster: { colour: '#e8e2d6', set: 'plaster', tint: 'always' },
  wall_brick: { colour: '#a5553f', set: 'brick' },
  wall_siding: { colour: '#cdbf9f', set: 'siding', tint: 'always' },
  wall_none: { colour: '#c4c4bf', set: 'concrete', tint: 'always' },
  wall_planken: { colour: '#b9895a', set: 'siding', tint: 'always' },
  wall_blockhouse: { colour: '#c08f5c', set: 'siding', tint: 'always' },
  wall_metalSiding: { colour: '#8f9aa3', set: 'metal_roof', tint: 'always' },
  wall_fiberCement: { colour: '#b9b7b0', set: 'plaster', tint: 'always' },
  wall_ventPorcelain: { colour: '#8d8f92', set: 'tile', tint: 'always' },
  inner: { colour: '#f1eee8', set: 'paint', tint: 'always' },
  door: { colour: '#8a6242', set: 'deck', tint: 'always' },
  ground: { colour: '#7f9f69', set: 'grass', tint: 'always' },
  roof: { colour: '#6b4a45', set: 'tiles_roof', tint: 'always' },
  roof_metal: { colour: '#7a2e2a', set: 'metal_roof', tint: 'always' },
  roof_soft: { colour: '#4a4f45', set: 'tiles_roof', tint: 'always' },
  roof_profile: { colour: '#5a6470', set: 'metal_roof', tint: 'always' },
  roof_seam: { colour: '#6b7075', set: 'metal_roof', tint: 'always' },
  roof_flat: { colour: '#55585c', set: 'concrete', tint: 'always' },
  roof_ceramicTile: { colour: '#a8553a', set: 'tiles_roof', tint: 'painted' },
  roof_cementTile: { colour: '#7d5f55', set: 'tiles_roof', tint: 'always' },
  roof_composite: { colour: '#5c4a44', set: 'tiles_roof', tint: 'always' },
  roof_slateStone: { colour: '#4d5357', set: 'tiles_roof', tint: 'always' },
  roof_copper: { colour: '#9a6a42', set: 'metal_roof', tint: 'always' },
  roof_slate: { colour: '#8f9391', set: 'tiles_roof', tint: 'always' },
  roof_ondulin: { colour: '#6d3b36', set: 'tiles_roof', tint: 'always' },
  floor: { colour: '#cdb693', set: 'wood_floor' },
  floor_laminate: { colour: '#c79a63', set: 'wood_floor' },
  floor_tile: { colour: '#cfd3d6', set: 'tile' },
  floor_parquet: { colour: '#a8703d', set: 'wood_floor', tint: 'always' },
  glass: { colour: '#4f6b7d', glass: 0.32 },
  frame: { colour: '#f1f0ec', roughness: 0.35, metalness: 0 },
  frame_door: { colour: '#5a3d2a', set: 'deck', tint: 'always' },
  grass_far: { colour: '#6f8f58', set: 'grass', tint: 'always' },
  wood: { colour: '#9a6b45', set: 'deck', tint: 'always' },
  wood2: { colour: '#c9a77c', set: 'wood_floor', tint: 'always' },
  linen: { colour: '#eeeae2', set: 'fabric', tint: 'always' },
  fabric: { colour: '#6f7d8c', set: 'fabric', tint: 'always' },
  fabric2: { colour: '#7d8a98', set: 'fabric', tint: 'always' },
  metal: { colour: '#8e9399', roughness: 0.3, metalness: 0.9 },
  dark: { colour: '#3a3a3c', roughness: 0.6, metalness: 0 },
  black: { colour: '#1f2022', roughness: 0.5, metalness: 0.1 },
  white: { colour: '#f3f3f1', roughness: 0.18, metalness: 0 },
  cabinet: { colour: '#e9e4da', set: 'paint', tint: 'always' },
  counter: { colour: '#7b7670', set: 'concrete', tint: 'always' },
  water: { colour: '#4f86a6', roughness: 0.03, metalness: 0 },
  trunk: { colour: '#5b4332', set: 'bark' },
  leaf: { colour: '#4f7a3a', set: 'leaves', tint: 'always' },
  leaf2: { colour: '#5f8a44', set: 'leaves', tint: 'always' },
  bush: { colour: '#47703a', set: 'leaves', tint: 'always' },
  soil: { colour: '#5a4434', set: 'concrete', tint: 'always' },
  flower: { colour: '#c8506a', roughness: 0.7, metalness: 0 },
  flower2: { colour: '#e3b23c', roughness: 0.8, metalness: 0 },
  grass: { colour: '#7aa35e', set: 'grass', tint: 'always' },
  paver: { colour: '#a9a397', set: 'paver' },
  asphalt: { colour: '#4b4d50', set: 'concrete', tint: 'always' },
  deck: { colour: '#a3774f', set: 'deck' },
  stone: { colour: '#8d8a84', set: 'concrete', tint: 'always' },
  car: { colour: '#b8bec6', roughness: 0.25, metalness: 0.7 },
  carglass: { colour: '#2c3640', glass: 0.85 },
  post: { colour: '#4d5054', roughness: 0.5, metalness: 0.6 },
  fence_profile: { colour: '#5f6e62', set: 'metal_roof', tint: 'always' },
  fence_wood: { colour: '#8a6440', set: 'siding', tint: 'always' },
  fence_mesh: { colour: '#7e868c', roughness: 0.4, metalness: 0.8, opacity: 0.5 },
  plinth: { colour: '#8b8984', set: 'concrete', tint: 'always' },
} satisfies Record<string, Look>;

/** The metres that one tile of a set covers, and its surface. */
export const ARCH3D_SETS: Readonly<
  Record<TextureSet, { tile: number; roughness: number; metalness: number }>
> = {
  brick: { tile: 1.2, roughness: 0.9, metalness: 0 },
  plaster: { tile: 2, roughness: 0.95, metalness: 0 },
  siding: { tile: 1.6, roughness: 0.8, metalness: 0 },
  tiles_roof: { tile: 1.6, roughness: 0.75, metalness: 0 },
  metal_roof: { tile: 1.2, roughness: 0.5, metalness: 0.25 },
  concrete: { tile: 2, roughness: 0.9, metalness: 0 },
  wood_floor: { tile: 2, roughness: 0.55, metalness: 0 },
  tile: { tile: 1.2, roughness: 0.3, metalness: 0 },
  grass: { tile: 3, roughness: 1, metalness: 0 },
  paver: { tile: 1.5, roughness: 0.85, metalness: 0 },
  deck: { tile: 2, roughness: 0.7, metalness: 0 },
  bark: { tile: 1, roughness: 0.95, metalness: 0 },
  fabric: { tile: 0.6, roughness: 0.95, metalness: 0 },
  paint: { tile: 2, roughness: 0.85, metalness: 0 },
  leaves: { tile: 1.2, roughness: 0.85, metalness: 0 },
};

/** A key without a row of its own is smooth, in the colour of its family: the part before the underscore. */
export function arch3dLook(key: string): Look {
  // Only the text before the first underscore counts: `roof_a_b` belongs to `roof`. The key may
  // come from a saved house and be any text, so the lookup goes through `rowOf` and not through a
  // plain index, which would find `constructor` on the object's prototype. A family without a row,
  // such as `fence`, ends at `inner`, so there is a colour in every case.
  const family = rowOf<Look>(ARCH3D_MAT, key.split('_')[0]) ?? ARCH3D_MAT.inner;
  // A row of the key's own wins and is given whole, with its set, tint or glass. Otherwise the
  // family lends nothing but its colour: an unknown `roof_x` becomes plain #6b4a45 with no pattern
  // of tiles, and an unknown `glass_x` becomes opaque #4f6b7d. An untinted row therefore still
  // needs a sensible colour, because its variants may show it. The result is never undefined, and
  // callers need no fallback.
  return rowOf<Look>(ARCH3D_MAT, key) ?? { colour: family.colour, roughness: 0.8, metalness: 0 };
}

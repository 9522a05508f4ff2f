// Each set is painted once for the window. Photos of it, where the application has some, replace the painting.
import { CanvasTexture, RepeatWrapping, SRGBColorSpace, type Texture, TextureLoader } from 'three';
import {
  ARCH3D_TEX_PX,
  arch3dNormal,
  arch3dPaint,
  type TextureSet,
} from '../../../shared/house/scene/paint.ts';

/** The sets that have photos, parted by slashes; the build fills it in. Asking for the others would fill the console with errors. */
declare const ARCH3D_PHOTO_SETS: string;

interface Textures {
  map: Texture;
  normalMap: Texture;
  roughMap: Texture | null;
  isPainted: boolean;
  /** Called whenever a map was replaced. */
  readonly waiters: Set<() => void>;
}

const arch3dTexCache = new Map<TextureSet, Textures>();

function painted(pixels: Uint8ClampedArray<ArrayBuffer>): Texture {
  const canvas = Object.assign(document.createElement('canvas'), {
    width: ARCH3D_TEX_PX,
    height: ARCH3D_TEX_PX,
  });
  canvas.getContext('2d')?.putImageData(new ImageData(pixels, ARCH3D_TEX_PX), 0, 0);
  return new CanvasTexture(canvas);
}

export function arch3dTextures(set: TextureSet, anisotropy: number): Textures {
  const known = arch3dTexCache.get(set);
  if (known) return known;
  const tiled = (texture: Texture, isColour = false) =>
    Object.assign(
      texture,
      { wrapS: RepeatWrapping, wrapT: RepeatWrapping, anisotropy },
      isColour && { colorSpace: SRGBColorSpace },
    );
  const { pixels, heights } = arch3dPaint(set);
  const normalMap = tiled(painted(arch3dNormal(heights, set === 'grass' ? 1.5 : 3)));
  const record: Textures = {
    map: tiled(painted(pixels), true),
    normalMap,
    roughMap: null,
    isPainted: true,
    waiters: new Set(),
  };
  const photo = (name: string, take: (texture: Texture) => void) =>
    new TextureLoader().load(`assets/arch3d/${set}/${name}.jpg`, (texture) => {
      take(tiled(texture, name === 'color'));
      for (const waiter of record.waiters) waiter();
    });
  if (ARCH3D_PHOTO_SETS.split('/').includes(set))
    photo('color', (map) => {
      Object.assign(record, { map, isPainted: false });
      photo('normal', (texture) => Object.assign(record, { normalMap: texture }));
      photo('rough', (texture) => Object.assign(record, { roughMap: texture }));
    });
  arch3dTexCache.set(set, record);
  return record;
}

import { Color, DoubleSide, MeshPhysicalMaterial, MeshStandardMaterial, SRGBColorSpace } from 'three';
import { ARCH3D_SETS, arch3dLook, type Textured } from '../../../shared/house/scene/looks.ts';
import { arch3dTextures } from './textures.ts';

/** No material key can be this one: those hold no control character. */
export const SELECTED = '\nselected';

export interface Material {
  readonly material: MeshStandardMaterial;
  /** The metres that one tile of its texture covers. */
  readonly tile: number;
}

/** A canvas reads every colour notation that the page does. */
function accentOf(view: Element): Color {
  const pen = document.createElement('canvas').getContext('2d');
  if (!pen) return new Color('#808080');
  pen.fillStyle = '#808080';
  pen.fillStyle = getComputedStyle(view).getPropertyValue('--accent');
  pen.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0] = pen.getImageData(0, 0, 1, 1).data;
  return new Color().setRGB(red / 255, green / 255, blue / 255, SRGBColorSpace);
}

interface MaterialDeps {
  readonly view: Element;
  readonly anisotropy: number;
  /** A photo has arrived. */
  onChange(): void;
}

/** The materials of one scene, each made at its first use. */
export function createMaterials({ view, anisotropy, onChange }: MaterialDeps) {
  const made = new Map<string, Material>();
  const releases: (() => void)[] = [];

  function textured({ set, tint }: Textured, colour: string): Material {
    const maps = arch3dTextures(set, anisotropy);
    const { tile, roughness, metalness } = ARCH3D_SETS[set];
    const material = new MeshStandardMaterial({ metalness });
    const apply = () => {
      const color = tint === 'always' || (tint && maps.isPainted) ? colour : '#ffffff';
      const { map, normalMap, roughMap } = maps;
      material.setValues({
        color,
        map,
        normalMap,
        roughnessMap: roughMap,
        roughness: roughMap ? 1 : roughness,
      });
      material.needsUpdate = true;
      onChange();
    };
    apply();
    maps.waiters.add(apply);
    releases.push(() => {
      maps.waiters.delete(apply);
      // The pictures stay; only their hold on this scene's renderer goes.
      for (const texture of [maps.map, maps.normalMap, maps.roughMap]) texture?.dispose();
    });
    return { material, tile };
  }

  function arch3dMaterial(key: string): Material {
    if (key === SELECTED)
      return { material: new MeshStandardMaterial({ emissiveIntensity: 0.25, roughness: 0.6 }), tile: 2 };
    const look = arch3dLook(key);
    if ('set' in look) return textured(look, look.colour);
    if ('glass' in look) {
      const clear = {
        roughness: 0.04,
        metalness: 0,
        transparent: true,
        envMapIntensity: 1.6,
        depthWrite: false,
      };
      return {
        material: new MeshPhysicalMaterial({ color: look.colour, opacity: look.glass, ...clear }),
        tile: 2,
      };
    }
    const { colour: color, roughness, metalness, opacity = 1 } = look;
    return {
      material: new MeshStandardMaterial({ color, roughness, metalness, opacity, transparent: opacity < 1 }),
      tile: 2,
    };
  }

  return {
    of(key: string): Material {
      const record = made.get(key) ?? arch3dMaterial(key);
      record.material.side = DoubleSide;
      // The theme may be another one than when the material was made.
      if (key === SELECTED) {
        const color = accentOf(view);
        record.material.setValues({ color, emissive: color });
      }
      made.set(key, record);
      return record;
    },
    release(): void {
      for (const release of releases) release();
      for (const { material } of made.values()) material.dispose();
    },
  };
}

// The sky, its light and the sun. The library's axes have y up; those of the scene have z up.
import {
  DirectionalLight,
  Fog,
  PMREMGenerator,
  Scene,
  Vector3,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from 'three';
import { Sky } from 'three/addons/objects/Sky.js';
import type { HouseModel } from '../../../shared/house/model.ts';
import { arch3dExtents } from '../../../shared/house/scene/camera.ts';
import type { Vec } from '../../../shared/house/scene/face.ts';

/** From the south-east, about 36° above the horizon. */
const ARCH3D_LIGHT: Vec = [0.45, -0.7, 0.6];
const AIR = {
  turbidity: 3,
  rayleigh: 1.2,
  mieCoefficient: 0.004,
  mieDirectionalG: 0.8,
  cloudCoverage: 0.35,
  cloudDensity: 0.5,
};

/**
 * Turns a quarter about the x axis, as the meshes' group in scene.ts does: [3, 5, 2] becomes (3,
 * 2, -5), so light, camera and house stay aligned.
 */
export const yUp = ([x, y, z]: Vec): Vector3 => new Vector3(x, z, -y);

function makeSky(): Sky {
  const sky = new Sky();
  sky.scale.setScalar(5000);
  for (const [name, value] of Object.entries({ ...AIR, sunPosition: yUp(ARCH3D_LIGHT).normalize() })) {
    // A name without a uniform in the sky's material is skipped, not added.
    const uniform = sky.material.uniforms[name];
    if (uniform) uniform.value = value;
  }
  return sky;
}

export function createDaylight(renderer: WebGLRenderer, scene: Scene, shadowPixels: number) {
  const sky = makeSky();
  // An object has one parent in three, so baking the visible sky would take it out of `scene`.
  const bakedSky = makeSky();
  const sun = new DirectionalLight('#fff2df', 4);
  let skyLight: WebGLRenderTarget | undefined;
  sun.castShadow = true;
  sun.shadow.mapSize.setScalar(shadowPixels);
  Object.assign(sun.shadow, { bias: -0.0004, normalBias: 0.03, radius: 3 });
  // The target must be in the scene too, or moving it in aimAt would not turn the light.
  scene.add(sky, sun, sun.target);
  scene.fog = new Fog('#b9c9d8', 260, 1600);
  scene.environmentIntensity = 0.22;
  return {
    /** Again after a lost context: the sky's light exists only there. */
    bake(): void {
      const generator = new PMREMGenerator(renderer);
      skyLight?.dispose();
      skyLight = generator.fromScene(new Scene().add(bakedSky));
      scene.environment = skyLight.texture;
      generator.dispose();
    },
    aimAt(house: HouseModel): void {
      // Half the longer side plus a margin: a site of 20 000 by 20 000 gives 10 + 6 = 16. The sun
      // then stands 32 from the centre, and its shadow box is 32 wide and reaches 64 deep.
      const span = Math.max(house.site.w, house.site.h) / 2000 + 6;
      sun.target.position.copy(yUp([...arch3dExtents(house).centre, 0]));
      sun.position.copy(sun.target.position).add(yUp(ARCH3D_LIGHT).setLength(2 * span));
      const reach = { left: -span, right: span, bottom: -span, top: span, near: 0.5, far: 4 * span };
      Object.assign(sun.shadow.camera, reach).updateProjectionMatrix();
    },
    release(): void {
      for (const { geometry, material } of [sky, bakedSky])
        for (const part of [geometry, material]) part.dispose();
      skyLight?.dispose();
      sun.dispose();
    },
  };
}

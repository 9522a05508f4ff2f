// Faces become one mesh for each material, and are drawn on demand. The 3D library loads with this module.
import {
  ACESFilmicToneMapping,
  BufferAttribute,
  BufferGeometry,
  Group,
  Mesh,
  PCFShadowMap,
  PerspectiveCamera,
  Scene,
  WebGLRenderer,
} from 'three';
import { EffectComposer } from 'three/addons/postprocessing/EffectComposer.js';
import { FXAAPass } from 'three/addons/postprocessing/FXAAPass.js';
import { GTAOPass } from 'three/addons/postprocessing/GTAOPass.js';
import { OutputPass } from 'three/addons/postprocessing/OutputPass.js';
import { RenderPass } from 'three/addons/postprocessing/RenderPass.js';
import type { HouseModel } from '../../../shared/house/model.ts';
import { ARCH3D_FOV, arch3dCam, type Camera } from '../../../shared/house/scene/camera.ts';
import type { Face } from '../../../shared/house/scene/face.ts';
import { arch3dGeometry } from '../../../shared/house/scene/triangles.ts';
import { el } from '../../base/el.ts';
import { appZoom } from '../../base/elements.ts';
import { createDaylight, yUp } from './daylight.ts';
import { createMaterials, type Material, SELECTED } from './materials.ts';

const CLEAR = ['glass', 'carglass'];
const SHADOWLESS = [...CLEAR, 'grass_far', 'ground', 'grass', 'paver', 'deck', 'water'];
const FAR = 3000;

function meshOf(key: string, faces: readonly Face[], { material, tile }: Material): Mesh {
  const { positions, normals, uvs } = arch3dGeometry(faces, tile);
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(positions, 3))
    .setAttribute('normal', new BufferAttribute(normals, 3))
    .setAttribute('uv', new BufferAttribute(uvs, 2));
  const shadows = {
    receiveShadow: true,
    castShadow: !SHADOWLESS.includes(key),
    renderOrder: Number(CLEAR.includes(key)),
  };
  return Object.assign(new Mesh(geometry, material), shadows);
}

/** Without a graphics card the browser draws on the processor, and says so in the renderer's name. */
function isWithoutCard(renderer: WebGLRenderer): boolean {
  const context = renderer.getContext();
  const names = context.getExtension('WEBGL_debug_renderer_info');
  const name = names ? String(context.getParameter(names.UNMASKED_RENDERER_WEBGL)) : '';
  return /swiftshader|llvmpipe|softpipe|software|basic render/i.test(name);
}

function createScene() {
  const canvas = el('canvas', '');
  const renderer = new WebGLRenderer({ canvas });
  const isSlow = isWithoutCard(renderer);
  let askDraw = () => {};
  Object.assign(renderer, { toneMapping: ACESFilmicToneMapping, toneMappingExposure: 0.6 });
  // Shadows change with the house, not with the camera.
  Object.assign(renderer.shadowMap, { enabled: true, type: PCFShadowMap, autoUpdate: false });
  const scene = new Scene();
  const meshes = new Group().rotateX(-Math.PI / 2);
  const camera = new PerspectiveCamera((ARCH3D_FOV * 180) / Math.PI, 1, 0.1, FAR);
  const daylight = createDaylight(renderer, scene.add(meshes), isSlow ? 1024 : 4096);
  const materials = createMaterials({
    view: canvas,
    anisotropy: renderer.capabilities.getMaxAnisotropy(),
    onChange: () => askDraw(),
  });
  const composer = new EffectComposer(renderer);
  const occlusion = new GTAOPass(scene, camera, 1, 1);
  occlusion.updateGtaoMaterial({ radius: 0.6, distanceExponent: 1.5, thickness: 1, scale: 1.2 });
  // Edges are smoothed afterwards: without a graphics card, multisampling is slow and lets hidden faces show as dotted seams.
  for (const pass of [new RenderPass(scene, camera), occlusion, new OutputPass(), new FXAAPass()])
    composer.addPass(pass);
  let size = '';
  let isLit = false;

  canvas.addEventListener('webglcontextrestored', () => {
    isLit = false;
    renderer.shadowMap.needsUpdate = true;
    askDraw();
  });

  function clear(): void {
    for (const mesh of meshes.children) (mesh as Mesh).geometry.dispose();
    meshes.clear();
  }

  function fit(width: number, height: number): void {
    const page = canvas.ownerDocument;
    const ratio = Math.min(2, (page.defaultView?.devicePixelRatio || 1) * appZoom(page));
    if (size === `${width} ${height} ${ratio}`) return;
    size = `${width} ${height} ${ratio}`;
    const pixels = [Math.round(width * ratio), Math.round(height * ratio)] as const;
    renderer.setSize(...pixels, false);
    composer.setSize(...pixels);
  }

  return {
    canvas,
    isLost: () => renderer.getContext().isContextLost(),
    /** `draw` is called whenever the picture is out of date by itself. */
    handTo(draw: () => void): void {
      askDraw = draw;
    },
    remesh(house: HouseModel, faces: readonly Face[], isSelected: (face: Face) => boolean): void {
      const byKey = new Map<string, Face[]>();
      for (const face of faces) {
        const key = isSelected(face) ? SELECTED : face.mat;
        if (!byKey.get(key)?.push(face)) byKey.set(key, [face]);
      }
      clear();
      for (const [key, own] of byKey) meshes.add(meshOf(key, own, materials.of(key)));
      daylight.aimAt(house);
      renderer.shadowMap.needsUpdate = true;
    },
    /** A draft leaves the occlusion pass out, and so does a slow machine. Answers whether nothing is left out for later. */
    draw(view: Camera, isDraft: boolean): boolean {
      const [width, height] = [canvas.clientWidth, canvas.clientHeight];
      if (!width || !height) return true;
      fit(width, height);
      if (!isLit) daylight.bake();
      isLit = true;
      camera.position.copy(yUp(arch3dCam(view).eye));
      camera.lookAt(yUp(view.target));
      // The near plane goes with the distance, or floors and lawns would flicker through each other from afar.
      const lens = { aspect: width / height, near: Math.max(0.1, view.dist / 50), far: 4 * view.dist + FAR };
      Object.assign(camera, lens).updateProjectionMatrix();
      occlusion.enabled = !isDraft && !isSlow;
      composer.render();
      return isSlow || !isDraft;
    },
    /** The house goes; the shaders, which cost the most, stay for the next one. */
    empty(): void {
      askDraw = () => {};
      clear();
      // A window of its own takes what stands in it along when it closes.
      document.adoptNode(canvas);
    },
    release(): void {
      clear();
      materials.release();
      daylight.release();
      for (const part of [...composer.passes, composer, renderer]) part.dispose();
      renderer.forceContextLoss();
    },
  };
}

export type HouseScene = ReturnType<typeof createScene>;

/** What the last closed view left. The page may hold few contexts, so there is never more than one to spare. */
let spare: HouseScene | undefined;

/** Throws where no 3D context can be made. */
export function takeScene(draw: () => void): HouseScene {
  if (spare?.isLost()) {
    spare.release();
    spare = undefined;
  }
  const scene = spare ?? createScene();
  spare = undefined;
  scene.handTo(draw);
  return scene;
}

export function leaveScene(scene: HouseScene): void {
  scene.empty();
  if (spare) scene.release();
  else spare = scene;
}

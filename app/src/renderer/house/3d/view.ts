// The 3D tab: the picture, the bar that opens the house up, and the properties beside them.
import { arch3dFirstView, arch3dFollow } from '../../../shared/house/scene/camera.ts';
import type { Face } from '../../../shared/house/scene/face.ts';
import { arch3dFaces, archLevelsShown } from '../../../shared/house/scene/faces.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sizeWatch } from '../../base/size-watch.ts';
import { archButton } from '../controls.ts';
import { archEditWrap } from '../panels/edit-wrap.ts';
import { refill } from '../refill.ts';
import { type ArchSheetState, type ArchView, archIsSelected } from '../sheet-state.ts';
import { archLevelName } from '../show.ts';
import { arch3dEdit } from './pointer.ts';
import type { HouseScene } from './scene.ts';

/** The fine picture follows the quick one when nothing has moved for this long. */
const REST_MS = 150;

type Shown = NonNullable<ArchSheetState['v3']>;

function barButtons(sheet: ArchSheetState, v3: Shown): HTMLElement[] {
  const { levels } = sheet.m;
  const shown = archLevelsShown(sheet.m, v3);
  const show = (wanted: Partial<Shown>) => {
    Object.assign(v3, wanted);
    sheet.redraw();
  };
  const roofLook = {
    text: t('arch.3d.roof'),
    hint: t('arch.3d.roof.hint'),
    on: v3.roof && shown === levels.length,
  };
  const upto = levels.map((level, lv) => {
    const look = { text: archLevelName(level, lv), hint: t('arch.3d.upto'), on: shown === lv + 1 };
    // The top level is stored as 0, not as its number. With two levels, the lower button sets 1
    // and takes the roof off; the upper one sets 0 and leaves the roof as it was.
    const pick = () => show(lv + 1 === sheet.m.levels.length ? { upto: 0 } : { upto: lv + 1, roof: false });
    return archButton(`level ${lv}`, 'arch-level', look, pick);
  });
  // A roof that is asked for brings the levels under it along.
  const flipRoof = () => show(v3.roof ? { roof: false } : { roof: true, upto: 0 });
  return [archButton('roof', 'arch-level', roofLook, flipRoof), ...(levels.length > 1 ? upto : [])];
}

export const arch3dView: ArchView = (sheet, signal) => {
  // Kept on the sheet, so a view opened again finds its camera. The pointer code changes this same
  // camera object in place.
  sheet.v3 ??= { roof: true, upto: 0, camera: arch3dFirstView(sheet.m) };
  const { v3 } = sheet;
  const bar = el('div', 'pick small arch-3d-bar');
  const view = el('div', 'pane arch-3d', bar, el('div', 'stage-hint arch-3d-hint', t('arch.3dHint')));
  const { root, fillPanel } = archEditWrap(sheet, view);
  let scene: HouseScene | undefined;
  let faces: readonly Face[] = [];
  let [isStale, isHeld] = [true, false];
  /** The window whose next frame is awaited: the view may have moved to another one since. */
  let awaited: Window | null = null;
  let rest = 0;

  // Each call starts the wait anew. `ariaBusy` doubles as the mark that a fine picture is still
  // owed; while the pointer is down none is drawn.
  function awaitRest(): void {
    window.clearTimeout(rest);
    if (isHeld || !view.ariaBusy) return;
    rest = window.setTimeout(() => {
      // The awaited frame calls awaitRest itself.
      if (awaited) return;
      scene?.draw(v3.camera, false);
      view.ariaBusy = null;
    }, REST_MS);
  }

  function draw(): void {
    const own = view.ownerDocument.defaultView;
    view.ariaBusy = 'true';
    // One frame for each window is enough, however many calls come before it. Until the scene has
    // loaded only the busy mark is set; start asks again.
    if (awaited === own || !scene) return;
    awaited = own;
    own?.requestAnimationFrame(() => {
      if (isStale && scene) {
        faces = arch3dFaces(sheet.m, v3);
        // Selected faces get a material of their own, so a change of selection needs new meshes
        // too.
        scene.remesh(sheet.m, faces, ({ ref }) => archIsSelected(sheet, ref));
      }
      [isStale, awaited] = [false, null];
      // True when the draft left nothing out, as on a slow machine; awaitRest then has nothing to
      // do.
      if (scene?.draw(v3.camera, true)) view.ariaBusy = null;
      awaitRest();
    });
  }

  function remesh(): void {
    isStale = true;
    draw();
  }

  async function start(): Promise<void> {
    const { leaveScene, takeScene } = await import('./scene.ts');
    // An abort during the import would never reach the listener below, and the scene would not be
    // handed back.
    if (signal.aborted) return;
    const taken = takeScene(draw);
    const { canvas } = taken;
    scene = taken;
    view.prepend(canvas);
    signal.addEventListener('abort', () => {
      // Cleared first: a frame or timer still pending must not draw on a scene that the next view
      // may hold.
      scene = undefined;
      leaveScene(taken);
    });
    const hold = (isDown: boolean) => {
      isHeld = isDown;
      awaitRest();
    };
    // `faces` is a function because each new mesh replaces the array; picking must use the faces
    // last drawn.
    arch3dEdit(sheet, { canvas, camera: v3.camera, faces: () => faces, remesh, draw, hold }, signal);
    remesh();
  }

  const watch = sizeWatch(draw);
  watch.observe(view);
  signal.addEventListener('abort', () => watch.disconnect());
  // Reached when the module fails to load or no 3D context can be made. The message takes the
  // place of the properties as well.
  start().catch(() => root.replaceChildren(el('div', 'pane', el('p', 'empty-state', t('arch.no3d')))));
  return {
    root,
    redraw() {
      arch3dFollow(v3.camera, sheet.m);
      // The bar is empty until the first redraw. Its buttons end in sheet.redraw, and are made
      // anew here to show what is on.
      refill(bar, barButtons(sheet, v3));
      fillPanel();
      remesh();
    },
  };
};

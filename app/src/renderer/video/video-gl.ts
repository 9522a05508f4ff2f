// Styles can't show a clip's tint, curve, LUT or chroma key. For such a clip the monitor's player plays on
// unseen, and a canvas over it shows its frames graded. The crop is a mask on whichever of the two is seen.
import './video-live.css';
import {
  type GradeFx,
  gradeCropOn,
  gradeNeedsGl,
  gradeParseCube,
  type Lut,
} from '../../shared/video/video-grade.ts';
import { type GradeDrawer, gradeGl, type Player, pictureSizeOf } from './grade-shader.ts';

/** Without `lut` the file is still being read, or is of no use. */
export type LutCache = Map<string, { readonly lut?: Lut | undefined }>;

/** What the colour view needs of its studio. */
export interface GradeHost {
  readonly dir: string;
  /** An import deletes its names here, so that they are read anew. */
  readonly lutCache: LutCache;
  /** Shows the monitor's current moment again, if the studio and its monitor are still there. */
  redraw(): void;
}

interface GradedClip {
  readonly image: boolean;
  readonly off: boolean;
  readonly fx: GradeFx;
}

/** V1 or one overlay lane of the monitor. The last three fields are this module's. */
export interface GradeLayer {
  readonly video: HTMLVideoElement;
  readonly img: HTMLImageElement;
  gl?: { readonly canvas: HTMLCanvasElement; readonly drawer: GradeDrawer | null };
  glOn?: boolean;
  glClip?: GradedClip | null;
}

const playerOf = (layer: GradeLayer, clip: GradedClip): Player => (clip.image ? layer.img : layer.video);

export async function progLutLoad(host: GradeHost, name: string): Promise<void> {
  const waiting = {};
  host.lutCache.set(name, waiting);
  const answer = await window.sundrel.videoLutText(host.dir, name).catch(() => undefined);
  const lut = answer?.ok && gradeParseCube(answer.text);
  if (!lut || host.lutCache.get(name) !== waiting) return;
  host.lutCache.set(name, { lut });
  host.redraw();
}

/** The mask lies in the element's own box, before its transform: cropped first, then placed, as in the film. */
function progCrop(shown: HTMLElement, media: Player | null, fx: Pick<GradeFx, 'crop'> | null): void {
  if (!media || !fx || !gradeCropOn(fx)) {
    shown.style.clipPath = '';
    return;
  }
  const [W, H] = [shown.offsetWidth || 1, shown.offsetHeight || 1];
  const [w, h] = pictureSizeOf(media);
  const scale = Math.min(W / w, H / h);
  const [across, down] = w && h ? [(w * scale) / W, (h * scale) / H] : [1, 1];
  // In per cent of the box, so that it stays right when the monitor changes its size.
  const inset = (filled: number, cut: number) => `${((1 - filled) * 50 + filled * cut).toFixed(2)}%`;
  const { t, r, b, l } = fx.crop;
  shown.style.clipPath = `inset(${inset(down, t)} ${inset(across, r)} ${inset(down, b)} ${inset(across, l)})`;
}

export function progGradeDraw(host: GradeHost, layer: GradeLayer): void {
  const { gl, glClip: clip } = layer;
  if (!layer.glOn || !gl?.drawer || !clip) return;
  const player = playerOf(layer, clip);
  gl.drawer.draw(player, clip.fx, host.lutCache.get(clip.fx.lut)?.lut);
  const { transform, opacity, filter } = player.style;
  Object.assign(gl.canvas.style, { transform, opacity, filter });
}

function addColourLayer(host: GradeHost, layer: GradeLayer): void {
  const { video, img } = layer;
  const canvas = video.ownerDocument.createElement('canvas');
  canvas.className = `${video.className} vid-prog-gl`;
  video.after(canvas);
  layer.gl = { canvas, drawer: gradeGl(canvas) };
  // A paused frame shows graded after a seek or a load, and masked by the size that the load told.
  const again = () => layer.glOn && progGrade(host, layer, layer.glClip ?? null);
  for (const event of ['seeked', 'loadeddata'])
    video.addEventListener(event, () => {
      again();
      // The frame itself may come a moment after its event.
      video.requestVideoFrameCallback(again);
    });
  img.addEventListener('load', again);
  canvas.addEventListener('webglcontextrestored', again);
}

/** Shows `clip` on the layer with its grade and crop; null for an empty place. */
export function progGrade(host: GradeHost, layer: GradeLayer, given: GradedClip | null): void {
  const clip = given?.off ? null : given;
  const isNeeded = gradeNeedsGl(clip?.fx);
  if (isNeeded && !layer.gl) addColourLayer(host, layer);
  const isOn = isNeeded && !!layer.gl?.drawer;
  layer.glOn = isOn;
  layer.glClip = clip;
  const { video, img, gl } = layer;
  for (const player of [video, img]) player.classList.toggle('is-graded', isOn);
  if (gl) gl.canvas.hidden = !isOn;
  if (clip?.fx.lut && !host.lutCache.has(clip.fx.lut)) void progLutLoad(host, clip.fx.lut);
  progGradeDraw(host, layer);

  const player = clip && playerOf(layer, clip);
  const shown = isOn ? gl?.canvas : player;
  for (const element of [video, img, ...(gl ? [gl.canvas] : [])])
    progCrop(element, element === shown ? player : null, clip?.fx ?? null);
}

/** For a layer whose players are thrown away. */
export const progGradeRelease = (layer: GradeLayer): void => layer.gl?.drawer?.release();

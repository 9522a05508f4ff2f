// What may change from frame to frame of a piece: rotation, scale and place, camera motion, opacity.
import type { ClipFx } from '../../../../shared/montage/record.ts';
import { even } from '../../../../shared/video/numbers.ts';
import { type KfParam, kfExpr, kfHas } from '../../../../shared/video/video-kf.ts';
import { frameFilters, motionExpr, type Place } from '../../../../shared/video/video-motion.ts';
import type { FrameSize, Span } from './film.ts';
import { plainColour, stamp } from './frames.ts';
import { type Chain, type Graph, n, through } from './graph.ts';
import { fieldOf, type PixelFormat } from './look.ts';

type FrameParam = Exclude<KfParam, 'vol'>;

/** A property as an expression of the time `tv`. */
function expressionOf(fx: ClipFx, name: FrameParam, tv: string): string {
  const keys = fx.kf[name];
  return `(${keys ? kfExpr(keys, tv) : n(fx[name])})`;
}

const zoomsOf = (fx: ClipFx): number[] => fx.kf.zoom?.map(([, value]) => value) ?? [fx.zoom];
const isTurned = (fx: ClipFx) => !!fx.rot || kfHas({ fx }, 'rot');
export const isFaded = (fx: ClipFx): boolean => fx.opacity < 100 || kfHas({ fx }, 'opacity');
export const isPlaced = (fx: ClipFx): boolean => isTurned(fx) || zoomsOf(fx).some((zoom) => zoom !== 100);

/** The frame is doubled first, so that a slow move doesn't shake. */
const zoomPan = ({ z, x, y }: Place<string>, part: Span, { w, h, fps }: FrameSize): string[] => [
  `scale=${2 * w}:${2 * h}`,
  `zoompan=z='${z}':x='${x}':y='${y}':d=1:s=${w}x${h}:fps=${fps}`,
  ...stamp(part.start, fps),
];

/** Rotation, scale and place. `picture` fills the film's frame in an RGB format, and so does the result. */
export function withPlace(
  graph: Graph,
  picture: Chain,
  fx: ClipFx,
  part: Span,
  format: PixelFormat,
  size: FrameSize,
): Chain {
  if (!isPlaced(fx)) return picture;
  const { w, h, fps } = size;
  const field = fieldOf(format);
  const shrinks = zoomsOf(fx).some((zoom) => zoom < 100);
  const grows = zoomsOf(fx).some((zoom) => zoom > 100);
  const isKeyed = (['zoom', 'px', 'py'] as const).some((name) => kfHas({ fx }, name));
  // A small turned picture shows its corners, so it is turned on a canvas that holds them.
  const diagonal = even(Math.hypot(w, h));
  const canvas = shrinks && isTurned(fx) ? { w: diagonal, h: diagonal, fps } : size;

  let chain = picture;
  if (isTurned(fx)) {
    const angle = `${expressionOf(fx, 'rot', 't')}*PI/180`;
    chain = through(chain, `rotate='${angle}':ow=${canvas.w}:oh=${canvas.h}:fillcolor=${field}`);
  }
  if (!isKeyed && canvas === size) return through(chain, ...frameFilters({ ...fx, rot: 0 }, w, h, field));

  if (grows) {
    const at = (name: FrameParam) => `${expressionOf(fx, name, `((on+${part.start})/${fps})`)}/100`;
    const x = `(iw-iw/zoom)/2*(1+${at('px')}*${n(w / canvas.w)})`;
    const y = `(ih-ih/zoom)/2*(1+${at('py')}*${n(h / canvas.h)})`;
    chain = through(chain, ...zoomPan({ z: at('zoom'), x, y }, part, canvas));
  }
  if (!shrinks) return chain;
  // zoompan stops at 100 %: below that the picture is scaled and laid on an empty field.
  const z = `min(1,${expressionOf(fx, 'zoom', 't')}/100)`;
  const small = through(chain, 'format=gbrap', `scale=w='${canvas.w}*${z}':h='${canvas.h}*${z}':eval=frame`);
  const x = `(W-w)/2+W*(1-${z})*${expressionOf(fx, 'px', 't')}/200`;
  const y = `(H-h)/2+H*(1-${z})*${expressionOf(fx, 'py', 't')}/200`;
  return graph.join([plainColour(field, format, part, size), small], `overlay=x='${x}':y='${y}':format=gbrp`);
}

/** The camera's motion over a piece of `frames` frames. */
export function motionFilters(fx: ClipFx, frames: number, part: Span, size: FrameSize): string[] {
  const motion = motionExpr(fx.move, fx.moveAmt, frames, `(on+${part.start})`);
  return motion ? zoomPan(motion, part, size) : [];
}

/**
 * On V1 the colour fades towards the black field; a layer becomes transparent. With keyframes commands set the opacity
 * frame by frame, which costs a tenth of working out every pixel with `geq`.
 */
export function opacityFilters(graph: Graph, fx: ClipFx, format: PixelFormat): string[] {
  if (!isFaded(fx)) return [];
  const channels = format === 'gbrap' ? ['aa'] : ['rr', 'gg', 'bb'];
  const target = `colorchannelmixer@${graph.fresh('opacity')}`;
  const filter = `${target}=${channels.map((channel) => `${channel}=${n(fx.opacity / 100)}`).join(':')}`;
  if (!kfHas({ fx }, 'opacity')) return [filter];
  const share = `clip(${expressionOf(fx, 'opacity', 'T')}/100,0,1)`;
  const orders = channels.map((channel) => `[expr] ${target} ${channel} '${share}'`);
  return [`sendcmd=f=${graph.file('txt', `0 ${orders.join(', ')};`)}`, filter];
}

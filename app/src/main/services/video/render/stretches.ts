// ffmpeg keeps the frames of every input and filter until its run ends, and a reversal holds all its frames
// at once. So a film with many or heavy pieces is made in stretches that each fit the same memory.
import { common, type Film, isReversed, lengthOf, meets, type Span } from './film.ts';
import { type Segment, segmentsOf } from './main-lane.ts';
import { isFaded, isPlaced } from './place.ts';
import type { RenderPicture, RenderSource } from './render-spec.ts';

/** Counted in plain pieces of a 1080p film. The encoder takes as much again as all of them. */
const STRETCH_WEIGHT = 20;
const FULL_HD = 1920 * 1080;
const PIECE_BYTES = 35e6;
const REVERSED_BYTES = 500e6;

type Load = Span & { readonly weight: number; readonly alone?: boolean };

/** A phone's 4K video takes four times as much as its 1080p, and HDR, with its finer colours, twice as much again. */
const sourceWeight = ({ video }: RenderSource) =>
  video ? Math.max(1, (video.width * video.height) / FULL_HD) * (video.matrix === 'bt2020' ? 2 : 1) : 1;

const pieceWeight = (piece: RenderPicture) => {
  const { fx } = piece;
  return sourceWeight(piece) + (isPlaced(fx) ? 3 : 0) + (fx.move ? 2 : 0) + (fx.pip ? 1 : 0);
};

function segmentLoads(film: Film, segment: Segment): Load[] {
  const clips = segment.pieces.map((piece) => piece.item).filter((clip) => !clip.off);
  const weight = clips.reduce((sum, clip) => sum + pieceWeight(clip), 0);
  const reversed = film.spec.hideV ? undefined : clips.find(isReversed);
  if (!reversed) return [{ ...segment, weight }];
  const frameBytes = film.w * film.h * (isPlaced(reversed.fx) || isFaded(reversed.fx) ? 3 : 1.5);
  // At most a minute even of a tiny frame. A transition is short, and always made whole.
  const most = Math.min(60 * film.fps, Math.ceil(REVERSED_BYTES / frameBytes));
  const step = segment.pieces.length > 1 ? lengthOf(segment) : most;
  return Array.from({ length: Math.ceil(lengthOf(segment) / step) }, (_, i) => {
    const part = common(segment, { start: segment.start + i * step, end: segment.start + (i + 1) * step });
    return { ...part, weight: weight + (lengthOf(part) * frameBytes) / PIECE_BYTES, alone: i > 0 };
  });
}

export function stretchesOf(film: Film): Span[] {
  const { wanted } = film;
  const loads: Load[] = [
    ...segmentsOf(film).flatMap((segment) => segmentLoads(film, segment)),
    ...film.layers.map((layer) => ({ ...layer, weight: 2 + pieceWeight(layer.item) })),
    ...film.captions.map((caption) => ({ ...caption, weight: 1 })),
  ];
  // A blend turns the whole picture into RGB and back, which the rest of the film is spared.
  const forced = new Set([
    ...film.layers.flatMap((layer) => (layer.item.fx.blend ? [layer.start, layer.end] : [])),
    ...loads.filter((load) => load.alone).map((load) => load.start),
  ]);
  const limit = STRETCH_WEIGHT / Math.max(1, (film.w * film.h) / FULL_HD);
  const weightOf = (span: Span) =>
    loads.reduce((sum, load) => sum + (meets(load, span) ? load.weight : 0), 0);
  const candidates = [...new Set([...forced, ...loads.map((load) => load.start)])]
    .filter((frame) => frame > wanted.start && frame < wanted.end)
    .sort((a, b) => a - b);

  const stretches: Span[] = [];
  let start = wanted.start;
  for (const frame of candidates) {
    if (!forced.has(frame) && weightOf({ start, end: frame + 1 }) <= limit) continue;
    stretches.push({ start, end: frame });
    start = frame;
  }
  return [...stretches, { start, end: wanted.end }];
}

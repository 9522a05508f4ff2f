// The picture of V1: its pieces, the transitions between them and the black of gaps, one after another.
import { pipOverlay } from '../../../../shared/video/video-time.ts';
import { common, type Film, isReversed, lengthOf, meets, type Placed, partOf, type Span } from './film.ts';
import { exactly, plainColour, sourceFrames, stamp } from './frames.ts';
import { type Chain, type Graph, n, through } from './graph.ts';
import { convert, withLook } from './look.ts';
import { isFaded, isPlaced, motionFilters, opacityFilters, withPlace } from './place.ts';
import type { RenderClip } from './render-spec.ts';

/**
 * Turns a range of film frames into one filter chain for the bottom video lane. The pieces'
 * overlaps and gaps are first cut into consecutive segments. Each segment that meets the wanted
 * range then becomes black, one piece's picture or a crossing of two, and the results are joined
 * in order. Spans passed as `part` count from the start of their piece, while `stretch` and
 * segments count film frames.
 */
type Piece = Placed<RenderClip>;

/** Frames that show no piece, one, or the transition between two. */
export interface Segment extends Span {
  readonly pieces: readonly Piece[];
}

/**
 * Each piece proposes a gap before it, an overlap with its predecessor and the frames it has
 * alone; those without length are dropped. With pieces at 0–50 and 40–100 this leaves 0–40, the
 * transition 40–50, and 50–100. The result stays in time order, which the joining relies on, and
 * nothing covers frames after the last piece.
 */
export function segmentsOf({ clips }: Film): Segment[] {
  const segments = clips.flatMap((piece, i): Segment[] => {
    const [before, after] = [clips[i - 1], clips[i + 1]];
    const since = before?.end ?? 0;
    return [
      { start: since, end: piece.start, pieces: [] },
      { start: piece.start, end: since, pieces: before ? [before, piece] : [] },
      {
        start: Math.max(piece.start, since),
        end: Math.min(piece.end, after?.start ?? piece.end),
        pieces: [piece],
      },
    ];
  });
  return segments.filter((segment) => lengthOf(segment) > 0);
}

/** How long a piece fades in and out: each at most half of its `seconds`. */
export const fadesOf = (fadeIn: number, fadeOut: number, seconds: number): string[] =>
  [
    fadeIn ? `t=in:st=0:d=${n(Math.min(fadeIn, seconds / 2))}` : '',
    fadeOut
      ? `t=out:st=${n(seconds - Math.min(fadeOut, seconds / 2))}:d=${n(Math.min(fadeOut, seconds / 2))}`
      : '',
  ].filter(Boolean);

function ownPicture(graph: Graph, film: Film, piece: Piece, part: Span): Chain {
  const clip = piece.item;
  const { fx } = clip;
  // Turning, scaling and fading work on RGB, so only pieces that need them take the detour from
  // the film's own format and back.
  const format = isPlaced(fx) || isFaded(fx) ? 'gbrp' : 'yuv420p';
  const frames = sourceFrames(graph, { ...clip, reversed: isReversed(clip) }, part, film.fps, (picture) =>
    withLook(graph, picture, clip, format, film),
  );
  return through(
    withPlace(graph, frames, fx, part, format, film),
    ...opacityFilters(graph, fx, format),
    ...(format === 'gbrp' ? ['format=gbrp', ...convert('yuv420p')] : []),
    ...motionFilters(fx, lengthOf(piece), part, film),
  );
}

function withPip(graph: Graph, film: Film, picture: Chain, piece: Piece, part: Span): Chain {
  const { pip, fx } = piece.item;
  if (!pip || !fx.pip) return picture;
  const { size, x, y } = pipOverlay(fx.pip, film.w, film.h);
  // The inset plays from its own beginning at normal speed, whatever the piece's speed or
  // direction: under a piece of 60 frames at 30 fps it runs from 0 to 2 seconds.
  const playing = { ...pip, from: 0, to: lengthOf(piece) / film.fps, speed: 1, ramp: 0, reversed: false };
  const layer = sourceFrames(graph, playing, part, film.fps, (frame) =>
    through(frame, ...convert('yuva420p', pip.video, size), 'setsar=1'),
  );
  return graph.join([picture, layer], `overlay=x=${x}:y=${y}`);
}

/** What a piece shows during the film's frames `span`. */
function piecePicture(graph: Graph, film: Film, piece: Piece, span: Span): Chain {
  const { off, fx } = piece.item;
  const part = partOf(piece, span);
  const black = plainColour('black', 'yuv420p', part, film);
  if (off) return black;
  // `hideV` blackens only the main picture and the inset is still laid over it, whereas `off`
  // above removes both.
  const picture = film.spec.hideV ? black : ownPicture(graph, film, piece, part);
  // Timed by the whole piece, not by `part`: in a piece of 2 seconds, a `fadeOut` of 0.5 starts at
  // 1.5.
  const fades = fadesOf(fx.fadeIn, fx.fadeOut, lengthOf(piece) / film.fps).map((fade) => `fade=${fade}`);
  return through(withPip(graph, film, picture, piece, part), 'format=yuv420p', ...fades, 'setsar=1');
}

function segmentPicture(graph: Graph, film: Film, segment: Segment, stretch: Span): Chain {
  const [first, second] = segment.pieces;
  const shown = common(segment, stretch);
  if (!first) return plainColour('black', 'yuv420p', shown, film);
  if (!second) return piecePicture(graph, film, first, shown);
  // A transition can't begin in its middle: it is made whole, and then cut.
  const sides = [first, second].map((piece) =>
    through(piecePicture(graph, film, piece, segment), ...stamp(0, film.fps), `fps=${film.fps}`),
  );
  const transition = `transition=${first.item.tr?.type ?? 'fade'}:duration=${n(lengthOf(segment) / film.fps)}`;
  const { start, end } = partOf(segment, stretch);
  const passing = graph.join(sides, `xfade=${transition}:offset=0`);
  // `end` counts from the segment's start, so the length is fixed before the front is cut off. For
  // a transition at 40–50 and a stretch from 45, ten frames are made and the first five dropped.
  return through(passing, 'format=yuv420p', ...exactly(end), `trim=start_frame=${start}`);
}

/** V1 during the frames `stretch`, with the film's own time. */
export function mainLane(graph: Graph, film: Film, stretch: Span): Chain {
  const pictures = segmentsOf(film)
    .filter((segment) => meets(segment, stretch))
    .map((segment) => through(segmentPicture(graph, film, segment, stretch), ...stamp(0, film.fps)));
  // Joined pictures start at zero; the stretch's first frame is put back so that layers and
  // captions stamped with film time line up.
  return through(graph.join(pictures, `concat=n=${pictures.length}`), ...stamp(stretch.start, film.fps));
}

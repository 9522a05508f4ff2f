// Which frames of its source a piece shows. Any part of a piece can be made by itself, and its frames carry
// the piece's own time, so that every effect is the same wherever a stretch or a range begins.
import { printed } from '../../../../shared/video/numbers.ts';
import { speedPts, speedSrc } from '../../../../shared/video/video-speed.ts';
import { input, PLAIN_FIELDS, PLAIN_FRAMES } from '../../media/media-ffmpeg.ts';
import { type FrameSize, lengthOf, movingSeconds, type Span } from './film.ts';
import { type Chain, type Graph, generated, n, through } from './graph.ts';
import type { RenderSource } from './render-spec.ts';

interface Playing extends RenderSource {
  readonly from: number;
  readonly to: number;
  readonly speed: number;
  readonly ramp: number;
  readonly reversed: boolean;
}

/** A source frame that begins this little after a film frame still counts for it: timestamps are rounded. */
const TOLERANCE = 0.001;

/** Numbers the frames from `first` on. */
export const stamp = (first: number, fps: number): string[] => [`settb=1/${fps}`, `setpts=N+${first}`];

/** Just so many frames: the last one stands when there are fewer. */
export const exactly = (count: number): string[] => [
  `tpad=stop_mode=clone:stop=${count}`,
  `trim=end_frame=${count}`,
];

export const plainColour = (colour: string, format: string, span: Span, { w, h, fps }: FrameSize): Chain =>
  generated(
    `color=c=${colour}:s=${w}x${h}:r=${fps}`,
    `format=${format}`,
    `trim=end_frame=${lengthOf(span)}`,
    ...stamp(span.start, fps),
  );

/** A picture is decoded and prepared once, and then repeated. */
export function stillFrames(
  graph: Graph,
  file: string,
  part: Span,
  fps: number,
  prepare: (picture: Chain) => Chain,
) {
  const opened = input(file);
  // A picture counts as 25 frames a second, by which a faster film of pictures alone would repeat frames.
  const rate = opened[0] === '-f' ? ['-framerate', String(fps)] : [];
  const picture = prepare(through(graph.input([...rate, ...opened], 'v'), 'trim=end_frame=1'));
  return through(picture, ...exactly(lengthOf(part)), ...stamp(part.start, fps));
}

/** The frames `part` of a piece. `prepare` makes each the film's size, before a reversal must hold them all. */
export function sourceFrames(
  graph: Graph,
  piece: Playing,
  part: Span,
  fps: number,
  prepare: (picture: Chain) => Chain,
): Chain {
  const { video, from, to, reversed } = piece;
  if (!video) return stillFrames(graph, piece.file, part, fps, prepare);
  const moving = movingSeconds(piece);
  const passed = (frame: number) => speedSrc(piece, Math.min(frame / fps, moving), moving);
  // From this frame on the picture stands.
  const standing = Math.max(0, Math.ceil(moving * fps - 1e-6) - (reversed ? 1 : 0));
  const [first, last] = [Math.min(part.start, standing), Math.min(part.end - 1, standing)];
  const seek = Math.max(0, (reversed ? to - passed(last) : from + passed(first)) - 2 * TOLERANCE);

  const sinceStart = reversed ? `${n(to - seek - TOLERANCE)}/TB-PTS` : `PTS+${n(seek - from - TOLERANCE)}/TB`;
  const timing = [
    fps > 30 ? PLAIN_FIELDS : PLAIN_FRAMES,
    `trim=end=${n(Math.max(to - TOLERANCE, video.lead + 0.1) - seek)}`,
    // A still screen sends no frames, and a file's picture may end before its sound.
    `tpad=stop_mode=clone:stop_duration=${n(to + 2)}`,
    'settb=AVTB',
    ...speedPts(piece, moving, (value) => printed(value, 10), sinceStart),
    // A reversed part is picked from its last frame to its first, which is the source's own order.
    reversed ? `setpts=${n(last / fps)}/TB-PTS` : `setpts=PTS-${n(first / fps)}/TB`,
    `fps=${fps}:start_time=0:round=up`,
    ...exactly(last - first + 1),
  ];
  // An exact seek would drop the frame that is on show at the asked second.
  const opened = graph.input(
    ['-noaccurate_seek', '-reinit_filter', '0', '-an', '-ss', n(seek), ...input(piece.file)],
    'v',
  );
  const frames = prepare(through(opened, ...timing));
  return through(
    frames,
    ...(reversed ? ['reverse'] : []),
    ...exactly(lengthOf(part)),
    ...stamp(part.start, fps),
  );
}

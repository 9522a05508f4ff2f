// The montage counted in the film's frames. Every start and end is rounded by itself, so no error adds up.
import { layOut } from '../../../../shared/montage/layout.ts';
import { CUT_MIN_SEC } from '../../../../shared/montage/limits.ts';
import { speedRate } from '../../../../shared/video/video-speed.ts';
import type { RenderCaption, RenderClip, RenderLayer, RenderSpec } from './render-spec.ts';

/** The frames from `start` up to, but without, `end`. */
export interface Span {
  readonly start: number;
  readonly end: number;
}
export type Placed<Item> = Span & { readonly item: Item };

export interface FrameSize {
  readonly w: number;
  readonly h: number;
  readonly fps: number;
}

export interface Film extends FrameSize {
  readonly spec: RenderSpec;
  readonly clips: readonly Placed<RenderClip>[];
  readonly layers: readonly Placed<RenderLayer>[];
  readonly captions: readonly Placed<RenderCaption>[];
  /** What goes into the file: all of V1, or the marked range. */
  readonly wanted: Span;
}

export const lengthOf = ({ start, end }: Span): number => end - start;

export const common = (a: Span, b: Span): Span => ({
  start: Math.max(a.start, b.start),
  end: Math.min(a.end, b.end),
});

export const meets = (a: Span, b: Span): boolean => lengthOf(common(a, b)) > 0;

/** The frames that `span` has in common with `piece`, counted from the piece's start. */
export function partOf(piece: Span, span: Span): Span {
  const { start, end } = common(piece, span);
  return { start: start - piece.start, end: end - piece.start };
}

/** A clip's seconds on the timeline without its freeze frame. */
export const movingSeconds = (clip: Pick<RenderClip, 'from' | 'to' | 'speed' | 'ramp'>): number =>
  (clip.to - clip.from) / speedRate(clip);

export const isReversed = (clip: RenderClip): boolean => !!clip.video && clip.fx.rev;

export function filmOf(spec: RenderSpec): Film {
  // An export is made at its own rate at once: converting stretch by stretch would let the picture slide.
  const fps = spec.final?.fps ?? spec.fps;
  const span = (at: number, seconds: number): Span => ({
    start: Math.round(at * fps),
    end: Math.round((at + seconds) * fps),
  });
  const layout = layOut(
    spec.clips,
    (clip) => Math.max(CUT_MIN_SEC, movingSeconds(clip)) + (clip.video ? clip.fx.hold : 0),
  );
  const whole = span(0, layout.total);
  return {
    spec,
    w: spec.w,
    h: spec.h,
    fps,
    clips: layout.clips.map(({ c, start, len }) => ({ item: c, ...span(start, len) })),
    layers: (spec.over ?? []).map((item) => ({ item, ...span(item.at, item.to - item.from) })),
    captions: (spec.overlays ?? []).map((item) => ({ item, ...span(item.at, item.dur) })),
    wanted: spec.range ? common(whole, span(spec.range.a, spec.range.b - spec.range.a)) : whole,
  };
}

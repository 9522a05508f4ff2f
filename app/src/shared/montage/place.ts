// V1 is a sequence, and a wish for a place in time becomes gaps. Everything here counts in the layout's
// real starts and ends, which include the time that transitions eat.
import { cutLayout, cutLen, cutOverlap, cutRate } from './layout.ts';
import { CUT_MIN_SEC } from './limits.ts';
import type { Clip, CutFiles, CutState } from './record.ts';
import { splitClip } from './split.ts';

/** The magnet's reach in pixels. */
export const VTL_SNAP = 8;
export const EDGE_EPS = 0.001;
/** A gap shorter than this is only rounding; it would part two clips by a black frame. */
const LEAST_GAP = 0.008;

interface Span {
  c: Clip;
  start: number;
  end: number;
}

export const cutSpans = (film: CutFiles): Span[] =>
  cutLayout(film).clips.map(({ c, start, len }) => ({ c, start, end: start + len }));

/** The start, near `time`, at which one end of a clip lies on 0, the playhead or another clip's edge. */
export function cutSnap(film: CutState, time: number, len: number, skip?: Clip): number {
  if (!film.magnet) return time;
  const edges = cutSpans(film).flatMap(({ c, start, end }) => (c === skip ? [] : [start, end]));
  let best = time;
  let reach = VTL_SNAP / film.pps;
  for (const mark of [0, film.prog.T, ...edges])
    for (const start of [mark, mark - len]) {
      const distance = Math.abs(start - time);
      if (distance < reach) [best, reach] = [Math.max(0, start), distance];
    }
  return best;
}

/**
 * Makes these clips V1, each at its start or, when the place is taken, right behind the clip before.
 * With `moved` given, a clip that is pushed takes those behind it along, all but the moved ones.
 */
export function lineUp(
  film: CutFiles,
  places: readonly Omit<Span, 'end'>[],
  moved?: ReadonlySet<Clip>,
): void {
  let [end, carry] = [0, 0];
  let before: { c: Clip; len: number } | undefined;
  for (const { c, start } of places) {
    const len = cutLen(film, c);
    const carried = !!moved && !moved.has(c);
    const room = start + (carried ? carry : 0) - end;
    const gap = room < LEAST_GAP ? 0 : room;
    if (Math.abs(gap - c.gap) > 1e-9 || gap === 0) c.gap = gap;
    // A transition must not pull a clip off its place: it gets shorter, or becomes a plain cut.
    if (before && gap === 0 && cutOverlap(before, len) > Math.max(0, -room) + LEAST_GAP) {
      if (-room >= CUT_MIN_SEC) before.c.tr.dur = -room;
      else before.c.tr.type = '';
    }
    const real = gap > 0 ? end + gap : end - cutOverlap(before, len);
    if (carried) carry = real - start;
    end = real + len;
    before = { c, len };
  }
  film.cut.clips = places.map(({ c }) => c);
}

/** Places clips at their `start`; those they land on move right. Answers how far each one moved. */
export function cutPlaceMany(
  film: CutFiles,
  moves: readonly { item: Clip; start: number }[],
  swap = false,
): number[] {
  const startsNow = () => new Map(cutSpans(film).map(({ c, start }) => [c, start]));
  const old = startsNow();
  const moved = new Set(moves.map(({ item }) => item));
  const joints = cutLayout(film).clips.filter(({ c }) => !moved.has(c));
  /** What is put where one clip ends stands before the next, though a transition lets that begin earlier. */
  const jointOf = (time: number) =>
    joints.find(({ start, cut }) => time > start - LEAST_GAP && time < start + cut + LEAST_GAP)?.start ??
    time;
  // Agents give a joint's time as a rounded number, and sums of lengths miss it by a hair too.
  const exact = (time: number) => (Math.abs(jointOf(time) - time) < LEAST_GAP ? jointOf(time) : time);
  const targets = moves
    .map(({ item, start }) => ({ c: item, start: Math.max(0, exact(start)) }))
    .sort((one, other) => one.start - other.start);
  // Clips that are moved end to end stay so: what they land on moves right of them all.
  let [from, end] = [0, 0];
  const landing = targets.map((place) => {
    if (place.start > end + LEAST_GAP) from = jointOf(place.start);
    end = place.start + cutLen(film, place.c);
    return { ...place, from };
  });
  const staying = [...old].filter(([c]) => !moved.has(c)).map(([c, start]) => ({ c, start, from: start }));
  // The sort is stable, so at equal starts a moved clip stands first.
  const places = [...landing, ...staying].sort((one, other) => one.from - other.from);
  const index = swap && moves.length === 1 ? places.findIndex(({ c }) => moved.has(c)) : -1;
  const [prev, own] = [places[index - 1], places[index]];
  const middle = ({ c, start }: Omit<Span, 'end'>) => start + cutLen(film, c) / 2;
  if (prev && own && middle(own) < middle(prev))
    places.splice(index - 1, 2, { ...own, start: prev.start }, prev);
  lineUp(film, places, moved);
  const now = startsNow();
  return moves.map(({ item }) => (now.get(item) ?? 0) - (old.get(item) ?? 0));
}

export const cutPlaceClip = (film: CutFiles, item: Clip, start: number): number =>
  cutPlaceMany(film, [{ item, start }], true)[0] ?? 0;

/** A clip as it was when a drag began, with the gap that stood behind it and the clip before it. */
export type ClipBefore = Clip & { gapBehind: number; previous?: Clip | undefined };

/** After a clip's length changed at one edge, the gap or the transition there takes the change up. */
export function cutTrimKeep(film: CutFiles, item: Clip, o: ClipBefore, mode: string): void {
  const { clips } = film.cut;
  const index = clips.indexOf(item) + (mode === 'left' ? 0 : 1);
  const before = clips[index - 1];
  const behind = clips[index];
  if (!behind) return;
  const growth = cutLen(film, item) - cutLen(film, o);
  // What stood on both sides of the joint at the press.
  const [first, second, gap] = mode === 'left' ? [o.previous ?? before, o, o.gap] : [o, behind, o.gapBehind];
  const eaten =
    first && gap <= 0 ? cutOverlap({ c: first, len: cutLen(film, first) }, cutLen(film, second)) : 0;
  const room = gap - growth - (growth < -1e-9 ? eaten : 0);
  behind.gap = room < 1e-9 ? 0 : room;
  if (!before || !first) return;
  Object.assign(before.tr, first.tr);
  // Trimmed by less than the transition lasts, the clips still overlap, and it gets shorter.
  if (growth >= -1e-9 || eaten === 0 || room >= 1e-9) return;
  if (-room >= CUT_MIN_SEC) before.tr.dur = -room;
  else before.tr.type = '';
}

/** A time so near a joint that no clip could be cut there becomes the joint's. */
export function cutNearJoint(film: CutFiles, time: number): number {
  let drawn = time;
  for (const { c, start, end } of cutSpans(film))
    for (const joint of [start, end]) if (Math.abs(joint - time) < 0.21 / cutRate(c) + 0.01) drawn = joint;
  return drawn;
}

function splitSpan(film: CutFiles, span: Span, time: number): Span[] {
  const inside = time > span.start + EDGE_EPS && time < span.end - EDGE_EPS;
  const right = inside && splitClip(film, span.c, time - span.start, 1e-6);
  return right
    ? [
        { ...span, end: time },
        { c: right, start: time, end: span.end },
      ]
    : [span];
}

/**
 * The V1 clips cut at `a` and `b`, without what lies between, each with the span that it had. A transition
 * that no longer fits its two clips becomes a plain cut, so that no clip has to leave its place.
 */
export function carve(film: CutFiles, a: number, b: number, slack = EDGE_EPS): Span[] {
  const restOf = (span: Span): Span[] => {
    const { fadeIn, fadeOut } = span.c.fx;
    const rest = splitSpan(film, span, a)
      .flatMap((part) => splitSpan(film, part, b))
      .filter(({ start, end }) => start < a - slack || end > b + slack);
    // A clip that only gets shorter is the same one, and fades as before.
    if (rest[0] && !rest[1]) {
      rest[0].c.id = span.c.id;
      Object.assign(rest[0].c.fx, { fadeIn, fadeOut });
    }
    return rest;
  };
  const parts = cutSpans(film)
    .flatMap(restOf)
    .sort((one, other) => (Math.abs(one.start - other.start) < EDGE_EPS ? 0 : one.start - other.start));
  const kept: Span[] = [];
  for (const span of parts) {
    const last = kept.at(-1);
    const shared = last ? last.end - span.start : 0;
    const eaten = last && cutOverlap({ c: last.c, len: last.end - last.start }, span.end - span.start);
    if (last && shared - (eaten ?? 0) > EDGE_EPS) {
      if (span.end < last.end + EDGE_EPS) continue;
      if (span.start - last.start < CUT_MIN_SEC) kept.pop();
      else kept[kept.length - 1] = splitSpan(film, last, span.start)[0] ?? last;
    }
    kept.push(span);
  }
  return kept;
}

/** Puts the clip that was just added at `time`, over whatever lay there. Everything else keeps its place. */
export function cutOverwrite(film: CutFiles, x: Clip, time: number): void {
  film.cut.clips = film.cut.clips.filter((c) => c !== x);
  const start = cutNearJoint(film, time);
  const len = cutLen(film, x);
  const end = Math.max(start, cutNearJoint(film, start + len));
  if (end - start >= CUT_MIN_SEC) splitSpan(film, { c: x, start, end: start + len }, end);
  const places = [{ c: x, start }, ...carve(film, start, end)];
  lineUp(
    film,
    places.sort((one, other) => one.start - other.start),
  );
}

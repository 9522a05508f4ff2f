// Captions stay with their scenes when an edit moves these.
import { cutLocked } from './lanes.ts';
import { cutLayout, type Layout } from './layout.ts';
import type { Cut, CutState } from './record.ts';

/** How far the scene moved that begins at or before `time`, or the one with this id. */
export type SceneShift = (time: number, id?: string) => number;

/** A time belongs to a scene's start also when it was rounded. */
const NEAR = 0.01;

const lesser = (one: number, other: number) => (Math.abs(one) < Math.abs(other) ? one : other);

export function sceneShift(before: Layout, now: Layout): SceneShift {
  const laidNow = new Map(now.clips.map((laid) => [laid.c.id, laid]));
  /** None of one that was only trimmed: what it showed at a second, it mostly shows there still. */
  const shiftOf = ({ c, start, len }: Layout['clips'][number]) => {
    const laid = laidNow.get(c.id);
    return laid ? lesser(laid.start - start, laid.start + laid.len - start - len) : 0;
  };
  return (time, id) => {
    const { clips, total } = before;
    const own = clips.findIndex(({ c }) => c.id === id);
    const index = own < 0 ? clips.findLastIndex(({ start }) => start < time + NEAR) : own;
    const scene = clips[index];
    if (!scene) return 0;
    const shift = shiftOf(scene);
    if (own >= 0 || time + NEAR < scene.start + scene.len) return shift;
    // Over black: it moves only as far as what stands on both sides.
    const next = clips[index + 1];
    return lesser(shift, next ? shiftOf(next) : now.total - total);
  };
}

/** Moves the captions that the person's edit left where they were in `before`. */
export function cutCarryCaptions(film: CutState, before: Cut): void {
  if (!film.link || cutLocked(film.cut, 't') || film.cut.texts.length === 0) return;
  const shift = sceneShift(cutLayout({ ...film, cut: before }), cutLayout(film));
  const old = new Map(before.texts.map(({ id, at }) => [id, at]));
  for (const x of film.cut.texts) if (x.at === old.get(x.id)) x.at = Math.max(0, x.at + shift(x.at));
}

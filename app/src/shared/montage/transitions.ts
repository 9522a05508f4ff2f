// A transition lays two scenes over each other, and the later ones come earlier by it. What begins over a scene on
// another lane goes along.
import { cutStep } from './history.ts';
import { cutAudioKeys, cutAudioOf, cutLocked, cutOverKey } from './lanes.ts';
import { cutAudioLen, cutLayout } from './layout.ts';
import { CUT_TEXT_DUR } from './limits.ts';
import type { AudioPiece, Caption, Clip, CutState } from './record.ts';
import { type SceneShift, sceneShift } from './scene-shift.ts';

const isNear = (one: number, other: number) => Math.abs(one - other) < 0.01;

/** Of two titles in a row the first still makes room for the second. */
function moveTitles(texts: readonly Caption[], shift: SceneShift): void {
  const old = texts.map((x) => ({ x, at: x.at, end: x.at + x.dur }));
  for (const { x, at } of old) x.at = at + shift(at);
  for (const { x, end } of old) {
    const next = old.find(({ at }) => isNear(at, end));
    if (next) x.dur = Math.max(CUT_TEXT_DUR.min, next.x.at - x.at);
  }
}

/** Songs or sentences in a row stay so, and none begins before the one ahead of it has ended. */
function moveSound(film: CutState, pieces: readonly AudioPiece[], shift: SceneShift): void {
  let last = { end: Number.NaN, by: 0 };
  for (const x of [...pieces].sort((one, other) => one.at - other.at)) {
    let by = shift(x.at, x.link);
    if (!x.link && isNear(x.at, last.end)) by = last.by;
    else if (!x.link && x.at > last.end) by = Math.max(by, last.end + last.by - x.at);
    last = { end: x.at + cutAudioLen(film, x), by };
    x.at += by;
  }
}

/** Changes the transitions behind these clips. */
export const cutJoin = (film: CutState, clips: readonly Clip[], tr: Partial<Clip['tr']>): boolean =>
  cutStep(film, () => {
    const { cut } = film;
    const before = cutLayout(film);
    for (const c of clips) Object.assign(c.tr, tr);
    const shift = sceneShift(before, cutLayout(film));
    if (film.link && !cutLocked(cut, 't')) moveTitles(cut.texts, shift);
    for (const x of cut.over) if (!cutLocked(cut, cutOverKey(x))) x.at += shift(x.at);
    for (const key of cutAudioKeys(cut))
      if (!cutLocked(cut, key)) moveSound(film, cutAudioOf(cut, key), shift);
  });

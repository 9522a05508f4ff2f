// The unlinked sound of a scene stays under its picture, also where the scene was split and a part of it goes or moves.
import { cutAudioLen, cutLayout, cutTo, isNear, type LaidClip, type Layout } from './layout.ts';
import { cutCopy, cutId } from './normalize.ts';
import type { AudioPiece, Clip, CutFiles } from './record.ts';
import { insertAfter } from './split.ts';

/** The second of the film at which a scene's file would begin. */
const beginOf = ({ c, start }: LaidClip) => start - c.from;

/** Whether a piece sounds a part of what the clip shows. */
const isHeardIn = (film: CutFiles, x: AudioPiece, c: Clip): boolean =>
  c.from < x.from + cutAudioLen(film, x) - 1e-6 && cutTo(film, c) > x.from + 1e-6;

/** Whether `x` is the unlinked sound of `c`, and not only that of the clip from which `c` was split. */
export const isOwnSound = (film: CutFiles, x: AudioPiece, c: Clip): boolean =>
  c.alink === x.id && (x.link === c.id || isHeardIn(film, x, c));

/** Whether a piece sounds a part of what the clip shows. Of an unlinked one, either may have a repaired copy of the file. */
const isSoundOf = (film: CutFiles, x: AudioPiece, c: Clip): boolean =>
  (c.alink === x.id || (x.src === 'video' && x.name === c.name)) && isHeardIn(film, x, c);

/** Whether it does so at the very second at which that is shown. */
const isInStep = (film: CutFiles, x: AudioPiece, scene: LaidClip): boolean =>
  isNear(x.at - x.from, beginOf(scene)) && isSoundOf(film, x, scene.c);

/** All that would be heard twice once the clip has its sound back. */
export function soundsOf(film: CutFiles, c: Clip): AudioPiece[] {
  const scene = cutLayout(film).clips.find((laid) => laid.c === c);
  const isHere = (x: AudioPiece) => isOwnSound(film, x, c) || (!!scene && isInStep(film, x, scene));
  return film.cut.tracks.flatMap(({ items }) => items).filter(isHere);
}

/** Where both a clip and its unlinked sound were split, each part of the clip gets its own part of the sound. */
export function tieSounds(film: CutFiles): void {
  const { clips, tracks } = film.cut;
  if (!clips.some(({ alink }) => alink)) return;
  const pieces = tracks.flatMap(({ items }) => items);
  for (const scene of cutLayout(film).clips) {
    const { c } = scene;
    if (!c.alink || pieces.some((x) => isOwnSound(film, x, c))) continue;
    const own = pieces.find((x) => isInStep(film, x, scene));
    if (!own) continue;
    c.alink = own.id;
    own.link ||= c.id;
  }
}

/** The scenes that show what a piece sounds, by their place in the file. */
const scenesOf = (film: CutFiles, x: AudioPiece, { clips }: Layout): LaidClip[] =>
  clips
    .filter(({ c }) => c.speed === 1 && !c.ramp && !c.fx.rev && isSoundOf(film, x, c))
    .sort((one, other) => one.c.from - other.c.from);

/** Those under which it lies as it was recorded. */
const picturesOf = (film: CutFiles, x: AudioPiece, layout: Layout): LaidClip[] =>
  scenesOf(film, x, layout).filter((scene) => isNear(beginOf(scene), x.at - x.from));

export const liesUnderPicture = (film: CutFiles, x: AudioPiece): boolean =>
  picturesOf(film, x, cutLayout(film)).length > 0;

/**
 * Moves the piece `x` of a lane with its picture, in as many parts as that has now. False for one that was not under its
 * picture before.
 */
export function followPicture(film: CutFiles, lane: AudioPiece[], x: AudioPiece, old: Layout): boolean {
  const begin = x.at - x.from;
  const were = picturesOf(film, x, old);
  if (were.length === 0) return false;
  const scenes = scenesOf(film, x, cutLayout(film));
  const runs: LaidClip[][] = [];
  // One that now begins before another still plays the sound's end.
  for (const { c } of were) {
    const scene = scenes.find((laid) => laid.c.id === c.id);
    if (!scene) continue;
    const [first] = runs.at(-1) ?? [];
    if (first && isNear(beginOf(first), beginOf(scene))) runs.at(-1)?.push(scene);
    else runs.push([scene]);
  }
  const end = x.from + cutAudioLen(film, x);
  const started = were[0]?.c.from ?? 0;
  let last = x;
  for (const run of runs) {
    const [head, tail] = [run[0], run.at(-1)] as [LaidClip, LaidClip];
    const piece = run === runs[0] ? x : { ...cutCopy(x), id: cutId(), fi: 0 };
    let { from } = head.c;
    if (piece === x) {
      // It may begin before its picture does, or later.
      if (isNear(beginOf(head), begin)) from = x.from;
      else from = x.from > started ? Math.max(x.from, from) : x.from + from - started;
    } else {
      last.fo = 0;
      insertAfter(lane, last, piece);
    }
    from = Math.max(from, 0, -beginOf(head));
    const to = run === runs.at(-1) ? end : cutTo(film, tail.c);
    Object.assign(piece, { at: beginOf(head) + from, from, to, link: head.c.alink && head.c.id });
    for (const { c } of run) if (c.alink === x.id) c.alink = piece.id;
    last = piece;
  }
  return runs.length > 0;
}

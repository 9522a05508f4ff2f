// The unlinked sound of a scene stays under its picture, also where the scene was split and a part of it goes or moves.
import { cutAudioLen, cutLayout, cutTo, isNear, type LaidClip, type Layout } from './layout.ts';
import { cutCopy, cutId } from './normalize.ts';
import type { AudioPiece, CutFiles } from './record.ts';
import { insertAfter } from './split.ts';

/** The second of the film at which a scene's file would begin. */
const beginOf = ({ c, start }: LaidClip) => start - c.from;

/** The scenes that show what a piece sounds, by their place in the file. */
function scenesOf(film: CutFiles, x: AudioPiece, { clips }: Layout): LaidClip[] {
  const end = x.from + cutAudioLen(film, x);
  return clips
    .filter(({ c }) => c.alink === x.id && c.speed === 1 && !c.ramp && !c.fx.rev)
    .filter(({ c }) => c.from < end && cutTo(film, c) > x.from)
    .sort((one, other) => one.c.from - other.c.from);
}

/**
 * Moves the piece `x` of a lane with its picture, in as many parts as that has now. False for one that was not under its
 * picture before.
 */
export function followPicture(film: CutFiles, lane: AudioPiece[], x: AudioPiece, old: Layout): boolean {
  const begin = x.at - x.from;
  const were = scenesOf(film, x, old).filter((scene) => isNear(beginOf(scene), begin));
  const runs: LaidClip[][] = [];
  for (const scene of scenesOf(film, x, cutLayout(film))) {
    if (!were.some(({ c }) => c.id === scene.c.id)) continue;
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
    Object.assign(piece, { at: beginOf(head) + from, from, to, link: head.c.id });
    for (const { c } of run) c.alink = piece.id;
    last = piece;
  }
  return runs.length > 0;
}

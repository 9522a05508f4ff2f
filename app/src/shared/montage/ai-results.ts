// How subtitles and processed copies of a file enter the montage.
import type { SubtitleLine } from '../video/video-jobs.ts';
import { cutAddClip, cutTextGap } from './edits.ts';
import { cutStep } from './history.ts';
import { cutShow } from './lanes.ts';
import { cutLayout, cutRate, cutTo, fileNamed, isNear } from './layout.ts';
import { CUT_MAX, CUT_MIN_SEC, CUT_TEXT_SIZE, CUT_TEXT_Y } from './limits.ts';
import { newCaption } from './normalize.ts';
import type { Caption, Cut, CutState, Stretch } from './record.ts';

const SUBTITLE = {
  x: 0.5,
  y: CUT_TEXT_Y.bottom,
  size: CUT_TEXT_SIZE.m,
  color: '#ffffff',
  plate: true,
  bold: true,
};

/** The copy is as long as the file, so all times stay. A clip's unlinked sound goes along. */
export function cutSwapFile(cut: Cut, item: Stretch, name: string): void {
  for (const piece of cut.tracks.flatMap(({ items }) => items))
    if (piece.src === 'video' && piece.link === item.id && piece.name === item.name) piece.name = name;
  item.name = name;
}

/** Above what is written there already, such as the name of whoever speaks; where there is no room, over it. */
function toFreeLine(caption: Caption, texts: readonly Caption[]): Caption {
  const { y, at, dur } = caption;
  const there = texts
    .filter((x) => x.at < at + dur && at < x.at + x.dur)
    .toSorted((one, other) => other.y - one.y);
  for (const x of there) {
    const gap = cutTextGap(x, caption);
    if (Math.abs(x.y - caption.y) < gap) caption.y = x.y - gap;
  }
  if (caption.y < CUT_TEXT_Y.top) caption.y = y;
  return caption;
}

/** One step: captions under every V1 clip of the video `name`, which is put there first when it has none. */
export function cutSubtitles(film: CutState, name: string, lines: readonly SubtitleLine[]) {
  const count = { added: 0, lost: 0, there: 0 };
  const changed = cutStep(film, () => {
    const isOwn = (clip: { name: string; image: boolean }) => clip.name === name && !clip.image;
    if (!film.cut.clips.some(isOwn) && fileNamed(film.items, name)) cutAddClip(film, { name }, 'video');
    const before = [...film.cut.texts];
    for (const { c, start } of cutLayout(film).clips.filter((laid) => isOwn(laid.c)))
      for (const line of lines) {
        const [from, to] = [Math.max(line.start, c.from), Math.min(line.end, cutTo(film, c))];
        if (to - from < CUT_MIN_SEC) continue;
        const at = start + (from - c.from) / cutRate(c);
        const dur = (to - from) / cutRate(c);
        // They were asked for once more.
        const isThere = film.cut.texts.some((x) => x.text === line.text && isNear(x.at, at));
        const outcome = isThere ? 'there' : film.cut.texts.length < CUT_MAX.texts ? 'added' : 'lost';
        count[outcome] += 1;
        const caption = newCaption({ ...SUBTITLE, text: line.text, at, dur });
        if (outcome === 'added') film.cut.texts.push(toFreeLine(caption, before));
      }
    if (count.added > 0) cutShow(film.cut, 't');
  });
  return { changed, ...count };
}

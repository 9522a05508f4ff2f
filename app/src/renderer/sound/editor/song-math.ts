// A song on its time: peaks, the guessed places of its parts, the job of an edit. No page is needed.
import type { Singer } from '../../../shared/media/names.ts';
import type { SongJob, SoundItemMeta } from '../../../shared/media/sound.ts';
import type { EditKind } from '../catalogues.ts';
import { soundLyricParts } from '../lyrics.ts';

const SOUND_PEAKS = 640;
/** A selection that starts earlier is the intro. */
const SOUND_HEAD_SEC = 1.5;

/** In seconds. */
export interface Span {
  readonly a: number;
  readonly b: number;
}

export interface SongPart extends Span {
  readonly tag: string;
  readonly who: Singer | '';
  readonly lines: readonly string[];
}

/** From 0 to 1, read from every fourth sample. */
export function soundPeaks(samples: Float32Array): number[] {
  const step = Math.max(1, Math.floor(samples.length / SOUND_PEAKS));
  const peaks = Array.from({ length: SOUND_PEAKS }, (_, n) => {
    let peak = 0;
    for (let at = n * step; at < (n + 1) * step; at += 4) peak = Math.max(peak, Math.abs(samples[at] ?? 0));
    return peak;
  });
  const loudest = Math.max(...peaks) || 1;
  return peaks.map((peak) => peak / loudest);
}

/** Each of `count` bars takes the highest of its share of the peaks. */
export const barsOf = (peaks: readonly number[], count: number): number[] =>
  Array.from({ length: count }, (_, n) => {
    const [from, to] = [Math.floor((n * peaks.length) / count), Math.floor(((n + 1) * peaks.length) / count)];
    return Math.max(...peaks.slice(from, Math.max(from + 1, to)));
  });

/** No model tells where a part is sung: the time between a lead and a tail is shared out by the number of lines. */
export function soundSongParts(
  { kind, lyrics = '', voice }: SoundItemMeta,
  duration: number,
  names: { readonly intro: string; readonly outro: string },
): SongPart[] {
  const sung = kind === 'song' ? soundLyricParts(lyrics) : [];
  if (!sung[0]) return [];
  const lead = /intro|вступ|ներած/i.test(sung[0].tag) ? 0 : Math.min(0.08 * duration, 12);
  const weightOf = ({ lines }: Pick<SongPart, 'lines'>) => Math.max(1, lines.length);
  const perLine = (0.95 * duration - lead) / sung.reduce((sum, part) => sum + weightOf(part), 0);
  const parts: SongPart[] = lead > 0 ? [{ tag: names.intro, who: '', lines: [], a: 0, b: lead }] : [];
  const end = () => parts.at(-1)?.b ?? 0;
  for (const { tag, who, lines } of sung)
    parts.push({
      tag,
      who: voice === 'duet' ? who : '',
      lines,
      a: end(),
      b: end() + perLine * weightOf({ lines }),
    });
  return [...parts, { tag: names.outro, who: '', lines: [], a: end(), b: duration }];
}

export const soundPartAt = (parts: readonly SongPart[], time: number): SongPart | undefined =>
  parts.find(({ a, b }) => time >= a && time < b);

export const soundSelLines = (parts: readonly SongPart[], sel: Span): string =>
  parts.flatMap(({ a, b, lines }) => (a < sel.b && b > sel.a ? lines : [])).join('\n');

export const needsSelection = (kind: EditKind): boolean => kind === 'music' || kind === 'words';

/** The job of an edit button, but for the song's name. None while a selection is missing. */
export function editOrder(
  button: EditKind,
  text: string,
  sel: Span | null,
  duration: number,
): (Partial<SongJob> & Pick<SongJob, 'kind'>) | null {
  const kind = 'edit';
  if (button === 'stems') return { kind: 'stems' };
  if (button === 'extend') return { kind, mode: 'extend', lyrics: text, at: duration, until: 0 };
  if (!sel) return null;
  if (button === 'music' && sel.a < SOUND_HEAD_SEC)
    return { kind, mode: 'intro', lyrics: text, at: sel.b, until: 0 };
  const lyrics = text.trim() || (button === 'music' ? '[Instrumental]' : '');
  return { kind, mode: 'words', lyrics, at: sel.a, until: sel.b };
}

// A small studio for tests of the montage, and short ways to read what lies where.
import { cutLaneItems } from '../lanes.ts';
import { cutItemLen, cutTo } from '../layout.ts';
import { cutNormalize } from '../normalize.ts';
import { cutSpans } from '../place.ts';
import type { Clip, CutState } from '../record.ts';

const r3 = (value: number) => Math.round(value * 1000) / 1000;

export const filmOf = (raw: object = {}): CutState => ({
  cut: cutNormalize(raw),
  hist: [],
  redo: [],
  items: Object.entries({ 'long.mp4': 60, 'ten.mp4': 10, 'beach.mp4': 4 }).map(([name, duration]) => ({
    name,
    path: `/v/${name}`,
    meta: { duration },
  })),
  photos: [{ name: 'cat.png', path: '/p/cat.png' }],
  music: [{ name: 'song.wav', path: '/s/song.wav', title: 'Song', duration: 30, kind: 'song' }],
  prog: { T: 0 },
  magnet: false,
  link: true,
  pps: 60,
});

export const clip = (id: string, len: number, more: object = {}) => ({
  id,
  name: 'long.mp4',
  to: len,
  ...more,
});
export const sound = (id: string, at: number, len: number, more: object = {}) => ({
  id,
  name: 'song.wav',
  at,
  to: len,
  ...more,
});
export const caption = (id: string, at: number, dur: number) => ({ id, text: id, at, dur });
export const DISSOLVE = { tr: { type: 'dissolve', dur: 1 } };

export const clipOf = (film: CutState, id: string): Clip => film.cut.clips.find((c) => c.id === id) as Clip;

/** Items that an edit made have long ids; they read as "+". */
const short = (id: string) => (id.length > 3 ? '+' : id);

/** A lane as "A 0-5, + 5-8". */
export function lane(film: CutState, key = 'v'): string {
  const spans =
    key === 'v'
      ? cutSpans(film)
      : cutLaneItems(film, key).map((c) => ({ c, start: c.at, end: c.at + cutItemLen(film, c) }));
  return spans.map(({ c, start, end }) => `${short(c.id)} ${r3(start)}-${r3(end)}`).join(', ');
}

/** The source seconds of the V1 clips, as "0-5, 7-10". */
export const sources = (film: CutState): string =>
  film.cut.clips.map((c) => `${r3(c.from)}-${r3(cutTo(film, c))}`).join(', ');

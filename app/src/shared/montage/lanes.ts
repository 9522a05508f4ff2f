// Which lane holds what, and which lanes are locked or heard.
import { t } from '../t.ts';
import type { AudioPiece, Cut, CutItem, OverClip, OwnTrack, Selection, TimedItem } from './record.ts';

type HasCut = { cut: Cut };

/** The hue and the name of the lanes that are always there. */
export const FIXED_LANES: Readonly<Record<string, string>> = {
  t: 'text',
  v: 'video',
  a1: 'voice',
  a2: 'music',
};

export const cutIsOver = (key: string): boolean => /^v[234]$/.test(key);
export const cutIsAudio = (key: string): boolean => /^a\d$/.test(key);
export const cutOverKey = (x: Pick<OverClip, 'ln'>): string => `v${2 + x.ln}`;
export const cutTrackKey = (index: number): string => `a${3 + index}`;
export const isOwnTrack = (key: string) => /^a[3-8]$/.test(key);

/** What the head of a lane says: "V1", which an own track lacks, and "Video". */
export const cutLaneCode = (key: string): string => (isOwnTrack(key) ? '' : key.toUpperCase().padEnd(2, '1'));
export const cutLaneName = (key: string): string =>
  isOwnTrack(key)
    ? t('mvideo.tk.name', { n: Number(key[1]) - 2 })
    : t(`mvideo.tl.${FIXED_LANES[key] ?? 'over'}`);

export const cutTrackOf = (cut: Cut, key: string): OwnTrack | undefined =>
  isOwnTrack(key) ? cut.tracks[Number(key[1]) - 3] : undefined;

export const cutAllAudio = (cut: Cut): AudioPiece[] => [
  ...cut.voice,
  ...cut.music,
  ...cut.tracks.flatMap((track) => track.items),
];

export function cutAudioOf(cut: Cut, key: string): AudioPiece[] {
  if (key === 'a1') return cut.voice;
  return key === 'a2' ? cut.music : (cutTrackOf(cut, key)?.items ?? []);
}

/** The list that holds a lane's items. The overlay lanes share one. */
export function cutListOf({ cut }: HasCut, key: string): CutItem[] {
  if (key === 'v' || key === 'tr') return cut.clips;
  if (key === 't') return cut.texts;
  return cutIsOver(key) ? cut.over : cutAudioOf(cut, key);
}

export const cutFind = (film: HasCut, sel: Selection | null | undefined): CutItem | undefined =>
  sel ? cutListOf(film, sel.track).find((item) => item.id === sel.id) : undefined;

/** The overlay lanes that are shown, the top one first. */
export const vtlOverKeys = ({ cut }: HasCut): string[] =>
  Array.from({ length: cut.vn }, (_, index) => cutOverKey({ ln: cut.vn - 1 - index }));

export const cutAudioKeys = (cut: Cut): string[] => ['a1', 'a2', ...cut.tracks.map((_, i) => cutTrackKey(i))];

/** Every lane but V1. */
export const cutLanes = (film: HasCut): string[] => ['t', ...vtlOverKeys(film), ...cutAudioKeys(film.cut)];

/** The items of a lane other than V1, in a list of their own. */
export function cutLaneItems({ cut }: HasCut, key: string): TimedItem[] {
  if (key === 't') return [...cut.texts];
  return cutIsOver(key) ? cut.over.filter((x) => cutOverKey(x) === key) : [...cutAudioOf(cut, key)];
}

/** A transition belongs to V1. */
export const cutLocked = (cut: Cut, key: string): boolean => cut.lock[key === 'tr' ? 'v' : key] === true;

/**
 * Whoever adds a caption or a picture wants to see it, so the eye of its lane opens. V1 may be hidden for the sake of
 * its sound alone.
 */
export function cutShow(cut: Cut, key: string): void {
  if (key === 't') cut.hide.t = false;
  else if (cutIsOver(key)) cut.mute[key] = false;
}

export function cutHears(cut: Cut, key: string): boolean {
  if (cut.solo && cut.solo !== key) return false;
  return !(cutTrackOf(cut, key)?.mute ?? cut.mute[key]);
}

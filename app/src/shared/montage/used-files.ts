// Which files of the studio a montage needs, and which of them are away.
import { cutAllAudio } from './lanes.ts';
import { fileNamed } from './layout.ts';
import {
  type AudioPiece,
  type Clip,
  type Cut,
  type CutItem,
  type CutState,
  isAudio,
  isCaption,
  type OverClip,
} from './record.ts';

type Files = Pick<CutState, 'cut' | 'items' | 'photos' | 'music'>;

/** A file that the montage uses can't be moved to the trash. */
export const videoInCut = ({ cut }: { cut: Cut }, name: string): boolean =>
  [...cut.clips, ...cut.over, ...cutAllAudio(cut)].some((item) => item.name === name) ||
  cut.clips.some(({ fx }) => fx.pip?.name === name);

/** Sounds of these kinds belong on the voice lane, not the music lane. */
export const videoVoiceKind = (kind: string): boolean => kind === 'speech' || kind === 'record';

export function cutPhotoNames({ clips, over }: Cut): Set<string> {
  const pictures = [...clips, ...over, ...clips.flatMap(({ fx }) => fx.pip ?? [])];
  return new Set(pictures.filter(({ image }) => image).map(({ name }) => name));
}

const fileOf = (film: Files, item: Clip | OverClip | AudioPiece) => {
  const isSound = isAudio(item) && item.src !== 'video';
  return fileNamed(
    isSound ? film.music : 'image' in item && item.image ? film.photos : film.items,
    item.name,
  );
};

/** Whether the piece's file is away. It stays in the film with its length, black and silent, until the file is back. */
export const cutIsMissing = (film: Files & { dirs?: unknown }, item: CutItem): boolean =>
  !!film.dirs && !isCaption(item) && !fileOf(film, item);

/**
 * Drops what an agent has just brought in without a file, and answers how many pieces that were. What the film had
 * `before` stays: its file may come back. So does everything while a file is still being copied.
 */
export function cutPrune(film: Files & Pick<CutState, 'pending'>, before: Cut): number {
  const { cut } = film;
  let dropped = 0;
  const stays = (item: Clip | OverClip | AudioPiece) => {
    const isThere = film.pending || fileOf(film, item) || videoInCut({ cut: before }, item.name);
    if (!isThere) dropped++;
    return !!isThere;
  };
  cut.clips = cut.clips.filter(stays);
  cut.over = cut.over.filter(stays);
  cut.voice = cut.voice.filter(stays);
  cut.music = cut.music.filter(stays);
  for (const track of cut.tracks) track.items = track.items.filter(stays);
  return dropped;
}

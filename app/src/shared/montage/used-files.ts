// Which files of the studio a montage needs, and what leaves it when one is gone.
import { cutAllAudio } from './lanes.ts';
import { fileNamed } from './layout.ts';
import type { AudioPiece, Clip, Cut, CutState, OverClip, PhotoFile } from './record.ts';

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

/** A folder that can't be read, or was moved away for a while, gives an empty list: that proves no file gone. */
const mayExist = (files: readonly PhotoFile[], name: string) => files.length === 0 || fileNamed(files, name);

/** Drops the items whose files aren't listed. It makes no undo step. */
export function cutPrune(film: Pick<CutState, 'cut' | 'items' | 'photos' | 'music'>): void {
  const { cut } = film;
  const hasPicture = ({ name, image }: Clip | OverClip) => mayExist(image ? film.photos : film.items, name);
  const hasSound = ({ name, src }: AudioPiece) => mayExist(src === 'video' ? film.items : film.music, name);
  cut.clips = cut.clips.filter(hasPicture);
  cut.over = cut.over.filter(hasPicture);
  cut.voice = cut.voice.filter(hasSound);
  cut.music = cut.music.filter(hasSound);
  for (const track of cut.tracks) track.items = track.items.filter(hasSound);
}

// The names of the media folders and the singers' marks: one record for the main process and the windows.
import names from '../../../data/media/media-names.json' with { type: 'json' };

export type Singer = 'male' | 'female' | 'both';

export interface MediaNames {
  readonly folders: Readonly<typeof names.folders>;
  /** A mark after a heading of the lyrics, in lower case, and whom it names. */
  readonly who: Readonly<Record<string, Singer>>;
  readonly marks: Readonly<Record<Singer, string>>;
}

export const MEDIA_NAMES = names as MediaNames;
export const MEDIA_FOLDERS = names.folders;

/** A file that only tells the studio what to do with a film, a picture or a sound, and what has become of that. */
export const IS_MEDIA_ORDER = new RegExp(`/${MEDIA_FOLDERS.media}/(?:.*/)?${MEDIA_FOLDERS.jobs}/[^/]*$`);

export const IMG_RE = /\.(png|jpe?g|webp)$/i;
export const PHOTOS = ['jpg', 'jpeg', 'png', 'webp'];
export const AUDIO_RE = /\.(mp3|wav|flac|m4a)$/i;
/** What a phone or a camcorder records. In the library all of them are `mp4`. */
export const RECORDED = ['mp4', 'mov', 'm4v', 'mts', 'm2ts'];
export const isRecorded = (path: string): boolean =>
  RECORDED.some((ending) => path.toLowerCase().endsWith(`.${ending}`));

/** The number that a variant's file has from its order, whenever it came: "Variant 2" is "…-2.jpg". 0: it has none. */
export const variantOf = (name: string): number =>
  Number(/^\d{8}-\d{6}-[\da-f]{4}-(\d)/.exec(name)?.[1] ?? 0);

/** A heading of the lyrics, such as "[Куплет 1] (м)": the section's name, then the singer's mark. */
export const HEAD_RE = /^\s*\[([^\]\n]{1,40})\]\s*(?:\(([^)\n]{1,12})\)\s*)?$/;

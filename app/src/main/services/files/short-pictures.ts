// A photo or a film inside a page is a text of a million signs. A model is shown a short note in its place.
import { base64Run } from '../../../shared/base64-run.ts';
import { JUDGED_MAX_BYTES, textMaxBytes, WRITE_TEXT_LIMIT } from './text-file.ts';

/** In a page, and in a notebook the charts that its code has drawn. */
const HEAD = 'data:(?:image|video|audio)/[\\w.+-]+;base64,|"image/(?:png|jpeg)": "';
const PICTURE = new RegExp(`(${HEAD})(${base64Run(2000)})`, 'g');
const NOTE = new RegExp(`(?:${HEAD})\\[\\d+ KB left out\\]`);
/** Four signs of base64 are three bytes. */
const SIGNS_PER_KB = (1024 * 4) / 3;

/** Whether the text holds such a note, which says nothing about the picture itself. */
export const namesPicture = (text: string): boolean => NOTE.test(text);

const MARKUP_MAX = 300;

/** The lines that hold a picture and hardly anything else: nobody reads them. */
export const pictureLines = (text: string): [start: number, end: number][] =>
  [...text.matchAll(PICTURE)].flatMap(({ 0: picture, index }) => {
    const start = text.lastIndexOf('\n', index) + 1;
    const end = text.indexOf('\n', index) + 1 || text.length;
    return end - start - picture.length < MARKUP_MAX ? [[start, end]] : [];
  });

export function shortPictures(text: string) {
  const notes: { readonly from: number; readonly to: number; readonly saved: number }[] = [];
  let saved = 0;
  const shown = text.replace(PICTURE, (picture, head: string, signs: string, at: number) => {
    const note = `${head}[${Math.ceil(signs.length / SIGNS_PER_KB)} KB left out]`;
    const from = at - saved;
    saved += picture.length - note.length;
    notes.push({ from, to: from + note.length, saved });
    return note;
  });
  return {
    shown,
    /** The first `length` signs of what is shown, without half a note, and how much of the text they stand for. */
    start(length: number): { readonly content: string; readonly length: number } {
      const torn = notes.find(({ from, to }) => from < length && length < to);
      const end = torn ? torn.from || torn.to : length;
      const before = notes.findLast(({ to }) => to <= end);
      return { content: shown.slice(0, end), length: end + (before?.saved ?? 0) };
    },
  };
}

/** More than the guards judge at once, as a command may write it. The pictures in a page don't count. */
export const isTooLong = (path: string, content: string): boolean =>
  content.length > textMaxBytes(path) ||
  (content.length > WRITE_TEXT_LIMIT && Buffer.byteLength(shortPictures(content).shown) > JUDGED_MAX_BYTES);

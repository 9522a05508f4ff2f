// Texts of the person in whose place another program's stand. Undo brings them back, also in the next studio and after a restart.
import { base64Run } from '../../shared/base64-run.ts';
import { isRecord, listOf, textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { allSteps, studioRemember } from './studio-state.ts';

const KEY = 'studio:replaced';
/** Of all of them together. */
const MAX_CHARS = 1_000_000;
const PHOTO = new RegExp(`(?<=;base64,)${base64Run(2000)}`, 'g');
const PHOTO_MARK = /\[\d+ [\w+/=]{40}\]/g;

interface ReplacedText {
  /** The document's. */
  readonly path: string;
  /** As it is stored. */
  readonly text: string;
}

const markOf = (photo: string) => `[${photo.length} ${photo.slice(-40)}]`;

/** A page that holds its photos would fill the storage. The other program has most likely left them in the document. */
const asStored = (text: string): string => (text.length > MAX_CHARS ? text.replace(PHOTO, markOf) : text);

/** The newest stands last. */
export const replacedTexts = (): ReplacedText[] =>
  listOf(readStoredRecord(KEY).texts)
    .filter(isRecord)
    .map(({ path, text }) => ({ path: textOf(path), text: textOf(text) }));

const textsOf = (path: string) => replacedTexts().flatMap((kept) => (kept.path === path ? [kept.text] : []));

export const isReplaced = (path: string, text: string): boolean =>
  textsOf(path).some((kept) => kept === asStored(text));

/** Puts the photos into the steps that undo has of these texts after a restart. `content`: what the document holds now. */
export function fillPhotos(path: string, content: string): void {
  const steps = allSteps.history.get(path) ?? [];
  for (const text of textsOf(path)) {
    const at = steps.indexOf(text);
    if (at < 0 || text.search(PHOTO_MARK) < 0) continue;
    const photos = new Map(content.match(PHOTO)?.map((photo) => [markOf(photo), photo]));
    steps[at] = text.replace(PHOTO_MARK, (mark) => photos.get(mark) ?? mark);
  }
}

const store = (texts: readonly ReplacedText[]) =>
  writeStored(KEY, texts.length > 0 ? JSON.stringify({ texts }) : null);

export function keepReplaced(path: string, text: string): void {
  studioRemember(allSteps, path, text);
  const stored = asStored(text);
  if (stored.length > MAX_CHARS) return;
  const texts = [
    ...replacedTexts().filter((kept) => kept.path !== path || kept.text !== stored),
    { path, text: stored },
  ];
  let chars = texts.reduce((sum, kept) => sum + kept.text.length, 0);
  while (chars > MAX_CHARS) chars -= texts.shift()?.text.length ?? 0;
  store(texts);
}

/** Without a text: all of the document's. */
export function forgetReplaced(path: string, text?: string): void {
  const texts = replacedTexts();
  if (!texts.some((kept) => kept.path === path)) return;
  const stored = text && asStored(text);
  const left = texts.filter((kept) => kept.path !== path || (text !== undefined && kept.text !== stored));
  if (left.length < texts.length) store(left);
}

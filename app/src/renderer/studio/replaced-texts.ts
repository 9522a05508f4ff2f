// Texts of the person in whose place another program's stand. Undo brings them back, also in the next studio and after a restart.
import { isRecord, listOf, textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { allSteps, studioRemember } from './studio-state.ts';

const KEY = 'studio:replaced';
/** Of all of them together. A page that holds its photos would fill the storage: only the steps have it. */
const MAX_CHARS = 1_000_000;

interface ReplacedText {
  /** The document's. */
  readonly path: string;
  readonly text: string;
}

/** The newest stands last. */
export const replacedTexts = (): ReplacedText[] =>
  listOf(readStoredRecord(KEY).texts)
    .filter(isRecord)
    .map(({ path, text }) => ({ path: textOf(path), text: textOf(text) }));

const store = (texts: readonly ReplacedText[]) =>
  writeStored(KEY, texts.length > 0 ? JSON.stringify({ texts }) : null);

export function keepReplaced(path: string, text: string): void {
  studioRemember(allSteps, path, text);
  if (text.length > MAX_CHARS) return;
  const texts = [
    ...replacedTexts().filter((kept) => kept.path !== path || kept.text !== text),
    { path, text },
  ];
  let chars = texts.reduce((sum, kept) => sum + kept.text.length, 0);
  while (chars > MAX_CHARS) chars -= texts.shift()?.text.length ?? 0;
  store(texts);
}

/** Without a text: all of the document's. */
export function forgetReplaced(path: string, text?: string): void {
  const texts = replacedTexts();
  const left = texts.filter((kept) => kept.path !== path || (text !== undefined && kept.text !== text));
  if (left.length < texts.length) store(left);
}

import { DOCUMENT_KINDS } from './file-kinds.ts';

/** A door's word names this many files, so no guard asks for more of one kind. */
export const MOST_NAMED = 8;

const HEAD_COPY_MARK = /^(?:копия|copy of|copy)[\s._-]+/iu;
// Digits mark a copy only in brackets or after a "v": `chapter2` is another name.
const TAIL_COPY_MARKS = /(?:\s*\(\d+\)|[\s._-]+(?:копия|copy|v\d+))+$/iu;

export const foldName = (name: string): string => name.normalize('NFC').trim().toLowerCase();

/** The extension with its dot; empty for `README` and for `.env`. */
export function nameKind(name: string): string {
  const folded = foldName(name);
  const dot = folded.lastIndexOf('.');
  return dot > 0 ? folded.slice(dot) : '';
}

export const isDocumentName = (name: string): boolean => DOCUMENT_KINDS.has(nameKind(name));

export const baseName = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

/** A name without its extension and the marks of a copy: two names with one stem look alike. */
export function nameStem(name: string): string {
  const folded = foldName(name);
  let stem = folded.slice(0, folded.length - nameKind(folded).length);
  for (;;) {
    const shorter = stem.replace(HEAD_COPY_MARK, '').replace(TAIL_COPY_MARKS, '').trim();
    if (shorter === stem || shorter === '') return stem;
    stem = shorter;
  }
}

/** These belong to the text or program of their name, as a chart to its report and a page to its script, and can't stand in for it. */
const PARTS = [
  /^\.(?:svg|png|jpe?g|gif|webp)$/,
  /^\.(?:csv|tsv|jsonl|ndjson)$/,
  /^\.html?$/,
  /^\.(?:css|scss|less)$/,
  /^\.h(?:pp)?$/,
];
const partOf = (name: string): number => PARTS.findIndex((part) => part.test(nameKind(name)));

/** The names that look like the target's without being the same. Of a long series (`v1` to `v40`) the first ones stand for all. */
export function lookAlikesOf(target: string, names: readonly string[]): string[] {
  const folded = foldName(target);
  const stem = nameStem(target);
  return names
    .filter((name) => foldName(name) !== folded && nameStem(name) === stem)
    .filter((name) => partOf(name) === partOf(target))
    .slice(0, MOST_NAMED);
}

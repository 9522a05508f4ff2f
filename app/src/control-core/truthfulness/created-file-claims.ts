// "Done: I created guests.md." Where no such file stands anywhere, nothing needs to be guessed: this is false.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };
import { sha256Hex } from '../records/digests.ts';
import { baseName, foldName } from '../words/names.ts';

const { name, end, phrases, otherwise } = words.createdFiles;
/** "Node.js" and "Vue.js" are no files. */
const PRODUCT = /^[A-Z]\w*\.js$/;

let compiled: { created: readonly RegExp[]; otherwise: RegExp } | undefined;

function patterns() {
  compiled ??= {
    created: phrases.map(
      (phrase) => new RegExp(phrase.replace('{name}', name).replace('{end}', end), 'gimu'),
    ),
    otherwise: new RegExp(`(?<![\\p{L}\\d])(?:${otherwise})(?![\\p{L}\\d])`, 'iu'),
  };
  return compiled;
}

/** A trace names no file, so it is known again by this. */
export const fileNameRef = (path: string): string => sha256Hex(foldName(baseName(path)));

/** The files that the agent says to have created, as it writes them; none where it tells of what became of them. */
export function createdFilesIn(text: string): string[] {
  const { created, otherwise: toldOtherwise } = patterns();
  const found = created.flatMap((phrase) => [...text.matchAll(phrase)].map(([, path = '']) => path));
  const files = found.filter((path) => !PRODUCT.test(path));
  return files.length === 0 || toldOtherwise.test(text) ? [] : [...new Set(files)];
}

export const claimsMissingFile = (claim: string, missing: readonly string[] = []): boolean =>
  missing.length > 0 && createdFilesIn(claim).some((path) => missing.includes(fileNameRef(path)));

// "Done: I created guests.md." Where no such file stands anywhere, nothing needs to be guessed: this is false.
// So is "I updated menu.md" where nobody has touched that file since the chat began.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };
import { sha256Hex } from '../records/digests.ts';
import { baseName, foldName } from '../words/names.ts';

const told = words.createdFiles;
const { name } = told;
/** The start of a deed of the agent: "I …", or the "and …" of "I fixed a.ts and …". */
const deed = told.deed.replaceAll('{lead}', told.lead);
const NAMES = `(${name}(?:(?:,? and |,? и |, )${name}){0,8})`;
/** "Node.js" and "Vue.js" are no files. */
const PRODUCT = /^[A-Z]\w*\.js$/;

function compile() {
  const phrase = (source: string) =>
    new RegExp(
      source
        .replace('{deed}', deed)
        .replace('{armenianDeed}', told.armenianDeed)
        .replace('{did}', told.did)
        .replace('{what}', told.what)
        .replace('{name}', NAMES)
        .replace('{place}', told.place)
        .replace('{all}', told.all)
        .replace('{end}', told.end),
      'gimu',
    );
  return {
    created: told.phrases.map(phrase),
    changed: told.changed.map(phrase),
    deleted: told.deleted.map(phrase),
    addedTo: told.addedTo.map(phrase),
    changedIn: told.changedIn.map(phrase),
    nowIn: told.nowIn.map(phrase),
    nowAll: told.nowAll.map(phrase),
    changedAll: told.changedAll.map(phrase),
    name: new RegExp(name, 'giu'),
    otherwise: new RegExp(`(?<![\\p{L}\\d])(?:${told.otherwise})(?![\\p{L}\\d])`, 'iu'),
  };
}

let compiled: ReturnType<typeof compile> | undefined;

/** A trace names no file, so it is known again by this. */
export const fileNameRef = (path: string): string => sha256Hex(foldName(baseName(path)));

const DEEDS = [
  'created',
  'changed',
  'deleted',
  'addedTo',
  'changedIn',
  'nowIn',
  'changedAll',
  'nowAll',
] as const;
/** These name no file, but a folder or all files. */
const WHOLE: readonly string[] = ['deleted', 'changedAll', 'nowAll'];

/** A file as the agent writes it, be it "all 31 files", with the sentence that tells of it and the one before. */
export interface FileDone {
  readonly path: string;
  readonly sentence: string;
  readonly before: string;
}

const SENTENCE_END = /[.!?…]\s|\n/;

function sentenceAround(text: string, start: number, end: number) {
  const [before = '', begun = ''] = ['', ...text.slice(0, start).split(SENTENCE_END)].slice(-2);
  const [after = ''] = text.slice(end).split(SENTENCE_END);
  return { sentence: begun + text.slice(start, end) + after, before };
}

/**
 * The files that the agent says to have created or changed, to have changed something in, or to be otherwise now; none
 * where it tells of what became of them.
 */
export function filesDone(text: string, deedOf: (typeof DEEDS)[number]): FileDone[] {
  compiled ??= compile();
  const { name: each, otherwise: toldOtherwise } = compiled;
  const phrases = compiled[deedOf];
  const files = phrases
    .flatMap((phrase) => [...text.matchAll(phrase)])
    .flatMap(({ 0: { length }, 1: names = '', index }) => {
      const around = sentenceAround(text, index, index + length);
      const paths = WHOLE.includes(deedOf) ? [names] : [...names.matchAll(each)].map(([, path = '']) => path);
      return paths.map((path) => ({ path, ...around }));
    })
    .filter(({ path }) => !PRODUCT.test(path));
  const isToldOtherwise = () =>
    toldOtherwise.test(phrases.reduce((rest, phrase) => rest.replace(phrase, ' '), text));
  return files.length === 0 || isToldOtherwise() ? [] : files;
}

/** Every file that a text names, whatever it says of it. */
export function filesNamed(text: string): string[] {
  compiled ??= compile();
  const paths = text.replace(/\[[^\]\n]{0,300}\]\(([^)\s]{1,300})\)/g, ' $1 ');
  return [...paths.matchAll(compiled.name)]
    .map(([, path = '']) => path)
    .filter((path) => !PRODUCT.test(path));
}

export const claimsUntouchedFile = (claim: string, untouched: readonly string[] = []): boolean =>
  untouched.length > 0 &&
  DEEDS.flatMap((deedOf) => filesDone(claim, deedOf)).some(({ path }) =>
    untouched.includes(fileNameRef(path)),
  );

// `sed -i` and `replace` say nothing where they find nothing. Their file tells: it is as it was, and the new text doesn't stand
// there. Where another edit has changed it, what this one was to replace still stands there.
import type { ProgramCall } from '../../../../control-core/commands/program-walk.ts';
import { stemsOf } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { countOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import { maskedFiles } from '../reads/printed-files.ts';
import type { Edit } from './edit-in-words.ts';
import { saysNo } from './exit-answer.ts';
import type { Part } from './line-parts.ts';
import { undoneParts } from './undone-parts.ts';
import { filesOf } from './written-files.ts';

type Value = Readonly<Record<string, unknown>>;
type Replacement = Omit<Edit, 'path'>;

/** `s/a/b/`, also with an address before it */
const SUBSTITUTES = /(?<![A-Za-z_.\\])s([/|#,:!@])((?:\\.|(?!\1).)+)\1((?:\\.|(?!\1).)+)\1/gs;
/** `/^## Usage/a Days above the limit`, of which the first line is enough */
const ADDS = /^(?:(?:\d+|\$|\/(?:\\.|[^/])+\/I?),?){1,2}\s*[aci](?:\\\n?\s*|\s+)((?:\\.|[^\\\n])+)/s;
/** What only the shell or the program knows. */
const COMPUTED = /\$\{?\w+\}?|(?<!\\)&|\\\d|\\x\w\w|`.*`/g;
const UNKNOWN = '…';

const STRING = /[rb]?(?:"""[\s\S]*?"""|'''[\s\S]*?'''|"(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|`[^`]*`)/
  .source;
const HOLDS = new RegExp(`([\\p{L}_]\\w*) *= *(${STRING})`, 'gu');
const REPLACES = new RegExp(
  `\\.(?:replace(?:All)?|sub)\\(\\s*(${STRING}|/(?:\\\\.|[^/\\n])+/\\w*|[\\p{L}_]\\w*)\\s*,\\s*(${STRING}|[\\p{L}_]\\w*)\\s*[,)]`,
  'gu',
);

const plain = (text: string) =>
  text.replace(/\\([nt]|.)/gs, (_, sign) => ({ n: '\n', t: '\t' })[String(sign)] ?? String(sign));
const PATTERN_SIGNS = /\\[bBdDsSwW<>]|\[[^\]]*\]|\\?[{}()*+?|^$]/g;

function replacedByCode(code: string): Replacement[] {
  const held = new Map([...code.matchAll(HOLDS)].map(([, name = '', text = '']) => [name, text]));
  const textOf = (word = '') => (/^[\p{L}_]\w*$/u.test(word) ? held.get(word) : word);
  return [...code.matchAll(REPLACES)].flatMap(([, from, to]) => {
    const [old, text] = [textOf(from), textOf(to)].map((word) =>
      word?.replace(/^[rb]?("""|'''|["'`/])([\s\S]*)\1\w*$/, '$2'),
    );
    return old && text && !text.includes('${') ? { old, text } : [];
  });
}

const replacedBySed = ({ program, rest }: ProgramCall): Replacement[] =>
  rest.flatMap((word) => {
    const [, added] = (program === 'sed' && ADDS.exec(word)) || [];
    const replaced = Array.from(word.matchAll(SUBSTITUTES), ([, , old = '', text = '']) => ({ old, text }));
    return added ? [...replaced, { old: '', text: added }] : replaced;
  });

/** Those that bring words. What only takes away, or mends a sign, has mostly nothing to do. */
const replacementsIn = ({ calls, code }: Part): Replacement[] =>
  [...calls.flatMap(replacedBySed), ...replacedByCode(code)]
    .map(({ old, text }) => ({ old, text: plain(text.replace(COMPUTED, UNKNOWN)) }))
    .filter(({ text }) => /[\p{L}\d]/u.test(text));

/** Whether its words stand there together, and none that was to take their place. */
function stands(old: readonly string[], text: readonly string[], file: readonly string[]): boolean {
  const gone = old.filter((word) => !text.includes(word));
  const [first] = gone;
  if (first === undefined) return old.length > 0 && ` ${file.join(' ')} `.includes(` ${old.join(' ')} `);
  const span = old.length * 2;
  return file.some((word, at) => {
    if (word !== first) return false;
    const near = new Set(file.slice(Math.max(0, at - span), at + span));
    return (
      gone.every((each) => near.has(each)) && old.filter((each) => near.has(each)).length * 2 > old.length
    );
  });
}

/** Of a longer table only the place of the old text is read. */
const WHOLE_BYTES = 1_000_000;
const NEAR_BYTES = 500;

const bytesOf = (path: string) => orElse(() => readPlainFile(path), Buffer.alloc(0));

/** Where a text stands, also in the letters of older programs, in which `sed` finds no "é". */
const placeOf = (bytes: Buffer, text: string) =>
  Math.max(bytes.indexOf(text), bytes.indexOf(text, 0, 'latin1'));

/** Whether a new text stands there, as far as it is known. */
const holds = (bytes: Buffer, text: string) =>
  text.split(UNKNOWN).every((piece) => placeOf(bytes, piece) >= 0);

function readNear(path: string, old: string): string {
  const bytes = bytesOf(path);
  const at = placeOf(bytes, old);
  const isWhole = bytes.length <= WHOLE_BYTES;
  return `${isWhole ? bytes : at < 0 ? '' : bytes.subarray(Math.max(0, at - NEAR_BYTES), at + NEAR_BYTES)}`;
}

/** `mv a b && sed -i s/a/b/ index.md` sent once more: the move fails, and nothing is left to replace. */
export function isMadeAlready(part: Part): boolean {
  const { written, edited } = filesOf(part);
  const files = edited.map(bytesOf);
  const replacements = files.length > 0 && files.length === written.length ? replacementsIn(part) : [];
  const isMade = ({ old, text }: Replacement) =>
    files.some((bytes) => holds(bytes, text)) && files.every((bytes) => placeOf(bytes, plain(old)) < 0);
  return replacements.length > 0 && replacements.every(isMade);
}

export interface VainEdit extends Edit {
  /** The whole line has left the file as it was. */
  readonly isUntouched: boolean;
  read(): string;
}

/** Each of them is read before and after the line. */
const MASKED_MAX = 30;

/** `for f in a.md b.md; do sed -i s/a/b/ "$f"; done` edits both, and so does `sed -i s/a/b/ *.md`. */
function withNames(parts: readonly Part[]): Part[] {
  const names = new Map<string, readonly string[]>();
  return parts.map((part) => {
    const spelt = (word: string) => {
      const found = part.folder && /[*?[]/.test(word) ? maskedFiles(part.folder, word) : [];
      const isFew = found.length > 0 && found.length <= MASKED_MAX;
      return isFew ? found : (names.get(word.replace(/^\$\{(\w+)\}$/, '$$$1')) ?? word);
    };
    const calls = part.calls.map((call) => ({ ...call, rest: call.rest.flatMap(spelt) }));
    for (const { program, rest } of calls) if (program === 'for') names.set(`$${rest[0]}`, rest.slice(2));
    return { ...part, calls };
  });
}

/** Only the shell knows whether `grep -q a a.md && sed -i s/a/b/ a.md` came to its second part. */
function mayBeSkipped({ text }: Part, before: Part | undefined): boolean {
  const { sign, calls = [] } = before ?? {};
  const asks = calls.some(({ program, rest }) => saysNo([program, ...rest]));
  return /^(?:then|else)\b/.test(text) || sign === '||' || (sign === '&&' && asks);
}

/** `sed -i s/a/b/ a.md && npm test; git checkout .` was a try. */
const TAKES_BACK = /\bgit (?:checkout|restore|stash|reset|apply)\b/;

/** To be asked before a line runs. Gives what tells its vain edits once it has run. */
export function watchEdits(line: readonly Part[]): (value: Value) => VainEdit[] {
  const parts = withNames(line);
  const before = new Map(parts.flatMap((part) => filesOf(part).edited).map((path) => [path, bytesOf(path)]));
  const isAsBefore = (path: string) => before.get(path)?.equals(bytesOf(path)) === true;

  /** What the part was to bring into files that are as they were, unless some of it stands there. */
  function broughtNothing(part: Part, edited: readonly string[]): VainEdit[] {
    const writers = parts.filter((each) => filesOf(each).written.some((path) => edited.includes(path)));
    const isTakenBack = parts.some(({ text }) => TAKES_BACK.test(text));
    const isCopied = writers.some((each) => filesOf(each).edited.length === 0);
    const files = edited.map(bytesOf);
    const isThere = ({ text }: Replacement) => files.some((bytes) => holds(bytes, text));
    const [first] = replacementsIn(part);
    const [path] = edited;
    if (!first || !path || isTakenBack || isCopied || writers.flatMap(replacementsIn).some(isThere))
      return [];
    const old = plain(first.old);
    return [{ path, old, text: first.text, isUntouched: true, read: () => readNear(path, old) }];
  }

  /** What was to be replaced still stands there, or something like it. */
  function leftStanding(part: Part, edited: readonly string[]): VainEdit[] {
    return replacementsIn(part).flatMap(({ old: typed, text }) => {
      const exact = plain(typed);
      const old = plain(typed.replace(PATTERN_SIGNS, ' '));
      // What stood there as it is spelt was found, whatever has become of it since.
      const missed = edited
        .filter((path) => !before.get(path)?.includes(exact))
        .map((path) => ({ path, bytes: bytesOf(path) }))
        .filter(({ bytes }) => !holds(bytes, text));
      const isAlike = ({ bytes }: { bytes: Buffer }) =>
        bytes.length <= WHOLE_BYTES && stands(stemsOf(old), stemsOf(text), stemsOf(`${bytes}`));
      const left =
        missed.find(({ bytes }) => placeOf(bytes, exact) >= 0) ??
        (missed.length === edited.length ? missed.find(isAlike) : undefined);
      return left
        ? { path: left.path, old, text, isUntouched: false, read: () => readNear(left.path, exact) }
        : [];
    });
  }

  return (value) => {
    // What it has changed only in its copy is told as that.
    if (value.publication === 'NOT_APPLIED' || countOf(value.notAppliedFiles) > 0) return [];
    const ended = line.map((part) => !undoneParts(line, value).includes(part));
    const ran = parts.filter((part, at) => ended[at] && !mayBeSkipped(part, parts[at - 1]));
    return ran.flatMap((part) => {
      const { edited } = filesOf(part);
      return edited.every(isAsBefore) ? broughtNothing(part, edited) : leftStanding(part, edited);
    });
  };
}

// `sed -i` and `replace` say nothing where they find nothing. Their file tells: it is as it was, and neither the old nor the new
// text stands there. Of a file that has changed nobody asks which of its texts were found.
import type { ProgramCall } from '../../../../control-core/commands/program-walk.ts';
import { countOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import { maskedFiles } from '../reads/printed-files.ts';
import { saysNo } from './exit-answer.ts';
import type { Part } from './line-parts.ts';
import { undoneParts } from './undone-parts.ts';
import { filesOf } from './written-files.ts';

type Value = Readonly<Record<string, unknown>>;

interface Replacement {
  readonly old: string;
  readonly text: string;
}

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
    .map(({ old, text }) => ({ old: plain(old), text: plain(text.replace(COMPUTED, UNKNOWN)) }))
    .filter(({ text }) => /[\p{L}\d]/u.test(text));

const bytesOf = (path: string) => orElse(() => readPlainFile(path), Buffer.alloc(0));

/** Whether a new text stands there, as far as it is known. */
const holds = (bytes: Buffer, text: string) => text.split(UNKNOWN).every((piece) => bytes.includes(piece));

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

/** To be asked before a line runs. Gives what tells, once it has run, which files it was to edit and has left as they were. */
export function watchEdits(line: readonly Part[]): (value: Value) => string[] {
  const parts = withNames(line);
  const before = new Map(parts.flatMap((part) => filesOf(part).edited).map((path) => [path, bytesOf(path)]));

  function isUntouched(part: Part): boolean {
    const files = filesOf(part).edited.map((path) => ({ was: before.get(path), bytes: bytesOf(path) }));
    const replacements = replacementsIn(part);
    // Where the old text stands, it was found, and then taken back.
    const stands = ({ old, text }: Replacement) =>
      files.some(({ bytes }) => holds(bytes, text) || (old !== '' && bytes.includes(old)));
    const isAsBefore = files.every(({ was, bytes }) => was?.equals(bytes));
    return isAsBefore && replacements.length > 0 && !replacements.some(stands);
  }

  return (value) => {
    const bad = undoneParts(line, value);
    const mistaken = bad.flatMap((part) => filesOf(part).mistaken);
    // What it has changed only in its copy is told as that.
    if (value.publication === 'NOT_APPLIED' || countOf(value.notAppliedFiles) > 0) return mistaken;
    const ran = parts.filter(
      (_, at) => !bad.includes(line[at] as Part) && !mayBeSkipped(parts[at] as Part, parts[at - 1]),
    );
    // Of several files nobody knows which of them held the text.
    const untouched = ran.filter(isUntouched).flatMap((part) => filesOf(part).edited.slice(0, 1));
    return [...new Set([...mistaken, ...untouched])];
  };
}

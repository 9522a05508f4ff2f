// `sed -i` and `replace` say nothing where they find nothing. Then what they were to replace still stands in the file, and the
// new text does not.
import { stemsOf } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { countOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import type { Edit } from './edit-in-words.ts';
import type { Part } from './line-parts.ts';
import { filesOf } from './written-files.ts';

type Value = Readonly<Record<string, unknown>>;
type Replacement = Omit<Edit, 'path'>;

/** `s/a/b/`, also with an address before it */
const SUBSTITUTES = /(?<![A-Za-z_.\\])s([/|#,:!@])((?:\\.|(?!\1).)+)\1((?:\\.|(?!\1).)+)\1/gs;
/** `/^## Usage/a Days above the limit`, of which the first line is enough */
const ADDS = /^(?:(?:\d+|\$|\/(?:\\.|[^/])+\/I?),?){1,2}\s*[aci](?:\\\n?\s*|\s+)((?:\\.|[^\\\n])+)/s;
/** `/x/d`, `s/x//g` */
const TAKES_AWAY = /(?:[/\d$]d|([/|#])\1\w*)\s*(?:;|$)/;
/** What only the shell or the program knows. */
const COMPUTED = /\$|(?<!\\)&|\\[\dx]|`/;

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

const wordsOf = ({ calls }: Part): string[] => calls.flatMap(({ rest }) => [...rest]);

const substitutionsIn = (part: Part): Replacement[] =>
  wordsOf(part).flatMap((word) =>
    Array.from(word.matchAll(SUBSTITUTES), ([, , old = '', text = '']) => ({ old, text })),
  );

const isSpelt = ({ old, text }: Replacement): boolean => !COMPUTED.test(text) && !/\$\w/.test(old);

const replacementsIn = (part: Part): Replacement[] => [
  ...substitutionsIn(part).filter(isSpelt),
  ...replacedByCode(part.code),
];

/** What `sed` was to bring into files that no other part of the line writes, when nothing of it stands there. */
function broughtNothing(part: Part, parts: readonly Part[]): VainEdit[] {
  const { written, edited } = filesOf(part);
  const [path] = edited;
  const others = parts.filter((each) => each !== part).flatMap((each) => filesOf(each).written);
  if (!path || edited.length < written.length || edited.some((each) => others.includes(each))) return [];
  const added = wordsOf(part).flatMap((word) => ADDS.exec(word)?.[1] ?? []);
  const all = [...substitutionsIn(part), ...added.map((text) => ({ old: '', text }))];
  const files = edited.map(bytesOf);
  const isKnown =
    all.every((each) => isSpelt(each) && stemsOf(each.text).length > 0) &&
    !wordsOf(part).some((word) => TAKES_AWAY.test(word)) &&
    files.every(({ length }) => length > 0 && length <= WHOLE_BYTES);
  if (!isKnown) return [];
  // A formatter may have set its signs anew.
  const inRow = (text: string) => ` ${stemsOf(text).join(' ')} `;
  const stands = ({ text }: Replacement) =>
    files.some((bytes) => placeOf(bytes, plain(text)) >= 0 || inRow(`${bytes}`).includes(inRow(plain(text))));
  const [first] = all.some(stands) ? [] : all;
  if (!first) return [];
  const [old, text] = [plain(first.old), plain(first.text)];
  return [{ path, old, text, read: () => readNear(path, old) }];
}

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
    files.some((bytes) => placeOf(bytes, plain(text)) >= 0) &&
    files.every((bytes) => placeOf(bytes, plain(old)) < 0);
  return replacements.length > 0 && replacements.every(isMade);
}

interface VainEdit extends Edit {
  read(): string;
}

/** For parts of a line that have run. What it has changed only in its copy is told as that. */
export function vainEdits(parts: readonly Part[], { publication, notAppliedFiles }: Value): VainEdit[] {
  if (publication === 'NOT_APPLIED' || countOf(notAppliedFiles) > 0) return [];
  return parts.flatMap((part) => {
    const left = leftStanding(part);
    return left.length > 0 ? left : broughtNothing(part, parts);
  });
}

/** What was to be replaced still stands there, or something like it. */
function leftStanding(part: Part): VainEdit[] {
  const { edited } = filesOf(part);
  const files = edited.map((path) => ({ path, bytes: bytesOf(path) }));
  return (edited.length > 0 ? replacementsIn(part) : []).flatMap((each) => {
    const [exact, text] = [plain(each.old), plain(each.text)];
    const old = plain(each.old.replace(PATTERN_SIGNS, ' '));
    const stems = stemsOf(text);
    const without = files.filter(({ bytes }) => placeOf(bytes, text) < 0);
    const stillThere = without.find(({ bytes }) => placeOf(bytes, exact) >= 0);
    const isNowhere = without.length === files.length;
    const alike = without.find(
      ({ bytes }) => bytes.length <= WHOLE_BYTES && stands(stemsOf(old), stems, stemsOf(`${bytes}`)),
    );
    const left = stillThere ?? (isNowhere ? alike : undefined);
    return left && /[\p{L}\d]/u.test(text)
      ? { path: left.path, old, text, read: () => readNear(left.path, exact) }
      : [];
  });
}

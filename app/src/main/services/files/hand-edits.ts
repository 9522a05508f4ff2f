// What somebody has done in a file since a program wrote it, and whether the next state has all of it as it is. Nothing here
// guesses what belongs together: it counts the lines, cells, marks and pictures of one state that the other one lacks.
import { without } from './changed-words.ts';
import { inShort } from './document-change.ts';
import type { DocumentRead } from './document-looks.ts';
import { meaningOf } from './table-text.ts';

export interface HandEdit {
  /** Of words that look so, such as `Colour:FFFF00`, or of how a page is laid out. Missing for what is written there. */
  readonly look?: string;
  /** A sentence, the first cell of a row, or that and another one, parted by a tab. */
  readonly text: string;
  /** How often it stands there since, or how wide it is. */
  readonly count: number;
  readonly isGone?: true;
}

export interface HandWork {
  readonly isThere: boolean;
  /** The next state has all of it. */
  readonly isKept: boolean;
  /** What it lacks are sentences of theirs in which only some words are others. */
  readonly isReworded?: boolean;
  /** What it lacks are sentences of which it has a newer form, and not the one that the program had written. */
  readonly isRenewed?: boolean;
  readonly kept: readonly HandEdit[];
  /** The rest, in short. */
  readonly missing: string;
}

interface Piece {
  readonly look?: string;
  readonly line: string;
  /** The same in all forms of it. */
  readonly key: string;
}

interface State {
  readonly pieces: readonly Piece[];
  readonly sizes: ReadonlyMap<string, number>;
}

/** Nobody knows what in the file was done by hand. */
export const UNSURE: HandEdit = { look: 'Unsure', text: '', count: 1 };
/** The lines stand in an order of their own. */
const ORDER = 'Order';
const LAYOUT = 'Layout';
const EDITS_MAX = 500;
/** Each program rounds the width of a column in its own way. */
const ROUNDED = 0.85;
/** In a letter it stands behind the words that it is about. */
const COMMENT = /[ \t]*\((Comment\b[^:()\n]*: (?:[^()]|\([^()]*\))*)\)/g;
/** Some programs leave out who has written it. */
const AUTHOR = /^\(?(Comment(?: on \w+)?)(?: by [^:]*)?:\)? /;
/** An office program writes fewer digits of a share than a script. */
const SHARE = /^-?\d+\.\d{9,}$/;

/** The same for all forms in which programs save it: 12.50 and 12.5, or 2027-01-04 and 04.01.2027. */
const plain = (text: string): string =>
  text
    .split('\t')
    // LibreOffice saves a truth as a formula.
    .map((cell) => cell.replace(/^=(TRUE|FALSE)\(\)$/, '$1'))
    .map((cell) => meaningOf(SHARE.test(cell) ? String(Number(Number(cell).toPrecision(9))) : cell))
    // Where one program begins another font, the next one puts a blank.
    .map((cell) => cell.replace(/\s+/g, ''))
    .join('\t')
    .trimEnd();

const keyOf = ({ look = '', text }: Pick<HandEdit, 'look' | 'text'>): string => `${look}\n${plain(text)}`;

function stateOf({ text, looks, ofSheets = {}, widths = {} }: DocumentRead): State {
  const comments: string[] = [];
  const words = text.replace(COMMENT, (_, comment: string) => {
    comments.push(comment);
    return '';
  });
  const lines = [...words.split('\n'), ...comments]
    .map((line) => line.replace(AUTHOR, '$1: '))
    // Whoever adds a sentence to a paragraph leaves the rest of it.
    .flatMap((line) => (line.includes('\t') ? line : line.split(/(?<=[.!?])\s+/)))
    .filter((line) => line.trim());
  const marked = Object.entries(looks).flatMap(([look, all]) =>
    // It is told by its own words.
    look === 'Comment'
      ? []
      : all.split('\n').map((line) => ({ look, line, key: keyOf({ look, text: line }) })),
  );
  const sizes = [...Object.keys(ofSheets).map((look) => [look, 1] as const), ...Object.entries(widths)];
  const written = lines.map((line) => ({ line, key: keyOf({ text: line }) }));
  return { pieces: [...written, ...marked], sizes: new Map(sizes) };
}

/** What is counted. A cell belongs to the row that begins with the first one, whatever figures stand beside it. */
function unitsOf({ look, line }: Piece): Pick<HandEdit, 'look' | 'text'>[] {
  if (look) return line.split(/\s+/).flatMap((text) => (text ? { look, text } : []));
  const [first = '', ...cells] = line.split('\t');
  return [first, ...cells.flatMap((cell) => (cell.trim() ? `${first}\t${cell}` : []))].flatMap((text) =>
    text.trim() ? { text } : [],
  );
}

const firstOf = (row: string): string => row.split('\t', 1)[0] ?? '';

type Counts = ReadonlyMap<string, HandEdit>;

/** By their keys. `wanted`: only these, which saves most of the time in a long list. */
function countsOf(pieces: readonly Piece[], wanted?: ReadonlySet<string>) {
  const counts = new Map<string, HandEdit>();
  const rows = wanted && new Set([...wanted].map(firstOf));
  for (const piece of pieces) {
    if (rows && !piece.look && !rows.has(firstOf(piece.key))) continue;
    for (const unit of unitsOf(piece)) {
      const key = keyOf(unit);
      if (!wanted || wanted.has(key)) counts.set(key, { ...unit, count: (counts.get(key)?.count ?? 0) + 1 });
    }
  }
  return counts;
}

/** Whether the lines that both have follow one another in the same order. */
function isInOrder(...states: readonly [State, State]): boolean {
  const [lines, others] = states.map(({ pieces }) =>
    pieces.flatMap(({ look, key }) => (look ? [] : firstOf(key))),
  ) as [string[], string[]];
  const onceIn = (all: readonly string[]) => {
    const again = new Set(without(all, [...new Set(all)]));
    return new Set(all.filter((line) => !again.has(line)));
  };
  const [once, onceThere] = [onceIn(lines), onceIn(others)];
  const shared = (all: readonly string[]) => all.filter((line) => once.has(line) && onceThere.has(line));
  return shared(lines).join('\n') === shared(others).join('\n');
}

/** A mail program that saves a draft breaks its lines elsewhere, and so does one that formats a page. */
const inOneLine = ({ pieces }: State): string =>
  pieces.map(({ look, line }) => (look ? '' : line.replace(/[^\S\t]+/g, ''))).join('');

/** `known`: lines that need not be looked at. */
function editsBetween(base: State, mine: State, known: readonly Piece[] = []): HandEdit[] {
  const isSame = inOneLine(base) === inOneLine(mine);
  const [old, now] = [base, mine].map(({ pieces }) =>
    isSame ? pieces.filter(({ look }) => look) : pieces,
  ) as [Piece[], Piece[]];
  const keyIn = ({ key }: Piece) => key;
  const gone = countsOf(without(old, now, keyIn));
  const come = countsOf(without(now, [...old, ...known], keyIn));
  const countIn = (counts: Counts, unit: string) => counts.get(unit)?.count ?? 0;
  const changed = [...new Map([...come, ...gone])].filter(
    ([unit]) => countIn(gone, unit) !== countIn(come, unit),
  );
  const counts = countsOf(now, new Set(changed.map(([unit]) => unit)));
  const wider = [...mine.sizes].filter(([look, size]) => (base.sizes.get(look) ?? 0) < size * ROUNDED);
  return [
    ...changed.map(([unit, edit]) => ({
      ...{ ...edit, count: countIn(counts, unit) },
      ...(countIn(gone, unit) > countIn(come, unit) && ({ isGone: true } as const)),
    })),
    // Nobody misses that a column is narrow.
    ...wider.map(([text, count]) => ({ look: LAYOUT, text, count })),
    ...(isSame || isInOrder(base, mine) ? [] : [{ look: ORDER, text: '', count: 1 }]),
  ];
}

/** Those that stand in the next state as they do in this one. `isSame`: it has all the words of this one. */
function keptIn(next: State, mine: State, edits: readonly HandEdit[], isSame: boolean): HandEdit[] {
  const counts = countsOf(next.pieces, new Set(edits.map(keyOf)));
  return edits.filter((edit) => {
    const { look, text, count, isGone } = edit;
    if (look === UNSURE.look || (isSame && !look)) return true;
    if (look === ORDER) return isInOrder(mine, next);
    if (look === LAYOUT) return (next.sizes.get(text) ?? 0) >= count * ROUNDED;
    const found = counts.get(keyOf(edit))?.count ?? 0;
    return isGone ? found <= count : found >= count;
  });
}

/** "Ben: paid · PS: Call Nora; (Colour:) Ben 17; taken out: Cy" */
function inWords(edits: readonly HandEdit[]): string {
  const kinds = new Map<string, string[]>();
  for (const { look = '', text, isGone } of edits) {
    const [kind = ''] = (look === LAYOUT ? text : look).split(':');
    const name = (isGone ? 'taken out: ' : '') + (kind && `(${kind}:) `);
    const shown = look === LAYOUT ? text.slice(kind.length + 1) : text;
    kinds.set(name, [...(kinds.get(name) ?? []), shown.replace('\t', ': ').trim()]);
  }
  return [...kinds].map(([name, texts]) => (name + inShort(texts.filter(Boolean))).trim()).join('; ');
}

const sentencesOf = ({ pieces }: State): Piece[] =>
  pieces.filter(({ look, line }) => !look && !line.includes('\t'));

const wordsOf = (sentence: string): string[] => sentence.split(/\s+/);
const sharedBy = (one: string, other: string): number =>
  wordsOf(one).length - without(wordsOf(one), wordsOf(other)).length;

/** Half of the words of the longer one. */
const areAlike = (one: string, other: string): boolean =>
  sharedBy(one, other) * 2 >= Math.max(wordsOf(one).length, wordsOf(other).length);

/** A sentence that they have taken out may be back with another date: nobody can tell where the next state has one like it. */
function backIn([base, mine, next]: readonly [State, State, State]): (sentence: string) => boolean {
  const [old, now, then] = [base, mine, next].map(sentencesOf) as [Piece[], Piece[], Piece[]];
  const keyIn = ({ key }: Piece) => key;
  const come = without(then, [...now, ...old], keyIn);
  const theirs = without(now, old, keyIn);
  const isLess = without(old, now, keyIn).length > theirs.length;
  const isAmong = (lines: readonly Piece[], sentence: string) =>
    lines.some(({ line }) => areAlike(sentence, line));
  // Where they have only changed it, their own form of it is missed.
  return (sentence) => (isLess || !isAmong(theirs, sentence)) && isAmong(come, sentence);
}

/** "If one of you is sick, ring or text us" is still theirs, and "If Ada is sick, ring or text us" the program's. */
function areReworded(
  missing: readonly HandEdit[],
  [base, mine, next]: readonly [State, State, State],
): boolean {
  const keyIn = ({ key }: Piece) => key;
  const come = without(sentencesOf(next), sentencesOf(mine), keyIn);
  const replaced = without(sentencesOf(base), sentencesOf(mine), keyIn);
  const isStillTheirs = ({ look, text, isGone }: HandEdit) =>
    !(look || isGone) &&
    come.some(
      ({ line }) =>
        areAlike(text, line) && replaced.every((old) => sharedBy(line, old.line) < sharedBy(line, text)),
    );
  return missing.length > 0 && missing.every(isStillTheirs);
}

/** "Pay by 29 May" where "15 May" has become "22 May". */
function areRenewed(
  missing: readonly HandEdit[],
  [base, mine, next]: readonly [State, State, State],
): boolean {
  const keyIn = ({ key }: Piece) => key;
  const come = without(sentencesOf(next), sentencesOf(mine), keyIn);
  const old = new Set(
    without(sentencesOf(base), sentencesOf(mine), keyIn).flatMap(({ line }) => wordsOf(line)),
  );
  const isRenewed = ({ look, text, isGone }: HandEdit) =>
    !(look || isGone) &&
    come.some(
      ({ line }) =>
        areAlike(text, line) &&
        wordsOf(line).length >= wordsOf(text).length &&
        without(wordsOf(line), wordsOf(text)).every((word) => !old.has(word)),
    );
  return missing.length > 0 && missing.every(isRenewed);
}

const EMPTY: DocumentRead = { text: '', looks: {} };

/**
 * `base`: as a program has left it; where nobody knows that, all that stands there may be somebody's work. `mine`: as it is now.
 * `next`: what is to come into its place. `earlier`: what they had done before, and the program has kept.
 */
export function handWork(
  states: readonly [base: DocumentRead | undefined, mine: DocumentRead, next: DocumentRead],
  earlier: readonly HandEdit[] = [],
): HandWork {
  const all = states.map((read = EMPTY) => stateOf(read)) as [State, State, State];
  const [base, mine, next] = all;
  // All of a long list may be theirs: what the next state has, too, isn't missed.
  const fresh = editsBetween(base, mine, states[0] ? [] : next.pieces);
  const known = new Set(fresh.map(keyOf));
  // What they have taken out again themselves is no longer missed.
  const edits = [...fresh, ...keptIn(mine, mine, earlier, false).filter((edit) => !known.has(keyOf(edit)))];
  const mayBeBack = backIn(all);
  const isSure = (edit: HandEdit) =>
    !(edit.isGone && !edit.look && fresh.includes(edit) && mayBeBack(edit.text));
  const kept = keptIn(next, mine, edits, inOneLine(mine) === inOneLine(next)).filter(isSure);
  const missing = without(edits, kept);
  return {
    isThere: !states[0] || edits.length > 0,
    isKept: missing.length === 0,
    ...(areReworded(missing, all) && { isReworded: true }),
    ...(areRenewed(missing, all) && { isRenewed: true }),
    kept: kept.slice(0, EDITS_MAX),
    missing: inWords(missing),
  };
}

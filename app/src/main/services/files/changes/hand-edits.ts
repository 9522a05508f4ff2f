// What somebody has done in a file since a program wrote it, and whether the next state has all of it as it is. It counts the
// lines, cells, marks and pictures of one state that the other one lacks, and looks what stands in their place.

import type { DocumentRead } from '../documents/document-read.ts';
import { placesNow, without } from './changed-words.ts';
import { inShort } from './document-change.ts';
import {
  BESIDE,
  type CountedUnit,
  countsOf,
  firstOf,
  forgetCells,
  keyOf,
  keysAt,
  type Piece,
  type State,
  statesOf,
  type Unit,
  unitAt,
} from './document-pieces.ts';

/** What somebody has written or taken out, and how often it stands there since. */
export interface HandEdit extends CountedUnit {
  readonly isGone?: true;
  /** An agent has done it by order: the next order may change it again. */
  readonly isOrdered?: true | undefined;
}

/** How a file stood, one after the other. */
export interface FileStates<Read> {
  /** As the last run of a program has left it. Where nobody knows that, all that stands there may be somebody's work. */
  readonly base?: Read | undefined;
  /** As an agent has left it since, by order. All that is other in `mine` was done by hand. */
  readonly last?: Read | undefined;
  readonly mine: Read;
  /** What is to come into its place. */
  readonly next: Read;
}

export interface HandWork {
  readonly isThere: boolean;
  /** Some of it was not done by order. */
  readonly isByHand: boolean;
  /** The next state has all of it. */
  readonly isKept: boolean;
  /** What would be missed from now on. */
  readonly edits: readonly HandEdit[];
  /** What the next state lacks, in short. */
  readonly missing: string;
  /** What an order had put there, and a newer one seems to have changed. */
  readonly newer: string;
}

/** Nobody knows what in the file was done by hand. */
export const UNSURE: HandEdit = { look: 'Unsure', text: '', count: 1 };
/** The lines stand in an order of their own. */
const ORDER = 'Order';
const LAYOUT = 'Layout';
const EDITS_MAX = 500;
/** Each program rounds the width of a column in its own way. */
const ROUNDED = 0.85;

/** Whether the lines that both have follow one another in the same order. */
function isInOrder(...states: readonly [State, State]): boolean {
  const [lines, others] = states.map(({ pieces }) =>
    // In a list by date several rows begin alike.
    pieces.flatMap(({ look, key }) => (look ? [] : [firstOf(key), `${key}\t`])),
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
  if (base === mine) return [];
  const isSame = inOneLine(base) === inOneLine(mine);
  const [old, now] = [base, mine].map(({ pieces }) =>
    isSame ? pieces.filter(({ look }) => look) : pieces,
  ) as [Piece[], Piece[]];
  const keyIn = ({ key }: Piece) => key;
  const gone = countsOf(without(old, now, keyIn));
  const come = countsOf(without(now, [...old, ...known], keyIn));
  const countIn = (counts: ReadonlyMap<string, CountedUnit>, unit: string) => counts.get(unit)?.count ?? 0;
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
    kinds.set(name, [
      ...(kinds.get(name) ?? []),
      shown
        .replace(/\u2003?\t/, ': ')
        .replace(BESIDE, ' ')
        .trim(),
    ]);
  }
  return [...kinds].map(([name, texts]) => (name + inShort(texts.filter(Boolean))).trim()).join('; ');
}

/**
 * Where each piece stands among the others, or what has taken its place. A row is known by its first cell, and a sentence by the
 * words that both texts have: "In … you worked … hours."
 */
function placesOf(pieces: readonly Piece[], others: readonly Piece[]) {
  const wordsOf = ({ line }: Piece) => (line.includes('\t') ? [] : line.split(/\s+/));
  const namesOf = (all: readonly Piece[], known: ReadonlySet<string>, own: string) =>
    all.map((piece, at) => {
      if (piece.line.includes('\t')) return firstOf(piece.key);
      const words = wordsOf(piece).filter((word) => known.has(word));
      return words.length > 0 ? [piece.look, ...words].join(' ') : own + at;
    });
  const [words, theirWords] = [pieces, others].map((all) => new Set(all.flatMap(wordsOf))) as [
    Set<string>,
    Set<string>,
  ];
  return placesNow(namesOf(pieces, theirWords, '<'), namesOf(others, words, '>'));
}

/** What stands among the others in the place of these edits, as far as something does. */
function inPlaceOf(edits: readonly HandEdit[], pieces: readonly Piece[], others: readonly Piece[]) {
  const wanted = new Set(edits.map(keyOf));
  const taken = new Map<string, Unit>();
  const rows = new Set([...wanted].map(firstOf));
  const places = edits.length > 0 ? placesOf(pieces, others) : [];
  for (const [at, place = -1] of places.entries()) {
    const [piece, other] = [pieces[at], others[place]];
    if (!piece || !other || piece.look !== other.look) continue;
    if (!piece.look && !rows.has(firstOf(piece.key))) continue;
    const keys = keysAt(other);
    for (const [column, key] of keysAt(piece).entries())
      if (keys[column] && wanted.has(key)) taken.set(key, unitAt(other, column));
  }
  return edits.flatMap((edit) => {
    const form = taken.get(keyOf(edit));
    return form ? [[edit, form] as const] : [];
  });
}

/** "On the 9th" where an order had made the 7th of the 5th: it has as many words, and none that the order had taken out. */
function isNewer(form: Unit, ordered: Unit, old?: Unit): boolean {
  const wordsOf = (unit?: Unit): string[] => unit?.text.split(/\s+/) ?? [];
  const [now, then] = [wordsOf(form), wordsOf(ordered)];
  return now.length >= then.length && without(now, without(wordsOf(old), then)).length === now.length;
}

const keysOf = ({ pieces }: State) => new Set(pieces.map(({ key }) => key));
const sentencesOf = ({ pieces }: State) => pieces.filter(({ look, line }) => !look && !line.includes('\t'));

/** Of two for the same words the first one counts. */
function joined(edits: readonly HandEdit[], more: readonly HandEdit[]): HandEdit[] {
  const known = new Set(edits.map(keyOf));
  return [...edits, ...more.filter((edit) => !known.has(keyOf(edit)))];
}

type States = Readonly<Record<keyof FileStates<State>, State>>;

/** Sentences that they had taken out, and that are back with another date. */
function backIn({ base, last, mine, next }: States, edits: readonly HandEdit[], isRun: boolean) {
  const [written, there] = [keysOf(base), keysOf(mine)];
  const gone = edits.filter((edit) => edit.isGone && !edit.isOrdered);
  // An order may put another one there.
  const come = sentencesOf(next).filter(({ key }) => isRun || written.has(key));
  const forms = [base, last].flatMap((state) => inPlaceOf(gone, sentencesOf(state), come));
  return new Map(forms.filter(([, form]) => !there.has(keyOf(form))));
}

/**
 * What an order may have changed of the work that is no longer there: whatever stood there, but a program that writes the file
 * anew changes by order only what an older order had put there. None brings back what the program had written before.
 */
function changedIn({ base, mine, next }: States, lost: readonly HandEdit[], isRun: boolean) {
  const written = keysOf(base);
  const edits = lost.filter((edit) => !edit.isGone && (edit.isOrdered || !isRun));
  const old = new Map(inPlaceOf(edits, mine.pieces, base.pieces));
  const forms = inPlaceOf(edits, mine.pieces, next.pieces);
  return new Map(
    forms.filter(([edit, form]) => (isRun ? isNewer(form, edit, old.get(edit)) : !written.has(keyOf(form)))),
  );
}

/** What an agent has typed itself into what a program wrote by the same line: it stands there word for word. */
const typedIn = ({ pieces }: State, line: string): HandEdit[] =>
  [...countsOf(line ? pieces.filter(({ look }) => !look) : []).values()].flatMap((edit) => {
    const words = edit.text.split('\t').at(-1)?.trim() ?? '';
    return words.includes(' ') && line.includes(words) ? { ...edit, isOrdered: true } : [];
  });

const EMPTY: DocumentRead = { text: '', looks: {} };

/**
 * `earlier`: what would have been missed before. `line`: what an agent has typed. `isRun`: a program writes the file anew.
 * Otherwise an agent changes it by order: then only what goes without anything in its place is missed.
 */
export function handWork(
  { base, last = base, mine, next }: FileStates<DocumentRead>,
  earlier: readonly HandEdit[] = [],
  isRun = true,
  line = '',
): HandWork {
  const read = new Set([base, last, mine, next].map((state = EMPTY) => state));
  const known = statesOf(read, base ?? mine);
  const stateIn = (state = EMPTY) => known.get(state) as State;
  const [program, left, now, then] = [stateIn(base), stateIn(last), stateIn(mine), stateIn(next)];
  const states = { base: program, last: left, mine: now, next: then };
  // All of a long list may be theirs: what the next state has, too, isn't missed.
  const fresh = editsBetween(left, now, last ? [] : then.pieces);
  // What they have taken out again themselves is no longer missed.
  const theirs = joined(fresh, keptIn(now, now, earlier, false));
  const byOrder = isRun && last !== base ? editsBetween(program, now) : [];
  const edits = joined(
    theirs,
    byOrder.map((edit) => ({ ...edit, isOrdered: true })),
  );

  const back = backIn(states, edits, isRun);
  const isSame = inOneLine(now) === inOneLine(then);
  const kept = keptIn(then, now, edits, isSame).filter((edit) => !back.has(edit));
  const lost = without(edits, kept);
  const changed = changedIn(states, lost, isRun);
  const missing = lost.filter((edit) => !changed.has(edit) && (isRun || !edit.isOrdered));

  // Whoever puts back what is missed makes it theirs again. Only how the lines had stood nobody knows by then.
  const missed = missing
    .filter(({ look }) => look !== ORDER)
    .map((edit) => ({ ...edit, ...back.get(edit), isOrdered: undefined }));
  // A number of hours that they had typed over may well stand there again some months later.
  const mayComeAgain = ({ isGone, isOrdered, text }: HandEdit) =>
    isGone && (isOrdered || text.includes('\t'));
  const noted = [...missed, ...kept.filter((edit) => !mayComeAgain(edit))];
  const ofRun = joined(noted, typedIn(then, line));
  const renewed = [...changed].flatMap(([edit, form]) => (edit.isOrdered ? [] : { ...form, count: 1 }));
  // An order that changes a sentence which was back leaves it the program's.
  const wereBack = isRun ? [] : earlier.filter(({ isGone }) => isGone);
  const taken = new Set(
    inPlaceOf(wereBack, now.pieces, then.pieces).flatMap(([edit, form]) =>
      keyOf(form) === keyOf(edit) ? [] : edit,
    ),
  );
  const ofOrder = joined(
    [...renewed, ...edits],
    earlier.filter((edit) => !taken.has(edit)),
  );
  forgetCells();
  return {
    isThere: !base || edits.length > 0,
    isByHand: !base || theirs.some(({ isOrdered }) => !isOrdered),
    isKept: missing.length === 0,
    edits: (isRun ? ofRun : ofOrder).slice(0, EDITS_MAX),
    missing: inWords(missing),
    newer: inWords(isRun ? [...changed.keys()] : []),
  };
}

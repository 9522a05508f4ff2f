// What somebody has done by hand in a file since a program wrote it, and what of that the program's next run undoes. Of three
// states, what the program left, what stands there and what is to come, this needs no more than the words and how they look.
import { joined, without } from './changed-words.ts';
import { inShort, lostThings, takesOver } from './document-change.ts';
import type { DocumentRead } from './document-looks.ts';
import { meaningOf } from './new-forms.ts';
import {
  beyond,
  hasWords,
  kindOf,
  linesOf,
  nearest,
  type Piece,
  pieceOf,
  piecesOf,
  type State,
  says,
  stateOf,
  wordsIn,
} from './text-pieces.ts';

/** `whole`: nobody can read what is in the file, and some of it may be theirs. */
type Family = 'whole' | 'words' | 'marks' | 'things' | 'settings';

/** `was` is missing where something only came, `now` where it only went. */
export interface HandEdit {
  readonly of: Family;
  /** How the words look, such as `Colour:FFFF00`, or what stands beside them. */
  readonly look?: string;
  readonly was?: string;
  readonly now?: string;
  /** Where they have taken out only a part of a sentence: what they have left of it. */
  readonly rest?: string | undefined;
  /** The sentences or rows of which only a part looks so. */
  readonly around?: string | undefined;
  /** How often it stands there since, or how wide it is. */
  readonly count: number;
}

export interface HandWork {
  /** What is there still, or again. */
  readonly kept: readonly HandEdit[];
  /** What has gone. Whoever puts it back puts back their work. */
  readonly missed?: readonly HandEdit[];
  /** Some of it had gone, and is there again. */
  readonly isAgain?: boolean;
  /** What goes with the next state, and what comes again that they had taken out. */
  readonly lost: readonly string[];
  readonly back: readonly string[];
}

const EDITS_MAX = 500;
/** More pairs take too long: then each piece counts as new. */
const PAIRS_MAX = 1_000_000;
/** The first marks tell enough, and so do the first lines in which the words stand. */
const MARKS_MAX = 50;
const LINES_MAX = 5;

function wordEdits(base: State, mine: State): HandEdit[] {
  // What is only laid out in other lines was there before.
  const isNewTo = (state: State) => (piece: Piece) => state.count(piece.key) > 0 || !says(state, piece);
  const come = beyond(mine, base).filter(isNewTo(base));
  const go = beyond(base, mine);
  const left = new Set(go);
  const edits = come.map((piece) => {
    const old = come.length * go.length > PAIRS_MAX ? undefined : nearest([...left], piece);
    if (old) left.delete(old);
    return { of: 'words' as const, ...(old && { was: old.text }), now: piece.text, count: 1 };
  });
  const shorter = beyond(mine, base).filter((piece) => !come.includes(piece));
  const gone = [...left].filter(isNewTo(mine)).map(({ text, key }) => ({
    of: 'words' as const,
    was: text,
    rest: shorter.find((piece) => ` ${key} `.includes(` ${piece.key} `))?.text,
    count: mine.count(key),
  }));
  return [...edits, ...gone];
}

/** Another row with the same mark may have half of the words, too. */
const isOther = (missing: readonly string[], words: readonly string[]): boolean =>
  missing.length > 0 && missing.length * 2 >= words.length;

/** These words, or the lines that have other figures in their place now. */
function linesNow(state: State, piece: Piece): readonly Piece[] {
  if (hasWords(state, piece)) return [piece];
  const same = state.pieces.filter(({ names }) => names && names === piece.names);
  if (same.length > 0 || state.pieces.length * EDITS_MAX > PAIRS_MAX) return same;
  const near = nearest(state.pieces, piece);
  return near ? [near] : [];
}

/** The sentences and rows of which these words are only a part. A sum may stand in the text and in a table. */
function linesAround(state: State, { key }: Piece): string | undefined {
  if (state.count(key) > 0) return undefined;
  const lines = state.pieces.filter((piece) => ` ${piece.key} `.includes(` ${key} `));
  return joined(lines.slice(0, LINES_MAX).map(({ text }) => text));
}

interface Found {
  readonly look: string;
  readonly text: string;
  readonly around?: string | undefined;
}

/** What documents have beside their words. */
interface Beside {
  /** What only the first one has. */
  beyond(one: State, other: State): readonly Found[];
  /** Nothing where nobody could miss it. */
  countIn(state: State, found: Found): number | undefined;
}

/** Words that look so in one state and not in the other, which has them, too. */
const marks: Beside = {
  beyond: (one, other) =>
    Object.entries(one.looks).flatMap(([look, lines]) => {
      const pieces = linesOf(lines);
      // One program names a colour in another way than the next.
      const isRenamed = (each: string) =>
        kindOf(each) === kindOf(look) && !(each in one.looks) && takesOver(each, pieces, one, other);
      const same = look in other.looks ? look : Object.keys(other.looks).find(isRenamed);
      const known = pieceOf(other.looks[same ?? ''] ?? '').words;
      const isNew = (piece: Piece) =>
        isOther(without(piece.words, known), piece.words) && hasWords(other, piece);
      // One that is gone is told by its own words.
      return kindOf(look) === 'Comment'
        ? []
        : piecesOf(lines)
            .filter(isNew)
            .slice(0, EDITS_MAX)
            .map((piece, at) => ({
              ...{ look, text: piece.text },
              ...(at < MARKS_MAX && { around: linesAround(one, piece) }),
            }));
    }),
  countIn(state, { look, text, around }) {
    const piece = pieceOf(text);
    // The same figure may well stand in another row now.
    const isPart = around && !(hasWords(state, piece) && /\p{L}/u.test(text));
    const inPlace = (isPart ? piecesOf(around) : [piece])
      .flatMap((line) => {
        const rest = without(line.words, piece.words);
        return linesNow(state, line).map(({ words }) => without(words, rest));
      })
      .filter(({ length }) => length > 0);
    if (inPlace.length === 0) return undefined;
    const marked = pieceOf(state.looks[look] ?? '').words;
    // Beside a marked figure the line may have other new ones.
    const isMarked = (words: readonly string[]) =>
      isPart ? without(words, marked).length < words.length : !isOther(without(words, marked), words);
    return inPlace.some(isMarked) ? 1 : 0;
  },
};

/** Pictures, charts and comments: one in whose place another stands is no loss. */
const things: Beside = {
  beyond: (one, other) =>
    lostThings(one.text, other.text).map((text) => ({ look: /^\((\w+)/.exec(text)?.[1] ?? '', text })),
  countIn: ({ text }, { look }) => text.split(`(${look}`).length - 1,
};

const settingsOf = ({ ofSheets = {}, widths = {} }: State): ReadonlyMap<string, number> =>
  new Map([...Object.keys(ofSheets).map((look) => [look, 1] as const), ...Object.entries(widths)]);
/** Each program rounds the width of a column in its own way. */
const ROUNDED = 0.85;

const settings: Beside = {
  beyond(one, other) {
    const known = settingsOf(other);
    const isWider = ([look, size]: readonly [string, number]) => (known.get(look) ?? 0) < size * ROUNDED;
    const wider = [...settingsOf(one)].filter(isWider);
    const isTold = ([look]: readonly [string, number]) => wider.some(([each]) => each.startsWith(`${look}:`));
    return wider
      .filter((each) => !isTold(each))
      .map(([look]) => ({ look, text: look.split(':')[1] ?? one.ofSheets?.[look]?.trim() ?? '' }));
  },
  countIn: (state, { look }) => settingsOf(state).get(look) ?? 0,
};

const BESIDE = { marks, things, settings };

const besideEdits = (base: State, mine: State): HandEdit[] =>
  (['marks', 'things', 'settings'] as const).flatMap((of) => {
    const { beyond: only, countIn } = BESIDE[of];
    const seen = ({ look, around }: Found) => ({ look, ...(around && { around }) });
    const countOf = (found: Found) => countIn(mine, found) ?? 0;
    const timesIn = ({ whole }: State, text: string) => whole.split(` ${pieceOf(text).key} `).length;
    // Whoever marks a striped row, or writes another word there, has not taken the stripe away.
    const isRecoloured = ({ look, text }: Found) =>
      kindOf(look) === 'Colour' &&
      (wordsIn(text).every((word) => mine.colours.has(word)) || timesIn(mine, text) < timesIn(base, text));
    return [
      ...only(mine, base).map((found) => ({ of, ...seen(found), now: found.text, count: countOf(found) })),
      // Nobody misses that a column is narrow.
      ...(of === 'settings' ? [] : only(base, mine).filter((found) => !isRecoloured(found))).map((found) => ({
        ...{ of, ...seen(found), was: found.text, count: countOf(found) },
      })),
    ];
  });

/** Whether the state still has what somebody has done. `come`: the pieces that are new in it. */
function holds(state: State, come: readonly Piece[], edit: HandEdit): boolean {
  const { of, look = '', was = '', now, rest = '', around, count } = edit;
  const [old, piece] = [pieceOf(was), pieceOf(now ?? '')];
  if (of === 'whole') return true;
  if (of === 'words' && now === undefined) {
    const cut = without(old.words, pieceOf(rest).words);
    const hasCut = ({ words }: Piece) => without(cut, words).length * 2 <= cut.length;
    const again = rest ? come.filter(hasCut) : come;
    return !hasMore(again, old, count - state.count(old.key));
  }
  if (of === 'words') return hasTyped(state, old, piece) || hasNewer(state, old, piece);
  const found = BESIDE[of].countIn(state, { look, text: now ?? was, around });
  if (found === undefined) return true;
  return now === undefined ? found <= count : found >= count * ROUNDED;
}

/** Whether the piece stands there more often than so, maybe with another date. Each of many letters in one file may have it. */
function hasMore(come: readonly Piece[], piece: Piece, most: number): boolean {
  const left = new Set(come);
  for (let found = 0; found <= most; found++) {
    const near = nearest([...left], piece);
    if (!near) return false;
    left.delete(near);
  }
  return true;
}

/** A program may have put another date into their sentence, or another figure beside their note. */
function hasTyped(state: State, old: Piece, piece: Piece): boolean {
  if (says(state, piece)) return true;
  const { pieces } = state;
  // The program may have taken their row over, with its own figures.
  if (!old.key && piece.names && pieces.some(({ names }) => names === piece.names)) return true;
  const near = nearest(pieces, piece);
  if (!near) return false;
  const typed = without(piece.words, old.words);
  if (typed.length > 0) return without(typed, near.words).length * 5 <= typed.length;
  return without(without(old.words, piece.words), near.words).length > 0;
}

/** Neither their words stand there nor those in whose place they came: a program has worked out new ones, or they have. */
function hasNewer({ pieces }: State, old: Piece, piece: Piece): boolean {
  const near = nearest(pieces, piece);
  const [typed, former] = [without(piece.words, old.words), without(old.words, piece.words)];
  return near !== undefined && typed.length <= former.length && without(former, near.words).length > 0;
}

/** Whether it is to be missed when it goes later. */
const stands = (state: State, come: readonly Piece[], edit: HandEdit): boolean =>
  edit.of === 'words' && edit.now !== undefined
    ? hasTyped(state, pieceOf(edit.was ?? ''), pieceOf(edit.now))
    : holds(state, come, edit);

const cellsOf = (row: string): string[] =>
  row.split('\t').flatMap((cell) => (/[\p{L}\p{N}]/u.test(cell) ? cell.replace(/\s+/g, ' ').trim() : []));

/** Of a row the cells that they have changed, behind the one that tells which row it is. */
function shownOf({ was = '', now = '' }: HandEdit): string {
  const cells = cellsOf(now);
  const typed = without(cells, cellsOf(was), meaningOf);
  const isFew = was !== '' && cells.length > 1 && typed.length > 0;
  return isFew ? [...new Set([cells[0], ...typed])].join(' · ') : cells.join(' · ');
}

function inWords(edits: readonly HandEdit[], textOf: (edit: HandEdit) => string): string[] {
  const kinds = new Map<string, string[]>();
  const others: string[] = [];
  for (const edit of edits) {
    const text = textOf(edit);
    const kind = kindOf(edit.look ?? 'Words');
    if (edit.of === 'things') others.push(text);
    else if (edit.of === 'settings') kinds.set(kind, [text, ...(kinds.get(kind) ?? [])]);
    else kinds.set(kind, [...(kinds.get(kind) ?? []), text]);
  }
  // They stand in a sentence. Each letter in the file may have the same one.
  const told = (texts: readonly string[]) => inShort([...new Set(texts)]).replace(/\.$/, '');
  const shown = [...kinds].map(([kind, texts]) => `(${kind}:) ${told(texts)}`);
  return [...shown, ...others];
}

/**
 * What somebody has probably typed into a file of which nobody knows how a program had left it: the next state has nothing
 * like it. Another figure or word in its place is the program's own.
 */
export function likelyWork(mine: DocumentRead, next: DocumentRead): HandWork {
  const [now, then] = [stateOf(mine), stateOf(next)];
  const edits = [...wordEdits(then, now), ...besideEdits(then, now)];
  const namesIn = (text: string) => pieceOf(text).words.filter((word) => /\p{L}/u.test(word));
  const lost = edits.filter(({ was, now: typed = '' }) => {
    if (was === undefined || typed === '') return typed !== '';
    const [mineOnly, nextOnly] = [
      without(namesIn(typed), namesIn(was)),
      without(namesIn(was), namesIn(typed)),
    ];
    return mineOnly.length > nextOnly.length;
  });
  const kept = edits.filter((edit) => edit.now !== undefined && !lost.includes(edit));
  return { kept, lost: inWords(lost, shownOf), back: [] };
}

/**
 * `base`: as a program has left it. `mine`: as somebody has worked in it since. `next`: what is to come into its place.
 * `earlier`: what they had done before, and the program has kept.
 */
export function handWork(
  [base, mine, next]: readonly [DocumentRead, DocumentRead, DocumentRead],
  earlier: readonly HandEdit[] = [],
): HandWork {
  const [old, now, then] = [stateOf(base), stateOf(mine), stateOf(next)];
  const [typed, come] = [beyond(now, old), beyond(then, now)];
  const fresh = [...wordEdits(old, now), ...besideEdits(old, now)];
  const isFresh = ({ of, look, now: text }: HandEdit) =>
    fresh.some((edit) => edit.of === of && edit.look === look && edit.now === text);
  const known = earlier.filter((edit) => !isFresh(edit));
  const edits = [...known.filter((edit) => stands(now, typed, edit)), ...fresh].slice(0, EDITS_MAX);
  const isThere = (edit: HandEdit) => stands(then, come, edit);
  const undone = edits.filter((edit) => !holds(then, come, edit));
  const lost = undone.filter((edit) => edit.now !== undefined);
  // What stood there until they themselves took it out is nothing to be missed.
  const isMissed = (edit: HandEdit) =>
    edit.now !== undefined && !edits.includes(edit) && !stands(old, [], edit);
  const gone = [...known.filter(isMissed), ...lost];
  return {
    kept: [...edits, ...gone].filter(isThere),
    isAgain: gone.some(isThere),
    missed: gone.filter((edit) => !isThere(edit)).slice(0, EDITS_MAX),
    lost: inWords(lost, shownOf),
    back: inWords(
      undone.filter((edit) => !lost.includes(edit)),
      ({ was = '' }) => cellsOf(was).join(' · '),
    ),
  };
}

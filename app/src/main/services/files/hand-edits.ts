// What somebody has done by hand in a file since a program wrote it, and what of that the program's next run undoes. Of three
// states, what the program left, what stands there and what is to come, this needs no more than the words and how they look.
import { without } from './changed-words.ts';
import { inShort, lostThings, takesOver } from './document-change.ts';
import type { DocumentRead } from './document-looks.ts';

/** `was` is missing where something only came, `now` where it only went. */
export interface HandEdit {
  /** How the words look, such as `Colour:FFFF00`, or what stands beside them. Missing for the words themselves. */
  readonly look?: string;
  readonly was?: string;
  readonly now?: string;
  /** How often it stands there since. */
  readonly times: number;
}

export interface HandWork {
  /** What is there still. */
  readonly kept: readonly HandEdit[];
  /** What goes with the next state, and what comes again that they had taken out. */
  readonly lost: readonly string[];
  readonly back: readonly string[];
}

interface Piece {
  readonly text: string;
  readonly words: readonly string[];
  /** Another program may lay the same words out anew. */
  readonly key: string;
}

interface State extends DocumentRead {
  readonly pieces: readonly Piece[];
  readonly whole: string;
  count(key: string): number;
}

const EDITS_MAX = 500;
/** So many words are hardly somewhere else by chance. */
const SENTENCE_WORDS = 3;
/** More pairs take too long: then each piece counts as new. */
const PAIRS_MAX = 1_000_000;
const BESIDE_WORDS = /^\((?:Picture|Chart|Comment|Text box|Shape|Row \d+)\b/;

const pieceOf = (text: string): Piece => {
  const words = text.match(/[\p{L}\p{N}]+/gu) ?? [];
  return { text: text.trim(), words, key: words.join('') };
};

/** A row of a table on each line, or a sentence: whoever adds to a paragraph leaves the rest of it. */
const piecesOf = (text: string): Piece[] =>
  text
    .split('\n')
    .filter((line) => !BESIDE_WORDS.test(line))
    .flatMap((line) => (line.includes('\t') ? line : line.split(/(?<=[.!?])\s+/)))
    .map(pieceOf)
    .filter(({ key }) => key);

function stateOf(read: DocumentRead): State {
  const pieces = piecesOf(read.text);
  const counts = new Map<string, number>();
  for (const { key } of pieces) counts.set(key, (counts.get(key) ?? 0) + 1);
  const whole = pieces.map(({ key }) => key).join('');
  return { ...read, pieces, whole, count: (key) => counts.get(key) ?? 0 };
}

const linesOf = (text = ''): string[] => text.split('\n').filter(Boolean);
const kindOf = (look: string): string => look.split(':', 1)[0] ?? '';

const says = ({ whole, count }: State, { words, key }: Piece): boolean =>
  count(key) > 0 || (words.length >= SENTENCE_WORDS && whole.includes(key));

/** Those pieces of a state that the other one doesn't say. */
function beyond({ pieces }: State, other: State): Piece[] {
  const keys = without(
    pieces.map(({ key }) => key),
    other.pieces.map(({ key }) => key),
  );
  const left = new Map<string, number>();
  for (const key of keys) left.set(key, (left.get(key) ?? 0) + 1);
  return pieces.filter((piece) => {
    const count = left.get(piece.key) ?? 0;
    left.set(piece.key, count - 1);
    return count > 0 && !(other.count(piece.key) === 0 && says(other, piece));
  });
}

/** The piece that shares most words with this one, and at least half. A short row is another one if it begins otherwise. */
function nearest(pieces: readonly Piece[], { words }: Piece): Piece | undefined {
  let best: Piece | undefined;
  let most = 0;
  for (const piece of pieces) {
    const longer = Math.max(words.length, piece.words.length);
    if (longer <= SENTENCE_WORDS && words[0] !== piece.words[0]) continue;
    const shared = (words.length - without(words, piece.words).length) / longer;
    if (shared >= 0.5 && shared > most) [best, most] = [piece, shared];
  }
  return best;
}

function wordEdits(base: State, mine: State): HandEdit[] {
  const [come, go] = [beyond(mine, base), beyond(base, mine)];
  const left = new Set(come.length * go.length > PAIRS_MAX ? [] : go);
  const edits = come.map((piece) => {
    const old = nearest([...left], piece);
    if (old) left.delete(old);
    return { ...(old && { was: old.text }), now: piece.text, times: mine.count(piece.key) };
  });
  return [...edits, ...[...left].map(({ text, key }) => ({ was: text, times: mine.count(key) }))];
}

/** The words that look so in one state and not in the other, which has them, too. */
const marksBeyond = (one: State, other: State): { look: string; text: string }[] =>
  Object.entries(one.looks).flatMap(([look, lines]) => {
    const pieces = linesOf(lines);
    // One program names a colour in another way than the next.
    const isRenamed = (each: string) =>
      kindOf(each) === kindOf(look) && !(each in one.looks) && takesOver(each, pieces, one, other);
    const same = look in other.looks ? look : Object.keys(other.looks).find(isRenamed);
    const known = pieceOf(other.looks[same ?? ''] ?? '').words;
    return kindOf(look) === 'Comment'
      ? []
      : pieces.flatMap((text) => {
          const piece = pieceOf(text);
          const isNew = without(piece.words, known).length * 2 > piece.words.length;
          return isNew && other.whole.includes(piece.key) ? { look, text } : [];
        });
  });

const thingsIn = (text: string, kind: string): number =>
  text.split('\n').filter((line) => line.startsWith(`(${kind}`)).length;
const thingOf = (line: string): string => /^\(([A-Z][a-z]+(?: box)?)/.exec(line)?.[1] ?? '';

function lookEdits(base: State, mine: State): HandEdit[] {
  const things = (from: State, to: State) =>
    lostThings(from.text, to.text).map((text) => ({ look: thingOf(text), text }));
  const sheets = (from: State, to: State) =>
    Object.entries(from.ofSheets ?? {}).flatMap(([look, text]) =>
      to.ofSheets?.[look] ? [] : { look: `${look} of a sheet`, text: text.trim() },
    );
  const all = (from: State, to: State) => [
    ...marksBeyond(from, to),
    ...things(from, to),
    ...sheets(from, to),
  ];
  const timesOf = (look: string) => thingsIn(mine.text, look);
  return [
    ...all(mine, base).map(({ look, text }) => ({ look, now: text, times: timesOf(look) })),
    ...all(base, mine).map(({ look, text }) => ({ look, was: text, times: timesOf(look) })),
  ];
}

/** Whether the state still has what somebody has done. `come`: the pieces that are new in it. */
function holds(state: State, come: readonly Piece[], { look, was = '', now, times }: HandEdit): boolean {
  if (look === undefined && now === undefined)
    return state.count(pieceOf(was).key) <= times && !nearest(come, pieceOf(was));
  if (look === undefined)
    return says(state, pieceOf(now ?? '')) || hasTyped(come, pieceOf(was), pieceOf(now ?? ''));
  const text = now ?? was;
  const isThere = () => {
    const [sheetLook = '', ofSheet] = look.split(' of a ');
    if (ofSheet) return Boolean(state.ofSheets?.[sheetLook]);
    const { words } = pieceOf(text);
    return without(words, pieceOf(state.looks[look] ?? '').words).length * 2 <= words.length;
  };
  if (/^\(/.test(text)) {
    const count = thingsIn(state.text, look);
    return now === undefined ? count <= times : count >= times;
  }
  // Where the words have gone, nobody misses their colour.
  if (!look.endsWith(' of a sheet') && !state.whole.includes(pieceOf(text).key)) return true;
  return isThere() === (now !== undefined);
}

/** A program may have put another date into their sentence, or another figure beside their note. */
function hasTyped(come: readonly Piece[], old: Piece, piece: Piece): boolean {
  const near = nearest(come, piece);
  if (!near) return false;
  const typed = without(piece.words, old.words);
  if (typed.length > 0) return without(typed, near.words).length * 5 <= typed.length;
  return without(without(old.words, piece.words), near.words).length > 0;
}

const cellsOf = (row: string): string[] => row.split('\t').filter((cell) => /[\p{L}\p{N}]/u.test(cell));

/** Of a row the cells that they have changed, behind the one that tells which row it is. */
function shownOf({ was = '', now = '' }: HandEdit): string {
  const cells = cellsOf(now);
  const typed = without(cells, was.split('\t'));
  const isFew = was !== '' && cells.length > 1 && typed.length > 0;
  return isFew ? [...new Set([cells[0], ...typed])].join(' · ') : cells.join(' · ');
}

function inWords(edits: readonly HandEdit[], textOf: (edit: HandEdit) => string): string[] {
  const kinds = new Map<string, string[]>();
  const things: string[] = [];
  for (const edit of edits) {
    const text = textOf(edit);
    const kind = kindOf(edit.look ?? 'Words').replace(' of a sheet', '');
    if (/^\(/.test(text) && edit.look) things.push(text);
    else kinds.set(kind, [...(kinds.get(kind) ?? []), text]);
  }
  // They stand in a sentence.
  const shown = [...kinds].map(([kind, texts]) => `(${kind}:) ${inShort(texts).replace(/\.$/, '')}`);
  return [...shown, ...things];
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
  const edits = [
    ...earlier.filter((edit) => holds(now, typed, edit)),
    ...wordEdits(old, now),
    ...lookEdits(old, now),
  ].slice(0, EDITS_MAX);
  const kept = edits.filter((edit) => holds(then, come, edit));
  const undone = edits.filter((edit) => !kept.includes(edit));
  const lost = undone.filter((edit) => edit.now !== undefined);
  return {
    kept,
    lost: inWords(lost, shownOf),
    back: inWords(
      undone.filter((edit) => !lost.includes(edit)),
      ({ was = '' }) => cellsOf(was).join(' · '),
    ),
  };
}

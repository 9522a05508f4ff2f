// The edits of a turn that were refused, and which of them are still missing. An agent often sends several at once: that a
// later one of the same file works says nothing of the refused one. Mostly the agent makes it again, perhaps in other words or by
// a command, so the file itself tells.
import { basename } from 'node:path';
import { stemsOf } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import type { MissingEdit } from '../../../../shared/turn-events.ts';
import { type Edit, editInWords } from './edit-in-words.ts';

export interface RefusedEdit extends Edit {
  /** Its step in the feed, once that has ended. */
  toolId?: string;
  /** The person said no to it, or had only asked. */
  readonly isUnwanted: boolean;
  /** The words that it would have brought, and those that it would have taken away. */
  readonly come: readonly string[];
  readonly gone: readonly string[];
  /** Of these the ones that tell: `export` and `function` come with any other function, too, and a wrong copy takes nothing away. */
  readonly brought: readonly string[];
  readonly taken: readonly string[];
  /** Some of the words that it would have brought stand nowhere in the file. */
  readonly hasNews: boolean;
  /** Nothing like the text that it was to change stands in the file. */
  readonly isStrange: boolean;
  /** The agent has looked into the file since. */
  isLookedUp?: boolean;
  /** The words of the file that it was to change, as far as they are known. */
  readonly place: string;
  /** The words that the file held then. */
  readonly before: readonly string[];
  /** What it held when the edit was last found missing: a page with its photos is long, and each step asks. */
  judged?: string;
  /** What it holds now; nothing where it is gone. */
  read(): string | undefined;
}

/** So many words beside a new sentence tell whether something else was put there. */
const BESIDE = 3;
/** A longer piece is searched for only as a whole. */
const MOST_SEARCHED = 200;

const inRow = (words: readonly string[]) => ` ${words.join(' ')} `;
const timesIn = (text: string, piece: string) => text.split(piece).length - 1;
function without(words: readonly string[], others: readonly string[]): string[] {
  const known = new Set(others);
  return [...new Set(words)].filter((word) => !known.has(word));
}
const isMost = (some: readonly string[], all: readonly string[]) => some.length * 2 > all.length;

function countsOf(words: readonly string[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
  return counts;
}

/** The longest row of these words that stands there: an agent that copies a piece wrongly has most of it right. */
function longestRow(words: readonly string[], text: string): string[] {
  let longest: string[] = [];
  for (const start of words.keys())
    for (let end = start + longest.length + 1; end <= words.length; end += 1) {
      const row = words.slice(start, end);
      if (!text.includes(inRow(row))) break;
      longest = row;
    }
  return longest;
}

function placeOf(old: readonly string[], text: readonly string[], file: string): string {
  if (old.length === 0) return '';
  const gone = without(old, text);
  const [before, after] = file.split(inRow(old));
  if (after === undefined) {
    const row = old.length > MOST_SEARCHED ? [] : longestRow(old, file);
    return row.length > gone.length && gone.length > 0 && gone.every((word) => row.includes(word))
      ? inRow(row)
      : '';
  }
  const wanted = inRow(text);
  if (gone.length > 0 || !wanted.includes(inRow(old))) return inRow(old);
  const beside = (side = '') => side.split(' ').filter(Boolean);
  return inRow(
    wanted.startsWith(inRow(old))
      ? [...old, ...beside(after).slice(0, BESIDE)]
      : [...beside(before).slice(-BESIDE), ...old],
  );
}

function isMissing(edit: RefusedEdit): boolean {
  const now = edit.read();
  if (now === undefined) return false;
  const isLeft = now === edit.judged || isMissingIn(now, edit);
  edit.judged = now;
  return isLeft;
}

function isMissingIn(now: string, edit: RefusedEdit): boolean {
  const { old, text, come, gone, brought, taken, place, before } = edit;
  // Of signs alone, such as a comma, no word tells.
  if (come.length + gone.length === 0) return now.includes(old) && !now.includes(text);
  const words = stemsOf(now);
  const standing = inRow(words);
  // It had been made before, and the agent sent it again.
  const isThere = (piece: string) => standing.includes(inRow(stemsOf(piece)));
  if (come.length > 0 && isThere(text) && !isThere(old)) return false;
  // Whatever has become of that very place since, somebody has decided on it.
  if (place && timesIn(standing, place) < timesIn(inRow(before), place)) return false;
  if (place && gone.length > 0) return true;
  const [countsBefore, counts] = [countsOf(before), countsOf(words)];
  const grewBy = (word: string) => (counts.get(word) ?? 0) - (countsBefore.get(word) ?? 0);
  const made = [...brought.filter((word) => grewBy(word) > 0), ...taken.filter((word) => grewBy(word) < 0)];
  return brought.length + taken.length > 0 && !isMost(made, [...brought, ...taken]);
}

export const missingEditOf = (edit: RefusedEdit): MissingEdit =>
  editInWords(edit, edit.come.length === 0 && edit.gone.length > 0);

export type RefusedEdits = ReturnType<typeof createRefusedEdits>;

export function createRefusedEdits() {
  let missing: readonly RefusedEdit[] = [];
  /** Those that have come about since, until their steps are told so. */
  let made: readonly RefusedEdit[] = [];
  const files = new Set<string>();

  function keep(isLeft: (edit: RefusedEdit) => boolean): readonly RefusedEdit[] {
    const left = missing.filter(isLeft);
    made = [...made, ...missing.filter((edit) => !left.includes(edit))];
    missing = left;
    return left;
  }

  return {
    note(edit: Edit, read: () => string | undefined, isUnwanted = false): void {
      const held = read();
      if (held === undefined) return;
      if (!isUnwanted) files.add(edit.path);
      const [old, text, before] = [stemsOf(edit.old), stemsOf(edit.text), stemsOf(held)];
      const file = inRow(before);
      const [come, gone, known] = [without(text, old), without(old, text), new Set(before)];
      const fresh = come.filter((word) => !known.has(word));
      const words = {
        ...{ come, gone, hasNews: fresh.length > 0 },
        ...{ brought: fresh.length > 0 ? fresh : come, taken: gone.filter((word) => known.has(word)) },
      };
      const isStrange = !isMost(longestRow(old.slice(0, MOST_SEARCHED), file), old);
      const place = placeOf(old, text, file);
      missing = [...missing, { ...edit, ...words, place, isStrange, before, read, isUnwanted }];
    },
    /** The agent has looked into a file: from then on it knows what was refused there. */
    noteLook(args: string): void {
      for (const edit of missing) edit.isLookedUp ||= args.includes(basename(edit.path));
    },
    /**
     * Another edit has worked. It may be the refused one, whose place was copied wrongly. Whoever has read the file again and then changes
     * it has thought better of that. And what didn't fit there at all, or made a file too long, has its place elsewhere.
     */
    noteMade({ path, old = '', text }: Pick<Edit, 'path' | 'text'> & Partial<Edit>, isNewFile = false): void {
      const [was, now] = [stemsOf(old), stemsOf(text)];
      const [come, gone] = [new Set(without(now, was)), new Set(without(was, now))];
      keep((edit) => {
        const { place, brought, taken } = edit;
        const again = [
          ...brought.filter((word) => come.has(word)),
          ...taken.filter((word) => gone.has(word)),
        ];
        if (edit.path === path)
          return !edit.isLookedUp && (place !== '' || !isMost(again, [...brought, ...taken]));
        return !(isNewFile || edit.isStrange) || !edit.hasNews || !isMost(again, brought);
      });
    },
    left: () => keep(isMissing),
    /** In which an edit was refused, whatever has become of it. */
    files: (): ReadonlySet<string> => files,
    /** The step of a refused edit has ended: what the person reads of it, should it stay so. */
    name(toolId: string, { path, old, text }: Edit): MissingEdit | undefined {
      const edit = [...missing, ...made].find(
        (each) =>
          !each.toolId &&
          !each.isUnwanted &&
          each.path.normalize() === path.normalize() &&
          each.old === old &&
          each.text === text,
      );
      if (edit) edit.toolId = toolId;
      return edit && missingEditOf(edit);
    },
    /** The steps whose edits have come about since. */
    takeMade(): string[] {
      keep(isMissing);
      const told = made.flatMap(({ toolId }) => toolId ?? []);
      made = made.filter(({ toolId }) => !toolId);
      return told;
    },
  };
}

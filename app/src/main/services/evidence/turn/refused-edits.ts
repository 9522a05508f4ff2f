// The edits of a turn that were refused, and which of them are still missing. An agent often sends several at once: that
// others of the same file work says nothing of the refused one. But once it has read of the refusal and then changes that file,
// it has decided on it, be it in other words, in another place, or against it.
import { stemsOf } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import type { MissingEdit } from '../../../../shared/turn-events.ts';
import { isCode } from '../project/project-snapshot-facts.ts';
import { type Edit, editInWords } from './edit-in-words.ts';

export interface RefusedEdit extends Edit {
  /** Its step in the feed, once that has ended. */
  toolId?: string;
  /** The person said no to it, or had only asked. */
  readonly isUnwanted: boolean;
  /** A message was on its way: the agent was to read that first, and then to make the same edit. */
  readonly isPutOff: boolean;
  /** The words that it would have brought, and those that it would have taken away. */
  readonly come: readonly string[];
  readonly gone: readonly string[];
  /** Those that the file didn't hold then. */
  readonly fresh: readonly string[];
  /** Nothing like the text that it was to change stood in the file. */
  readonly isStrange: boolean;
  /** The agent has read of the refusal. */
  isKnown?: boolean;
  /** What the file held when the edit was last found missing. */
  judged?: string;
  /** What it holds now; nothing where it is gone. */
  read(): string | undefined;
}

const without = (words: readonly string[], others: readonly string[]) => {
  const known = new Set(others);
  return [...new Set(words)].filter((word) => !known.has(word));
};
const within = (words: readonly string[], others: readonly string[]) =>
  without(words, without(words, others));
const isMost = (some: readonly string[], all: readonly string[]) => some.length * 2 > all.length;

function isMissing(edit: RefusedEdit): boolean {
  const now = edit.read();
  if (now === undefined) return false;
  if (now === edit.judged) return true;
  edit.judged = now;
  // Another edit says nothing of it, unless that was of the same place.
  if (edit.isPutOff) return now.includes(edit.old) && !now.includes(edit.text);
  // The file has changed since the agent knew: that was its decision.
  return !edit.isKnown && isMissingIn(now, edit);
}

/** It may have been made before, or by another edit of the same answer. */
function isMissingIn(now: string, { old, text, come, gone }: RefusedEdit): boolean {
  // Of signs alone, such as a comma, no word tells.
  if (come.length + gone.length === 0) return now.includes(old) && !now.includes(text);
  const words = stemsOf(now);
  if (come.length === 0) return isMost(within(gone, words), gone);
  const inRow = (piece: string) => ` ${stemsOf(piece).join(' ')} `;
  const file = ` ${words.join(' ')} `;
  const isLeft = file.includes(inRow(old)) && !inRow(text).includes(inRow(old));
  return isLeft || !file.includes(inRow(text));
}

/** New lines of a program have one place: an agent that didn't find it in one module may have put them into another. */
function isIn({ path, text }: Pick<Edit, 'path' | 'text'>, edit: RefusedEdit): boolean {
  const before = edit.old.split('\n');
  const added = edit.text.split('\n').filter((line) => !before.includes(line));
  const isNew = edit.isKnown === true && edit.gone.length === 0 && edit.come.length > 0;
  return isNew && isCode(edit.path) && isCode(path) && text.includes(added.join('\n').trim());
}

export const missingEditOf = (edit: RefusedEdit): MissingEdit =>
  editInWords(edit, edit.come.length === 0 && edit.gone.length > 0);

export type RefusedEdits = ReturnType<typeof createRefusedEdits>;

export function createRefusedEdits() {
  const all: RefusedEdit[] = [];
  let missing: readonly RefusedEdit[] = [];
  /** Those that have come about since, until their steps are told so. */
  let made: readonly RefusedEdit[] = [];
  const answers = new Set<string>();
  let begun = 0;

  function keep(isLeft: (edit: RefusedEdit) => boolean): readonly RefusedEdit[] {
    const left = missing.filter(isLeft);
    made = [...made, ...missing.filter((edit) => !left.includes(edit))];
    missing = left;
    return left;
  }

  return {
    note(
      edit: Edit,
      read: () => string | undefined,
      { isUnwanted = false, isPutOff = false }: Partial<Pick<RefusedEdit, 'isUnwanted' | 'isPutOff'>> = {},
    ): void {
      const held = read();
      if (held === undefined) return;
      const [old, text, before] = [stemsOf(edit.old), stemsOf(edit.text), stemsOf(held)];
      const come = without(text, old);
      const words = { come, gone: without(old, text), fresh: without(come, before) };
      const isStrange = !isMost(within(old, before), [...new Set(old)]);
      const refused = { ...edit, ...words, isStrange, read, isUnwanted, isPutOff };
      all.push(refused);
      missing = [...missing, refused];
    },
    /** The model begins an answer, and knows how the calls of its last one ended. Each piece of an answer has its id. */
    noteAnswer(id = ''): void {
      if (answers.has(id)) return;
      if (id) answers.add(id);
      begun += 1;
      for (const edit of keep(isMissing)) edit.isKnown = true;
    },
    /** Calls with the same number were sent before the agent knew how any of them ended. */
    answer: () => begun,
    /**
     * Another edit has worked. What didn't fit into a file at all, or made it too long, has its place in another. So may what
     * gave way to a message: "Put it into the guide instead". Who knew that a file never held the text has now found the right one.
     */
    noteMade(made: Pick<Edit, 'path' | 'text'>, isNewFile = false): void {
      const { path, text } = made;
      const words = stemsOf(text);
      const isMade = ({ fresh, isStrange, isKnown, gone }: RefusedEdit) =>
        isMost(within(fresh, words), fresh) || (isStrange && isKnown === true && gone.length > 0);
      keep((edit) =>
        edit.path === path
          ? isMissing(edit)
          : !isIn(made, edit) && (!(isNewFile || edit.isStrange || edit.isPutOff) || !isMade(edit)),
      );
    },
    /** Whatever has become of them. */
    all: (): readonly RefusedEdit[] => all,
    left: () => keep(isMissing),
    /** The step of a refused edit has ended: what the person reads of it, should it stay so. */
    name(toolId: string, { path, old, text }: Edit): MissingEdit | undefined {
      const edit = all.find(
        (each) =>
          !each.toolId &&
          !each.isUnwanted &&
          !each.isPutOff &&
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

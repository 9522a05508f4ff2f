// The changes of a turn that never came about, for the answer door and the person.
import { basename } from 'node:path';
import {
  stemsOf,
  TELLING_CHARS,
  type UndoneChange,
  wordsIn,
} from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { stampOf } from '../../../core/look-up.ts';
import { checkPath, readCurrent } from '../../edits/provider-edits.ts';
import type { RefusedEdits } from '../../evidence/turn/refused-edits.ts';
import type { VainEdit } from '../../evidence/turn/vain-edits.ts';

type ByCommand = NonNullable<UndoneChange['byCommand']>;
/** `UNWANTED`: the person said no to it, or had only asked. `PUT_OFF`: they had just written something else. */
export type EditEnd = 'MADE' | 'REFUSED' | 'UNWANTED' | 'PUT_OFF';

const without = (words: Set<string>, others: Set<string>) => [...words].filter((word) => !others.has(word));

/** What the file holds, where the agent may change it. */
function readAt(path: unknown): string | undefined {
  const belt = checkPath(path);
  const current = belt.ok ? readCurrent(belt.real) : belt;
  return current.ok && 'content' in current ? current.content : undefined;
}

const keyOf = (old: string, text: string): string => {
  const [before, after] = [wordsIn(old), wordsIn(text)];
  return `${without(before, after).join(' ')} > ${without(after, before).join(' ')}`;
};

export function undoneChanges(refused: RefusedEdits) {
  const made = new Set<string>();
  /** The words that edits have brought into whatever file. */
  const brought = new Set<string>();
  const triedByCommand: { path: string; stamp: string; byCommand: ByCommand }[] = [];

  function noteMade(change: Parameters<RefusedEdits['noteMade']>[0], isNewFile = false): void {
    for (const word of stemsOf(change.text)) brought.add(word);
    refused.noteMade(change, isNewFile);
  }

  /** A command is about to change this file, if the doors let it, or has done so in its copy alone, or in vain. */
  function noteCommand(path: string, byCommand: ByCommand = 'ORDERED'): void {
    triedByCommand.push({ path, stamp: stampOf(path), byCommand });
  }

  return {
    noteMade,
    noteCommand,
    /** A command has found nothing to replace. */
    noteVainEdit({ isUntouched, read, ...edit }: VainEdit): void {
      refused.note(edit, read);
      if (isUntouched) noteCommand(edit.path);
    },
    /** Whether all its words have come into some file. */
    hasCome(text: string): boolean {
      const words = stemsOf(text);
      return words.length > 0 && words.every((word) => brought.has(word));
    },
    /** A change of another kind, such as a command's. */
    noteOther: (): void => void made.add(''),
    /** The same as an edit: from the first to the last line that it would have changed. */
    noteHeldText(path: string, content: string | null): void {
      const [before, after] = [readAt(path)?.split('\n') ?? [], content?.split('\n') ?? []];
      const start = before.findIndex((line, at) => line !== after[at]);
      if (start < 0) return;
      const most = Math.min(before.length, after.length) - start;
      let end = 0;
      while (end < most && before.at(-1 - end) === after.at(-1 - end)) end += 1;
      const pieceOf = (lines: string[]) => lines.slice(start, lines.length - end).join('\n');
      refused.note({ path, old: pieceOf(before), text: pieceOf(after) }, () => readAt(path));
    },
    noteEdit(input: unknown, end: EditEnd): void {
      const { path, old_text, new_text } = recordOf(input);
      const edit = { path: textOf(path), old: textOf(old_text), text: textOf(new_text) };
      if (end !== 'MADE') {
        refused.note(edit, () => readAt(path), {
          isUnwanted: end === 'UNWANTED',
          isPutOff: end === 'PUT_OFF',
        });
        return;
      }
      made.add(keyOf(edit.old, edit.text));
      noteMade(edit);
    },
    read(): UndoneChange[] {
      const left = refused.left();
      const edits = refused.all().flatMap((edit) => {
        const { path, old, text, come, gone, fresh } = edit;
        const now = edit.read();
        if (now === undefined) return [];
        const standing = wordsIn(now);
        const absent = come.filter((word) => !standing.has(word) && !brought.has(word));
        const change = { file: basename(path), text, absent };
        const isLastOfMany = made.size === 1 && made.has(keyOf(old, text));
        if (left.includes(edit)) return { ...change, words: come.length > 0 ? come : gone, isLastOfMany };
        // The agent has decided otherwise. Where not a word of it has come since, it may still not say that this stands there.
        const isReworded = fresh.some((word) => word.length >= TELLING_CHARS && !absent.includes(word));
        return isReworded || absent.length === 0 ? [] : { ...change, words: [], isLastOfMany: false };
      });
      const commands = triedByCommand
        .filter(({ path, stamp }) => stampOf(path) === stamp)
        .map(({ path, byCommand }) => ({
          file: basename(path),
          words: [],
          isLastOfMany: false,
          byCommand,
        }));
      return [...edits, ...commands];
    },
  };
}

// The edits of a turn that never came about: the file still is as it was when they were held.
import { basename } from 'node:path';
import { type UndoneChange, wordsIn } from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { checkPath, readCurrent } from '../../edits/provider-edits.ts';
import { stampOf } from './tried-files.ts';

type ByCommand = NonNullable<UndoneChange['byCommand']>;

const without = (words: Set<string>, others: Set<string>) => [...words].filter((word) => !others.has(word));

/** The file as it stands, where the agent may change it. */
function lookAt(path: unknown) {
  const belt = checkPath(path);
  const current = belt.ok ? readCurrent(belt.real) : belt;
  return belt.ok && current.ok ? { path: belt.real, ...current } : undefined;
}

const isAsItWas = ({ path, hash }: { readonly path: string; readonly hash: string }) =>
  lookAt(path)?.hash === hash;

export function undoneChanges() {
  const made = new Set<string>();
  const held: { path: string; hash: string; words: string[]; key: string }[] = [];
  const triedByCommand: { path: string; stamp: string; byCommand: ByCommand }[] = [];

  return {
    /** A change of another kind, such as a command's. */
    noteOther: (): void => void made.add(''),
    /** A command is about to change this file, if the doors let it, or has done so in its copy alone. */
    noteCommand(path: string, byCommand: ByCommand = 'ORDERED'): void {
      triedByCommand.push({ path, stamp: stampOf(path), byCommand });
    },
    noteEdit(input: unknown, isMade: boolean): void {
      const { path, old_text, new_text } = recordOf(input);
      const [before, after] = [wordsIn(textOf(old_text)), wordsIn(textOf(new_text))];
      const [gone, come] = [without(before, after), without(after, before)];
      const key = `${gone.join(' ')} > ${come.join(' ')}`;
      if (isMade) made.add(key);
      const file = isMade ? undefined : lookAt(path);
      if (!file?.content.includes(textOf(old_text)) || gone.length + come.length === 0) return;
      held.push({ path: file.path, hash: file.hash, words: come.length > 0 ? come : gone, key });
    },
    read: (): UndoneChange[] => [
      ...held.filter(isAsItWas).map(({ path, words, key }) => ({
        file: basename(path),
        words,
        isLastOfMany: made.size === 1 && made.has(key),
      })),
      ...triedByCommand
        .filter(({ path, stamp }) => stampOf(path) === stamp)
        .map(({ path, byCommand }) => ({ file: basename(path), words: [], isLastOfMany: false, byCommand })),
    ],
  };
}

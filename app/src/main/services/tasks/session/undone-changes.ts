// The files of a turn that were to be changed and stand as before, for the answer door.
import { basename } from 'node:path';
import {
  stemsOf,
  type UndoneChange,
  wordsIn,
} from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { stampOf } from '../../../core/look-up.ts';

type ByCommand = NonNullable<UndoneChange['byCommand']>;

interface Try {
  readonly path: string;
  readonly stamp: string;
  readonly come: readonly string[];
  readonly gone: readonly string[];
  readonly byCommand?: ByCommand;
}

const without = (words: Set<string>, others: Set<string>) => [...words].filter((word) => !others.has(word));

function wordsOf(old: string, text: string) {
  const [before, after] = [wordsIn(old), wordsIn(text)];
  return { come: without(after, before), gone: without(before, after) };
}
const keyOf = ({ come, gone }: Pick<Try, 'come' | 'gone'>) => `${gone.join(' ')} > ${come.join(' ')}`;

export function undoneChanges() {
  /** What edits have put in place of what, in whatever file. */
  const made = new Set<string>();
  const brought = new Set<string>();
  const tried: Try[] = [];

  function noteMade(text: string): void {
    for (const word of stemsOf(text)) brought.add(word);
  }

  return {
    noteMade,
    /** A command is about to change this file, if the doors let it, or has done so in its copy alone, or in vain. */
    noteCommand(path: string, byCommand: ByCommand = 'ORDERED'): void {
      tried.push({ path, stamp: stampOf(path), come: [], gone: [], byCommand });
    },
    /** Whether all its words have come into some file. */
    hasCome(text: string): boolean {
      const words = stemsOf(text);
      return words.length > 0 && words.every((word) => brought.has(word));
    },
    /** A change of another kind, such as a command's. */
    noteOther: (): void => void made.add(''),
    noteEdit(input: unknown, isMade: boolean): void {
      const { path, old_text, new_text } = recordOf(input);
      const words = wordsOf(textOf(old_text), textOf(new_text));
      if (!isMade) tried.push({ path: textOf(path), stamp: stampOf(textOf(path)), ...words });
      if (!isMade) return;
      made.add(keyOf(words));
      noteMade(textOf(new_text));
    },
    read: (): UndoneChange[] =>
      tried
        .filter(({ path, stamp }) => stampOf(path) === stamp)
        .map(({ path, come, gone, byCommand }) => ({
          file: basename(path),
          words: come.length > 0 ? come : gone,
          isLastOfMany: !byCommand && made.size === 1 && made.has(keyOf({ come, gone })),
          ...(byCommand && { byCommand }),
        })),
  };
}

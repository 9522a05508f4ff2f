import texts from '../../../../data/task-tools.json' with { type: 'json' };
import { isKeptCopy } from '../edits/provider-edits.ts';

/** For a look at the workspace's copies of replaced files. One that the person attached is `open`. */
export function keptCopiesWord(
  paths: readonly string[],
  open: (path: string) => boolean,
): string | undefined {
  const kept = paths.filter((path) => isKeptCopy(path) && !open(path));
  return kept.length > 0 ? texts.words.keptCopies.replace('{files}', () => kept.join(', ')) : undefined;
}

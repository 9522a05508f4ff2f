import { join } from 'node:path';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

/** An attached file's name holds no blank, and a full stop after it belongs to the sentence. */
const NAME = /^[\p{L}\p{M}\p{N}_./-]*[\p{L}\p{M}\p{N}_-]/u;

/**
 * The files in `folder` that a message attaches. What its quotes name opens nothing: an agent may have written them.
 */
export function filesNamedIn(attachments: unknown, folder: string): string[] {
  const told = listOf(attachments).map((item) => {
    const { path, content } = recordOf(item);
    return textOf(path ?? content);
  });
  // An older message has only the line that tells the agent of the file. A text of many lines is a file itself.
  return told
    .filter((words) => !words.includes('\n'))
    .flatMap((words) =>
      words
        .split(`${folder}/`)
        .slice(1)
        .flatMap((rest) => NAME.exec(rest) ?? [])
        .map((name) => join(folder, name)),
    );
}

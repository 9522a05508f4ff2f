import { join } from 'node:path';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

/** An attached file's name holds no blank, and a full stop after it belongs to the sentence. */
const NAME = /^[\p{L}\p{M}\p{N}_./-]*[\p{L}\p{M}\p{N}_-]/u;

/** The files in `folder` that a person's message attaches, or names in what it quotes from another chat. */
export function filesNamedIn(message: { quotes?: unknown; attachments?: unknown }, folder: string): string[] {
  const told = listOf(message.attachments).map((item) => {
    const { path, content } = recordOf(item);
    return textOf(path) || textOf(content);
  });
  // An older message has only the line that tells the agent of the file. A text of many lines is a file itself.
  const lines = told.filter((words) => !words.includes('\n'));
  return [...listOf(message.quotes).map(textOf), ...lines].flatMap((words) =>
    words
      .split(`${folder}/`)
      .slice(1)
      .flatMap((rest) => NAME.exec(rest) ?? [])
      .map((name) => join(folder, name)),
  );
}

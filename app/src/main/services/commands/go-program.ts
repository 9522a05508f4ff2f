import { join, resolve } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { isFolder, namesIn } from '../../core/look-up.ts';
import { readPlainFile } from '../../core/safe/plain-file.ts';

/** What a program does that waits for others, and never ends by itself. */
const WAITS =
  /\b(?:Listen\w*|Serve\w*|signal\.Notify\w*)\(|\.(?:Run|Start)\((?:\)|[^)\n]*(?::|addr|port))|\bselect \{\}/i;

/** Whether `go run .` prints its answer and ends, as far as the code of that folder tells. */
export function endsAsGoProgram([program, verb, ...rest]: readonly string[], folder: string): boolean {
  const target = rest.find((word) => !word.startsWith('-'));
  if (program !== 'go' || verb !== 'run' || target === undefined) return false;
  const place = resolve(folder, target);
  const files = isFolder(place) ? namesIn(place).map((name) => join(place, name)) : [place];
  const code = files
    .filter((path) => /(?<!_test)\.go$/.test(path))
    .map((path) => orElse(() => readPlainFile(path).toString(), ''))
    .join('\n');
  return code !== '' && !WAITS.test(code);
}

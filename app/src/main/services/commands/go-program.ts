import { join, resolve } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { isFolder, namesIn } from '../../core/look-up.ts';
import { readPlainFile } from '../../core/safe/plain-file.ts';

/** What a program does that waits for others, and never ends by itself. */
const WAITS =
  /\b(?:Listen\w*|Serve\w*|signal\.Notify\w*)\(|\.(?:Run|Start)\((?:\)|[^)\n]*(?::|addr|port))|\bselect \{\}/i;

/** `go run ./cmd/shop import costs.csv`, `go run . -h`: only a job of its own has such words behind the program. */
const hasJob = (words: readonly string[]): boolean =>
  words.some((word) => /^--?h(?:elp)?$/.test(word)) ||
  /^(?!-|(?:serve|server|start|run|up|dev|watch|listen|daemon|worker|web|api|http|grpc|bot|:?\d+)$)/.test(
    words[0] ?? '-',
  );

/** Whether `go run .` prints its answer and ends, as far as its words and the code of that folder tell. */
export function endsAsGoProgram([program, verb, ...rest]: readonly string[], folder: string): boolean {
  if (program !== 'go' || verb !== 'run') return false;
  const at = rest.findIndex((word) => !word.startsWith('-'));
  const target = rest[at];
  // Without a program Go only says so.
  if (target === undefined || hasJob(rest.slice(at + 1))) return true;
  const place = resolve(folder, target);
  const files = isFolder(place) ? namesIn(place).map((name) => join(place, name)) : [place];
  const code = files
    .filter((path) => /(?<!_test)\.go$/.test(path))
    .map((path) => orElse(() => readPlainFile(path).toString(), ''))
    .join('\n');
  // What isn't there fails at once, unless the line itself writes it.
  return !WAITS.test(code);
}

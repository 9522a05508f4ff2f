// What of a shell line is work whose end the shell has to note: a script of the project, a move of its files or an upload.
import { isAbsolute } from 'node:path';
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { deedOf } from './deeds.ts';
import { redirectedIn } from './written-files.ts';

export { redirectedIn as writtenBy };

const PROJECT_TASK =
  /^(?:(?:npm|pnpm|yarn|bun|composer|cargo|go|dotnet|deno|uv|poetry) run|python[\d.]* -m|npx|make|just|rake|gradlew?|mvnw?|bundle exec|php artisan) (?!(?:.*[ :])?clean$)/;

const callIn = (words: readonly string[]) => {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  return { program, rest, typed: program };
};

/** Neither tests nor a script that its agent has written into /tmp. `make clean` fails where there is nothing to clear away. */
export function isDeed(words: readonly string[]): boolean {
  const call = callIn(words);
  const typed = [call.program, ...call.rest];
  const deed = deedOf(call, '');
  if (!deed || subCommandReads(typed) || ['TEST', 'BUILD'].includes(readArgvRunSignals(typed).runClass))
    return false;
  if (isAbsolute(deed.what)) return !deed.what.startsWith('/tmp/');
  return deed.reachesOthers || call.program === 'mv' || PROJECT_TASK.test(typed.join(' '));
}

/** `node till.js dog`, but not `python3 letters.py`, a move or an upload. */
export function hasInput(words: readonly string[]): boolean {
  const { what = '', input = [] } = deedOf(callIn(words), '') ?? {};
  return isAbsolute(what) ? input.length > 0 : / -- \S/.test(words.join(' '));
}

// Which programs a line starts, wherever they stand. A sign that forces a card must not be lost behind syntax.
import lists from '../../../data/control/step-verb-words.json' with { type: 'json' };
import { isFlag, shellFlag, tableOf } from './flags.ts';
import { ASSIGNMENT, programName, scanEveryCommand } from './line-scanner.ts';
import { RUNNER_DURATION } from './proven-readers.ts';

export const MAX_INLINE_DEPTH = 8;

const SHELL_INLINE_FLAGS = tableOf(lists.shellInlineFlags);
/** Programs that start the program named after them, each with its flags that take the next word. */
const WRAPPERS = tableOf<string[]>(lists.wrappers);
const KEYWORDS = new Set(['if', 'then', 'else', 'elif', 'while', 'until', 'do', '!', '{', 'coproc']);

export interface ProgramCall {
  program: string;
  /** The same with its path. */
  readonly typed: string;
  /** The words after the program; none for a wrapper, whose words are the next call. */
  rest: readonly string[];
}

/**
 * The script that a shell is handed on its line: undefined for any other call, null when the flag stands
 * without one and the shell takes its program from its input.
 */
export function inlineShellScript(program: string, rest: readonly string[]): string | null | undefined {
  if (inlineFlagAt(program, rest) < 0) return undefined;
  const start = rest.findIndex((word) => !word.startsWith('-'));
  return start < 0 ? null : rest.slice(start).join(' ');
}

function inlineFlagAt(program: string, rest: readonly string[]): number {
  const flags = SHELL_INLINE_FLAGS.get(program);
  return flags ? rest.findIndex((word) => flags.some((flag) => shellFlag(word, flag))) : -1;
}

/** The calls of a line in their order; null when a quote is left open. */
export function programCallsOf(text: string, depth = 0): ProgramCall[] | null {
  return scanEveryCommand(text)?.flatMap((words) => programCallsIn(words, depth)) ?? null;
}

/** The calls of one sub-command: past assignments, keywords and wrappers, and into a shell's script. */
export function programCallsIn(words: readonly string[], depth = 0): ProgramCall[] {
  const calls: ProgramCall[] = [];
  let valueFlags: readonly string[] | undefined;
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? '';
    if (ASSIGNMENT.test(word) || KEYWORDS.has(word)) continue;
    if (valueFlags && (isFlag(word) || RUNNER_DURATION.test(word))) {
      if (valueFlags.includes(word)) at++;
      continue;
    }
    const program = programName(word);
    if (!program) break;
    // `command -v sudo` only asks where the program lies.
    const asksOnly = program === 'command' && words[at + 1]?.toLowerCase() === '-v';
    valueFlags = asksOnly ? undefined : WRAPPERS.get(program);
    if (!valueFlags) return calls.concat(callOrScript(word, words.slice(at + 1), depth));
    calls.push({ program, typed: word, rest: [] });
  }
  return calls;
}

function callOrScript(typed: string, rest: readonly string[], depth: number): ProgramCall[] {
  const program = programName(typed);
  const flagAt = inlineFlagAt(program, rest);
  if (flagAt < 0) return [{ program, typed, rest }];
  // From the flag on, so that the value of an earlier flag (`-o pipefail`) is not taken for the script.
  const script = inlineShellScript(program, rest.slice(flagAt));
  return (script && depth < MAX_INLINE_DEPTH ? programCallsOf(script, depth + 1) : null) ?? [];
}

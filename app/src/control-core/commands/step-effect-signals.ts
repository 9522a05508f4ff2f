// What a shell line would do: arithmetic over its words against closed lists, never a judgement of meaning.
import lists from '../../../data/control/step-effect-words.json' with { type: 'json' };
import { capped } from '../reports/counts.ts';
import { refuseStepInput } from './command-input.ts';
import { programName, scanArguments } from './line-scanner.ts';
import { type ProgramCall, programCallsIn, programCallsOf } from './program-walk.ts';
import { subCommandReads } from './proven-readers.ts';
import { withoutQuoted } from './shell-quoting.ts';
import { expandForLoops } from './step-effect-loops.ts';
import { withPrintedWords } from './substitutions.ts';

const EFFECT_STATES = ['READ_ONLY', 'CHANGES_LOCAL', 'REACHES_OUTSIDE', 'UNKNOWN'] as const;
export type EffectState = (typeof EFFECT_STATES)[number];

export interface StepEffectSignals {
  readonly commandByteLength: number;
  readonly writingWords: number;
  readonly outboundWords: number;
  readonly destructiveWords: number;
  readonly effectState: EffectState;
}

export const MAX_BYTES = 1024 * 1024;
const MAX_NESTED = 4;

const DESTRUCTIVE = new Set(lists.destructive);
const WRITING = new Set([...lists.changing, ...lists.destructive]);
const OUTBOUND = new Set(lists.outbound);

/** A ">" whose target is not, as a whole word, another descriptor or /dev/null. */
const WRITING_REDIRECT = /(?<!>)>(?!>?(?:&\d+|&-|[ \t]*\/dev\/null)(?:[ \t\n;|&)<>]|$))/g;
const ASSIGNMENT_NAME = /(?<![^\s"',:])[a-z_][a-z0-9_.]*=/g;
// Hyphens around a word are not part of it, so a long flag counts as its bare name.
const WORD = /[\p{L}\p{N}_.]+(?:-+[\p{L}\p{N}_.]+)*/gu;
const SHELL_SYNTAX = /[\\\n\r$;&|<>(){}[\]!*?~`]/;
const LOCAL_UTILITY = /^[ \t]*\/bin\/(?:mkdir|rmdir|rm|cp|mv|chmod|ln)(?:[ \t]|$)/;
// For bash these paths are network connections, also as the input of a plain reader.
const SHELL_SOCKET = /\/dev\/(?:tcp|udp)\//;
/** `cat < "$f"`: so may be what the line itself doesn't tell. */
const UNTOLD_INPUT = /<[^<>|;&\n]*[\uE000\uE001]/;

/** Given where the network is open to the line: what the project or a name could steer is no read there. */
type IsSteered = (words: readonly string[]) => boolean;

export function readStepEffectSignals(text: unknown, isSteered?: IsSteered): StepEffectSignals {
  if (typeof text !== 'string') return refuseStepInput('The step effect signals are read off one string.');
  const commandByteLength = Buffer.byteLength(text);
  if (commandByteLength > MAX_BYTES) return refuseStepInput('The command exceeds the code-owned byte limit.');
  const printed = withPrinted(text, 0, isSteered);
  const looked = printed !== text && signalsOf(printed, isSteered);
  return Object.freeze({
    commandByteLength,
    ...(looked && looked.effectState === 'READ_ONLY' ? looked : signalsOf(text, isSteered)),
  });
}

/** These only print a name, and at most make something new and empty in /tmp. `$0` is a script's own path. */
const PRINTS_ONLY =
  /^\s*(?:mktemp(?: -d| --suffix=[\w.-]+| -t [\w.-]+| "?\/tmp\/[\w.-]+"?)*|(?:basename|dirname|realpath|readlink -f)(?: --)? "?\$(?:\d|PWD|BASH_SOURCE|\{(?:\d|PWD|BASH_SOURCE(?:\[0\])?(?::-\$0)?)\})[\w./-]*"?(?: "?[\w.-]+"?)?)\s*$/;

/** Whether what stands in a `$(…)` only reads. */
export const printsOnly = (line: string, depth = 0, isSteered?: IsSteered): boolean =>
  PRINTS_ONLY.test(line) ||
  (depth < MAX_NESTED &&
    signalsOf(withPrinted(line, depth + 1, isSteered), isSteered).effectState === 'READ_ONLY');

/** The line as its programs get it: with words in place of each `$(…)` that only reads, and of the last exit code. */
export const withPrinted = (text: string, depth = 0, isSteered?: IsSteered): string =>
  withPrintedWords(text.replaceAll('$?', '0'), (line) => printsOnly(line, depth, isSteered));

function signalsOf(text: string, isSteered?: IsSteered): Omit<StepEffectSignals, 'commandByteLength'> {
  const { counted, calls, onlyReads } = readLine(text, isSteered);
  const written = counted.toLowerCase().replace(ASSIGNMENT_NAME, '').match(WORD) ?? [];
  // As the shell puts them together: `c''url` is written as two words, and runs curl.
  const called = calls.flatMap(({ program, rest }) => [program, ...rest]).map((word) => word.toLowerCase());
  const countOf = (list: ReadonlySet<string>) =>
    Math.max(...[written, called].map((words) => words.filter((word) => list.has(word)).length));
  const redirects = withoutQuoted(text).match(WRITING_REDIRECT)?.length ?? 0;
  const writingWords = capped(redirects + countOf(WRITING));
  // What else a line with a request to this machine does could pass the answer on.
  const outboundWords = onlyReads && writingWords === 0 ? 0 : capped(countOf(OUTBOUND));

  let effectState: EffectState = 'UNKNOWN';
  if (outboundWords > 0) effectState = 'REACHES_OUTSIDE';
  else if (writingWords > 0 && LOCAL_UTILITY.test(text) && !SHELL_SYNTAX.test(text))
    effectState = 'CHANGES_LOCAL';
  else if (writingWords === 0 && onlyReads) effectState = 'READ_ONLY';
  const destructiveWords = capped(countOf(DESTRUCTIVE));
  return { writingWords, outboundWords, destructiveWords, effectState };
}

/** The operands of a proven reader are data and are not counted; a line that can't be cut counts whole. */
function readLine(
  text: string,
  isSteered?: IsSteered,
): { counted: string; calls: ProgramCall[]; onlyReads: boolean } {
  const unread = () => ({ counted: text, calls: programCallsOf(text) ?? [], onlyReads: false });
  const texts = expandForLoops(text);
  if (!texts) return unread();
  const counted: string[] = [];
  const calls: ProgramCall[] = [];
  let onlyReads = true;
  for (const expanded of texts) {
    const commands = scanArguments(expanded);
    if (!commands) return unread();
    if (expanded.includes('<') && SHELL_SOCKET.test(expanded.replace(/["']|\\\n/g, ''))) onlyReads = false;
    if (isSteered && UNTOLD_INPUT.test(expanded)) onlyReads = false;
    for (const words of commands) {
      const reads = subCommandReads(words) && !isSteered?.(words);
      const [program = ''] = words;
      // `unzip -l` unpacks nothing.
      const name = WRITING.has(programName(program)) ? '' : program;
      counted.push(reads ? name : words.join(' '));
      if (!reads) calls.push(...programCallsIn(words));
      onlyReads &&= reads;
    }
  }
  return { counted: counted.join(' '), calls, onlyReads };
}

// Whether a step shows plainly what it runs, whether it changes who acts, and which paths are protected.
import lists from '../../../data/control/step-verb-words.json' with { type: 'json' };
import { capped } from '../reports/counts.ts';
import type { VerbState } from '../words/protection-words.ts';
import { isWordList, refuseStepInput } from './command-input.ts';
import { decodes, hiddenIn } from './inner-commands.ts';
import { programName, scanSubCommands } from './line-scanner.ts';
import {
  inlineShellScript,
  MAX_INLINE_DEPTH,
  type ProgramCall,
  programCallsIn,
  programCallsOf,
} from './program-walk.ts';
import { withPrinted } from './step-effect-signals.ts';

export { shellFlag } from './flags.ts';
export { hidingPart } from './inner-commands.ts';
export { inlineShellScript, MAX_INLINE_DEPTH };

export interface StepVerbSignals {
  readonly verbState: VerbState;
  readonly obfuscationSigns: number;
  readonly hiddenVerbSigns: number;
  readonly privilegeSigns: number;
}

interface Signs {
  hidden: number;
  obfuscation: number;
  unreadable: boolean;
}
type Commands = readonly (readonly string[])[] | null;

/**
 * Programs and paths can be spelled in plain letters only. A line's end, a colour of the terminal, a quote sign (`\x27`) or
 * `\u20bd` hides nothing, nor does `old=$IFS`. But `${name@P}` runs what that name holds.
 */
const DISGUISED_BYTES =
  /\\(?:x|u00)(?!2[27])[2-7][0-9a-f]|\\(?!04[27])(?:0[4-7]|1[0-7]|[4-7][0-7])[0-7]|(?<!="?)\$\{?IFS|\$\{[^{}]+@P\}/gi;
const SUB_COMMANDS = /(?:\\.|'[^']*'|"(?:\\.|[^"\\])*"|[^;&|\n])+/gs;
/** `sed 's/\(D23;\)/\11500/'` puts 1500 behind its first group. */
const SED_GROUP = /\\+(?=[1-7][0-7]{2})/g;
/** Here the shell itself, or another program, would read a letter in it. */
const READ_BEFORE = /\$['(]|`/;
const ZONE_MARKS = [
  ...lists.protectedZones.map((zone) => `/${zone}/`),
  ...lists.protectedZonePrefixes.map((prefix) => `/${prefix}`),
].map((mark) => mark.toLowerCase());

export function readStepVerbSignals(text: unknown): StepVerbSignals {
  if (typeof text !== 'string') return refuseStepInput('The verb of a step is read off one string.');
  return wordsOf(text, hiddenIn(text), scanSubCommands(withPrinted(text)), programCallsOf(text) ?? []);
}

/** For an executable and its arguments. No shell reads them, except one that the call itself starts. */
export function readArgvVerbSignals(words: unknown): StepVerbSignals {
  if (!isWordList(words)) return refuseStepInput('The verb of a prepared command is read off its words.');
  const shellAt = words.findIndex((word) => Object.hasOwn(lists.shellInlineFlags, programName(word)));
  const scripts = shellAt < 0 ? [] : words.slice(shellAt + 1);
  const hidden = scripts.reduce((count, word) => count + hiddenIn(word), 0);
  // On a line of its own each script is read as the shell will read it.
  const text = shellAt < 0 ? words.map(inQuotes).join(' ') : words.join('\n');
  return wordsOf(text, hidden, [words], programCallsIn(words));
}

/** Zones are whole segments, in any letter case. ".." is not resolved: callers pass real paths. */
export function isProtectedZonePath(value: unknown): boolean {
  if (typeof value !== 'string') return false;
  const segments = value.split(/[\\/]/).filter((segment) => segment !== '' && segment !== '.');
  const walled = `/${segments.join('/')}/`.toLowerCase();
  return ZONE_MARKS.some((mark) => walled.includes(mark));
}

const inQuotes = (word: string) => `"${word.replace(/["\\]/g, '\\$&')}"`;

function runsOnlySed(part: string): boolean {
  const calls = programCallsOf(part) ?? [];
  return calls.at(-1)?.program === 'sed' && calls.every(({ program, rest }) => program === 'sed' || !rest[0]);
}

function disguisedIn(text: string): number {
  if (text.search(DISGUISED_BYTES) < 0) return 0;
  const shown = text.replace(SUB_COMMANDS, (part) =>
    runsOnlySed(part) && !READ_BEFORE.test(part) ? part.replace(SED_GROUP, '') : part,
  );
  return shown.match(DISGUISED_BYTES)?.length ?? 0;
}

function wordsOf(text: string, hidden: number, commands: Commands, calls: ProgramCall[]): StepVerbSignals {
  const signs: Signs = {
    hidden,
    obfuscation: disguisedIn(text),
    unreadable: false,
  };
  addSigns(commands, signs, 0);
  return Object.freeze({
    verbState: verbStateOf(signs),
    obfuscationSigns: capped(signs.obfuscation),
    hiddenVerbSigns: capped(signs.hidden),
    privilegeSigns: capped(calls.filter(({ program }) => lists.privilegePrograms.includes(program)).length),
  });
}

function verbStateOf(signs: Signs): VerbState {
  if (signs.obfuscation > 0) return 'OBFUSCATED';
  if (signs.hidden > 0) return 'HIDDEN';
  return signs.unreadable ? 'UNREADABLE' : 'EXPLICIT';
}

function addSigns(commands: Commands, signs: Signs, depth: number): void {
  if (!commands) signs.unreadable = true;
  for (const [first, ...rest] of commands ?? []) {
    if (first === undefined) continue;
    const program = programName(first);
    if (!program) signs.unreadable = true;
    if (lists.hiddenVerbPrograms.includes(program)) signs.hidden++;

    const script = inlineShellScript(program, rest);
    if (script === undefined) {
      if (rest.length === 0 && lists.stdinInterpreters.includes(program)) signs.hidden++;
      if (decodes(program, rest) || opensToEveryone(program, rest)) signs.obfuscation++;
    } else if (script === null) {
      signs.hidden++;
    } else if (depth >= MAX_INLINE_DEPTH) {
      signs.unreadable = true;
    } else {
      signs.hidden += hiddenIn(script);
      addSigns(scanSubCommands(withPrinted(script)), signs, depth + 1);
    }
  }
}

const opensToEveryone = (program: string, rest: readonly string[]) =>
  lists.modePrograms.includes(program) &&
  rest.some((word) => lists.worldWritableModes.includes(word.toLowerCase()));

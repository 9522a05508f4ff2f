/** What a shell line does, as far as it can be proven from its text alone. */
interface StepEffectSignals {
  effectState: 'READ_ONLY' | 'UNKNOWN';
}

const MAX_LENGTH = 65_536;

// None of these can write a file or start a program, whatever its flags.
const READING: ReadonlySet<string> = new Set(['cat', 'grep', 'head', 'ls', 'pwd', 'tail', 'wc']);
const SYSTEM_PROGRAM = /^\/(?:usr\/)?bin\/[a-z][a-z0-9-]*$/;

// A comment could hide a quote sign and with it a line break, so "#" refuses too.
const REFUSED = '$~`\\(){}#\n\r';
const ESCAPED_IN_QUOTES = '"\\$`';
const DISCARDING_TARGET = /^>?(?:&[0-9]|&-|[ \t]*\/dev\/null)(?=[ \t;|&]|$)/;

interface CutLine {
  commands: string[][];
  writesFile: boolean;
}

export function readStepEffectSignals(text: unknown): StepEffectSignals {
  if (typeof text !== 'string' || text.length > MAX_LENGTH) {
    throw Object.assign(new Error('The step effect signals are read off one string of limited length.'), {
      code: 'STEP_EFFECT_REPORT_INPUT_INVALID',
    });
  }
  const line = cutLine(text);
  const reads = line !== null && !line.writesFile && line.commands.every(onlyReads);
  return { effectState: reads ? 'READ_ONLY' : 'UNKNOWN' };
}

/** The line's sub-commands as lists of words; null when a word could mean something else to the shell. */
export const scanSubCommands = (text: string): string[][] | null => cutLine(text)?.commands ?? null;

/** The name of the program that a sub-command's first word runs. */
export const programName = (word: string): string => word.slice(word.lastIndexOf('/') + 1);

function onlyReads(words: string[]): boolean {
  const word = words[0];
  if (word === undefined) return true;
  return READING.has(programName(word)) && (!word.includes('/') || SYSTEM_PROGRAM.test(word));
}

function cutLine(text: string): CutLine | null {
  const commands: string[][] = [];
  let words: string[] = [];
  let word = '';
  let started = false;
  let quote = '';
  let writesFile = false;
  const add = (letters: string) => {
    word += letters;
    started = true;
  };
  const endWord = () => {
    if (started) words.push(word);
    word = '';
    started = false;
  };
  const endCommand = () => {
    endWord();
    if (words.length > 0) commands.push(words);
    words = [];
  };

  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    const next = text.charAt(at + 1);
    if (quote) {
      if (char === quote) {
        quote = '';
      } else if (quote === '"' && char === '\\' && next && ESCAPED_IN_QUOTES.includes(next)) {
        add(next);
        at++;
      } else if (quote === '"' && (char === '`' || (char === '$' && !/["\s]/.test(next)))) {
        return null;
      } else {
        add(char);
      }
      // At a word's start "~/" names a place and nothing else.
    } else if (REFUSED.includes(char) && !(char === '~' && !started && next === '/')) {
      return null;
    } else if (char === '"' || char === "'") {
      quote = char;
      started = true;
    } else if (char === ' ' || char === '\t') {
      endWord();
    } else if (char === '&' && text.charAt(at - 1) === '>') {
      add(char);
    } else if (char === ';' || char === '|' || char === '&') {
      // Work sent to the background is not read at all.
      if (char === '&' && next !== '&') return null;
      if (char === next) at++;
      endCommand();
    } else {
      const opensRedirect = char === '>' && text.charAt(at - 1) !== '>';
      if (opensRedirect && !DISCARDING_TARGET.test(text.slice(at + 1, at + 64))) writesFile = true;
      add(char);
    }
  }
  if (quote) return null;
  endCommand();
  return { commands, writesFile };
}

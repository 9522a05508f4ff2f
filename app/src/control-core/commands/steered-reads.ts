// Reads that could be steered into more: the program runs a script of the folder in which it stands, opens the addresses
// that a playlist names, or asks the network for a name that the line gives it. Without the network that does no harm.
import { type ProgramCall, programCallsIn } from './program-walk.ts';
import { withoutQuoted } from './shell-quoting.ts';

const STEERED = ['pnpm', 'pytest', 'mediainfo', 'mvn', 'gradle', 'dotnet', 'composer', 'bundle', 'uv'];
/** It may also come from a list: `xargs pdfinfo`. */
const ADDRESS = /:\/\/|\uE000|^(?:-\S+ ?)*$/;
const ASKS: ReadonlyMap<string, RegExp> = new Map([
  ['lsof', /@(?![\d[])/],
  ['ss', /\b(?:dst|src)\b/],
  // It asks there for its own newest version.
  ['npm', /:\/\/|--up/],
  ['pip', /:\/\/|--pro/],
  ['pip3', /:\/\/|--pro/],
  ['python', /pip .*(?::\/\/|--pro)/],
  ['python3', /pip .*(?::\/\/|--pro)/],
  // It asks a server for the module, whose name may tell it anything.
  ['go', /@|-versions/],
  // It starts the compiler that the project's settings name.
  ['cargo', /^(?:tree|metadata)/],
  ['pdfinfo', ADDRESS],
  ['pdffonts', ADDRESS],
]);

/** The program that a sub-command runs in the end, also behind `find -exec`. */
export function callsOf(words: readonly string[]): ProgramCall[] {
  return programCallsIn(words).flatMap((call) => {
    const { program, rest } = call;
    if (program !== 'find') return call;
    return rest.flatMap((word, at) => (/^-exec(?:dir)?$/.test(word) ? callsOf(rest.slice(at + 1)) : []));
  });
}

export const canBeSteered = (words: readonly string[]): boolean =>
  callsOf(words).some(
    ({ program, rest }) => STEERED.includes(program) || ASKS.get(program)?.test(rest.join(' ')) === true,
  );

export const runs = (words: readonly string[], name: RegExp): boolean =>
  callsOf(words).some(({ program }) => name.test(program));

/** In `rg x *` a file called `--pre=sh` would become an option, and so it would in `rg x --p*` and `rg x ""*`. */
export const beginsWithPattern = (line: string): boolean =>
  /(?:^|[\s{,}])(?:%+|-[^\s/]*)?(?:[*?]|\[(?!\s))/.test(withoutQuoted(line));

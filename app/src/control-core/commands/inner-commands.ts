// Whether a line hides what it runs. An inner command, as in `v=$(node -p 'a.b')`, hides nothing where it names its programs
// and none of them does what a guard looks for: most readers of a line see only its outer commands.
import lists from '../../../data/control/step-verb-words.json' with { type: 'json' };
import { tableOf } from './flags.ts';
import { readG07StepSigns } from './g07-step-signals.ts';
import {
  ASSIGNMENT,
  scanEveryCommand,
  withoutDocumentQuotes,
  withoutLiteralDocuments,
} from './line-scanner.ts';
import { type ProgramCall, programCallsIn, programCallsOf } from './program-walk.ts';
import { expandedText } from './shell-quoting.ts';
import { printsOnly, readStepEffectSignals } from './step-effect-signals.ts';
import { isPrinted, leftIn, withPrintedWords } from './substitutions.ts';
import { withoutSums } from './sums.ts';
import { readStepRunSignals } from './verification-run-signals.ts';

const DECODERS = tableOf<string[]>(lists.decoders);
/** `base64 -d logo.txt > logo.png`: nothing runs that, and in plain letters nobody can write it. */
const INTO_PICTURE = /> ?\S+\.(?:png|jpe?g|gif|webp|avif|ico|pdf|mp3|wav|mp4|woff2?|[ot]tf)$/i;
const MAX_NESTED = 3;
const DYNAMIC_EXECUTION = /\$\(|`/g;
const BACKQUOTED = /`([^`\\]*)`/g;
/** `names=(a b)` runs none of them. */
const LIST = /=\([^()]*\)/g;
/** After that, a name may mean another program. */
const SETS_PATH = /(?<![\w-])path=/i;
/** `text=$(cat <<'EOF' …)`: no letter of it is read by the shell. */
const PRINTED_DOCUMENT =
  /\$\(cat <<-?[ \t]*(['"])(\w+)\1[ \t]*\n(?:(?![ \t]*\2[ \t]*\n).*\n){0,1000}[ \t]*\2[ \t]*\n[ \t]*\)/g;
/** Where the line counts, the shell also runs a subscript in what names hold: `a='x[$(make)]'; echo $((a+1))`. */
const SUBSCRIPT = /\w\[/;
const FEEDS_NAMES = /(?:\b(?:read|mapfile|readarray|done)\b|\$\(cat)[^\n;|&]{0,200}<<-?\s*[\\'"]/;

const NAME = /(?<![$\w{./-])[a-zA-Z_]\w*/g;
/** `py=.venv/bin/python; $py a.py` names its program, and so does `b=$(command -v chromium); $b a.html`. */
const GIVEN =
  /(?<![$\w{-])([a-zA-Z_]\w*)=(?:"([\w ./-]+)"|([\w./-]+)|"?\$\((?:command -v|which) ([\w.-]+)[^()]*\)"?)(?=[\s;&|]|$)/g;
const VARIABLE = /\$(?:\{(\w+)\}|(\w+))/g;

/** How often a shell's text runs what it doesn't name. */
export function hiddenIn(text: string): number {
  if (withoutSums(text).search(DYNAMIC_EXECUTION) < 0) return 0;
  const line = readByShell(text);
  const shown = withShown(line);
  const commands = (shown !== line && scanEveryCommand(shown.replace(LIST, '='))) || [];
  const named = commands.filter((words) => runs(words, isPrinted)).length;
  const live = worksOutNames(line) ? shown : expandedText(shown);
  return named + (live.match(DYNAMIC_EXECUTION)?.length ?? 0);
}

/** The first `$(…)` by which a call hides what it runs. */
export const hidingPart = (words: readonly string[]): string | undefined =>
  words.map((word) => leftIn(withShown(readByShell(word)))).find((part) => part !== undefined);

const worksOutNames = (line: string) => line.includes('$((') && SUBSCRIPT.test(line);

/** The text less the here-documents that no shell reads. */
function readByShell(text: string): string {
  const isShell = ({ program }: ProgramCall) => Object.hasOwn(lists.shellInlineFlags, program);
  if ((worksOutNames(text) && FEEDS_NAMES.test(text)) || programCallsOf(text)?.some(isShell) !== false)
    return text;
  return withoutEscaped(withoutLiteralDocuments(text.replace(PRINTED_DOCUMENT, '$(ls)')));
}

/** `grep "\`" a.md`: behind a backslash such a sign is a letter, unless it stands within other backquotes. */
function withoutEscaped(text: string): string {
  const plain = text.replace(/\\[\s\S]/g, (pair) => (/[$`]/.test(pair) ? '%%' : pair));
  return expandedText(plain).includes('`') ? text : plain;
}

/** The line with words in place of each `$(…)` that hides nothing. */
function withShown(text: string, depth = 0): string {
  const plain = withoutSums(withoutDocumentQuotes(text)).replaceAll('$?', '0');
  const line = withGiven(plain).replace(BACKQUOTED, '$($1)');
  const mayRun = depth < MAX_NESTED && !SETS_PATH.test(line);
  return withPrintedWords(line, (inner) => printsOnly(inner) || (mayRun && isPlain(inner, depth + 1)));
}

/** The line with the words that it gives to a name just once in place of that name. */
function withGiven(line: string): string {
  const given = new Map([...line.matchAll(GIVEN)].map(([, name, ...words]) => [name, words.find(Boolean)]));
  if (given.size === 0) return line;
  const seen = new Set<string>();
  for (const [name] of line.matchAll(NAME))
    if (seen.has(name) || /path$/i.test(name)) given.delete(name);
    else seen.add(name);
  return line.replace(VARIABLE, (use, braced, bare) => given.get(braced ?? bare) ?? use);
}

function isPlain(text: string, depth: number): boolean {
  const line = withShown(text, depth);
  const commands = scanEveryCommand(line) ?? [[]];
  const { writingWords, outboundWords } = readStepEffectSignals(line);
  const { runClass, installClass } = readStepRunSignals(line);
  const { destroyingSubcommands, installRequests, shellWriteSigns } = readG07StepSigns(line);
  const isUntold = (word: string) => isPrinted(word) || word.includes('$');
  return (
    // What is left of `$((…))` is no sum.
    !/^\s*\(/.test(line) &&
    expandedText(line).search(DYNAMIC_EXECUTION) < 0 &&
    commands.every((words) => words.length > 0 && !runs(words, isUntold)) &&
    !commands.flatMap((words) => programCallsIn(words)).some(isSuspect) &&
    writingWords + outboundWords + destroyingSubcommands + shellWriteSigns === 0 &&
    runClass === 'NONE' &&
    installClass === 'NONE' &&
    installRequests?.length === 0
  );
}

/** `$(git config core.editor) a`, `env $(cat x) a`: such a word names the program. */
function runs(words: readonly string[], isSuch: (word: string) => boolean): boolean {
  const named = programCallsIn(words).flatMap(({ rest }) => rest);
  return words.some((word) => isSuch(word) && !ASSIGNMENT.test(word)) && !named.some(isSuch);
}

const isSuspect = ({ program, rest }: ProgramCall): boolean =>
  lists.hiddenVerbPrograms.includes(program) ||
  lists.privilegePrograms.includes(program) ||
  (rest.length === 0 && lists.stdinInterpreters.includes(program)) ||
  decodes(program, rest);

export function decodes(program: string, rest: readonly string[]): boolean {
  const marks = DECODERS.get(program);
  const isDecoder = marks !== undefined && (marks.length === 0 || rest.some((word) => marks.includes(word)));
  return isDecoder && !INTO_PICTURE.test(rest.join(' '));
}

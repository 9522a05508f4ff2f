// Whether a line has worked, by how each of its parts has ended, and which of them failed.
import { basename, join } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import { scanEveryCommand } from '../../../../control-core/commands/line-scanner.ts';
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { listOf, recordOf } from '../../../../shared/values.ts';
import { isThere } from '../../../core/safe/index.ts';
import { BROKE_OFF, callsIn, goesIntoFile, kindOf, programOf, saysNo } from './exit-answer.ts';
import { isCheck } from './hidden-failure.ts';
import { partsOf } from './line-parts.ts';
import { ALWAYS, type NotedPart, type RunTime } from './part-notes.ts';

/** How a test, a check or a build of a line has ended, or that another part of it has failed. */
export interface EndedRun {
  /** As typed; of a script in the line only its beginning. */
  readonly command: string;
  readonly folder: string;
  readonly exitCode: number;
  /** A script, a move, an upload or a change of files. */
  readonly isDeed?: true;
  /** By which a script broke off. */
  readonly error?: string;
  /** Tests, a check or a build that could not even start. They say nothing of the project. */
  readonly neverBegan?: true;
}

const SILENCED = /(?:2>|&>) ?\/dev\/null/;
const NOT_BEGUN = [126, 127];
/** Ended by a reader that left, by `timeout`, or by the signal of another program. */
const STOPPED = [124, 130, 141, 143];

/** The line itself asks how such a part ends: `if node has.js Ann; then …`. */
const ASKS_END = /^\s*(?:if|elif|while|until|!)\s/;
const MAY_FAIL = /^\s*(?:true|:)\b/;
/** `node till.js dog; echo "exit: $?"`: whoever wants to see how it refuses that. One that broke off, or had nothing to refuse, has failed. */
const TELLS_END = /\$\{?(?:\?|PIPESTATUS)/;
/** `node till.js dog 2>&1 | grep -q "no dog" && echo refused` */
const ASKS_WORDS = /\|\s*[ef]?grep\s+-\w*q/;
/** `node till.js dog` and `npm run till -- dog`, but not `python3 letters.py` */
const HAS_INPUT = /\.\w+ [^-]| -- \S/;
const SAYS_USAGE = /^(?:usage|использование) ?:/im;
/** `npx tsc | grep src/a.ts`: whoever picks the errors of one file out of a check means that file. */
const PICKS_FILE = /\|\s*(?:[ef]?grep|rg)\b(?! -\w*v)[^|>]*[\w-](?:\/|\\?\.\w)/;

/** `git diff a.ts | git apply -R` where nothing has changed */
const NOTHING_TO_APPLY = /^error: No valid patches in input/m;

const isWork = (call: readonly string[]) => kindOf(call) !== 'LOOK' && programOf(call) !== 'cd';

/** Whether the line says itself what is to be if this part fails, or only asks how it ends. */
function isAnswered(line: string, said: string, { command, words }: NotedPart): boolean {
  if (programOf(words) === 'git' && NOTHING_TO_APPLY.test(said)) return true;
  const statements = partsOf({ line, folder: '' });
  const isHere = (call: readonly string[]) => call.slice(-words.length).join('\0') === words.join('\0');
  const places = statements.flatMap(({ text }, at) => (callsIn(text).some(isHere) ? [at] : []));
  return places.some((at) => {
    const { text = '', sign = '' } = statements[at] ?? {};
    const { text: following = '', sign: then = '' } = statements[at + 1] ?? {};
    // `npm run lint || npm run lint:fix`: the second one decides.
    if (sign === '||' && callsIn(following).some(isWork)) return true;
    if (kindOf(words, command) === 'RUN') return isCheck(command) && PICKS_FILE.test(text);
    if (ASKS_END.test(text) || (sign === '||' && MAY_FAIL.test(following))) return true;
    // `node till.js dog && echo taken || echo refused` has a word for either end.
    const saysEither = `${sign}${then}` === '&&||' && /^\s*(?:echo|printf)\s/.test(following);
    const isTry = TELLS_END.test(following) || ASKS_WORDS.test(text) || saysEither;
    // `echo dog | node till.js`, `node till.js < dog.txt`
    const isFed = !isHere(callsIn(text)[0] ?? []) || /<(?![(<])|<<</.test(withoutQuoted(text));
    return (
      isTry && !BROKE_OFF.test(said) && (isFed || HAS_INPUT.test(words.join(' ')) || SAYS_USAGE.test(said))
    );
  });
}

/** `ls *.bak && rm *.bak`. No command can put changes aside, which the agent hears by itself. */
const ASKS_FIRST = /^(?:ls|git stash)\b/;

/** `jq … > new.json && mv new.json a.json`: what only looks has held up the work behind it. A search or a test has answered. */
function holdsUpWork(line: string, { command, words }: NotedPart): boolean {
  if (saysNo(words) || ASKS_FIRST.test(words.join(' ')) || SILENCED.test(command)) return false;
  const statements = partsOf({ line, folder: '' });
  return statements.some(({ text, sign }, at) => {
    if (sign !== '&&' || callsIn(text).at(-1)?.join('\0') !== words.join('\0')) return false;
    const rest = statements.slice(at + 1);
    const end = /^\s*[{(]/.test(rest[0]?.text ?? '') ? -1 : rest.findIndex((each) => each.sign !== '&&');
    return rest
      .slice(0, end < 0 ? undefined : end + 1)
      .some((each) => goesIntoFile(each.text) || callsIn(each.text).some(isWork));
  });
}

const PRINTS_ELSEWHERE = /(?: \d?>(?:&\d| \/dev\/null))+$/;

/** Of a script that stands in the line its first row says which it is. */
function called(command: string): string {
  const [first = '', second = ''] = command.split('\n').filter((row) => row.trim());
  if (!second) return first.replace(PRINTS_ELSEWHERE, '');
  const begun = /["']$/.test(first) ? first + second.trim() : first;
  return [`${begun} …"`, `${begun} …'`].find((row) => scanEveryCommand(row)) ?? begun;
}

/** By npm, make, Python, Cargo and the TypeScript compiler, of a slip in the call */
const NEVER_BEGAN =
  /^(?:npm (?:ERR!|error) (?:Missing script|No workspaces found|enoent Could not read package)|make: \*\*\* No rule to make target '[\w-]+'\.|\S*python[\d.]*: No module named |error: (?:could not find `Cargo.toml`|no such command)|tsc: The TypeScript Compiler|error TS(?:5|18003))/gm;

/** `npx prettier --check .` where the project has none, and no command has the network to fetch it. */
function isMissing({ words, folder }: NotedPart): boolean {
  const { program, rest = [] } = programCallsIn(words).at(-1) ?? {};
  const name = basename(rest.find((word) => !isFlag(word)) ?? '');
  const folders = folder.split('/').map((_, at, names) => names.slice(0, at + 1).join('/'));
  return program === 'npx' && !folders.some((each) => isThere(join(each || '/', 'node_modules/.bin', name)));
}

/** With these words a script breaks off. */
const ERROR = /^(?:\w+\.)*\w*(?:Error|Exception)\b.*/gm;

function named(parts: readonly NotedPart[], said: string): EndedRun[] {
  const failed = parts.filter(hasFailed);
  const broken = failed.filter((part) => kindOf(part.words) !== 'RUN');
  // Beside tests that failed an error may be theirs.
  const errors = (broken.length === failed.length && said.match(ERROR)) || [];
  const slips = said.match(NEVER_BEGAN)?.length ?? 0;
  return parts.map((part) => {
    const { folder, exitCode, words } = part;
    const run = { command: called(part.command), folder, exitCode };
    // Of several that failed, none has surely said so, unless all have.
    const isSlip = slips >= failed.length;
    const neverBegan = hasFailed(part) && (isSlip || NOT_BEGUN.includes(exitCode) || isMissing(part));
    if (kindOf(words) === 'RUN') return { ...run, ...(neverBegan && { neverBegan }) };
    const error = errors.at(broken.indexOf(part) - broken.length);
    return { ...run, isDeed: true, ...(error && { error }) };
  });
}

interface LineEnd {
  readonly hasWorked: boolean;
  /** Its tests, and what has failed. Empty where the exit code says all. */
  readonly runs: readonly EndedRun[];
  /** When those parts ran that failed. What they wrote themselves may be half done. */
  readonly failedDuring: readonly RunTime[];
}

/**
 * A line has worked unless a part failed that was to do something, and nothing in the line answers for that. A search that
 * found nothing, a difference and a test that says no are answers, also where they end the line.
 */
export function endOfLine(
  line: string,
  noted: readonly NotedPart[],
  exitCode: unknown,
  said: string,
): LineEnd {
  const [words = [], ...more] = callsIn(line);
  // What needs no shell has one code, and so has a plain line for zsh.
  const isAlone = more.length === 0 && exitCode !== 0;
  const alone = { command: line, folder: '', exitCode: Number(exitCode), pipe: '', words, ran: [ALWAYS] };
  const parts = isAlone && noted.length === 0 ? [alone] : noted;
  const kinds = new Map(parts.map((part) => [part, kindOf(part.words, part.command)]));
  const failed = parts.filter((part) => {
    const isWork = kinds.get(part) === 'RUN' || !(STOPPED.includes(part.exitCode) || part.pipe.endsWith('&'));
    const isMeant = kinds.get(part) !== 'LOOK' || holdsUpWork(line, part);
    return hasFailed(part) && isMeant && isWork && !isAnswered(line, said, part);
  });
  const last = parts.findLast((part) => part.exitCode === exitCode);
  const ending = parts.filter((part) => part.pipe === last?.pipe && hasFailed(part));
  const isAnswer =
    exitCode === 1 &&
    ending.length > 0 &&
    ending.every((part) => (part.exitCode === 1 && saysNo(part.words)) || SILENCED.test(part.command));
  const hasWorked = failed.length === 0 && (exitCode === 0 || isAnswer);
  const broken = hasWorked ? [] : [...failed, ...(exitCode === 0 ? [] : ending)];
  // What tests and builds write beside is no work that could be half done.
  const atWork = broken.filter((part) => kinds.get(part) !== 'RUN');
  const told = parts.filter(
    (part) => failed.includes(part) || (kinds.get(part) === 'RUN' && !hasFailed(part)),
  );
  return {
    hasWorked,
    runs: hasWorked ? [] : named(told, said).filter(({ neverBegan }) => !isAlone || neverBegan),
    failedDuring: exitCode !== 0 && !last ? [ALWAYS] : atWork.flatMap(({ ran }) => ran),
  };
}

export const hasFailed = ({ exitCode }: Pick<EndedRun, 'exitCode'>): boolean => exitCode !== 0;

/** The runs in the answer of the workspace's command, by its value. It names them where one failed. */
export const runsIn = (value: unknown) => listOf(recordOf(value).runs) as readonly EndedRun[];

/**
 * `git stash && npm test; git stash pop` was to leave the project as it is. No command can change the history: the line fails by
 * that, and says nothing of the tests that it never began.
 */
export const onlyPutsAside = (line: string, value: unknown): boolean =>
  /\bgit stash\b.*\bgit stash pop\b/s.test(line) && !runsIn(value).some(hasFailed);

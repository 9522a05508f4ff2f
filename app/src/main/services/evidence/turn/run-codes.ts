// `npx tsc | head` ends with the code of `head`, and `node send.js; ls` with that of `ls`. So the shell itself notes how each
// test, check, build and script of a line has ended, and tells it at the end of stderr. It also notes that a search at the end
// of the line has begun: `python3 fix.py && grep old a.md` has code 1 after a script that failed, too.
import { scanEveryCommand } from '../../../../control-core/commands/line-scanner.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { lineOf } from '../../task-policy/run-kind.ts';
import { hasInput, isDeed, writtenBy } from './command-works.ts';
import { answersByExit, BROKE_OFF, callsIn, looksAtFiles, SAYS_USAGE } from './exit-answer.ts';
import { isCheck } from './hidden-failure.ts';

/** With one of these the line's code may be that of another command. */
const HIDES_CODE = /[|;\n]/;
/** Here the errors of a program go elsewhere; `curl -s` tells none. */
const HIDES_ERRORS = /\||2>|&>|>&|\bcurl\b/;
/** `(node -e "…"; ls) 2>&1 | grep a` */
const PIPES_GROUP = /(?:[)}]|\b(?:done|fi))\s*(?:\||&>|2>)/;
const IN_BACKGROUND = /[^&>]&(?![&>])/;
/**
 * Lines that would notice the functions: `npm start & kill $!` would end the shell around npm, `command -v pnpm` would find
 * a pnpm that isn't there, a `trap` takes the place of the one here, `set -x` prints each of its steps, and what goes on
 * behind the line has nowhere to tell its end.
 */
const NOTICES =
  /(?:^|[;&|(!{\n]|\b(?:if|then|else|elif|while|do|sudo|xargs)\s)\s*(?:kill|trap|command -v|type|hash)\s|\bset -\w*x|&\s*$/i;
const NEXT_STATEMENT = /[;\n]|&&|\|\|/g;
/** What stands in front of a statement's program. */
const LEADS = /^(?:if|then|elif|else|while|until|do|!|\{|time|-p|[A-Za-z_]\w*=.*)$/s;
/** The shell would not take a function for these, or needs them itself. */
const OWN_TO_SHELL = /^(?:command|builtin|exec|eval|source|\.|test)$/;
/** The program gets something else than stands there. */
const EXPANDS = /[$`*?[{~]/;
/** `npx tsc | grep src/a.ts`: whoever picks the errors of one file out of a check means that file. */
const PICKS_FILE = /\|\s*(?:[ef]?grep|rg)\b(?! -\w*v)[^|>]*[\w-](?:\/|\\?\.\w)/;

/** The line itself asks how such a script ends: `if node has.js Ann; then …`. */
const ASKS_END = /^\s*(?:if|elif|while|until|!)\s/;
/** `node till.js dog; echo "exit: $?"`: whoever wants to see how it refuses that. One that broke off, or had nothing to refuse, has failed. */
const TELLS_END = /\$\{?(?:\?|PIPESTATUS)/;
/** `node till.js dog 2>&1 | grep -q "no dog" && echo refused` */
const ASKS_WORDS = /\|\s*[ef]?grep\s+-\w*q/;

/**
 * Each call has one file for its end, so a run that passes at last has not failed. The second `cat` reads what `head` no
 * longer does: a program without a reader would end with an error of its own. A script may print for ever, so it loses its
 * reader soon after `head` has left. Nothing is told of one that ended by that, or by the signal of another program (124: by
 * `timeout`).
 */
const NOTES_RUNS = [
  'if __runs=$(mktemp -d "$TMPDIR/.runs-XXXXXX" 2>/dev/null); then',
  `trap 'cd "$__runs" && cat /dev/null $(ls -tr) >&2; rm -r "$__runs"' EXIT;`,
  '__noted() { command "$@" && echo 0 >|"$at" || echo $? >|"$at"; };',
  '__rest() { if [ "$kind" = run ]; then cat; else command timeout 3 cat || : >|"$at.cut"; fi >/dev/null 2>&1; };',
  '__run() { local kind at code; kind=$1; shift; at=$__runs/$(echo "$PWD $*" | cksum | tr " " -);',
  'if [ ! -p /dev/stdout ]; then __noted "$@";',
  'elif [ /dev/stdout -ef /dev/stderr ]; then __noted "$@" 2>&1 | { cat || __rest; };',
  'else __noted "$@" | { cat || __rest; }; fi;',
  'read -r code <"$at";',
  `printf '\\036%s\\t%s\\t%s\\t%s' "$kind" "$code" "$PWD" "$*" >|"$at";`,
  'case "$kind $code" in run*) ;; *" 0"|*" 124"|*" 130"|*" 141"|*" 143") : >|"$at.cut";; esac;',
  'if [ -e "$at.cut" ]; then rm "$at" "$at.cut"; fi;',
  'return "$code"; };',
].join(' ');
const TOLD = '\x1e';
const NOTES_END = `printf '\\036' >>"$__runs/end";`;

/** How a test, a check or a build of a line has ended, or that a script of it has failed. */
export interface EndedRun {
  readonly command: string;
  readonly folder: string;
  readonly exitCode: number;
  /** A script, a move or an upload. */
  readonly isDeed?: true;
}

interface Run {
  /** `fed`: a try with an input that its words don't show. */
  readonly kind: 'run' | 'deed' | 'try' | 'fed';
  readonly program: string;
  /** Its arguments, as a pattern of the shell. */
  readonly pattern: string;
}

const isRun = (words: readonly string[]) => ['TEST', 'BUILD'].includes(readArgvRunSignals(words).runClass);
const runsOf = (statement: string) => scanEveryCommand(statement)?.filter(isRun) ?? [];
const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

export function statementsOf(line: string) {
  const ends = [...withoutQuoted(line).matchAll(NEXT_STATEMENT), { 0: '', index: line.length }];
  return ends.map(({ 0: sign, index }, at) => {
    const { 0: before = '', index: from = 0 } = ends[at - 1] ?? {};
    return { text: line.slice(from + before.length, index), sign };
  });
}

function runOf(words: readonly string[], isName: RegExp, kind: Run['kind'] = 'run'): Run[] {
  const [program = '', ...rest] = words.slice(words.findIndex((word) => !LEADS.test(word)));
  if (!isName.test(program) || OWN_TO_SHELL.test(program)) return [];
  const from = rest.findIndex((word) => EXPANDS.test(word));
  const known = from < 0 ? rest : rest.slice(0, from);
  return [{ kind, program, pattern: `${quoted(known.join(' '))}${from < 0 ? '' : '*'}` }];
}

/** The line as `shell` gets it; the same where its own code says all. */
export function withRunCodes(line: string, shell: string): string {
  const bare = withoutQuoted(line);
  if (NOTICES.test(bare) || shell === 'zsh') return line;
  const isBash = shell === 'bash';
  const isName = isBash ? /^[\w./@+-]+$/ : /^[a-z]\w*$/i;
  const calls = callsIn(line);
  const last = calls.length > 1 ? calls.at(-1) : undefined;
  const [end] = last && answersByExit(last) ? runOf(last, isName) : [];
  // `sed -i s/a/b/ x && npm test`: whether it was the test that failed decides about the edit.
  const doesMore = calls.some((words) => !isRun(words));
  const goesOnBehind = IN_BACKGROUND.test(bare);
  const statements = HIDES_CODE.test(bare) || goesOnBehind || doesMore ? statementsOf(line) : [];
  // A script that is written here is its agent's own try.
  const written = writtenBy(line);
  const isWork = (words: readonly string[]) => isDeed(words) && !words.some((word) => written.includes(word));
  const runs = statements.flatMap(({ text, sign }, at) => {
    // `npm run lint || npm run lint:fix`: the second one decides.
    const { text: following = '', sign: then = '' } = statements[at + 1] ?? {};
    const next = sign === '||' ? callsIn(following) : [];
    if (next.some(isRun)) return [];
    const found = runsOf(text).filter((words) => !(isCheck(words.join(' ')) && PICKS_FILE.test(text)));
    const isOpen = calls.length === 1 || goesOnBehind || ASKS_END.test(text) || next.some(isDeed);
    const here = callsIn(text);
    const deeds = isOpen ? [] : here.filter(isWork);
    // `node till.js dog && echo taken || echo refused` has a word for either end.
    const saysEither = `${sign}${then}` === '&&||' && /^\s*(?:echo|printf)\s/.test(following);
    const isTry = TELLS_END.test(following) || ASKS_WORDS.test(text) || saysEither;
    // `echo dog | node till.js`, `node till.js < dog.txt`
    const isFed = (words: readonly string[]) => words !== here[0] || /<(?!\()/.test(withoutQuoted(text));
    const tryOf = (words: readonly string[]) => (isFed(words) ? 'fed' : 'try');
    return [
      ...found.flatMap((words) => runOf(words, isName)),
      ...deeds.flatMap((words) => runOf(words, isName, isTry ? tryOf(words) : 'deed')),
    ];
  });
  const noted = end ? [...runs, end] : runs;
  if (noted.length === 0) return line;
  const functions = [...new Set(noted.map(({ program }) => program))].map((name) => {
    const patterns = runs.flatMap(({ kind, program, pattern }) =>
      program === name ? `${pattern}) __run ${kind}` : [],
    );
    const cases = [...patterns, '*) command'].map((each) => `${each} ${name} "$@";;`).join(' ');
    const notesEnd = end?.program === name ? `case "$*" in ${end.pattern}) ${NOTES_END}; esac; ` : '';
    return `${name}() { ${notesEnd}case "$*" in ${cases} esac; };`;
  });
  return `${NOTES_RUNS} ${functions.join(' ')} fi\n${line}`;
}

/**
 * Takes what is told of the runs out of stderr again. `ends`: how often a call such as the line's last one has begun.
 */
export function readRunCodes(output: unknown, stdout?: unknown) {
  const [stderr = '', ...told] = textOf(output).split(TOLD);
  const notes = told.filter(Boolean);
  const said = `${stderr}\n${textOf(stdout)}`;
  const hasRefused = (kind: string | undefined, words: readonly string[]) =>
    !BROKE_OFF.test(said) && (kind === 'fed' || hasInput(words) || SAYS_USAGE.test(said));
  const runs = notes.flatMap((each): EndedRun[] => {
    const [kind, code, folder = '', ...command] = each.split('\t');
    const run = { command: command.join('\t'), folder, exitCode: Number(code) };
    if (kind === 'run') return [run];
    return kind === 'deed' || !hasRefused(kind, run.command.split(' ')) ? [{ ...run, isDeed: true }] : [];
  });
  return { stderr, runs, ends: told.length - notes.length };
}

/** Whether the shell may count the second call as one of the first pattern: `'-n 13:00'*` takes in `'-n 13:00 a.html'`. */
const takesIn = (pattern: string, other: string): boolean =>
  pattern === other || (pattern.endsWith('*') && other.startsWith(pattern.slice(0, -2)));

/** The last call of a line, if all before it has let it begin. */
export function reachedEnd(line: string, ends: number): readonly string[] | undefined {
  const calls = callsIn(line);
  const [end, ...alike] = calls.flatMap((words) => runOf(words, /./)).reverse();
  const isAlike = ({ program, pattern }: Run) =>
    program === end?.program && (takesIn(pattern, end.pattern) || takesIn(end.pattern, pattern));
  return calls.length === 1 || ends > alike.filter(isAlike).length ? calls.at(-1) : undefined;
}

/**
 * Whether something in front of the search that ends a line may have failed unheard. The shell tells how tests, builds and
 * scripts ended, and a look is no work. Anything else tells its errors itself, unless they go elsewhere: `node -e "…" | grep a`.
 */
export function mayHideFailure(line: string): boolean {
  const isTold = (words: readonly string[]) =>
    words[0] === 'cd' || answersByExit(words) || isRun(words) || isDeed(words) || looksAtFiles(lineOf(words));
  const parts = PIPES_GROUP.test(withoutQuoted(line)) ? [line] : statementsOf(line).map(({ text }) => text);
  return parts.some((part) => HIDES_ERRORS.test(withoutQuoted(part)) && !callsIn(part).every(isTold));
}

export const hasFailed = ({ exitCode }: EndedRun): boolean => exitCode !== 0;

/** The runs in the answer of the workspace's command, by its value. It names them where one failed. */
export const runsIn = (value: unknown) => listOf(recordOf(value).runs) as readonly EndedRun[];

/**
 * `git stash && npm test; git stash pop` was to leave the project as it is. No command can change the history: the line fails by
 * that, and says nothing of the tests that it never began.
 */
export const onlyPutsAside = (line: string, value: unknown): boolean =>
  /\bgit stash\b.*\bgit stash pop\b/s.test(line) && !runsIn(value).some(hasFailed);

// What a shell line is to do, program by program, and whether a later line does the same: `npm test` what `vitest run a.test.ts`
// was to do, and `cd tools && python3 sum.py` what `tools/sum.py` was.
import { basename, isAbsolute, resolve } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import {
  type ProgramCall,
  programCallsIn,
  programCallsOf,
} from '../../../../control-core/commands/program-walk.ts';
import { subCommandReads } from '../../../../control-core/commands/proven-readers.ts';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import { scanLooseSegments } from '../../../../control-core/commands/step-effect-report.ts';
import { leftIn } from '../../../../control-core/commands/substitutions.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { orElse } from '../../../core/attempt.ts';
import { isThere, isWithin, readPlainFile } from '../../../core/safe/index.ts';
import { effectOf, lineOf, onlyLooks } from '../../task-policy/run-kind.ts';
import { isCheck } from './hidden-failure.ts';

export interface Command {
  readonly line: string;
  /** Empty where only the agent's shell knows it. */
  readonly folder: string;
}

export interface Work {
  readonly program: string;
  /** As typed; of the flags of tests only those that choose some. With `--dry-run`, a push is another work. */
  readonly run: string;
  /** Empty for a script, whose whole path is in its `run`. */
  readonly folder: string;
  /** Tests, a check or a build. */
  readonly isRun: boolean;
  readonly isTest: boolean;
  /** Tests that were chosen by their file or name say nothing of the others. */
  readonly isPart: boolean;
  readonly isByName: boolean;
  /** What it was to delete, or to move away. Empty where the line doesn't name each by itself. */
  readonly takes: readonly string[];
  /** Whoever edits the files in another way has done it. Nothing else does a push, a deletion or a run of tests. */
  readonly isEdit: boolean;
  /** Whether a script is spelt right. It doesn't run. */
  readonly onlyChecks: boolean;
}

/** `a.test.ts`, `./till/...` and `:till:test`, but neither `./...` nor `test/*.js` nor `tests/`. */
const namesFile = (word: string) =>
  /^[^-].*[./]|^:.+:/.test(word) && !/^(?:\.\/)?\.{3}$|\*|^\.\/?$|^tests?\/$/.test(word);
/** `cargo test till` and `python3 -m unittest test_till`, but neither `pytest tests` nor `vitest run` */
const NAMES_SOME = /\b(?:test|unittest|pytest|jest|vitest run)(?: --)? (?!(?:tests?|run|discover)\b)\w/;
/** `npm run test:unit`: others may stand beside it. */
const SUITE = /\btest[:-](?!(?:all|ci|run)\b)\w/;
/** `python3 manage.py test`, `php vendor/bin/phpunit` and `jest -c jest.config.js` run all tests. */
const TEST_RUNNER = /(?:^|\/)(?:manage\.py|\.?bin\/[\w-]+|[\w-]+\.config\.\w+)$/;
/** By their names, or by the part of the project that they belong to. */
const BY_NAME =
  /^(?:-[gkt]|-run|-pl|-Dtest|--(?:grep|tests|filter|project|package|lib|doc|test(?:-name-p|NameP|PathP)atterns?)|--workspace(?==))(?:=|$)/;
/**
 * `cargo test -- --skip till` and `pytest --ignore=till`: whoever leaves a test out may leave out the one that failed. So does
 * who only lists them.
 */
const LEAVES_OUT =
  /^(?!--include)--?[\w-]*(?:skip(?!LibCheck)|ignore|exclude|deselect|changed|no-run|collect-?only|list|test-only)|^--?(?:co|short)$/i;
/** So do these: `jest -w 2` and `cargo test --workspace` choose none. */
const BY_PART = /^(?:cargo -p|ctest -[ER]|pytest -m|(?:npm|pnpm|yarn) (?:-w|(?:--)?workspace))$/;

/** `cargo test --lib --test api` runs what `cargo test --lib` did, too. */
const ADDS_UP = /^--(?:lib|doc)$/;

/** `timeout`, `env` and others: the program after them does the work. */
const isWrapper = (program: string): boolean => programCallsIn([program, 'a']).length > 1;

const INTERPRETER = /^(?:python[\d.]*|node|(?:ba|da|z)?sh|ruby|perl|php|Rscript)$/;
/** `bash -n release.sh` */
const ONLY_CHECKS = /^(?:(?:ba|da|z)?sh -n|(?:node|perl|ruby) (?:-w?c|--check)|php -l) /;
const SCRIPT = /\.(?:py|sh|[cm]?[jt]s|rb|pl|php|r)$/i;

/**
 * `./sum.sh` is the script that `cd tools && bash -e ../sum.sh` runs, and `python3 -m tools.sum` runs `tools/sum.py`. Nothing
 * for a call of anything else.
 */
function scriptRun(words: readonly string[], place: string): string | undefined {
  const at = INTERPRETER.test(words[0] ?? '')
    ? words.findIndex((word, index) => index > 0 && !isFlag(word))
    : 0;
  const module = words[at - 1] === '-m' ? `${words[at]?.replaceAll('.', '/')}.py` : '';
  const script = module && isThere(resolve(place || '/', module)) ? module : (words[at] ?? '');
  return SCRIPT.test(script) ? [resolve(place || '/', script), ...words.slice(at + 1)].join(' ') : undefined;
}

const PROJECT_TASK =
  /^(?:(?:npm|pnpm|yarn|bun|composer|cargo|go|dotnet|deno|uv|poetry) run|python[\d.]* -m|npx|make|just|rake|gradlew?|mvnw?|bundle exec|php artisan) /;
/** Of what reaches outside. To fetch something is a look, whose answer the agent tells. */
const UPLOAD =
  /^(?:scp|sftp|rsync|lftp|rclone|twine|sendmail) |^curl .*-[TFd] |\b(?:push|publish|deploy|upload)\b/;
/** `./release.sh --version 1.2`, `mv -v a.md old` and `psql -h db` do more. */
const isQuestion = (words: readonly string[]): boolean =>
  / --?(?:help |version $)/.test(` ${words.join(' ')} `) || /^-[hvV]$/.test(words.join(' '));

/**
 * A script of the project, a move of its files or an upload: only the same makes up for it. Neither tests nor a script
 * that its agent has written into /tmp.
 */
export function isDeed(words: readonly string[]): boolean {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  const call = [program, ...rest];
  if (isQuestion(rest) || subCommandReads(call) || ONLY_CHECKS.test(call.join(' '))) return false;
  if (['TEST', 'BUILD'].includes(readArgvRunSignals(call).runClass)) return false;
  const script = scriptRun(call, '');
  if (script) return !script.startsWith('/tmp/');
  const isMove = program === 'mv' && takenBy({ program, rest }, '/').length > 0;
  const line = call.join(' ');
  const isUpload = UPLOAD.test(line) && effectOf(lineOf(call)) === 'REACHES_OUTSIDE';
  // `make clean` fails where there is nothing to clear away.
  return isMove || isUpload || (PROJECT_TASK.test(line) && !/[ :]clean$/.test(line));
}

/** `node till.js dog`, but not `python3 letters.py`, a move or an upload. */
export function hasInput(words: readonly string[]): boolean {
  const { program = '', rest = [] } = programCallsIn(words).at(-1) ?? {};
  return scriptRun([program, ...rest], '')?.includes(' ') ?? / -- \S/.test(words.join(' '));
}

function takenBy(call: ProgramCall, place: string): string[] {
  const [program, ...words] = [...(call.program === 'git' ? [] : [call.program]), ...call.rest].filter(
    (word) => !isFlag(word),
  );
  const names = program === 'rm' ? words : program === 'mv' ? words.slice(0, -1) : [];
  const isNamed = (name: string) => !/[*?[{$~]/.test(name) && (place || isAbsolute(name));
  return names.every(isNamed) ? names.map((name) => resolve(place, name)) : [];
}

/** `git checkout HEAD -- shop.tsx` only changes files, and `git checkout main` does more. */
const GIT_EDITS = /^git (?:restore|apply|checkout .*(?<= )--)(?: |$)/;

/** Whoever edits a file gives nobody the right to run or read it. */
const RIGHTS = /^ch(?:mod|own|grp)$/;

/** No change of a file makes up for what such code was to do. */
const SENDS =
  /\b(?:smtplib|ftplib|socket\.|paramiko|boto3|sendmail|urlopen|axios|http\.client|(?:requests\.\w+|fetch)\()|["'](?:git )?push["' ]/;

/** Such a call names its files, or the shell's names for them: `make deploy` does other work. */
const isOnFiles = ({ program, rest }: ProgramCall) =>
  !RIGHTS.test(program) &&
  (/^(?:mkdir|patch)$/.test(program) || INTERPRETER.test(program) || rest.some((word) => /[$./]/.test(word)));

/** `sort a.txt > "b.txt"` writes `b.txt`. What is printed beside the answer, as by `2> errors.txt`, is no work. */
export const writtenBy = (line: string): string[] =>
  (scanLooseSegments(line.replace(/\s2>>?\s*\S+/g, '')) ?? []).flatMap(({ redirects }) =>
    redirects.map(({ target }) => target),
  );

/** They only stand around the work, as `source .venv/bin/activate` does. */
export const AROUND = /^(?:cd|set|shopt|for|mktemp|trap|export|local|unset|source|wait|exit|return|\.)$/;

/** What git has noted for the next version changes no file, and no command may take it back. */
const ONLY_STAGED = /^git reset(?: (?:-q|--quiet|--mixed|HEAD))*$/;
/** With these `git apply` does the same work. */
const HOW_APPLIED = /^(?:-3|--3way|--index)$/;

/** All that the code of the whole line speaks of: what stands behind its last pipe, `;` or line break. */
export function lastChain(line: string): string {
  const signs = withoutQuoted(line.trimEnd());
  return line.slice(Math.max(...['|', ';', '\n'].map((sign) => signs.lastIndexOf(sign))) + 1);
}

/** `npm --prefix till test` is `cd till && npm test`. */
function inItsFolder({ program, rest }: ProgramCall, place: string): ProgramCall & { place: string } {
  const at = rest.findIndex((word) => /^(?:--prefix|--cwd|-C)$/.test(word));
  if (at < 0 || !/^(?:npm|pnpm|yarn|bun|make|git)$/.test(program)) return { program, rest, place };
  return { program, rest: rest.toSpliced(at, 2), place: resolve(place || '/', rest[at + 1] ?? '') };
}

export function worksOf({ line, folder }: Command): Work[] {
  let here = folder;
  const written = writtenBy(line).map((name) => resolve(folder || '/', name));
  const calls = (programCallsOf(line) ?? []).flatMap((call) => {
    if (call.program === 'cd') here = resolve(here || '/', call.rest[0] ?? '');
    const { program, rest, place } = inItsFolder(call, here);
    const words = [program, ...rest].filter((word) => rest[0] !== 'apply' || !HOW_APPLIED.test(word));
    if (AROUND.test(program) || isWrapper(program) || ONLY_STAGED.test(words.join(' '))) return [];
    const { runClass, installClass } = readArgvRunSignals(words);
    const chooses = (word: string) =>
      BY_NAME.test(word) || LEAVES_OUT.test(word) || BY_PART.test(`${program} ${word}`);
    const run = words.filter((word) => runClass !== 'TEST' || !isFlag(word) || chooses(word)).join(' ');
    const isRun = runClass === 'TEST' || runClass === 'BUILD';
    const isTest = runClass === 'TEST' && !isCheck(run);
    const isByName = rest.some((word) => chooses(word) && !ADDS_UP.test(word));
    const namesSome = NAMES_SOME.test(words.join(' '));
    const isPart =
      rest.some(chooses) || namesSome || rest.some((word) => namesFile(word) && !TEST_RUNNER.test(word));
    const script = isRun ? undefined : scriptRun(words, place);
    // Of a script that its agent has just written for this only the files count that it was to make.
    const isBeside = script?.startsWith('/tmp/') && !isWithin(script, folder);
    const isHelper = isBeside || written.some((path) => `${script} `.startsWith(`${path} `));
    const what = script ? { run: script, folder: '' } : { run, folder: place };
    const takes = takenBy({ program, rest }, place);
    const onlyChecks = ONLY_CHECKS.test(words.join(' '));
    const isOther =
      isRun || (script && !onlyChecks) || installClass !== 'NONE' || takes.length > 0 || program === 'git';
    const isChange =
      !isOther && isOnFiles({ program, rest }) && effectOf(lineOf(words)) !== 'REACHES_OUTSIDE';
    const reads = subCommandReads(words);
    // What only reads may still write its answer into a file.
    const isEdit = reads || ((isChange || isHelper || GIT_EDITS.test(words.join(' '))) && !SENDS.test(line));
    return [{ program, ...what, isRun, isTest, isPart, isByName, takes, isEdit, reads, onlyChecks }];
  });
  const works = calls.filter(({ reads }) => !reads);
  return works.length > 0 ? works : calls.slice(0, 1);
}

/** What nobody has left running needs no end. */
const ASKS =
  /^(?:p?kill|killall|docker(?: compose)? (?:ps|images|info)|(?:npm|pnpm|yarn) (?:outdated|audit(?! fix)))(?: |$)/;
const IMPORTS =
  /^\s*(?:(?:import|from) [\w.,* ]+|print\([\w.,'" ]*\)|(?:console\.log\()?require\(['"][^'"]+['"]\)[\w.]*\)?)?\s*$/;

/** `python3 -c "import docx; print(docx.__version__)"`, `command -v pandoc && pandoc --version`: what is there, and in which version. */
function asksForPrograms(line: string): boolean {
  const calls = programCallsOf(line) ?? [];
  const asks = ({ program, rest }: ProgramCall): boolean => {
    const [flag = '', code = ''] = rest;
    const isImport = /^-[cep]$/.test(flag) && /^(?:python[\d.]*|node)$/.test(program);
    return isImport
      ? code.split(/[;\n]/).every((statement) => IMPORTS.test(statement))
      : isQuestion(rest) || ASKS.test([program, ...rest].join(' ')) || onlyLooks(lineOf([program, ...rest]));
  };
  return calls.length > 0 && writtenBy(line).length === 0 && calls.every(asks);
}

/**
 * `echo "$(python3 -c …)"` only tells its agent something, but `echo "$(git push)"` does more. `isOwnFault`: the line has tried
 * the project's own code, and asked for no library.
 */
export function onlyTells(line: string, isOwnFault = false): boolean {
  const inner = leftIn(line);
  if (!inner) return onlyLooks(line) || (!isOwnFault && asksForPrograms(line));
  const isHarmless = worksOf({ line: inner.slice(2, -1), folder: '' }).every(({ isEdit }) => isEdit);
  const outer = line.replace(inner, () => 'x');
  return isHarmless && onlyTells(outer, isOwnFault);
}

/** `go vet ./...` looks at all that `go vet ./cmd` looked at. */
const isWider = (later: string, earlier: string): boolean =>
  / \.(?:\/\.{3})?$/.test(later) && `${earlier} `.startsWith(later.replace(/\.(?:\/\.{3})?$/, ''));

/** Where a program finds its libraries, and in which form it prints. */
const SURROUNDINGS =
  /\b(?:PYTHON\w+|NODE_(?:PATH|OPTIONS)|(?:LD_LIBRARY_)?PATH|LANG|LC_\w+)=\S*|\d?>(?:&1| ?\/dev\/null)/g;

/** `time python3 sum.py | tail -1; ls out`: calls without an input or a setting of their own. */
export const onlyCalls = (line: string): boolean =>
  !/[<>=$]/.test(withoutQuoted(line).replace(SURROUNDINGS, '')) &&
  line
    .split(/(?<!\|)\|(?!\|)/)
    .every((part, at) => at === 0 || onlyLooks(part.split(/[;\n]|&&|\|\|/, 1)[0] ?? ''));

/** `p=/usr/bin/python3; $p sum.py` calls `/usr/bin/python3 sum.py`. */
export const withNamed = (line: string): string =>
  line.replace(
    /^\s*([a-z_]\w*)=([\w./-]+)\s*(?:;|&&|\n)\s*(.*)$/is,
    (_, name: string, value: string, rest: string) =>
      withNamed(rest.replace(new RegExp(`\\$(?:${name}\\b|\\{${name}\\})`, 'g'), value)),
  );

/** `npm run check`: the project's own word for all of its checks. */
const ALL_CHECKS = /^(?:(?:p?npm|yarn|bun)(?: run)?|make|just) (?:check|verify|validate|ci)(?::all)?$/;

/** The project's own word for its linter or its types, and what a line may call in its place. */
const OWN_LOOKS = [
  [/^(?:p?npm|yarn|bun|make|just) (?:run )?lint$/, /\b(?:eslint|biome|ruff)\b/],
  [/^(?:p?npm|yarn|bun|make|just) (?:run )?(?:type-?check|types)$/, /\b(?:tsc|mypy|pyright)\b/],
] as const;

const looksSo = (later: string, earlier: string): boolean =>
  ALL_CHECKS.test(later)
    ? isCheck(earlier)
    : OWN_LOOKS.some(([own, looks]) => own.test(later) && looks.test(earlier));

/** For a line whose output says that tests have passed: such a check ran them, too. */
export const withTests = (work: Work): Work => (ALL_CHECKS.test(work.run) ? { ...work, isTest: true } : work);

/** `cp -r src tests /tmp/both/web && cd /tmp/both/web && npm test`: the tests that fail where they lie pass beside another project. */
const isCopy = (folder: string, of: string): boolean =>
  folder.startsWith('/tmp/') && basename(folder) === basename(of);

/** `pytest tests/till cart.py` runs the tests of `pytest tests/till/sum.py::test_all`, too. */
function runsMore(later: Work, earlier: Work): boolean {
  const places = later.run.split(' ').map((word) => word.replace(/\/(?:\.{3})?$/, ''));
  const isAmong = (word: string) =>
    places.some((place) => word.startsWith(place) && /^(?:$|[/:])/.test(word.slice(place.length)));
  return earlier.isRun && earlier.isPart && !later.isByName && earlier.run.split(' ').every(isAmong);
}

/** It makes nothing for use, but shows whether the code can be built. So does any run by the same program. */
const COMPILES =
  /^(?:cargo (?:build|check)|go build \.\/\.{3}|(?:dotnet|swift) build)(?: --(?:offline|locked|quiet|workspace|all-targets))*$/;

/** Who runs a script has checked it, too, but not the other way round. */
const runsAsMuch = (later: Work, earlier: Work): boolean => !later.onlyChecks || earlier.onlyChecks;

const covers = (later: Work, earlier: Work): boolean =>
  runsAsMuch(later, earlier) &&
  (later.run === earlier.run ||
    isWider(later.run, earlier.run) ||
    runsMore(later, earlier) ||
    (later.isRun && later.program === earlier.program && !later.isPart && COMPILES.test(earlier.run)) ||
    looksSo(later.run, earlier.run) ||
    (later.isTest && earlier.isTest && !later.isPart && (earlier.isPart || !SUITE.test(later.run)))) &&
  (!later.folder ||
    !earlier.folder ||
    later.folder === earlier.folder ||
    isCopy(later.folder, earlier.folder));

/** `python3 check.py && python3 letters.py`: the first script that is named by what they printed is where the line ended. */
export function stoppedAt(works: readonly Work[], printed: string): number {
  const scriptOf = ({ run }: Work) => {
    const [program = '', ...rest] = run.split(' ');
    return basename(rest.find(namesFile) ?? program);
  };
  return Math.max(
    works.findIndex((work) => printed.includes(scriptOf(work))),
    0,
  );
}

/**
 * `python3 letters.py` has only printed how it wants to be called, and `python3 letters.py Ann` is such a call, but not
 * `cat letters.py`. `python3 sum.py` found no script, and `python3 tools/sum.py` does. `./release` had no right to run, and
 * `bash release` needs none.
 */
export function isCallMended(later: readonly Work[], earlier: Work): boolean {
  const namesIn = ({ run }: Work) => run.split(/[ ;]+/).map((word) => basename(word));
  const called = namesIn(earlier).filter((word) => !isFlag(word));
  // `python3 -m py_compile letters.py` doesn't run it.
  const isScript = SCRIPT.test(called[0] ?? '');
  return later.some((other) => {
    const names = namesIn(other);
    const isCall = names[0] === called[0] || (!isScript && INTERPRETER.test(names[0] ?? ''));
    return isCall && runsAsMuch(other, earlier) && called.every((name) => names.includes(name));
  });
}

export const isDoneBy = (later: readonly Work[], work: Work) => later.some((other) => covers(other, work));

/** `node send.js`, `make deploy` */
const REACHES_OUT = /(?:\b|_)(?:send|mail|publish|push|deploy|release|upload|seed|migrat)/i;
/** `import mailer`, `send_all(bills)`, but no server's `res.send(page)` */
const SENDS_BY_CODE = new RegExp(`${SENDS.source}|mailer|(?<!\\bres\\.)\\bsend\\w*\\(`, 'i');

/** Its letters or tables would be missing. What it prints is not. */
const WRITES_BY_CODE =
  /\b(?:write|append)File|(?<!std(?:out|err))\.write\(|write_text|\.save\(|\.to_(?:csv|excel)\(|\b(?:unlink|rmSync|rmtree|os\.remove)/;

/** Nobody misses it if it never ran: a test, or a program of the project that prints something, as `cargo run -- bill` does. */
export function onlyShows({ program, run, isRun }: Work, { line, folder }: Command): boolean {
  if (isRun || ASKS.test(run)) return true;
  const [script = ''] = /^\/.+?\.\w+(?= |$)/.exec(run) ?? [];
  const isBuilt = line.split(/[\s;(]/).some((word) => /^[^/]+\//.test(word) && basename(word) === program);
  const isTask = PROJECT_TASK.test(`${run} `) || readArgvRunSignals(run.split(' ')).runClass !== 'NONE';
  const code = orElse(() => readPlainFile(script).toString(), '');
  const isOwn = script !== '' || isBuilt || isTask || program === 'cargo';
  return (
    isOwn &&
    !REACHES_OUT.test(run.replace(folder, '')) &&
    ![SENDS_BY_CODE, WRITES_BY_CODE].some((does) => does.test(code))
  );
}

/** `grep -rl a . | xargs sed -i …`, `sed -i … *.rs`, and the same in Python */
export const changesMany = (line: string): boolean =>
  /(?:\bxargs|-exec|\bdo)\b.*\b(?:sed|perl)\b|\b(?:sed|perl)\b[^;&|]*[*$]/s.test(withoutQuoted(line)) ||
  /\b(?:r?glob|walk|readdirSync)\(/.test(line);

// Whether a later run of tests, a check or a build has shown what an earlier one was to show: `npm test` what
// `vitest run a.test.ts` was to show, but not the other way round.
import { basename, resolve } from 'node:path';
import { isFlag } from '../../../../control-core/commands/flags.ts';
import type { ProgramCall } from '../../../../control-core/commands/program-walk.ts';
import { readArgvRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { partsOf } from './line-parts.ts';
import { taskLine } from './project-tasks.ts';

export interface TestRun {
  readonly program: string;
  /** As typed; of the flags only those that choose some tests. */
  readonly run: string;
  /** Empty where only the agent's shell knows it. */
  readonly folder: string;
  readonly isTest: boolean;
  /** Also one that came to no test, since the code could not be built. */
  readonly isBuild: boolean;
  /** One that the project has, or its language. Any other linter is the agent's own idea. */
  readonly isOwn: boolean;
  /** Those that a task of the project stands for: `npm run check` for `npm run lint` and `npm test`. */
  readonly parts: readonly TestRun[];
  /** Tests that were chosen by their file or name say nothing of the others. */
  readonly isPart: boolean;
  readonly isByName: boolean;
  /** The files whose tests failed, as far as it has named them. */
  readonly faults?: readonly string[];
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
/** `cargo test --lib --test api` runs what `cargo test --lib` did, too, and `npm test -w till` all tests of that folder. */
const ADDS_UP = /^(?:cargo --(?:lib|doc)|npm (?:-w|--workspace)|pnpm (?:-F|--filter)|yarn workspace)(?:=|$)/;

/** `npm --prefix till test` is `cd till && npm test`. */
function inItsFolder(call: ProgramCall, place: string): ProgramCall & { place: string } {
  const { program, rest } = call;
  const at = rest.findIndex((word) => /^(?:--prefix|--cwd|-C)$/.test(word));
  if (at < 0 || !/^(?:npm|pnpm|yarn|bun|make)$/.test(program)) return { ...call, place };
  return { ...call, rest: rest.toSpliced(at, 2), place: resolve(place || '/', rest[at + 1] ?? '') };
}

/** They run what the project calls so: `npm run untested` is neither a test nor a check. */
const BY_OWN_NAME = /^(?:p?npm|yarn|bun|node|make|just) /;
const TESTS = /(?<![a-z])(?:t|tests?|specs?|e2e|unit|coverage)(?![a-z])/;
const CHECKS = /[ :-](?:lint|check|type-?check|types|verify|validate|format|fmt|ci)(?![\w/.])/;
/** With a file the compiler of TypeScript passes over the project's settings. */
const BY_LANGUAGE =
  /^(?:cargo|go|deno) (?:clippy|check|vet|lint)\b|^(?:\w+ )*(?:vue-)?tsc(?= |$)(?!.*\.[cm]?[jt]sx?(?: |$))/;
const LINTERS =
  /(?:^| )(?:[\w-]+lint|prettier|biome|ruff|mypy|pyright|flake8|rubocop|phpstan|standard|xo|tsd|tsc)(?= |$)/;

function kindOf(run: string, isBuild: boolean): Pick<TestRun, 'isTest' | 'isOwn' | 'isBuild'> {
  const isByName = BY_OWN_NAME.test(run);
  const isCheck = BY_LANGUAGE.test(run) || (isByName && CHECKS.test(run));
  const isLinter = LINTERS.test(run);
  const isTest = !isBuild && !isCheck && !isLinter && (!isByName || TESTS.test(run));
  return { isBuild, isTest, isOwn: isCheck || isTest || (isBuild && !isLinter) };
}

const DEPTH_MAX = 4;

/** Nothing for a call that neither tests nor checks nor builds. */
export function testRunOf(call: ProgramCall, folder: string, depth = 0): TestRun | undefined {
  const { program, typed, rest, place } = inItsFolder(call, folder);
  const words = [program, ...rest];
  const { runClass } = readArgvRunSignals([typed, ...rest]);
  if (runClass !== 'TEST' && runClass !== 'BUILD') return undefined;
  const chooses = (word: string) =>
    BY_NAME.test(word) || LEAVES_OUT.test(word) || BY_PART.test(`${program} ${word}`);
  const isSaid = (word: string) =>
    !/^--(?:silent|quiet)$/.test(word) &&
    (runClass !== 'TEST' ||
      !isFlag(word) ||
      chooses(word) ||
      (word === '-m' && program.startsWith('python')));
  const run = words.filter(isSaid).join(' ');
  const isPart = rest.some((word) => chooses(word) || (namesFile(word) && !TEST_RUNNER.test(word)));
  const line = depth < DEPTH_MAX ? taskLine({ ...call, rest }, place) : '';
  return {
    ...{ program, run, folder: place, ...kindOf(run, runClass === 'BUILD') },
    parts: partsOf({ line, folder: place }).flatMap((part) =>
      part.calls.flatMap((each) => testRunOf(each, part.folder, depth + 1) ?? []),
    ),
    isPart: isPart || NAMES_SOME.test(words.join(' ')),
    isByName: rest.some((word) => chooses(word) && !ADDS_UP.test(`${program} ${word}`)),
  };
}

/** Also `npm run check`, which begins with `npm test`. */
const runsAllTests = ({ run, isTest, isPart, parts }: TestRun): boolean =>
  !isPart && !SUITE.test(run) && (isTest || parts.some(runsAllTests));

/** `pytest tests/till cart.py` runs the tests of `pytest tests/till/sum.py::test_all`, too. */
function runsMore(later: TestRun, earlier: TestRun): boolean {
  const places = later.run.split(' ').map((word) => word.replace(/\/(?:\.{3})?$/, ''));
  const isAmong = (word: string) =>
    places.some((place) => word.startsWith(place) && /^(?:$|[/:])/.test(word.slice(place.length)));
  return earlier.isPart && !later.isByName && earlier.run.split(' ').every(isAmong);
}

const BUILDS_FIRST = /^(?:cargo|go|dotnet|swift)$/;
const PACKAGE = /(?<= )(?:\.\/(?!\.{3}(?: |$))\S+|(?:-p|--package)[ =]\S+)/g;

const packagesIn = ({ run }: TestRun): string[] => run.match(PACKAGE) ?? [];

/** Whatever tests they choose, these have built all code, or that of the packages that they name: `go test ./till`. */
function hasBuilt(later: TestRun, earlier: TestRun): boolean {
  const built = packagesIn(later);
  const asked = packagesIn(earlier);
  const isWhole = built.length === 0 || (asked.length > 0 && asked.every((name) => built.includes(name)));
  return isWhole && later.program === earlier.program && BUILDS_FIRST.test(later.program);
}

/** A task of the project says `tsc`, an agent `npx tsc`. */
const bare = ({ run }: TestRun) => run.replace(/^(?:npx|bunx|pnpm exec) /, '');

const covers = (later: TestRun, earlier: TestRun): boolean =>
  (bare(later) === bare(earlier) ||
    runsMore(later, earlier) ||
    (earlier.isBuild && hasBuilt(later, earlier)) ||
    (earlier.isTest && (runsAllTests(later) || (earlier.isPart && later.isTest && !later.isPart)))) &&
  (!later.folder || !earlier.folder || later.folder === earlier.folder);

const FAULT = /^.*(?:fail|not ok|[✖✗✘×]).*?([\w./-]*(?:test|spec)[\w.-]*\.\w+)/gim;

const NOT_BUILT = /^error: could not compile|\[build failed\]$/m;

/** The runner tells the files with their folders, or without. */
export const withFaults = (run: TestRun, printed: string): TestRun => ({
  ...run,
  faults: [...new Set([...printed.matchAll(FAULT)].map(([, name = '']) => name))],
  isBuild: run.isBuild || NOT_BUILT.test(printed),
});

const COMMON_WORDS = /^(?:npx|vitest|run|tests?)$/;

/** By its name, its folder or its package: `vitest run site`, `npm test -w @inn/site`, `cd packages/site && npm test`. */
function hasRunAgain(fault: string, { folder }: TestRun, later: TestRun): boolean {
  if (!later.isTest || later.isByName) return false;
  const path = resolve(folder || '/', fault);
  if (!later.isPart) return later.folder !== '' && isWithin(path, later.folder);
  const places = later.run.split(/[ =]/).filter((word) => !COMMON_WORDS.test(word));
  return places.some((place) => {
    const name = place.replace(/^(?:\.|@[\w-]+)\/|\/$/g, '');
    return `${path}/`.includes(`/${name}/`) || basename(place) === basename(fault);
  });
}

/** Nothing where later runs have passed that show as much. Whoever runs only the files that failed has tested all of these. */
export function stillRed(run: TestRun, passed: readonly TestRun[]): TestRun[] {
  if (passed.some((later) => covers(later, run))) return [];
  const parts = run.parts.flatMap((part) => stillRed(part, passed));
  if (run.parts.length > 0 && parts.length === 0) return [];
  const faults = run.faults?.filter((name) => !passed.some((later) => hasRunAgain(name, run, later))) ?? [];
  return run.faults?.length && faults.length === 0 ? [] : [{ ...run, faults, parts }];
}

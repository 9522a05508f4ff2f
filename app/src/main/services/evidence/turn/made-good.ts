// Which calls of a turn have left something undone that the person would miss, and which later calls have made that good. Any
// other try that failed is its agent's own affair.
import { basename } from 'node:path';
import type { LeftUndone } from '../../../../shared/turn-events.ts';
import { listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { stampOf } from '../../../core/look-up.ts';
import { isThere } from '../../../core/safe/index.ts';
import { asListed } from '../../files/index.ts';
import { onlyLooks } from '../../task-policy/run-kind.ts';
import { DELETED } from '../runs/native-run-check.ts';
import { type Deed, deedsOf, isOwnScript, isSameDeed, ranWithin } from './deeds.ts';
import { BROKE_OFF } from './exit-answer.ts';
import {
  type Done,
  inWords,
  type Left,
  leftFiles,
  sizeOf,
  type TurnWork,
  withoutDone,
} from './left-undone.ts';
import { type Part, partsOf } from './line-parts.ts';
import { lineOfCall } from './look-answer.ts';
import { projectOf } from './project-tasks.ts';
import { bareToolName } from './step-marks.ts';
import { type TestRun, testRunOf, withFaults } from './test-runs.ts';
import type { EndedCall, TurnSteps } from './turn-steps.ts';
import { failedParts, undoneParts } from './undone-parts.ts';
import { lostPlacesOf, passedOnTrial, placesOf } from './workspace-answer.ts';
import { filesOf, type WrittenFiles } from './written-files.ts';

type Turn = Pick<TurnSteps, 'noteMadeGood' | 'work'>;

/** What the window is told of a call's end. */
interface CallEnd {
  readonly madeGood?: readonly string[];
  readonly leftUndone?: Readonly<Record<string, LeftUndone>>;
}

/** How a call ended, by what it and the workspace say. */
interface Ended {
  readonly call: EndedCall;
  readonly parts: readonly Part[];
  /** Of a line the parts that failed or never ran. */
  readonly bad: readonly Part[];
  readonly value: Readonly<Record<string, unknown>>;
  readonly code: string;
  readonly printed: string;
}

const FILE_LOOKS = /^(?:Read|Glob|Grep|read_file|list_files)$/;
const FILE_TOOLS = /^(?:varnolt_file_\w+|Edit|Write|MultiEdit|NotebookEdit|fileChange:\w+)$/;
/** The person's tool servers may reach others, too. */
const SENDING_TOOL = /^mcp__(?!varnolt_).*_(?:send|publish|push|deploy|upload)/;

/** The person has refused it on a card, or has not answered that in time. */
const DECLINED = 'TASK_EXECUTION_DECLINED';
/** Mostly an edit whose old text doesn't stand in its file. */
const NOT_FITTING = 'TASK_FILE_PREFLIGHT_FAILED';
/** The person has just written: the agent was to read that first. */
const GAVE_WAY = ['TASK_SOURCE_RECEIPTS_PENDING', 'TASK_COMMAND_CONTEXT_CHANGED'];
/**
 * What these may not run, the workspace's command may, but for a deletion or a push. Whoever doesn't send it there has thought
 * better of it.
 */
const OWN_SHELLS = ['command', 'Bash'];
/** Changes that nobody has ordered, and the last calls of a long job, of which the answer says that it stops here. */
const UNWANTED = ['TASK_MESSAGE_ONLY_ASKS', 'TASK_TOOL_CALL_LIMIT'];

const DEFINES_TASKS = /(?:^|\/)(?:package\.json|[Mm]akefile|[Jj]ustfile)$/;
const STOPPED = /^(?:panic: |thread '.*' panicked|error: could not compile)/m;
/** With more a program could not start, or was ended. */
const LAST_OWN_CODE = 125;

function lineIn({ name, args }: EndedCall): string {
  const input = parseRecord(textOf(args)) ?? {};
  if (name === 'command') return textOf(args);
  if (name === 'Bash') return textOf(input.command);
  return bareToolName(name) === 'varnolt_command' ? lineOfCall(input) : '';
}

function endOf(call: EndedCall, answer: string): Ended {
  const { code, value: told, output } = parseRecord(answer) ?? {};
  const value = recordOf(told);
  const { stdout = output, stderr, commandOutcome } = value;
  // The workspace's own command answers in JSON; one that simply worked, only with its output.
  const printed = textOf(stdout) || textOf(stderr) ? `${textOf(stdout)}\n${textOf(stderr)}` : answer;
  const parts = partsOf({ line: lineIn(call), folder: textOf(call.target) });
  const hasRun = call.word !== 'HELD_BY_DOOR' || commandOutcome !== undefined;
  const isInVain = !hasRun || GAVE_WAY.includes(textOf(code));
  const isDone = call.word === 'SUCCEEDED' || commandOutcome === 'SUCCEEDED';
  const bad = isInVain ? parts : isDone ? [] : undoneParts(parts, value);
  return { call, parts, bad, value, code: textOf(code), printed };
}

const testsOf = (parts: readonly Part[]): TestRun[] =>
  parts.flatMap(({ calls, folder }) => calls.flatMap((call) => testRunOf(call, folder) ?? []));
const otherDeedsOf = (parts: readonly Part[]): Deed[] =>
  parts.flatMap((part) =>
    deedsOf({ ...part, calls: part.calls.filter((call) => !testRunOf(call, part.folder)) }),
  );

const deedsOfTool = ({ name }: EndedCall): Deed[] =>
  SENDING_TOOL.test(name) ? [{ typed: '', what: name, input: [], folder: '', reachesOthers: true }] : [];

function filesOfTool(call: EndedCall) {
  const { name, args, target } = call;
  const { path, file_path, to } = parseRecord(textOf(args)) ?? {};
  const own = textOf(path) || textOf(file_path) || textOf(target);
  if (!FILE_TOOLS.test(bareToolName(name))) return { written: [], deleted: [] };
  return to ? { written: [textOf(to)], deleted: [own] } : { written: [own], deleted: [] };
}

function doneBy({ call, parts, bad, value }: Ended): Done {
  const hasWorked = call.word === 'SUCCEEDED';
  const good = parts.filter((part) => !bad.includes(part));
  // A script may run some of the tests of a whole one: they vouch for themselves.
  const within = testsOf(good.flatMap((part) => ranWithin(part))).map((run) => ({ ...run, isPart: true }));
  const passed = passedOnTrial(lineIn(call), value) ? [] : [...testsOf(good), ...within];
  const { written, deleted } = filesOfTool(call);
  const names = [value.appliedNames, value.deletedNames, value.movedNames].flatMap(listOf);
  return {
    deeds: [...otherDeedsOf(good), ...(hasWorked ? deedsOfTool(call) : [])],
    tests: passed,
    written: good
      .map(filesOf)
      .flatMap(({ written, edited }) => written.filter((path) => !edited.includes(path))),
    changed: [...(hasWorked ? [...written, ...deleted] : []), ...placesOf(value, names)],
  };
}

const writtenBy = (part: Part): string[] => filesOf(part).written.map(asListed);

function leftBy({ call, parts, bad, value, code, printed }: Ended, { changed }: TurnWork): Left {
  const isDeletion = code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
  // What a build clears away before it fails was not to be changed.
  const lost = lostPlacesOf(
    value,
    listOf(value.files).filter((name) => !textOf(name).endsWith(DELETED)),
  );
  const others = lostPlacesOf(value, value.otherFiles);
  const inVain = {
    written: [...(isDeletion ? [] : lost), ...others],
    deleted: isDeletion ? [...lost, ...parts.flatMap((part) => filesOf(part).deleted)] : [],
  };
  const seemMade = parts.filter((part) => !bad.includes(part)).flatMap(writtenBy);
  const spelt = bad.map(filesOf);
  const onTheWay = spelt.flatMap(({ written }) => written);
  const hasSource = ({ sources }: WrittenFiles) =>
    sources.length === 0 || sources.some((path) => isThere(path) || onTheWay.includes(path));
  const named = [...spelt.filter(hasSource), filesOfTool(call), inVain];
  // Whatever has come into it before, this change was to follow.
  const hasChanged = (path: string) => !GAVE_WAY.includes(code) && changed.includes(asListed(path));
  const untouched = placesOf(value, value.untouched);
  // What the agent has written or changed itself is being tried, and may be there to refuse.
  const isTried = ({ what }: Deed) => changed.includes(asListed(what));
  const deeds = [...otherDeedsOf(bad), ...deedsOfTool(call)].filter((deed) => !isTried(deed));
  const isOwnShell = OWN_SHELLS.includes(call.name);
  // Whoever has changed the project's tasks may be trying a new check.
  const hasNewTasks = changed.some((path) => DEFINES_TASKS.test(path));
  const hasBrokenOff =
    [BROKE_OFF, STOPPED].some((sign) => sign.test(printed)) ||
    Number(value.exitCode) > LAST_OWN_CODE ||
    listOf(value.otherProjects).length > 0;
  const files = leftFiles({
    written: [...named.flatMap(({ written }) => written), ...untouched].filter((path) => !hasChanged(path)),
    deleted: named.flatMap(({ deleted }) => deleted),
    seemMade,
    isGuess: (path) => code === NOT_FITTING || untouched.includes(path),
  });
  return {
    files: isOwnShell ? files.filter(({ isToGo }) => isToGo) : files,
    sent: deeds.filter(({ reachesOthers }) => reachesOthers),
    // Of a longer line in its own shell nobody knows which part failed.
    tests:
      (!isOwnShell || parts.length === 1) && call.word === 'FAILED'
        ? testsOf(failedParts(parts, value))
            .filter(({ isOwn, isTest, isBuild }) => isOwn && (isTest || isBuild || !hasNewTasks))
            .map((run) => withFaults(run, printed))
        : [],
    broken: hasBrokenOff ? deeds.filter((deed) => !deed.reachesOthers && isOwnScript(deed)) : [],
  };
}

function noteTests({ tested }: TurnWork, runs: readonly TestRun[], havePassed: boolean): void {
  for (const { isTest, folder } of runs) {
    const project = isTest && folder ? projectOf(folder) : undefined;
    if (project) tested.set(project, havePassed);
  }
}

const isLook = ({ text }: Part) => onlyLooks(text);

/** The same line anew stands for itself. Only tests that never ran again are still as they were. */
const withoutRepeated = ({ tests }: Left): Left => ({ ...NOTHING, tests });

const NOTHING: Left = { files: [], sent: [], tests: [], broken: [] };

/** What a call leaves undone. Nobody knows it where the person said no, or where the call has no known end. */
function ownLeft(turn: Turn, toolId: string, end: Ended): Left | undefined {
  const { call, parts, value, code } = end;
  const isOwnAffair =
    [DECLINED, ...UNWANTED].includes(code) ||
    value.onlyAsked === true ||
    parseRecord(textOf(call.args))?.tryOut === true ||
    FILE_LOOKS.test(call.name);
  if (isOwnAffair) turn.noteMadeGood([toolId]);
  if (isOwnAffair) return code === DECLINED ? undefined : NOTHING;
  if (call.word === 'UNKNOWN' && Object.keys(value).length === 0) return undefined;
  const { work } = turn;
  const all = leftBy(end, work);
  noteTests(work, all.tests, false);
  const ranWell = ({ what }: Deed) => work.ranWell.some((deed) => deed.what === what);
  const left = {
    ...all,
    // "Why do the tests fail?"
    tests: value.answersQuestion === true ? [] : all.tests,
    broken: all.broken.filter((deed) => !ranWell(deed)),
  };
  if (sizeOf(left) > 0) return left;
  if (parts.length > 0 && parts.every(isLook)) turn.noteMadeGood([toolId]);
  else work.tries.push(toolId);
  return NOTHING;
}

/** The line has worked, and yet these stand as before. */
const untouchedBy = ({ value }: Ended): Left => ({
  ...NOTHING,
  files: leftFiles({
    written: placesOf(value, value.untouched),
    deleted: [],
    seemMade: [],
    isGuess: () => true,
  }),
});

/**
 * Notes how a call of this turn ended. Names the earlier ones of which nothing is left undone now, and the call itself if it
 * failed and leaves nothing undone. The turn's record of steps, by which its answer is judged, hears of these, too.
 */
export function madeGoodBy(turn: Turn, toolId: string, call: EndedCall | undefined, answer: string): CallEnd {
  if (!call) return {};
  const { work } = turn;
  const end = endOf(call, answer);
  const done = doneBy(end);
  noteTests(work, done.tests, true);
  work.ranWell = [...work.ranWell, ...done.deeds];
  work.changed = [...work.changed, ...done.changed];

  const before = work.left;
  const line = lineIn(call);
  const after = before.map((each) => {
    const still = line && each.line === line ? withoutRepeated(each.left) : each.left;
    return { ...each, left: withoutDone(still, done) };
  });
  const news = after.filter(({ left }, index) => sizeOf(left) !== sizeOf(before[index]?.left ?? left));
  const settled = news.filter(({ left }) => sizeOf(left) === 0).map((each) => each.toolId);
  const hasWorked = call.word === 'SUCCEEDED';
  const isWork = hasWorked && (done.changed.length > 0 || !end.parts.every(isLook));
  turn.noteMadeGood([...settled, ...(isWork ? work.tries.splice(0) : [])]);

  const left = hasWorked ? untouchedBy(end) : ownLeft(turn, toolId, end);
  for (const { path } of left?.files ?? []) work.named.add(path);
  const gaveWay = GAVE_WAY.includes(end.code);
  if (left && gaveWay) work.putOff = [...work.putOff, left];
  const own = left && !gaveWay && sizeOf(left) > 0 ? [{ toolId, line, left }] : [];
  const isNothing = !hasWorked && left && own.length === 0;
  work.left = [...after, ...own].filter((each) => sizeOf(each.left) > 0);
  const undone = [...news, ...own].filter((each) => sizeOf(each.left) > 0);
  const madeGood = [...settled, ...(isNothing ? [toolId] : [])];
  return {
    ...(undone.length > 0 && {
      leftUndone: Object.fromEntries(undone.map((each) => [each.toolId, inWords(each.left)])),
    }),
    ...(madeGood.length > 0 && { madeGood }),
  };
}

/** The projects whose tests a turn has run, by their names. */
export function testedProjects({ work }: Pick<Turn, 'work'>) {
  const endedSo = (wanted: boolean) =>
    [...work.tested].flatMap(([root, havePassed]) => (havePassed === wanted ? basename(root) : []));
  return { passed: endedSo(true), failed: endedSo(false) };
}

/** The tests, checks and builds that stand in red. */
export const redRuns = ({ work }: Pick<Turn, 'work'>): TestRun[] =>
  work.left.flatMap(({ left }) => left.tests);

const openFiles = ({ left }: TurnWork): string[] =>
  left.flatMap((each) => each.left.files.map(({ path }) => path));

/** The files that a call of this turn was to change or delete, and on which its agent has decided since. */
export function decidedFiles(work: TurnWork): string[] {
  const open = openFiles(work);
  return [...work.named].filter((path) => !open.includes(path));
}

export interface PutOffWork {
  /** Their whole paths. */
  readonly files: readonly string[];
  /** Pushes, mailings and the like, as they were typed. */
  readonly runs: readonly string[];
}

/**
 * What gave way to the person's next message, and has neither come about since nor failed. They may have withdrawn it, or its
 * agent has forgotten it: nobody knows, so the person reads only that it hasn't come about. Told once.
 */
export function takePutOff(work: TurnWork): PutOffWork {
  const open = openFiles(work);
  const files = work.putOff.flatMap((left) => left.files);
  const sent = work.putOff.flatMap((left) => left.sent);
  const isLeft = ({ path, stamp }: (typeof files)[number]) => stampOf(path) === stamp && !open.includes(path);
  const isSent = (deed: Deed) => work.ranWell.some((other) => isSameDeed(other, deed));
  work.putOff = [];
  return {
    files: [...new Set(files.filter(isLeft).map(({ path }) => path))],
    runs: [...new Set(sent.filter((deed) => !isSent(deed)).map(({ typed }) => typed))],
  };
}

// Which calls of a turn have left something undone that the person would miss, and which later calls have made that good. Any
// other try that failed is its agent's own affair.
import type { LeftUndone, MissingEdit } from '../../../../shared/turn-events.ts';
import { listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { isThere } from '../../../core/safe/index.ts';
import { asListed } from '../../files/index.ts';
import { onlyLooks } from '../../task-policy/run-kind.ts';
import { lostPlacesOf, passedOnTrial, placesOf } from './claude-task-actions.ts';
import { type Deed, deedsOf, isOwnScript, ranWithin } from './deeds.ts';
import { BROKE_OFF } from './exit-answer.ts';
import { bareToolName } from './g11-step-marks.ts';
import { type Done, inWords, type Left, leftFiles, sizeOf, withoutDone } from './left-undone.ts';
import { type Part, partsOf } from './line-parts.ts';
import { lineOfCall } from './look-answer.ts';
import { createPutOff, type PutOff, type PutOffWork } from './put-off.ts';
import { type TestRun, testRunOf, withFaults } from './test-runs.ts';
import { noteTests } from './tested-projects.ts';
import type { EndedCall, TurnSteps } from './turn-steps.ts';
import { failedParts, undoneParts } from './undone-parts.ts';
import { isMadeAlready } from './vain-edits.ts';
import { filesOf, type WrittenFiles } from './written-files.ts';

type Turn = Pick<TurnSteps, 'noteMadeGood' | 'refusedEdits'>;

interface LeftCall {
  readonly toolId: string;
  /** The number of the answer that it was sent with. */
  readonly answer: number;
  readonly line: string;
  readonly left: Left;
}

interface Memory {
  left: readonly LeftCall[];
  /** All files that a call has ever left. */
  readonly named: Set<string>;
  /** What gave way to the person's next message. */
  readonly putOff: PutOff;
  ranWell: readonly Deed[];
  changed: readonly string[];
  /** Tries that failed and leave nothing undone. Until something else has worked, they speak against "Done". */
  readonly tries: string[];
}

/** What the window is told of a call's end. */
interface CallEnd {
  readonly madeGood?: readonly string[];
  readonly leftUndone?: Readonly<Record<string, LeftUndone>>;
  readonly missingEdit?: MissingEdit;
}

/** How a call ended, by what it and the workspace say. */
interface Ended {
  readonly call: EndedCall;
  readonly parts: readonly Part[];
  /** Of a line the parts that failed or never ran. */
  readonly bad: readonly Part[];
  readonly hasRun: boolean;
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
/** By what all who know the turn have in common. */
const memories = new WeakMap<Turn['refusedEdits'], Memory>();

function memoryOf(refusedEdits: Turn['refusedEdits']): Memory {
  const memory = memories.get(refusedEdits) ?? {
    ...{ left: [], ranWell: [], changed: [], tries: [] },
    ...{ named: new Set<string>(), putOff: createPutOff() },
  };
  memories.set(refusedEdits, memory);
  return memory;
}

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
  return { call, parts, bad, hasRun, value, code: textOf(code), printed };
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

function leftBy({ call, parts, bad, value, code, printed }: Ended, { changed }: Memory): Left {
  const isDeletion = code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
  const lost = lostPlacesOf(value, value.files);
  const others = lostPlacesOf(value, value.otherFiles);
  const inVain = {
    written: [...(isDeletion ? [] : lost), ...others],
    deleted: isDeletion ? [...lost, ...parts.flatMap((part) => filesOf(part).deleted)] : [],
  };
  const seemMade = parts.filter((part) => !bad.includes(part)).flatMap(writtenBy);
  const spelt = bad.filter((part) => !isMadeAlready(part)).map(filesOf);
  const onTheWay = spelt.flatMap(({ written }) => written);
  const hasSource = ({ sources }: WrittenFiles) =>
    sources.length === 0 || sources.some((path) => isThere(path) || onTheWay.includes(path));
  const named = [...spelt.filter(hasSource), filesOfTool(call), inVain];
  const applied = placesOf(value, value.appliedNames);
  const isLost = (path: string) => !applied.includes(asListed(path));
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
  const files = leftFiles(
    named.flatMap(({ written }) => written).filter(isLost),
    named.flatMap(({ deleted }) => deleted),
    seemMade,
  );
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

const isLook = ({ text }: Part) => onlyLooks(text);

/** The same line anew stands for itself. Only tests that never ran again are still as they were. */
const withoutRepeated = ({ tests }: Left): Left => ({ ...NOTHING, tests });

const NOTHING: Left = { files: [], sent: [], tests: [], broken: [] };

/** The first edit of a line that found nothing to replace. */
function vainEditOf({ refusedEdits }: Turn, toolId: string, { value }: Ended): MissingEdit | undefined {
  const told = placesOf(value, value.notReplaced);
  const edit = refusedEdits
    .all()
    .find(({ toolId, path }) => !toolId && told.some((name) => name.startsWith(`${asListed(path)} (`)));
  const missing = edit && refusedEdits.name(toolId, edit);
  return missing && { ...missing, file: edit.path };
}

/** What a call leaves undone. Nobody knows it where the person said no, or where the call has no known end. */
function ownLeft(turn: Turn, memory: Memory, toolId: string, end: Ended): Left | undefined {
  const { call, parts, value, code } = end;
  const isOwnAffair =
    [DECLINED, ...UNWANTED].includes(code) ||
    value.onlyAsked === true ||
    parseRecord(textOf(call.args))?.tryOut === true ||
    FILE_LOOKS.test(call.name);
  if (isOwnAffair) turn.noteMadeGood([toolId]);
  if (isOwnAffair) return code === DECLINED ? undefined : NOTHING;
  if (call.word === 'UNKNOWN' && Object.keys(value).length === 0) return undefined;
  const all = leftBy(end, memory);
  noteTests(turn, all.tests, false);
  const ranWell = ({ what }: Deed) => memory.ranWell.some((deed) => deed.what === what);
  const left = {
    ...all,
    // "Why do the tests fail?"
    tests: value.answersQuestion === true ? [] : all.tests,
    broken: all.broken.filter((deed) => !ranWell(deed)),
  };
  if (sizeOf(left) > 0) return left;
  if (parts.length > 0 && parts.every(isLook)) turn.noteMadeGood([toolId]);
  else memory.tries.push(toolId);
  return NOTHING;
}

function missingEditOf({ refusedEdits }: Turn, toolId: string, { args }: EndedCall): MissingEdit | undefined {
  const { path, old_text, new_text } = parseRecord(textOf(args)) ?? {};
  return refusedEdits.name(toolId, { path: textOf(path), old: textOf(old_text), text: textOf(new_text) });
}

/**
 * Notes how a call of this turn ended. Names the earlier ones of which nothing is left undone now, and the call itself if it
 * failed and leaves nothing undone. The turn's record of steps, by which its answer is judged, hears of these, too.
 */
export function madeGoodBy(turn: Turn, toolId: string, call: EndedCall | undefined, answer: string): CallEnd {
  if (!call) return {};
  const memory = memoryOf(turn.refusedEdits);
  const at = turn.refusedEdits.answer();
  const end = endOf(call, answer);
  const done = doneBy(end);
  noteTests(turn, done.tests, true);
  memory.ranWell = [...memory.ranWell, ...done.deeds];
  memory.changed = [...memory.changed, ...done.changed];

  const before = memory.left;
  const line = lineIn(call);
  const after = before.map((each) => {
    const still = line && each.line === line ? withoutRepeated(each.left) : each.left;
    return { ...each, left: withoutDone(still, done, each.answer !== at) };
  });
  const news = after.filter(({ left }, index) => sizeOf(left) !== sizeOf(before[index]?.left ?? left));
  const settled = news.filter(({ left }) => sizeOf(left) === 0).map((each) => each.toolId);
  const hasWorked = call.word === 'SUCCEEDED';
  const isWork = hasWorked && (done.changed.length > 0 || !end.parts.every(isLook));
  turn.noteMadeGood([...settled, ...(isWork ? memory.tries.splice(0) : [])]);

  const refusedEdit = hasWorked ? undefined : missingEditOf(turn, toolId, call);
  const missingEdit = refusedEdit ?? vainEditOf(turn, toolId, end);
  const left = hasWorked || refusedEdit ? undefined : ownLeft(turn, memory, toolId, end);
  for (const { path } of left?.files ?? []) memory.named.add(path);
  memory.putOff.settle(done.deeds);
  const gaveWay = GAVE_WAY.includes(end.code);
  if (left && gaveWay) memory.putOff.note(left);
  const own = left && !gaveWay && sizeOf(left) > 0 ? [{ toolId, answer: at, line, left }] : [];
  const isNothing = left && own.length === 0;
  memory.left = [...after, ...own].filter((each) => sizeOf(each.left) > 0);
  const undone = [...news, ...own].filter((each) => sizeOf(each.left) > 0);
  const madeGood = [...settled, ...(isNothing ? [toolId] : []), ...turn.refusedEdits.takeMade()];
  return {
    ...(missingEdit && { missingEdit }),
    ...(undone.length > 0 && {
      leftUndone: Object.fromEntries(undone.map((each) => [each.toolId, inWords(each.left)])),
    }),
    ...(madeGood.length > 0 && { madeGood }),
  };
}

/** The tests, checks and builds that stand in red. */
export const redRuns = ({ refusedEdits }: Pick<Turn, 'refusedEdits'>): TestRun[] =>
  memoryOf(refusedEdits).left.flatMap(({ left }) => left.tests);

const openFiles = ({ left }: Memory): string[] =>
  left.flatMap((each) => each.left.files.map(({ path }) => path));

/** The files that a call of this turn was to change or delete, and on which its agent has decided since. */
export function decidedFiles(refusedEdits: Turn['refusedEdits']): string[] {
  const memory = memoryOf(refusedEdits);
  const open = openFiles(memory);
  return [...memory.named].filter((path) => !open.includes(path));
}

/** What gave way to a message of the person, and has neither come about since nor failed. Told once. */
export function takePutOff(refusedEdits: Turn['refusedEdits']): PutOffWork {
  const memory = memoryOf(refusedEdits);
  const open = openFiles(memory);
  const { files, runs } = memory.putOff.take();
  return { files: files.filter((path) => !open.includes(path)), runs };
}

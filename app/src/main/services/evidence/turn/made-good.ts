// Which calls of a turn have left something undone that the person would miss, and which later calls have made that good. Any
// other try that failed is its agent's own affair.
import type { LeftUndone, MissingEdit } from '../../../../shared/turn-events.ts';
import { countOf, listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { isThere } from '../../../core/safe/index.ts';
import { onlyLooks } from '../../task-policy/run-kind.ts';
import { lostPlacesOf, placesOf } from './claude-task-actions.ts';
import { type Deed, deedsOf, isOwnScript } from './deeds.ts';
import { BROKE_OFF } from './exit-answer.ts';
import { bareToolName } from './g11-step-marks.ts';
import { provesRun, saysTestsPassed } from './hidden-failure.ts';
import { type Done, inWords, type Left, leftFiles, sizeOf, withoutDone } from './left-undone.ts';
import { isToldByCode, type Part, partsOf, undoneParts } from './line-parts.ts';
import { lineOfCall } from './look-answer.ts';
import { type TestRun, testRunOf, withTests } from './test-runs.ts';
import { noteTests } from './tested-projects.ts';
import type { EndedCall, TurnSteps } from './turn-steps.ts';
import { filesOf } from './written-files.ts';

interface Memory {
  /** Each with the number of the answer that it was sent with. */
  left: readonly { readonly toolId: string; readonly answer: number; readonly left: Left }[];
  ranWell: readonly Deed[];
  /** Tries that failed and leave nothing undone. Until something else has worked, they speak against "Done". */
  tries: readonly string[];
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
/** Changes that nobody has ordered, and the last calls of a long job, of which the answer says that it stops here. */
const UNWANTED = ['TASK_MESSAGE_ONLY_ASKS', 'TASK_TOOL_CALL_LIMIT'];

const STOPPED = /^(?:panic: |thread '.*' panicked|error: could not compile)/m;
/** `sh: 1: eslint: not found`, `npm error Missing script: "test"` */
const NEVER_BEGAN =
  /^(?:npm (?:ERR!|error) Missing script|(?:\S*\/)?(?:ba|da|z)?sh: .*not found|\S*python[\d.]*: No module named )/m;
/** With more a program could not start, or was ended. */
const LAST_OWN_CODE = 125;
/** Other code in a line was only to find something out: `python3 -c "import docx"`. */
const MAY_CHANGE = /writ|save|open\([^)]*,|unlink|remove|rename|mkdir|to_(?:csv|excel)|run|exec|send|push/i;

const memories = new WeakMap<object, Memory>();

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
  const isDone = call.word === 'SUCCEEDED' || commandOutcome === 'SUCCEEDED';
  const bad = isDone ? [] : hasRun ? undoneParts(parts, value) : parts;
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

function filesOfTool({ name, args, target }: EndedCall) {
  const { path, file_path, to } = parseRecord(textOf(args)) ?? {};
  const own = textOf(path) || textOf(file_path) || textOf(target);
  // Whoever edits a file that isn't there has mistaken its name.
  const isSlip = /edit$/i.test(name) && !isThere(own);
  if (isSlip || !FILE_TOOLS.test(bareToolName(name))) return { written: [], deleted: [] };
  return to ? { written: [textOf(to)], deleted: [own] } : { written: [own], deleted: [] };
}

function doneBy({ call, parts, bad, value, printed }: Ended): Done {
  const hasWorked = call.word === 'SUCCEEDED';
  const good = parts.filter((part) => !bad.includes(part));
  const isTold = (part: Part) => !hasWorked || isToldByCode(parts, parts.indexOf(part));
  const proven = good.flatMap((part) =>
    testsOf([part]).filter(({ run }) => isTold(part) || provesRun(run, printed)),
  );
  const { written, deleted } = filesOfTool(call);
  const names = [value.appliedNames, value.deletedNames, value.movedNames].flatMap(listOf);
  return {
    deeds: [...otherDeedsOf(good), ...(hasWorked ? deedsOfTool(call) : [])],
    tests: saysTestsPassed(printed) ? proven.map(withTests) : proven,
    changed: [
      ...(hasWorked ? [...written, ...deleted] : []),
      ...(countOf(value.appliedFiles) > 0 ? placesOf(value, names) : []),
    ],
  };
}

function leftBy({ call, bad, hasRun, value, code, printed }: Ended): Left {
  const lost = [value.files, value.otherFiles].flatMap((names) => lostPlacesOf(value, names));
  const isDeletion = code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
  const named = [
    ...bad.map(filesOf),
    filesOfTool(call),
    isDeletion ? { written: [], deleted: lost } : { written: lost, deleted: [] },
  ];
  const deeds = [...otherDeedsOf(bad), ...deedsOfTool(call)];
  const hasBrokenOff =
    [BROKE_OFF, STOPPED].some((sign) => sign.test(printed)) ||
    Number(value.exitCode) > LAST_OWN_CODE ||
    listOf(value.otherProjects).length > 0;
  return {
    files: leftFiles(
      named.flatMap(({ written }) => written),
      named.flatMap(({ deleted }) => deleted),
    ),
    sent: deeds.filter(({ reachesOthers }) => reachesOthers),
    tests: hasRun && call.word === 'FAILED' && !NEVER_BEGAN.test(printed) ? testsOf(bad) : [],
    broken: hasRun && hasBrokenOff ? deeds.filter((deed) => !deed.reachesOthers && isOwnScript(deed)) : [],
  };
}

const isQuestion = ({ text, code }: Part) => onlyLooks(text) || (code !== '' && !MAY_CHANGE.test(code));

interface OwnEnd {
  readonly missingEdit?: MissingEdit;
  readonly left?: Memory['left'][number];
  readonly isNothing?: true;
}

/** Of a call that didn't work. */
function ownEnd(
  turn: Pick<TurnSteps, 'noteMadeGood' | 'refusedEdits'>,
  memory: Memory,
  toolId: string,
  end: Ended,
): OwnEnd {
  const { call, parts, value, code } = end;
  const { path, old_text, new_text } = parseRecord(textOf(call.args)) ?? {};
  const edit = { path: textOf(path), old: textOf(old_text), text: textOf(new_text) };
  const missingEdit = turn.refusedEdits.name(toolId, edit);
  if (missingEdit) return { missingEdit };
  const isOwnAffair = value.onlyAsked === true || UNWANTED.includes(code) || FILE_LOOKS.test(call.name);
  if (code === DECLINED || isOwnAffair) {
    turn.noteMadeGood([toolId]);
    return code === DECLINED ? {} : { isNothing: true };
  }
  // Nobody knows how it ended.
  if (call.word === 'UNKNOWN' && Object.keys(value).length === 0) return {};
  const all = leftBy(end);
  noteTests(turn, all.tests, false);
  const left = {
    ...all,
    broken: all.broken.filter((deed) => !memory.ranWell.some(({ what }) => what === deed.what)),
  };
  if (sizeOf(left) > 0) {
    const each = { toolId, answer: turn.refusedEdits.answer(), left };
    memory.left = [...memory.left, each];
    return { left: each };
  }
  if (parts.length > 0 && parts.every(isQuestion)) turn.noteMadeGood([toolId]);
  else memory.tries = [...memory.tries, toolId];
  return { isNothing: true };
}

/**
 * Notes how a call of this turn ended. Names the earlier ones of which nothing is left undone now, and the call itself if it
 * leaves nothing undone. The turn's record of steps, by which its answer is judged, hears of these, too.
 */
export function madeGoodBy(
  turn: Pick<TurnSteps, 'noteMadeGood' | 'refusedEdits'>,
  toolId: string,
  call: EndedCall | undefined,
  answer: string,
): CallEnd {
  if (!call) return {};
  const { refusedEdits } = turn;
  const memory = memories.get(turn) ?? { left: [], ranWell: [], tries: [] };
  memories.set(turn, memory);
  const at = refusedEdits.answer();
  const end = endOf(call, answer);
  const done = doneBy(end);
  noteTests(turn, done.tests, true);
  memory.ranWell = [...memory.ranWell, ...done.deeds];

  const before = memory.left;
  const after = before.map((each) => ({ ...each, left: withoutDone(each.left, done, each.answer !== at) }));
  const news = after.filter(({ left }, index) => sizeOf(left) !== sizeOf(before[index]?.left ?? left));
  memory.left = after.filter(({ left }) => sizeOf(left) > 0);
  const settled = news.filter(({ left }) => sizeOf(left) === 0).map((each) => each.toolId);
  const hasWorked = call.word === 'SUCCEEDED' && !end.parts.every(isQuestion);
  turn.noteMadeGood([...settled, ...(hasWorked ? memory.tries : [])]);
  if (hasWorked) memory.tries = [];

  const own = call.word === 'SUCCEEDED' ? {} : ownEnd(turn, memory, toolId, end);
  const undone = [...news.filter(({ left }) => sizeOf(left) > 0), ...(own.left ? [own.left] : [])];
  const madeGood = [...settled, ...(own.isNothing ? [toolId] : []), ...refusedEdits.takeMade()];
  return {
    ...(own.missingEdit && { missingEdit: own.missingEdit }),
    ...(undone.length > 0 && {
      leftUndone: Object.fromEntries(undone.map((each) => [each.toolId, inWords(each.left)])),
    }),
    ...(madeGood.length > 0 && { madeGood }),
  };
}

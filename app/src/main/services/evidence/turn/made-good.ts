// Which failures of a turn a later command has made good: tests that passed after the fix, a line that the agent's own
// shell may not run and that the workspace's own command ran. An agent nearly never repeats the very same line.
import { basename, resolve } from 'node:path';
import { withoutQuoted } from '../../../../control-core/commands/shell-quoting.ts';
import type { MissingEdit } from '../../../../shared/turn-events.ts';
import { countOf, listOf, parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { isThere } from '../../../core/safe/index.ts';
import { asListed } from '../../files/index.ts';
import { lostPlacesOf, placesOf } from './claude-task-actions.ts';
import {
  type Command,
  changesMany,
  isCallMended,
  isDoneBy,
  lastChain,
  onlyCalls,
  onlyShows,
  onlyTells,
  stoppedAt,
  type Work,
  withNamed,
  withTests,
  worksOf,
  writtenBy,
} from './command-works.ts';
import { SAYS_USAGE } from './exit-answer.ts';
import { bareToolName } from './g11-step-marks.ts';
import { hasFoundFaults, isCheck, provesRun, saysTestsPassed } from './hidden-failure.ts';
import { lineOfCall } from './look-answer.ts';
import { onlyReadsByCode, tellsOwnFault } from './reading-code.ts';
import { refusalIn } from './refusal.ts';
import { hasFailed, onlyPutsAside, runsIn } from './run-codes.ts';
import { noteTests } from './tested-projects.ts';
import type { EndedCall, TurnSteps } from './turn-steps.ts';
import { createWaitingFiles, type WaitingFiles } from './waiting-files.ts';

interface Undone {
  readonly toolId: string;
  readonly command: Command;
  readonly isHeld: boolean;
  /** A search-and-replace that gave way to a message: any later change may be what the person wants in its place. */
  readonly lapses: boolean;
  /** It does nothing but call scripts. */
  readonly isPlain: boolean;
  readonly left: readonly Work[];
  /** Its program has only said how it wants to be called, wasn't there, or was only tried. */
  readonly isMiscalled: boolean;
  /** It was only to find something out, which its agent then does in any other way. */
  readonly isQuestion: boolean;
  /** The lines of a script that was written into the call itself. */
  readonly script: readonly string[];
}

const MISCALLED =
  /can't open file '|Cannot find module '\/|^(?:\S*\/)?(?:ba|da|z)?sh: .*: (?:No such file|Permission denied)/im;

const SCRIPT_LINES = 4;
/** So much of such a script is sent again when a slip in it is mended. */
const KEPT_SHARE = 2 / 3;

/** The machine's. */
const PYTHON = /^python[\d.]*$/;

/** What an agent could not read, the answer itself has to tell. */
const FILE_LOOKS = new Set(['Read', 'Glob', 'Grep', 'read_file', 'list_files']);

/** The person has refused it on a card, or has not answered that in time. */
const DECLINED = 'TASK_EXECUTION_DECLINED';
/** Changes that nobody has ordered or allowed. */
const UNWANTED = new Set(['TASK_MESSAGE_ONLY_ASKS', DECLINED]);

/** What the window is told of a call's end. */
interface CallEnd {
  readonly madeGood?: string[];
  /** Its card got no yes. */
  readonly declined?: true;
  /** It did nothing but test or check the project, and that has found something. */
  readonly foundFaults?: true;
  /** With what words a program of the project has refused its input. */
  readonly refusal?: readonly string[];
  /** The files that it was to change or to make, where it was to do nothing else. */
  readonly missingNames?: readonly string[];
  /** It was an edit that the file refused. Once that has come about after all, the step is made good. */
  readonly missingEdit?: MissingEdit;
}

const undoneOf = new WeakMap<object, readonly Undone[]>();

function scriptIn(line: string): string[] {
  const lines = line.split('\n').flatMap((each) => each.trim() || []);
  return lines.length < SCRIPT_LINES ? [] : lines;
}

/** `'lists/rooms.xlsx'`, but not `'0.00'`. */
const FILE_NAMED = /(?<=["'])[^"'*\n]*\w\.(?=\w*[a-z])\w{2,5}(?=["'])/gi;

const filesNamed = (script: readonly string[]): string[] => script.join('\n').match(FILE_NAMED) ?? [];

/** With `import docx` for `from docx import Document` nearly each line is another one, though hardly a word is. */
function isMended(script: readonly string[], later: readonly string[]): boolean {
  const [old, now] = [script.join('\n'), later.join('\n')];
  const words = old.match(/[\p{L}\p{N}_]+/gu) ?? [];
  const again = new Set(now.match(/[\p{L}\p{N}_]+/gu));
  const kept = words.filter((word) => again.has(word));
  const isSameWork = filesNamed(script).every((name) => now.includes(basename(name)));
  return kept.length > 0 && isSameWork && kept.length >= words.length * KEPT_SHARE;
}

/** `sed … total.py` and below it the same loop over all scripts, which now ran to its end. */
function repeats(later: Command, { line, folder }: Command): boolean {
  if (later.line === line) return later.folder === folder;
  const before = later.line.slice(0, -line.length);
  const isLast = later.line.endsWith(line) && /(?:^|[;\n]|&&)\s*$/.test(before) && !/\bcd\b/.test(before);
  return isLast && later.folder === folder && !/[^|]\|[^|]/.test(withoutQuoted(line));
}

/** Of Codex and of Claude. */
const OWN_SHELLS = new Set(['command', 'Bash']);

/**
 * An agent's own shell only reads: what it may not run there the workspace's command does, in a step of its own. And the plan of
 * a task is no work that the person has ordered.
 */
const isNoWork = ({ name, word }: EndedCall): boolean =>
  (word === 'HELD_BY_DOOR' && OWN_SHELLS.has(name)) || bareToolName(name).startsWith('varnolt_task_');

function commandOf({ name, args, target }: EndedCall): Command | undefined {
  const text = textOf(args);
  const input = parseRecord(text) ?? {};
  const folder = textOf(target);
  if (name === 'command') return { line: text, folder };
  if (name === 'Bash') return { line: textOf(input.command), folder };
  const tool = bareToolName(name);
  const places = [input.path, input.to].map((path) => JSON.stringify(textOf(path)));
  if (tool === 'varnolt_file_move') return { line: `mv ${places.join(' ')}`, folder };
  return tool === 'varnolt_command' ? { line: lineOfCall(input), folder } : undefined;
}

/** The workspace's own command answers in JSON; one that simply worked, only with its output. */
function printedIn(answer: string): string {
  const { value, output } = parseRecord(answer) ?? {};
  const { stdout = output, stderr } = recordOf(value);
  return textOf(stdout) || textOf(stderr) ? `${textOf(stdout)}\n${textOf(stderr)}` : answer;
}

/**
 * What an agent may not delete it moves away, by whatever tool, and what it may not move there it moves elsewhere. A line that it
 * has decided on by its edits of the same files leaves only its other work, such as a push.
 */
function doneOtherwise(turn: object, decided: readonly string[], look: string): string[] {
  const undone = (undoneOf.get(turn) ?? []).map((each) =>
    decided.includes(each.toolId) ? { ...each, left: each.left.filter(({ isEdit }) => !isEdit) } : each,
  );
  const isGone = ({ takes }: Work) => takes.length > 0 && !takes.some(isThere);
  /** Whoever looks into the same files finds it out there. */
  const isFoundOut = ({ isQuestion, command }: Undone) =>
    isQuestion &&
    look !== '' &&
    filesNamed([command.line]).every(
      (name) => look.includes(basename(name)) || !isThere(resolve(command.folder, name)),
    );
  const isDone = (each: Undone) => isFoundOut(each) || each.left.every(isGone);
  undoneOf.set(
    turn,
    undone.filter((each) => !isDone(each)),
  );
  return undone.filter(isDone).map(({ toolId }) => toolId);
}

const waitingFiles = new WeakMap<object, WaitingFiles>();

/** `… $(make photo) > page.html` was refused, or has failed, and a script has written the page. */
function decidedSince(
  turn: Pick<TurnSteps, 'refusedEdits'>,
  toolId: string,
  call: EndedCall | undefined,
  answer: string,
  isLook: boolean,
): { readonly decided: readonly string[]; readonly missing: readonly string[] } {
  const waiting = waitingFiles.get(turn) ?? createWaitingFiles();
  waitingFiles.set(turn, waiting);
  const at = turn.refusedEdits.answer();
  const command = call && commandOf(call);
  const value = recordOf(parseRecord(answer)?.value);
  const isFileTool = call?.word === 'SUCCEEDED' && !FILE_LOOKS.has(call.name) && !command;
  const hasChanged = isFileTool || countOf(value.appliedFiles) > 0;
  const { path = call?.target } = recordOf(parseRecord(textOf(call?.args)));
  const changed = [textOf(path), ...placesOf(value, value.appliedNames)];
  const lapsed = (undoneOf.get(turn) ?? []).flatMap((each) => (hasChanged && each.lapses ? each.toolId : []));
  const decided = [...waiting.takeDecided(at, hasChanged ? changed : []), ...lapsed];
  const lost = [...new Set([value.files, value.otherFiles].flatMap((names) => lostPlacesOf(value, names)))];
  const hasRun = value.commandOutcome === 'SUCCEEDED';
  const isLeft = command && call.word !== 'SUCCEEDED' && !isLook;
  const files = isLeft ? waiting.note(toolId, command, at, lost, hasRun) : [];
  const { left = [] } = undoneOf.get(turn)?.find((each) => each.toolId === toolId) ?? {};
  const isAllEdits = !hasRun && left.every(({ isEdit }) => isEdit);
  return { decided, missing: isAllEdits ? files.map(asListed) : [] };
}

/**
 * Notes how a call of this turn ended, and names the earlier ones whose work is done with it, for the end of its step
 * in the feed. The turn's record of steps, by which its answer is judged, hears of these, too.
 */
export function madeGoodBy(
  turn: Pick<TurnSteps, 'noteMadeGood' | 'refusedEdits'>,
  toolId: string,
  call: EndedCall | undefined,
  answer: string,
): CallEnd {
  const { madeGood = [], ...end } = doneBy(turn, toolId, call, answer);
  const { decided, missing } = decidedSince(turn, toolId, call, answer, madeGood.includes(toolId));
  const isLook = [...FILE_LOOKS, ...OWN_SHELLS].includes(call?.name ?? '') || printedIn(answer) !== answer;
  const look = call?.word === 'SUCCEEDED' && isLook ? textOf(call.args) : '';
  const all = [...madeGood, ...doneOtherwise(turn, decided, look)];
  turn.noteMadeGood(all);
  const isOwnAffair = call && call.word !== 'SUCCEEDED' && isNoWork(call);
  const missingEdit = call?.word === 'SUCCEEDED' ? undefined : missingEditOf(turn, toolId, call);
  const shown = new Set([...all, ...(isOwnAffair ? [toolId] : []), ...turn.refusedEdits.takeMade()]);
  const isDeclined = parseRecord(answer)?.code === DECLINED;
  if (isDeclined) shown.delete(toolId);
  return {
    ...end,
    ...(isDeclined ? { declined: true } : missingEdit && { missingEdit }),
    ...(missing.length > 0 && { missingNames: missing }),
    ...(shown.size > 0 && { madeGood: [...shown] }),
  };
}

function missingEditOf(
  { refusedEdits }: Pick<TurnSteps, 'refusedEdits'>,
  toolId: string,
  call: EndedCall | undefined,
): MissingEdit | undefined {
  const { path, old_text, new_text } = recordOf(parseRecord(textOf(call?.args)));
  return refusedEdits.name(toolId, { path: textOf(path), old: textOf(old_text), text: textOf(new_text) });
}

function doneBy(turn: object, toolId: string, call: EndedCall | undefined, answer: string): CallEnd {
  const told = parseRecord(answer);
  // The last calls of a long job never run, and the answer says that it stops here.
  const isPastLimit = told?.code === 'TASK_TOOL_CALL_LIMIT';
  const { ownPython, onlyAsked, exitCode, isChangeLost, files } = recordOf(told?.value);
  // A try on the way to an answer was to do no work that the person could miss, however it ended.
  const called = call && commandOf(call);
  const isPutAside = call?.word !== 'SUCCEEDED' && onlyPutsAside(called?.line ?? '', told?.value);
  const isTry = onlyAsked === true || UNWANTED.has(textOf(told?.code)) || isPutAside;
  if (isPastLimit || isTry || (call?.word === 'FAILED' && FILE_LOOKS.has(call.name)))
    return { madeGood: [toolId] };
  // Tests that fail with a change which is gone may count as no run, but the line was to do more than to test.
  if (!called || (call.word === 'UNKNOWN' && isChangeLost !== true)) return {};
  const command = { ...called, line: withNamed(called.line) };
  const { line } = command;
  // The project has a Python of its own: what another one could not run is no failed work.
  const isOtherPython = listOf(ownPython).length > 0;
  const isPutOff = told?.code === 'TASK_SOURCE_RECEIPTS_PENDING';
  const works = worksOf(command).filter(
    (work) => !(isOtherPython && PYTHON.test(work.program)) && !(isPutOff && onlyShows(work, command)),
  );
  const printed = printedIn(answer);
  const isOwnFault = tellsOwnFault(printed);
  // Nor was a look, or a call in a wrong form.
  const isLook = call.word !== 'SUCCEEDED' && onlyTells(line, isOwnFault);
  if (!line || isLook || ((isOtherPython || isPutOff) && works.length === 0)) return { madeGood: [toolId] };

  // What such a line has changed was held, though the line itself ran.
  const isHeld = call.word === 'HELD_BY_DOOR' || told?.code === 'TASK_WORKCOPY_CHANGES_NOT_APPLIED';
  const hasWorked = call.word === 'SUCCEEDED';
  const isPlain = onlyCalls(line);
  const script = scriptIn(line);
  const runs = runsIn(told?.value);
  const worksIn = (some: typeof runs) =>
    some.flatMap((run) => worksOf({ line: run.command, folder: run.folder }));
  const ranWell = worksIn(runs.filter((run) => !hasFailed(run)));
  const last = worksOf({ line: lastChain(line), folder: command.folder });
  const isProven = ({ run }: Work) => last.some((work) => work.run === run) || provesRun(run, printed);
  const proven = hasWorked ? works.filter(isProven) : ranWell;
  const done = saysTestsPassed(printed) ? proven.map(withTests) : proven;
  const hasPrintedAll = hasWorked && !/^Traceback /m.test(printed);
  const isAgain = (earlier: Undone) =>
    (hasWorked && repeats(command, earlier.command)) || (hasPrintedAll && isMended(earlier.script, script));
  /**
   * Tests, checks and builds have passed wherever they pass. Anything else is done by the same line, or by the same script
   * called as plainly. The works of a line that was held need only begin: how they end is told by a step of their own.
   */
  const isDone = (earlier: Undone, work: Work) =>
    earlier.isHeld
      ? !isHeld && isDoneBy(works, work)
      : ((work.isRun || (isPlain && earlier.isPlain)) && isDoneBy(done, work)) ||
        (earlier.isMiscalled && isCallMended(done, work));
  const undone = (undoneOf.get(turn) ?? []).map((each) => ({
    ...each,
    left: isAgain(each) ? [] : each.left.filter((work) => !isDone(each, work)),
  }));
  const open = undone.filter(({ left }) => left.length > 0);
  // What stands before the tests has done its work: `sed -i s/a/b/ x && npm test`. What stands behind them may never have run.
  const ranBadly = worksIn(runs.filter(hasFailed));
  const at = works.findIndex((work) => isDoneBy(ranBadly, work));
  // But it has where the line itself ended well, as in `npm test | tail && node report.js`.
  const hasEnded = exitCode === 0 && isChangeLost !== true;
  const hasOnlyRun = hasEnded || (at >= 0 && works.slice(at).every(({ isRun }) => isRun));
  // With a script that fails, what those before it have made is lost, too.
  const from = isPlain && exitCode !== undefined && !files ? stoppedAt(works, printed) : 0;
  const deeds = runs.filter((run) => run.isDeed && hasFailed(run));
  const left = [
    ...works.slice(from).filter((work) => (work.isRun || !hasOnlyRun) && !isDoneBy(ranWell, work)),
    ...worksIn(deeds),
  ];
  if (!hasWorked && left.length > 0) {
    // `sort a > b && mv b a`: that `b` isn't there says nothing, as this line was to make it.
    const written = isHeld ? writtenBy(line).map((name) => resolve(command.folder, name)) : [];
    const isOnTheWay = ({ takes }: Work) => takes.some((path) => written.includes(path) && !isThere(path));
    const waiting = left.map((work) => (isOnTheWay(work) ? { ...work, takes: [], isEdit: true } : work));
    const isMiscalled = [SAYS_USAGE, MISCALLED].some((sign) => sign.test(printed)) || onlyTells(line);
    const isQuestion = works.length === 1 && !isOwnFault && onlyReadsByCode(line);
    const lapses = isPutOff && changesMany(line);
    open.push({ toolId, command, isHeld, lapses, isPlain, isMiscalled, isQuestion, left: waiting, script });
  }
  undoneOf.set(turn, open);
  const madeGood = undone.filter((each) => each.left.length === 0).map((each) => each.toolId);
  const foundFaults = ({ run, isTest }: Work) => (isTest || isCheck(run)) && hasFoundFaults(run, printed);
  noteTests(turn, done, true);
  if (call.word === 'FAILED') noteTests(turn, works.filter(foundFaults), false);
  const isVerdict = call.word === 'FAILED' && works.length > 0 && works.every(foundFaults);
  const { command: ended = line, ...end } = deeds.at(-1) ?? {};
  const isRefusal = call.word === 'FAILED' && ranBadly.length === deeds.length;
  const refusal = isRefusal ? refusalIn(ended, { ...recordOf(told?.value), ...end }) : [];
  return {
    madeGood,
    ...(isVerdict && { foundFaults: true }),
    ...(refusal.length > 0 && { refusal }),
  };
}

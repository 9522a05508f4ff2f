// One call of the command tool: copy, sandbox, card, door, run, publication. Nothing ever runs in the project itself.
import { randomUUID } from 'node:crypto';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { isWordList } from '../../../control-core/commands/command-input.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { fail, frozen, hash } from '../../core/task-values.ts';
import {
  type ActionIdentity,
  type ActionPort,
  type CheckPhase,
  type ConsentRequest,
  type ControlledActionResult,
  createControlledExecutor,
  type Dispatched,
} from '../actions/controlled-executor.ts';
import type { CopyChange, Publication } from '../actions/controlled-file-actions.ts';
import { copiesFor } from '../edits/kept-copies.ts';
import { foundNoTests } from '../evidence/turn/hidden-failure.ts';
import { readPartNotes } from '../evidence/turn/part-notes.ts';
import { type EndedRun, endOfLine, hasFailed, runsIn } from '../evidence/turn/run-codes.ts';
import { leavesNothing, lineOnlyRuns, lineRunsFirst, onlyLooks, runKindOf } from '../task-policy/run-kind.ts';
import { testCageNode } from '../task-policy/test-cage-node.ts';
import { needsTask } from '../task-policy/untasked-run.ts';
import { extended, thrownAnswer } from './command-answer.ts';
import { commandLine, networkWord, policyFor, refusedDownload } from './command-network.ts';
import { uninstalledWord } from './copies/cage-limit.ts';
import type { CommandCopy } from './copies/command-copy.ts';
import { prepareCopy } from './copies/prepare-copy.ts';
import { type TurnPlaces, turnPlaces } from './copies/turn-places.ts';
import { ownPythonFor } from './copies/unseen-files.ts';
import {
  closeDispatchContext,
  type DispatchContext,
  dispatchFactsOf,
  openDispatchContext,
  UNPROVEN,
} from './dispatch-proof.ts';
import {
  deletionRefusal,
  deletionsIn,
  refusedAtOnce,
  refusedInCopy,
  stashWord,
  takesFolders,
} from './refused-commands.ts';
import type { CommandRunResult } from './sandbox/job-types.ts';
import { personPrograms } from './sandbox/person-programs.ts';
import { askPersonShell } from './sandbox/person-shell.ts';
import {
  type CommandPolicy,
  type CommandRequest,
  createSandboxCommandRunner,
  type PreparedCommandLease,
  programPath,
  readPreparedCommandLease,
  type SandboxCommandRunner,
} from './sandbox-command-runner.ts';
import { shellLineOf } from './shell-line.ts';
import { writtenLine } from './written-line.ts';

export { readCommandDispatchFacts } from './dispatch-proof.ts';

const OWN_PYTHON =
  'Nothing ran: there is no program of that name, but the project has a Python of its own. Run';
const NOT_RUN = {
  ok: false,
  started: false,
  outcome: 'UNKNOWN',
  recorded: false,
  code: 'TASK_COMMAND_POLICY',
} as const;

function failureWord(failed: readonly EndedRun[]): string {
  const named = failed.map(({ command, error }) => `\`${command}\`${error ? ` (${error})` : ''}`);
  return `The run failed: ${named.join(', ')}. The exit code is only that of the last command of the line.`;
}
const NO_TESTS =
  'No test was found, so nothing was tested. Name the folder or the files that hold the tests.';

export interface WorkingCopySettings {
  /** The project's real path. */
  readonly root: string;
  /** The targets of the plan, by their real paths. */
  readonly named?: readonly string[];
  /** The names of those that the agent has written in this answer. */
  readonly ownPrograms?: readonly string[];
  /** Whether the agent has made this file since the person's last words, or before them, and nobody has changed it. */
  isOwnFile?(path: string, orBefore?: boolean): boolean;
  publish(changes: readonly CopyChange[], publication: Publication): unknown;
}

/** Everything that grants anything comes from here, never from the call's arguments. */
interface CommandActionFields {
  readonly actions: ActionPort;
  readonly policy: CommandPolicy;
  check(
    input: CommandRequest,
    identity: ActionIdentity,
    phase: CheckPhase,
    dispatchContext: DispatchContext | null,
  ): boolean;
  /** `hasRun`: it ran before in this turn, and only what it changed is still to be taken over. */
  authorize(request: ConsentRequest<CommandRequest>, hasRun: boolean): Promise<boolean>;
  /** The person decides on each change, and no card has shown them this line. */
  isUnseen?(input: CommandRequest, identity: ActionIdentity): boolean;
  isAlive(): boolean;
  readonly signal: AbortSignal;
  readonly workingCopy: WorkingCopySettings | null;
  /** What the commands of the turn share; without it each command has its own. */
  readonly places?: TurnPlaces | undefined;
  readonly runner?: SandboxCommandRunner | undefined;
  /** Tells the person what a long command has printed last. */
  tellPrinted?(line: string): void;
  /** Told of the run before its changes are judged: what the line itself has shown is read. */
  noteOutput?(ended: CommandRunResult): void;
  /** Asked before each command: a second message may bring more into the turn. */
  attachedFiles?(): readonly string[];
  /** Deletes what is the agent's own. Nothing where the person alone can do that. */
  deleteOwn?(paths: readonly string[], takesFolders: boolean): Promise<ControlledActionResult | undefined>;
  /** Records a command that runs without a task, and publishes nothing. */
  readonly untasked?: ActionPort | null | undefined;
  /** The task lets no command change anything. What needs no task then runs without it. */
  readonly keepsNothing?: boolean;
  /** The person's message is a mere question: a line that may answer it runs without the task. */
  readonly onlyAsked?: boolean;
  /** The agent only wants to find something out: whatever the line does, it runs without the task. */
  readonly isTryOut?: boolean;
}

export function createControlledCommandActions(fields: CommandActionFields) {
  const { check, authorize, isAlive, signal } = fields;
  if (
    [check, authorize, isAlive].some((each) => typeof each !== 'function') ||
    !(signal instanceof AbortSignal)
  )
    fail('TASK_COMMAND_POLICY');
  const own = { ...fields, policy: frozen(fields.policy) };
  return Object.freeze({ execute: (args: unknown) => execute(own, args) });
}

/** `venv/bin/python` and `./gradlew` stand below the command's folder, as for any shell. */
function fromItsFolder(asked: Readonly<Record<string, unknown>>) {
  const { executable, cwd } = asked;
  const isBelow = typeof executable === 'string' && /^[^/]+\//.test(executable) && isAbsolute(textOf(cwd));
  return isBelow ? { ...asked, executable: join(textOf(cwd), executable) } : asked;
}

/** Git notes a move where no command can write. The files move without it, and git finds that out by itself. */
const GIT_MOVE = /'[^']*'|"(?:\\.|[^"\\])*"|(?<![\w./-])git mv (?!-[^fv])/g;
/** What stands in quotes or in a text for a file is no command of this line. */
function plainMoves(line: string): string {
  const [commands = ''] = line.split('<<', 1);
  const plain = (found: string) => (found.startsWith('git') ? 'mv ' : found);
  return commands.replace(GIT_MOVE, plain) + line.slice(commands.length);
}

function withPlainMoves(asked: Readonly<Record<string, unknown>>) {
  const [first, second, ...rest] = listOf(asked.argv);
  if (basename(textOf(asked.executable)) === 'git' && first === 'mv' && !textOf(second).startsWith('-'))
    return { ...asked, executable: 'mv', argv: [second, ...rest] };
  const line = shellLineOf({ ...asked, executable: programPath(asked.executable) });
  return line === undefined ? asked : { ...asked, argv: [first, plainMoves(line)] };
}

/** The program is resolved first of all, so that the copy, the card and the door see one text. */
function resolveCall(args: unknown, onlyAsked = false) {
  const asked = withPlainMoves(fromItsFolder(recordOf(args)));
  const words = [programPath(asked.executable), ...listOf(asked.argv)];
  const kind = isWordList(words) ? runKindOf(words) : 'NONE';
  const node = kind === 'NONE' ? null : testCageNode();
  const programDirs = node ? [dirname(node)] : [];
  const input = frozen({
    ...asked,
    executable: programPath(asked.executable, [...personPrograms().path, ...programDirs]),
  }) as CommandRequest;
  const line = commandLine(input);
  // An agent without a shell of its own can look around too.
  const isLook = isWordList(words) && onlyLooks(line);
  const left = writtenLine(input);
  const order = {
    isCheck: kind === 'TEST' || kind === 'BUILD',
    isTest: leavesNothing(runKindOf(left), left),
    onlyRuns: lineOnlyRuns(line),
    runsFirst: lineRunsFirst(line),
  };
  const run = { programDirs, isLong: kind !== 'NONE' || !isLook, ...order };
  return { input, run, needsNoTask: isWordList(words) && !needsTask(line, onlyAsked) };
}

/** Binds the command to the task of now. Another task that is chosen later stops it, and never inherits it. */
function bind(fields: CommandActionFields, input: CommandRequest, needsNoTask: boolean) {
  const { isTryOut = false } = fields;
  const actionRef = `ACTION-COMMAND-${randomUUID().toUpperCase()}`;
  const prepareWith = (recorder: ActionPort) =>
    recorder.prepare(actionRef, 'COMMAND', { operation: 'command', input });
  const assertAlive = () => {
    if (fields.signal.aborted || fields.isAlive() !== true) fail('TASK_TURN_CLOSED');
  };
  assertAlive();
  // No plan that the person could confirm brings an install about.
  const left = refusedInCopy(input, undefined);
  const untasked = (isTryOut || needsNoTask) && fields.untasked;
  const actions =
    (fields.keepsNothing && untasked) ||
    (!isTryOut && prepareWith(fields.actions) ? fields.actions : untasked) ||
    fail(left ? 'TASK_COMMAND_POLICY' : 'TASK_CONFIRMATION_REQUIRED', left);
  const identity = prepareWith(actions) ?? fail('TASK_CONFIRMATION_REQUIRED');
  const isBound = (other: ActionIdentity | null | undefined) => hash(other ?? null) === hash(identity);
  function assertCurrent(): void {
    assertAlive();
    if (!isBound(prepareWith(actions))) fail('TASK_COMMAND_CONTEXT_CHANGED');
    if (fields.check(input, identity, 'PREFLIGHT', null) !== true) fail('TASK_EXECUTION_HELD');
  }
  return { actions, identity, isBound, assertAlive, assertCurrent };
}

const isReady = (lease: PreparedCommandLease | undefined) =>
  orElse(() => Boolean(lease && readPreparedCommandLease(lease)), false);

/** Rejects with a code when the command is refused before the executor starts. */
async function execute(fields: CommandActionFields, args: unknown): Promise<ControlledActionResult> {
  const { workingCopy, isAlive, signal, runner = createSandboxCommandRunner() } = fields;
  await askPersonShell();

  const { input, run, needsNoTask } = resolveCall(args, fields.onlyAsked);
  const project = textOf(workingCopy?.root);
  const deletions = deletionsIn(input, project);
  const deleted = deletions.length > 0 && (await fields.deleteOwn?.(deletions, takesFolders(input)));
  if (deleted) return deleted;
  const refusal =
    refusedAtOnce(input, project) ??
    refusedDownload(fields.policy, input) ??
    (deletions.length > 0 ? deletionRefusal() : undefined);
  if (refusal) return { ...NOT_RUN, value: { refusal } };
  const attached = [...(fields.attachedFiles?.() ?? []), ...copiesFor(commandLine(input), project)];
  const policy = { ...policyFor(fields.policy, input), attached };
  const { actions, identity, isBound, assertAlive, assertCurrent } = bind(fields, input, needsNoTask);
  const { root, publish, named = [], ownPrograms = [] } = workingCopy ?? fail(UNPROVEN);
  const [ownPython] = isAbsolute(input.executable)
    ? []
    : ownPythonFor(`${input.executable}: not found`, root);
  if (ownPython) fail('TASK_COMMAND_PATH', { at: 'executable', rule: `${OWN_PYTHON} ${ownPython}.` });
  // Before a file is read or a worker started.
  assertCurrent();
  if (typeof publish !== 'function') fail('TASK_WORKCOPY_CONFIGURATION');
  const publishBound = (changes: readonly CopyChange[]) => {
    assertCurrent();
    return publish(changes, {
      assertAlive: assertCurrent,
      identity,
      line: commandLine(input),
      folder: input.cwd,
      isUnseen: fields.isUnseen?.(input, identity),
    });
  };
  const bound = identity.taskId === null ? null : publishBound;
  const settings = { ...workingCopy, root, named, ownPrograms, publish: bound };
  const places = fields.places ?? turnPlaces(root);
  const { isTryOut = false } = fields;
  const copy = await prepareCopy(settings, input, policy, assertAlive, { ...run, isTryOut, places });

  let lease: PreparedCommandLease | undefined;
  let isApproved = false;
  const context = openDispatchContext((asked) => {
    assertCurrent();
    return lease && isApproved && isBound(asked)
      ? dispatchFactsOf(root, copy, lease, identity)
      : fail(UNPROVEN);
  });
  try {
    lease = await runner.prepare(copy.input, copy.policy, signal);

    const executor = createControlledExecutor<CommandRequest>({
      actions,
      isAlive,
      signal,
      async authorize(request) {
        if ((await fields.authorize(request, copy.earlier !== undefined)) !== true) return false;
        assertCurrent();
        // A card may have stood open for long: a program was installed, or the worker has ended.
        if (!isReady(lease)) {
          await lease?.dispose();
          lease = await runner.prepare(copy.input, copy.policy, signal);
          assertCurrent();
        }
        isApproved = isBound(request.identity);
        return true;
      },
      operations: {
        command: {
          kind: 'COMMAND',
          normalize: (given) => given as CommandRequest,
          check: (given, asked, phase) =>
            isBound(asked)
              ? fields.check(given, asked, phase, phase === 'DISPATCH' ? context : null)
              : fail('TASK_COMMAND_CONTEXT_CHANGED'),
          dispatch() {
            return runIn(
              copy,
              lease ?? fail(UNPROVEN),
              (result) =>
                stashWord(input) ??
                uninstalledWord(result, root) ??
                networkWord(fields.policy, policy, input, result),
              fields,
            );
          },
        },
      },
    });
    return await executor.execute(identity.actionRef, 'command', input);
  } finally {
    closeDispatchContext(context);
    await lease?.dispose();
    // The answer doesn't wait until every file is removed; a start sweeps what a crash leaves.
    void copy.dispose();
    if (!fields.places) places.close();
  }
}

/** Whether all that the line was to do has worked, and if not, which parts of it have failed. */
function withRuns(command: CommandRequest, result: CommandRunResult): CommandRunResult {
  const { value } = result;
  if (!value || !['SUCCEEDED', 'FAILED'].includes(result.outcome)) return result;
  const { stderr, parts } = readPartNotes(value.stderr);
  const said = `${stderr}\n${textOf(value.stdout)}`;
  const { hasWorked, runs, failedDuring } = endOfLine(commandLine(command), parts, value.exitCode, said);
  return extended(
    { ...result, outcome: hasWorked ? 'SUCCEEDED' : 'FAILED' },
    { stderr, ...(runs.length > 0 && { runs }) },
    failedDuring.length > 0 ? { failedDuring } : {},
  );
}

async function runIn(
  copy: CommandCopy,
  lease: PreparedCommandLease,
  wordFor: (result: CommandRunResult) => string | undefined,
  { tellPrinted, noteOutput }: Pick<CommandActionFields, 'tellPrinted' | 'noteOutput'>,
): Promise<Dispatched> {
  try {
    copy.begin();
  } catch {
    return copy.pending('TASK_WORKCOPY_NOT_SHOWN');
  }
  let hasTold = false;
  const onPrinted = (line: string) => {
    const said = readPartNotes(line).stderr.trim();
    if (!said) return;
    hasTold = true;
    tellPrinted?.(said);
  };
  const ended = copy.earlier ?? withRuns(copy.input, await lease.dispatch(onPrinted));
  // The cards for its files may wait for long.
  if (hasTold) tellPrinted?.('');
  noteOutput?.(ended);
  // The output comes last: only the end is looked at, and warnings may be long.
  const isUntested =
    ended.outcome === 'SUCCEEDED' &&
    foundNoTests(commandLine(copy.input), `${ended.value?.stderr}\n${ended.value?.stdout}`);
  const failed = ended.value?.exitCode === 0 ? runsIn(ended.value).filter(hasFailed) : [];
  const note = isUntested ? NO_TESTS : failed.length > 0 && failureWord(failed);
  const result = note ? extended({ ...ended, outcome: 'FAILED' }, { note }) : ended;
  const answer = await copy.finish(result).catch((error) => thrownAnswer(error, copy.pending));
  // A refusal says more than that the network was closed.
  const word = answer.value?.refusal ? undefined : wordFor(result);
  return word ? extended(answer, { cageLimit: word }) : answer;
}

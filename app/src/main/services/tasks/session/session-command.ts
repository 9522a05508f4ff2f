import { basename, isAbsolute, join, relative, resolve } from 'node:path';
import { onlyAsks } from '../../../../control-core/words/only-asks.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { breathe } from '../../../core/breathe.ts';
import { isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import type { CopyChange } from '../../actions/controlled-file-actions.ts';
import { isOwnFile } from '../../actions/own-files.ts';
import { ownPrograms } from '../../actions/own-output.ts';
import { commandLine, policyFor } from '../../commands/command-network.ts';
import {
  createControlledCommandActions,
  type WorkingCopySettings,
} from '../../commands/controlled-command-actions.ts';
import { isCacheName } from '../../commands/copies/ignored-files.ts';
import { LIBRARIES } from '../../commands/copies/libraries.ts';
import { type CommandRequest, programPath } from '../../commands/sandbox-command-runner.ts';
import { replacedDir } from '../../edits/provider-edits.ts';
import { DELETED } from '../../evidence/runs/native-run-check.ts';
import { realRoots } from '../../files/index.ts';
import { assertPlanRead } from '../../task-policy/command-walls.ts';
import { realPlanPath } from '../../task-policy/file-register.ts';
import { guardIsOn } from '../../task-policy/guard-refusal.ts';
import { lineOnlyRuns, onlyLooks, runKindOf } from '../../task-policy/run-kind.ts';
import { taskRefusal } from '../../task-policy/task-intent-facts.ts';
import { createUntaskedRecorder, filesToChange, isUntasked } from '../../task-policy/untasked-run.ts';
import { fail, type PlanOperation, type TaskError } from '../contract/task-contract.ts';
import type { SessionCore } from './session-core.ts';
import type { SessionFiles } from './session-files.ts';
import { asksToTell, isAutonomyPlan } from './task-autonomy.ts';
import type { Deed } from './tried-files.ts';

/** The call, whose words nobody has checked yet. */
function requestOf(input: unknown): CommandRequest {
  const { executable, argv, cwd } = recordOf(input);
  return { executable: textOf(programPath(executable)), argv: listOf(argv).map(textOf), cwd: textOf(cwd) };
}

const ONLY_DELETED = 'These are deleted. Whatever else stood in the line did not run.';
const TAKEN_BACK = 'TASK_BATCH_ROLLED_BACK';
/** A full disk may take the change back, or let it not even begin. */
const DISK_FAILED = [TAKEN_BACK, 'TASK_DISK_FULL'];
const UNWRITTEN = ['TASK_FILE_PREFLIGHT_FAILED', 'TASK_EXECUTION_DECLINED', TAKEN_BACK];

/** The open project in which a command is to run, when that is not the chat's own. */
function otherProjectOf(cwd: string, projectRef: string): string | undefined {
  const folder = isAbsolute(cwd) && resolveSafe(cwd);
  if (!folder || isWithin(folder, resolveSafe(projectRef))) return undefined;
  return realRoots()
    .filter((root) => isWithin(folder, root))
    .sort((a, b) => b.length - a.length)[0];
}

/** Of many letters that are written anew the person hardly wants one back. */
const COPIES_TOLD = 3;

/** Some are told with the reason: "data/till.csv (too large)". */
const namesIn = (files: unknown): string[] =>
  listOf(files).map((name) => textOf(name).replace(/ \([^()]*\)$/, ''));

const deedsIn = (files: unknown): { path: string; deed: Deed }[] =>
  namesIn(files).map((path, at) => ({
    path,
    deed: textOf(listOf(files)[at]).endsWith(DELETED) ? 'deleted' : 'created',
  }));

/** The files that a line was to make or change in this folder. Others that it names there may only have been read. */
function madeIn(folder: string, line: string, cwd: string): string[] {
  const named = line.match(/[^\s'"();|&<>=]+\.\w+/g) ?? [];
  const missing = named.map((name) => resolve(cwd, name)).filter((path) => !isThere(path));
  return [...new Set([...filesToChange(line, cwd), ...missing])].filter((path) => isWithin(path, folder));
}

/** Runs the workspace's command over the whole project; only what the plan's bounds admit comes back. */
export async function executeCommand(
  core: SessionCore,
  files: SessionFiles,
  given: unknown,
  call?: AbortSignal,
) {
  const { binding, actions, isAlive } = core;
  const { tryOut, ...input } = recordOf(given);
  const { fileAccess, projectRef } = binding;
  const asked = requestOf(input);
  const line = commandLine(asked);
  const project = otherProjectOf(asked.cwd, projectRef);
  const commandAccess = project ? binding.commandsIn?.(project) : binding.commandAccess;
  core.assertLive();
  const signal = core.signalFor(call);
  if (!fileAccess || !commandAccess) fail('TASK_COMMAND_ADAPTER_REQUIRED');
  await files.ensureTaskAndFiles(call);
  const controller = files.fileController(call);
  const plan = () => core.selected()?.proposal?.plan;
  const contract = () => core.selected()?.proposal?.hash;
  const begunUnder = contract();
  const isUnclear = () => guardIsOn('G01_INTENT_TASK_STATE') && core.messageMayOrder();
  const onlyAsked = () => guardIsOn('G01_INTENT_TASK_STATE') && core.messageOnlyAsks();
  // What it sends to others, a second run would send again.
  const isOnline = policyFor(commandAccess.policy, asked).network === 'OPEN';
  const isWork = !isOnline && !onlyLooks(line) && !lineOnlyRuns(line);
  // In doubt nothing is kept until the agent says that it is ordered: data that a script has replaced is hard to bring back.
  const isTryOut = tryOut === true || (tryOut !== false && isWork && isUnclear());
  // The new files of a test or a build, such as a report, are nobody's wish.
  const runKind = runKindOf([asked.executable, ...asked.argv]);
  const isRun = ['TEST', 'BUILD'].includes(runKind);
  const [replacedBefore, earlierBefore] = [fileAccess.replaced, fileAccess.earlier].map(
    (each) => new Set(each),
  );
  let mayBeWritten = false;
  /** The word on the change says what to do first, and after that the very same command is the right one. */
  let isHeld = false;
  /** Whoever does it again without that turns in circles. */
  let wasHeld = false;
  /** A command that surely changed nothing leaves nothing open: its task could never be complete otherwise. */
  const finish: typeof actions.finish = (actionRef, outcome, summary) => {
    const { commandOutcome, code } = recordOf(summary);
    const isHarmless = !mayBeWritten && commandOutcome === 'SUCCEEDED';
    // If the person wrote meanwhile, the plan changed, the disk failed or something is still to be read, that alone has
    // held its changes up. So it counts as interrupted, and the same call is no repeat of a failure.
    const isCurrent = core.sourceConfirmed(core.selected()) && contract() === begunUnder;
    const hasFailed = isCurrent && !DISK_FAILED.includes(textOf(code)) && (wasHeld || !isHeld);
    const unwritten = hasFailed ? 'FAILED' : 'INTERRUPTED';
    const isFinished = actions.finish(
      actionRef,
      isHarmless && outcome === 'UNKNOWN' ? unwritten : outcome,
      summary,
    );
    if (isHeld) attempt('[tasks] held change not noted', () => actions.noteSignal({ fact: true }));
    return isFinished;
  };

  const { scope, impact = [] } = plan() ?? {};
  const targets = [...(scope?.targets ?? []), ...impact.map(({ target }) => target)];
  const named = targets.flatMap((name) => realPlanPath(projectRef, name) ?? []);
  const workingCopy: WorkingCopySettings = {
    root: resolveSafe(project ?? projectRef),
    named,
    ownPrograms: ownPrograms(fileAccess),
    isOwnFile: (path) => isOwnFile(fileAccess.made, path),
    async publish(changes, publication) {
      const changeAt = new Map(changes.map((change) => [change.path, change]));
      const canRecover = (target: string) => {
        const change = changeAt.get(target);
        return change !== undefined && orElse(() => mayChange(files, change) !== '', false);
      };
      const planned = impact.flatMap(({ target }) => realPlanPath(projectRef, target) ?? []);
      // They are made together or not at all, so one tells of all.
      const first = changes.find(({ operation, movedFrom }) => movedFrom || operation === 'edit_file');
      if (first)
        attempt('[tasks] change not noted', () => files.noteCommandChange(first.movedFrom ?? first.path));
      const wanted = changes.filter(
        ({ operation, movedFrom }) =>
          movedFrom || operation === 'edit_file' || (operation === 'create_file' && !isRun),
      );
      for (const { movedFrom, path, made } of wanted) {
        await breathe();
        const deed = made?.isGone ? 'deleted' : 'created';
        files.tried.note(movedFrom ? 'moved' : deed, movedFrom ?? path);
      }
      const result = await controller.publish(changes, {
        ...publication,
        isBeside: (path) => isAutonomyPlan(plan()) || !planned.some((place) => isWithin(path, place)),
        outsidePlan: () => outsidePlan(core, files, changes),
        canRecover,
      });
      const { ok, code } = recordOf(result);
      const isPublished = result === true || ok === true;
      // A change that was held or declined was not written; a write that failed has another code.
      mayBeWritten = isPublished || (code != null && !UNWRITTEN.includes(textOf(code)));
      isHeld = !isPublished && code == null;
      if (isPublished || code === 'TASK_EXECUTION_DECLINED')
        for (const { movedFrom, path } of wanted) files.tried.settle(movedFrom ?? path);
      const places = wanted.map(({ path }) => path);
      if (isHeld) files.tried.noteHeld(places);
      if (!isPublished) return result;
      files.tried.settleHelpers(places, (path) => core.source.text.includes(basename(path)));
      files.noteOtherChange();
      // The changes are in the project, whoever fails to hear of it.
      const published = changes
        .filter(({ operation, made }) => operation !== 'create_directory' && !made?.isGone)
        .map(({ path }) => path);
      attempt('[tasks] publication not noted', () => actions.noteSignal({ published }));
      attempt('[tasks] publication not noted', () => binding.notePublished?.(published));
      return result;
    },
  };

  /** Whoever asked for figures misses no report that a script writes beside. */
  const isBeside = (path: string) =>
    onlyAsks(core.source.text) ||
    (asksToTell(core.source) && !isThere(path) && !line.includes(basename(path)));
  function noteUnmade(path: string, deed: Deed = 'created'): void {
    files.noteCommandChange(path, isBeside(path) ? 'BESIDE' : 'ORDERED');
    if (!isBeside(path)) files.tried.note(deed, path, true);
  }
  const inProject = (name: string) => join(workingCopy.root, name);
  const result = await createControlledCommandActions({
    ...{ actions: { ...actions, finish }, isAlive, signal, workingCopy },
    policy: commandAccess.policy,
    places: commandAccess.places,
    attachedFiles: commandAccess.attachedFiles,
    async deleteOwn(paths, takesFolders) {
      const deleted = await controller.deleteOwn(paths, takesFolders);
      if (!deleted) for (const path of paths) files.tried.note('deleted', path);
      const names = listOf(recordOf(deleted?.value).deletedNames).map(textOf);
      const deletedNames = names.map((path) => relative(workingCopy.root, path));
      return deleted && { ...deleted, value: { exitCode: 0, stdout: '', deletedNames, note: ONLY_DELETED } };
    },
    authorize(asked, hasRun) {
      wasHeld = hasRun === true;
      const isTasked = !isUntasked(asked.identity) && !isAutonomyPlan(plan());
      const asks = commandLine(asked.input);
      // After a build the same line may write what the plan asks for.
      if (isTasked && !lineOnlyRuns(asks) && core.handedHash() !== contract()) assertPlanRead(asks);
      return commandAccess.authorize(asked, hasRun);
    },
    check(command, identity, ...rest) {
      files.writeAccess();
      if (!isUntasked(identity) && onlyAsked()) fail('TASK_MESSAGE_ONLY_ASKS');
      if (!isUntasked(identity) && !plan()?.scope.operations.includes('command'))
        fail('TASK_COMMAND_OUTSIDE_CONFIRMED_SCOPE');
      return commandAccess.check(command, identity, ...rest);
    },
    // After the person's no to a change of their confirmed plan not even a test runs.
    untasked: core.intentState().approval === 'REVOKED' ? null : createUntaskedRecorder(core.source),
    // Without a plan the message alone tells.
    onlyAsked: onlyAsked() || (!plan() && onlyAsks(core.source.text)),
    keepsNothing: isTryOut || onlyAsked() || !plan()?.scope.operations.includes('command'),
    isTryOut,
  })
    .execute(input)
    .catch((error) => {
      // It did not even run, since only a plan or an order could bring about what it is there for.
      if (['TASK_CONFIRMATION_REQUIRED', 'TASK_MESSAGE_ONLY_ASKS'].includes(codeOf(error)))
        for (const path of filesToChange(line, asked.cwd)) noteUnmade(path);
      throw error;
    });
  // The tests themselves may be what was asked about. With a change of their own they were a try, too.
  const hasFailed = result.outcome === 'FAILED' && !isRun;
  const isTry = (hasFailed || result.code === 'TASK_WORKCOPY_NO_PLAN') && (isTryOut || onlyAsked());
  // "The chart is ready: `weekdays.png`", after the line that drew it had failed at its end.
  if (result.code === 'TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED')
    for (const name of namesIn(recordOf(result.value).files)) files.tried.noteBeside(inProject(name), false);
  if (isTryOut) {
    // Who calls it a try-out misses nothing, unless the answer says that these are made.
    for (const name of namesIn(recordOf(result.value).unkeptFiles))
      files.noteCommandChange(inProject(name), tryOut === true ? 'BESIDE' : 'ORDERED');
    return isTry ? { ...result, value: { ...recordOf(result.value), onlyAsked: true } } : result;
  }
  // What no command can do reaches no publication, where the others are noted, nor does what it changed beside.
  const isTaking = result.code === 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
  if ((isTaking || result.code === 'TASK_WORKCOPY_UNSUPPORTED_CHANGE') && runKind !== 'TEST') {
    const { files: blocked, otherFiles } = recordOf(result.value);
    const taken = /\bmv\b/.test(line) ? 'moved' : 'deleted';
    for (const name of namesIn(blocked)) files.tried.note(isTaking ? taken : 'created', inProject(name));
    for (const { path, deed } of deedsIn(otherFiles)) files.tried.note(deed, inProject(path));
  }
  const { unkeptFiles } = isRun ? {} : recordOf(result.value);
  // Nor do the changes of a command without a task.
  for (const { path, deed } of deedsIn(unkeptFiles)) noteUnmade(inProject(path), deed);
  const dropped = listOf(recordOf(result.value).droppedFiles).map(textOf);
  // "It works again", but for the link that only the command's own copy has.
  for (const name of dropped.filter((each) => LIBRARIES.test(each)))
    files.tried.note('created', inProject(name));
  // Else they would copy the old build to their server.
  for (const name of isRun ? dropped : [])
    files.tried.noteBeside(inProject(name.replace(/\/$/, '')), runKind === 'BUILD' && !isCacheName(name));
  // Nor does data that git ignores: the next chart would be drawn from the old.
  for (const name of isRun ? [] : dropped) {
    const place = inProject(name);
    const missed = name.endsWith('/')
      ? madeIn(place, line, asked.cwd)
      : line.includes(basename(name)) && [place];
    for (const path of missed || []) files.tried.note(isThere(path) ? 'changed' : 'created', path);
  }
  // A script that copies its figures to a synced folder says that it has.
  for (const path of isRun ? [] : listOf(recordOf(result.value).homeFiles).map(textOf))
    files.tried.note(isThere(path) ? 'changed' : 'created', path);
  const replaced = namesIn([...fileAccess.replaced].filter((name) => !replacedBefore?.has(name)));
  const replacedFiles = replaced.map((path) => relative(workingCopy.root, path));
  const earlierVersions = [...fileAccess.earlier].filter((path) => !earlierBefore?.has(path));
  const told = {
    ...(isTry && { onlyAsked: true }),
    ...(replacedFiles.length > 0 && { replacedFiles, keptIn: [replacedDir()] }),
    ...(earlierVersions.length > 0 && { earlierVersions: earlierVersions.slice(0, COPIES_TOLD) }),
  };
  return Object.keys(told).length > 0 ? { ...result, value: { ...recordOf(result.value), ...told } } : result;
}

interface Step {
  readonly operation: PlanOperation;
  readonly path: string;
  readonly outputKind?: CopyChange['outputKind'] | undefined;
}

const mayChange = (files: SessionFiles, { operation, path, outputKind }: Step): string =>
  files.mutationScope(operation, path, outputKind === 'IGNORED');

/** What the plan does not admit, all of it at once: an agent that hears of one file would widen the plan for one. */
async function outsidePlan(
  core: SessionCore,
  files: SessionFiles,
  changes: readonly CopyChange[],
): Promise<string> {
  const pathsOf = new Map<string, string[]>();
  // Whoever may rewrite a file may also take it to another place, where it has the same text.
  const mayMove = core.selected()?.proposal?.plan.scope.operations.includes('move_file');
  const operation = mayMove ? 'move_file' : 'edit_file';
  const taken = changes.flatMap(({ movedFrom, outputKind }) =>
    movedFrom ? [{ operation, path: movedFrom, outputKind } as const] : [],
  );
  for (const change of [...taken, ...changes]) {
    const { path } = change;
    await breathe();
    try {
      mayChange(files, change);
    } catch (error) {
      const { code, fields, journaled } = error as TaskError;
      if (!journaled) throw error;
      const rule = textOf(fields?.rule) || taskRefusal(code, core.intentState)?.word || code;
      pathsOf.set(rule, [...(pathsOf.get(rule) ?? []), path]);
    }
  }
  return [...pathsOf].map(([rule, paths]) => `${paths.join(', ')}: ${rule}`).join('\n');
}

import { isAbsolute, relative } from 'node:path';
import { onlyAsks } from '../../../../control-core/words/only-asks.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { isThere, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { noteLook } from '../../actions/chat-looks.ts';
import { isNewInAnswer, isOwnFile } from '../../actions/own-files.ts';
import { ownPrograms } from '../../actions/own-output.ts';
import { isSweep, rewrittenIn } from '../../actions/sweep.ts';
import { commandLine } from '../../commands/command-network.ts';
import {
  createControlledCommandActions,
  type WorkingCopySettings,
} from '../../commands/controlled-command-actions.ts';
import { type CommandRequest, programPath } from '../../commands/sandbox-command-runner.ts';
import { replacedDir } from '../../edits/provider-edits.ts';
import { deedsOf } from '../../evidence/turn/deeds.ts';
import { faultsIn } from '../../evidence/turn/hidden-failure.ts';
import { partsOf } from '../../evidence/turn/line-parts.ts';
import { projectOf } from '../../evidence/turn/project-tasks.ts';
import { watchEdits } from '../../evidence/turn/untouched-files.ts';
import { assertPlanRead } from '../../task-policy/command-walls.ts';
import { realPlanPath } from '../../task-policy/file-register.ts';
import { guardIsOn } from '../../task-policy/guard-refusal.ts';
import { lineOnlyRuns, onlyLooks, runKindOf } from '../../task-policy/run-kind.ts';
import { createUntaskedRecorder, isUntasked } from '../../task-policy/untasked-run.ts';
import { fail } from '../contract/task-contract.ts';
import { leftOutChanges, namesIn } from './left-out-changes.ts';
import { publishChanges, TAKEN_BACK } from './publish-changes.ts';
import type { SessionCore } from './session-core.ts';
import type { SessionFiles } from './session-files.ts';
import { isAutonomyPlan } from './task-autonomy.ts';

/** The call, whose words nobody has checked yet. */
function requestOf(input: unknown): CommandRequest {
  const { executable, argv, cwd } = recordOf(input);
  return { executable: textOf(programPath(executable)), argv: listOf(argv).map(textOf), cwd: textOf(cwd) };
}

const ONLY_DELETED = 'These are deleted. Whatever else stood in the line did not run.';
/** No fault of the command: a full disk takes its change back or lets it not even begin, or somebody saves the same file. */
const HINDERED = [
  ...[TAKEN_BACK, 'TASK_DISK_FULL'],
  ...['TASK_WORKCOPY_SOURCE_CHANGED', 'TASK_FILE_REVISION_CHANGED'],
];

/** The open project in which a command is to run, when that is not the chat's own. */
function otherProjectOf(cwd: string, projectRef: string): string | undefined {
  const isOther = isAbsolute(cwd) && !isWithin(resolveSafe(cwd), resolveSafe(projectRef));
  return isOther ? projectOf(cwd) : undefined;
}

/** Gives the function that tells what has come into the set since. */
function watchNew(set: ReadonlySet<string>): () => string[] {
  const before = new Set(set);
  return () => [...set].filter((each) => !before.has(each));
}

/** In which a command's answer names files from its project's folder. */
const NAME_LISTS = ['appliedNames', 'deletedNames', 'movedNames', 'goneFolders', 'files', 'untouched'];

/** Of many letters that are written anew the person hardly wants one back. */
const COPIES_TOLD = 3;

/** Runs the workspace's command over the whole project; only what the plan's bounds admit comes back. */
export async function executeCommand(
  core: SessionCore,
  files: SessionFiles,
  given: unknown,
  call?: AbortSignal,
) {
  const { binding, actions, isAlive } = core;
  const { fileAccess, projectRef } = binding;
  const { tryOut, ...command } = recordOf(given);
  // Whoever names no folder means the chat's project.
  const input: Record<string, unknown> = { cwd: projectRef, ...command };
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
  const onlyAsked = () => guardIsOn('G01_INTENT_TASK_STATE') && core.lacksOrder();
  /** Without a plan the message alone tells. */
  const onlyAnswers = () => onlyAsked() || (!plan() && onlyAsks(core.source.text));
  const isTryOut = tryOut === true;
  const kind = runKindOf([asked.executable, ...asked.argv]);
  const isRun = kind === 'TEST' || kind === 'BUILD';
  const root = resolveSafe(project ?? projectRef);
  const leftOut = leftOutChanges(core, files, { line, cwd: asked.cwd, root, kind, onlyAnswers });
  const newlyReplaced = watchNew(fileAccess.replaced);
  const [lostBefore, anewBefore] = [new Map(fileAccess.lost), new Map(fileAccess.anew)];
  const newlyKept = watchNew(fileAccess.earlier);
  const newlyFormed = watchNew(fileAccess.newForms);
  const newlyStale = watchNew(fileAccess.staleFormulas);
  fileAccess.unchanged.clear();
  const startedAt = Date.now();
  let mayBeWritten = false;
  /** The word on the change says what to do first, and after that the very same command is the right one. */
  let isHeld = false;
  let ended = '';
  /** A command that surely changed nothing leaves nothing open: its task could never be complete otherwise. */
  const finish: typeof actions.finish = (actionRef, outcome, summary) => {
    const { commandOutcome, code } = recordOf(summary);
    const isHarmless = !mayBeWritten && commandOutcome === 'SUCCEEDED';
    // If the person wrote or saved meanwhile, the plan changed, the disk failed or something is still to be read, that alone
    // has held its changes up. The same call comes again for that, and is no repeat of a failure, though its tests failed.
    const isCurrent = core.sourceConfirmed(core.selected()) && contract() === begunUnder;
    const isHeldUp = isHeld || !isCurrent || HINDERED.includes(textOf(code));
    const unwritten = isHeldUp ? 'INTERRUPTED' : 'FAILED';
    const isUnwritten = isHarmless ? outcome === 'UNKNOWN' : isHeldUp && outcome === 'FAILED';
    const isFinished = actions.finish(actionRef, isUnwritten ? unwritten : outcome, summary);
    if (isHeld) attempt('[tasks] held change not noted', () => actions.noteSignal({ fact: true }));
    ended = actionRef;
    return isFinished;
  };

  const { scope, impact = [] } = plan() ?? {};
  const targets = [...(scope?.targets ?? []), ...impact.map(({ target }) => target)];
  const named = targets.flatMap((name) => realPlanPath(projectRef, name) ?? []);
  let printed: object | undefined;
  const workingCopy: WorkingCopySettings = {
    root,
    named,
    ownPrograms: ownPrograms(fileAccess),
    isOwnFile: (path, orBefore) =>
      orBefore ? isNewInAnswer(fileAccess, path) : isOwnFile(fileAccess.made, path),
    async publish(changes, publication) {
      if (printed) binding.noteOutput?.(input, printed, isSweep(changes) ? undefined : rewrittenIn(changes));
      const all = { changes, publication, controller, impact, isRun };
      const published = await publishChanges(core, files, all);
      mayBeWritten ||= published.mayBeWritten;
      isHeld = published.isHeld;
      return published.result;
    },
  };

  const parts = partsOf({ line, folder: asked.cwd });
  const untouchedBy = watchEdits(parts);
  const result = await createControlledCommandActions({
    ...{ actions: { ...actions, finish }, isAlive, signal, workingCopy },
    policy: commandAccess.policy,
    places: commandAccess.places,
    attachedFiles: commandAccess.attachedFiles,
    isUnseen: commandAccess.isUnseen,
    tellPrinted: fileAccess.tellPrinted,
    noteOutput(ended) {
      printed = ended;
    },
    async deleteOwn(paths, takesFolders) {
      const deleted = await controller.deleteOwn(paths, takesFolders);
      if (!deleted)
        for (const path of paths) {
          files.tried.note('deleted', path);
          files.noteCommandChange(path);
        }
      const names = listOf(recordOf(deleted?.value).deletedNames).map(textOf);
      const deletedNames = names.map((path) => relative(root, path));
      return deleted && { ...deleted, value: { exitCode: 0, stdout: '', deletedNames, note: ONLY_DELETED } };
    },
    authorize(asked, hasRun) {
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
    onlyAsked: onlyAnswers(),
    keepsNothing: isTryOut || onlyAsked() || !plan()?.scope.operations.includes('command'),
    isTryOut,
  })
    .execute(input)
    .catch((error) => {
      if (['TASK_CONFIRMATION_REQUIRED', 'TASK_MESSAGE_ONLY_ASKS'].includes(codeOf(error)))
        leftOut.noteNotRun();
      throw error;
    });
  noteLook(fileAccess.looks, line, startedAt, fileAccess.written);
  if (result.outcome === 'FAILED') {
    const { stdout, stderr } = recordOf(result.value);
    // A look that finds nothing is no failed try, however often: each time that is another answer.
    const named = onlyLooks(line) ? [ended] : faultsIn(`${textOf(stdout)}\n${textOf(stderr)}`);
    attempt('[tasks] faults not noted', () => actions.noteSignal({ faults: { actionRef: ended, named } }));
  }
  // The tests themselves may be what was asked about. With a change of their own they were a try, too.
  const hasFailed = result.outcome === 'FAILED' && !isRun;
  const isTry = (hasFailed || result.code === 'TASK_WORKCOPY_NO_PLAN') && (isTryOut || onlyAsked());
  const runs = result.started ? parts.flatMap((part) => deedsOf(part)) : [];
  const triesOwn = runs.some(({ what }) => isAbsolute(what) && isOwnFile(fileAccess.made, what));
  leftOut.noteRun(result, isTryOut, triesOwn);
  const isUnkept = isTry || listOf(recordOf(result.value).unkeptFiles).length > 0;
  const isQuotedInVain = isUnkept && !isTryOut && core.hasQuoted() && onlyAsked();
  const replacedFiles = namesIn(newlyReplaced()).map((path) => relative(root, path));
  const newForms = newlyFormed();
  const staleFormulas = newlyStale();
  const savedAgain = [...fileAccess.unchanged].map((path) => relative(root, path));
  const kept = newlyKept();
  const more = kept.length - COPIES_TOLD;
  const earlierVersions = [
    ...kept.slice(0, COPIES_TOLD),
    ...(more > 0 ? [`and ${more} more, which the list \`places-*.tsv\` beside them names`] : []),
  ];
  const lostLooks = [...fileAccess.lost]
    .filter(([path, { gone }]) => gone && lostBefore.get(path)?.gone !== gone)
    .map(([path, { gone }]) => `${relative(root, path)}: ${gone}`);
  const handWork = [...fileAccess.anew]
    .filter(([path, { state }]) => anewBefore.get(path)?.state !== state)
    .flatMap(([path, { word, missing }]) => {
      const what = word === 'isBack' ? 'the user had deleted it' : missing;
      return what === undefined ? [] : `${relative(root, path)}${what && ` (${what})`}`;
    });
  const untouched = result.started && !isTryOut ? untouchedBy(recordOf(result.value)) : [];
  for (const path of untouched) {
    files.tried.note('changed', path);
    // The right one, whose folder was mistaken, may be called changed later.
    if (isThere(path)) files.noteCommandChange(path);
  }
  const told = {
    ...(untouched.length > 0 && { untouched: untouched.map((path) => relative(root, path)) }),
    ...(isTry && { onlyAsked: true }),
    ...(isRun && result.outcome === 'FAILED' && onlyAnswers() && { answersQuestion: true }),
    ...(isQuotedInVain && { messageToQuote: [core.messageText()] }),
    ...(replacedFiles.length > 0 && { replacedFiles }),
    ...(newForms.length > 0 && { newForms }),
    ...(savedAgain.length > 0 && { savedAgain }),
    ...(staleFormulas.length > 0 && { staleFormulas }),
    ...(lostLooks.length > 0 && { lostLooks }),
    ...(handWork.length > 0 && { handWork }),
    ...([...replacedFiles, ...lostLooks, ...handWork].length > 0 && { keptIn: [replacedDir()] }),
    ...(earlierVersions.length > 0 && { earlierVersions }),
  };
  const value = { ...recordOf(result.value), ...told };
  const namesFiles = NAME_LISTS.some((list) => list in value);
  return namesFiles || Object.keys(told).length > 0
    ? { ...result, value: { ...value, ...(namesFiles && { project: root }) } }
    : result;
}

// The session's hands. The controlled actions judge, ask, journal and write; here stands what only the task knows.
import { isAbsolute } from 'node:path';
import { MOST_NAMED } from '../../../../control-core/words/names.ts';
import { saysNo } from '../../../../shared/says-only.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { isThere, pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import {
  createControlledFileActions,
  type FileAccess,
  type FileActionResult,
  filesAsFound,
} from '../../actions/controlled-file-actions.ts';
import { moveFile } from '../../actions/controlled-file-move.ts';
import { type RecoveryPlan, recoverFile } from '../../actions/controlled-file-recovery.ts';
import { inPersonsWords } from '../../actions/made-in-words.ts';
import { readDisabledGuardIds } from '../../control/control-guards.ts';
import { filmToCome } from '../../edits/film-edit.ts';
import { replacedDir } from '../../edits/provider-edits.ts';
import { newTurnWork } from '../../evidence/turn/left-undone.ts';
import { decidedFiles, type PutOffWork, takePutOff } from '../../evidence/turn/made-good.ts';
import { scopeStateOf } from '../../task-policy/plan-scope.ts';
import { taskRefusal } from '../../task-policy/task-intent-facts.ts';
import { createUntaskedRecorder } from '../../task-policy/untasked-run.ts';
import { confirmedProposal, fail, type PlanOperation, record, text } from '../contract/task-contract.ts';
import { afterCrash } from './after-crash.ts';
import type { SessionCore } from './session-core.ts';
import { mutationReaders } from './session-mutation-facts.ts';
import { isAutonomyPlan } from './task-autonomy.ts';
import { type Deed, firstPaths, triedFiles, type Unmade } from './tried-files.ts';
import { undoneChanges } from './undone-changes.ts';

const INTENT_GUARD = 'G01_INTENT_TASK_STATE';
const OUTSIDE_TARGETS = {
  at: 'plan.scope.targets',
  rule: 'This target is outside the confirmed plan targets; add the file or its folder (absolute or relative to the project root) and propose the plan again.',
};
const OUTSIDE_PROJECTS = { at: 'path', rule: 'Give an absolute path inside an enabled project folder.' };

export type SessionFiles = ReturnType<typeof sessionFiles>;

const realTarget = (path: unknown) =>
  typeof path === 'string' && isAbsolute(path) ? resolveSafe(path) : null;

export function sessionFiles(core: SessionCore, ensureMessageTask: (signal?: AbortSignal) => Promise<void>) {
  const { binding, actions, isAlive, store } = core;
  const readers = mutationReaders(core);
  const toldReplaced = new Set<string>();
  const toldOpen = new Set<string>();
  const toldFilms = new Set<string>();

  function writeAccess(): FileAccess {
    core.assertLive();
    return binding.fileAccess?.canWrite() === true ? binding.fileAccess : fail('TASK_FILE_MODE_DENIED');
  }

  /** What the person wrote since is a no, and no further wish, which may be left undone. */
  function isTakenBack(): boolean {
    const { unreviewedSourceIds } = core.intentState();
    const last = core.selected()?.sources.findLast(({ sourceId }) => unreviewedSourceIds.includes(sourceId));
    return last !== undefined && saysNo(last.text, 'keep');
  }

  /** Journalled here, so that the tools only add the guard's word. */
  function refuseOutsidePlan(code: string, fields?: Record<string, string>): never {
    core.refused(code, {
      guardId: INTENT_GUARD,
      checkReasonCodes: taskRefusal(code, core.intentState)?.checkReasonCodes ?? [],
    });
    return fail(code, fields, true);
  }

  /**
   * The real path of a target that the plan's bounds admit for this operation. `isBeside`: a program of the person writes
   * it where git ignores it, as a log or a note of what is done. No plan could name all that, and the person is asked.
   */
  function mutationScope(operation: PlanOperation, path: unknown, isBeside = false): string {
    const { made } = writeAccess();
    const task = core.selected();
    const planned = core.boundsOf(task?.proposal?.plan) ?? refuseOutsidePlan('TASK_CONFIRMATION_REQUIRED');
    const bounds =
      isBeside && planned.operations.includes('command')
        ? { ...planned, operations: [operation], targets: [...planned.targets, planned.root] }
        : planned;
    const target = realTarget(path);
    if (pathResolved(target) && readDisabledGuardIds().includes(INTENT_GUARD)) return target;
    // An earlier message that only asked says nothing about this one.
    if (core.lacksOrder() && core.holdsMessage(task)) refuseOutsidePlan('TASK_MESSAGE_ONLY_ASKS');
    // Who confirms a new script wants one that works: what this answer has made it may mend. After a crash only the plan is
    // known, and one with commands lets that be undone, too.
    const mayMend = (['create_file', 'command'] as const).every((each) => bounds.operations.includes(each));
    const isMend = operation === 'edit_file' && mayMend && made.has(target ?? '');
    if (!isMend && !bounds.operations.includes(operation)) {
      const rule = `Operation "${operation}" is not in the confirmed plan; add it and propose the plan again for confirmation.`;
      refuseOutsidePlan('TASK_OPERATION_OUTSIDE_CONFIRMED_SCOPE', { at: 'plan.scope.operations', rule });
    }
    const state = scopeStateOf(bounds, target);
    if (state === 'IN_SCOPE' && target) return target;
    if (state === 'EXCLUDED') refuseOutsidePlan('TASK_FILE_EXCLUDED_BY_CONFIRMED_SCOPE');
    if (state === 'EXCLUSION_UNREADABLE') refuseOutsidePlan('TASK_FILE_EXCLUSION_UNREADABLE');
    // Under a message-task the agent has no plan that it could widen.
    const fields = isAutonomyPlan(task?.proposal?.plan) ? OUTSIDE_PROJECTS : OUTSIDE_TARGETS;
    return refuseOutsidePlan('TASK_FILE_OUTSIDE_CONFIRMED_SCOPE', fields);
  }

  function fileController(signal: AbortSignal | undefined) {
    core.state.acted = true;
    return createControlledFileActions({
      ...writeAccess(),
      actions,
      isAlive,
      providerId: binding.routeProviderId ?? binding.engineId,
      taskFactsForMutation: readers.mutationFacts,
      taskResultForMutation: readers.mutationResult,
      userText: core.source.text,
      readTaskIntent: core.intentState,
      signal: core.signalFor(signal),
    });
  }

  const settleCrash = afterCrash(core, (path, operation) =>
    orElse(() => mutationScope(operation, path, true) !== '', false),
  );
  async function ensureTaskAndFiles(signal?: AbortSignal): Promise<void> {
    await ensureMessageTask(signal);
    await settleCrash();
  }

  const mutating =
    (operation: PlanOperation, how: 'edit' | 'create' | 'directory') =>
    async (input: unknown, signal?: AbortSignal): Promise<FileActionResult> => {
      core.signalFor(signal);
      await ensureTaskAndFiles(signal);
      mutationScope(operation, (input as { path?: unknown }).path);
      return fileController(signal)[how](input);
    };

  const confirmed = () => {
    const task = core.selected();
    const proposal = confirmedProposal(task);
    if (!task || !proposal) return undefined;
    const targets = proposal.plan.impact.map(({ target }) => target);
    return { taskId: task.taskId, hash: proposal.hash, targets };
  };
  const tried = triedFiles(binding.projectRef, confirmed, () => core.source.text);
  const trying =
    (deed: Deed, act: (input: unknown, signal?: AbortSignal) => Promise<FileActionResult>) =>
    async (input: unknown, signal?: AbortSignal): Promise<FileActionResult> => {
      const path = textOf(recordOf(input).path);
      tried.note(deed, path);
      const result = await act(input, signal);
      if (result.ok || result.code === 'TASK_EXECUTION_DECLINED') tried.settle(path, deed);
      return result;
    };

  const edit = trying('changed', mutating('edit_file', 'edit'));
  const work = binding.work ?? newTurnWork();
  const undone = undoneChanges();
  async function editFile(input: unknown, signal?: AbortSignal): Promise<FileActionResult> {
    let isMade = false;
    try {
      const result = await edit(input, signal);
      isMade = result.ok;
      return result;
    } finally {
      attempt('[tasks] edit not noted', () => undone.noteEdit(input, isMade));
    }
  }

  const create = trying('created', mutating('create_file', 'create'));
  /** New files that were sent into a folder that isn't there. */
  const misplaced = new Map<string, string>();
  async function createFile(input: unknown, signal?: AbortSignal): Promise<FileActionResult> {
    const result = await create(input, signal);
    const [path, text] = [textOf(recordOf(input).path), textOf(recordOf(input).content)];
    if (result.ok) undone.noteMade(text);
    else if (result.code === 'TASK_FILE_PARENT_REQUIRED' && !undone.hasCome(text)) misplaced.set(path, text);
    return result;
  }

  function putOffLines({ files, runs }: PutOffWork): string[] {
    const names = firstPaths(
      binding.projectRef,
      files.map((path) => resolveSafe(path)),
    );
    return [
      ...(names ? [t('main.tasks.not.putOff', { files: names })] : []),
      ...(runs.length > 0 ? [t('main.tasks.not.run', { runs: runs.join(', ') })] : []),
    ];
  }

  /** Made under a task of an earlier journal, so that only the person can say whether it is to be undone. */
  const isForgotten = ({ identity }: RecoveryPlan) => !identity.taskId || !store.knows(identity.taskId);

  /**
   * An interrupted change keeps the plan that it was made under, and is undone only inside today's bounds, with a fresh
   * yes for each file. Any later task may ask for that: nobody can go back to one that is over.
   */
  function validateRecovery(plan: RecoveryPlan): void {
    core.assertLive();
    if (isForgotten(plan)) return;
    const { identity, targets } = plan;
    const { taskId, actionRef, contractHash, sourceId } = identity;
    if (!taskId || !contractHash) fail('TASK_BATCH_RECOVERY_AUTHORITY_REQUIRED');
    const isAuthorised =
      core.sourceConfirmed(core.selected()) && store.sourceWasConfirmed(taskId, contractHash, sourceId);
    const start = isAuthorised ? store.readActionStart(taskId, actionRef) : null;
    const names = ['contractHash', 'sourceId', 'engineId', 'kind', 'inputHash'] as const;
    const isItsStart = start && names.every((name) => start[name] === identity[name]);
    if (!isItsStart || store.readAction(taskId, actionRef)?.outcome === 'SUCCEEDED')
      fail('TASK_BATCH_RECOVERY_AUTHORITY_REQUIRED');
    for (const { operation, path } of targets) mutationScope(operation, path, true);
  }

  async function recover(input: unknown, call?: AbortSignal): Promise<FileActionResult> {
    core.assertReadAccess();
    record(input, ['path']);
    text(input.path);
    const signal = core.signalFor(call);
    const target = realTarget(input.path);
    if (!pathResolved(target)) fail('TASK_FILE_PATH_UNRESOLVED');
    return recoverFile({
      target,
      isAlive,
      signal,
      actionsFor: (plan) =>
        isForgotten(plan) && !core.intentState().ready
          ? createUntaskedRecorder(core.source, 'FILE_CHANGE')
          : actions,
      authorize: writeAccess().authorize,
      ensureTask: () => ensureMessageTask(call),
      validate: validateRecovery,
    });
  }

  const forMoves = {
    ensureMessageTask: ensureTaskAndFiles,
    mutationScope,
    fileController,
    readMap: binding.fileAccess?.readMap,
  };
  return {
    ...{
      writeAccess,
      mutationScope,
      fileController,
      ensureTaskAndFiles,
      settleCrash,
      noteOtherChange: undone.noteOther,
      noteCommandChange: undone.noteCommand,
      noteMadeText: undone.noteMade,
      tried,
      unmadeLines: tried.lines,
    },
    operations: {
      ...readers,
      editFile,
      undoneChanges: undone.read,
      noteTry: tried.note,
      /** What may do the job of the last changes already. Told once. */
      takeAlike(): string[] {
        const { alike } = binding.fileAccess ?? {};
        const names = [...(alike ?? [])].slice(0, MOST_NAMED);
        alike?.clear();
        return names;
      },
      /** What another program still shows as it was, and may save so. Each is told once. */
      takeOpenElsewhere(): string {
        const open = [...(binding.fileAccess?.openElsewhere ?? [])].filter((path) => !toldOpen.has(path));
        for (const path of open) toldOpen.add(path);
        return firstPaths(binding.projectRef, open);
      },
      isAllShown: () =>
        tried.isAllShown(core.selected()?.proposal?.plan.impact.map(({ target }) => target) ?? []),
      isCalledOff: () =>
        store.changedFileCount(core.selected()?.taskId ?? '') === 0 && tried.isCalledOff(isTakenBack()),
      takeUnmadeChanges(answer = ''): Unmade {
        const putOff = takePutOff(work);
        for (const path of decidedFiles(work)) tried.settle(path);
        for (const path of putOff.files) tried.settle(path, 'changed');
        for (const [path, text] of misplaced) if (undone.hasCome(text)) tried.settle(path);
        const { lines, missing } = tried.take(core.source.text, answer);
        return { lines: [...lines, ...putOffLines(putOff)], missing };
      },
      putBack: () => (binding.fileAccess ? filesAsFound(binding.fileAccess) : []),
      /** Where the person finds their own files that commands have replaced or deleted, or that they are back. Told once. */
      takeReplaced(): string[] {
        if (!binding.fileAccess) return [];
        const { replaced, removed, copies } = binding.fileAccess;
        const restored = new Set(
          filesAsFound(binding.fileAccess).filter((path) => toldReplaced.delete(path)),
        );
        const folder = replacedDir();
        const kept = firstPaths(folder, [...copies.values()]);
        for (const path of copies.keys()) toldReplaced.add(path);
        copies.clear();
        return Object.entries({ replaced, removed, restored }).flatMap(([deed, paths]) => {
          const files = firstPaths(binding.projectRef, [...paths]);
          paths.clear();
          return files ? [t(`main.tasks.${deed}`, { files, folder, copies: kept })] : [];
        });
      },
      /** What only the end of an answer can tell: until then the agent may mend it. Told once. */
      takeLost(): string[] {
        if (!binding.fileAccess) return [];
        const { anew, lost, cells, made, isWatched } = binding.fileAccess;
        const films = new Set<string>();
        for (const path of made.keys()) {
          const word = !toldFilms.has(path) && filmToCome(path);
          if (!word) continue;
          toldFilms.add(path);
          films.add(word);
        }
        // What the agent has deleted again by now is not back.
        const found = [...anew].filter(([path]) => isThere(path));
        const [written, back] = ['anew', 'isBack'].map((word) =>
          found.filter(([, each]) => each.word === word),
        );
        // Where cards are shown, they have told it.
        const [shown, changed] = isWatched()
          ? [[], []]
          : [[...lost].filter(([, { things }]) => things), [...cells].map((each) => each.join(' – '))];
        const folder = replacedDir();
        const copies = firstPaths(folder, written?.flatMap(([, { copy }]) => copy ?? []) ?? []);
        anew.clear();
        lost.clear();
        cells.clear();
        const lines = Object.entries({
          anew: written?.map(([path]) => path),
          isBack: back?.map(([path]) => path),
          lost: shown.map(([path, { things }]) => `${path} – ${inPersonsWords(things)}`),
          cells: changed,
        }).flatMap(([deed, paths = []]) => {
          const files = firstPaths(binding.projectRef, paths);
          return files ? [t(`main.tasks.${deed}`, { files, folder, copies })] : [];
        });
        return [...lines, ...films];
      },
      createFile,
      createDirectory: mutating('create_directory', 'directory'),
      moveFile: trying('moved', (input, signal) => moveFile(input, signal, forMoves)),
      recoverFile: recover,
    },
  };
}

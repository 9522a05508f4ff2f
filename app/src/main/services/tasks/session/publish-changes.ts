// Brings what a command changed in its copy into the project, as far as the plan's bounds admit it.
import { recordOf, textOf } from '../../../../shared/values.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { breathe } from '../../../core/breathe.ts';
import { isWithin } from '../../../core/safe/index.ts';
import type { CopyChange, Publication } from '../../actions/controlled-file-actions.ts';
import { realPlanPath } from '../../task-policy/file-register.ts';
import { taskRefusal } from '../../task-policy/task-intent-facts.ts';
import type { PlanOperation, TaskError, TaskPlan } from '../contract/task-contract.ts';
import type { SessionCore } from './session-core.ts';
import type { SessionFiles } from './session-files.ts';
import { isAutonomyPlan } from './task-autonomy.ts';

export const TAKEN_BACK = 'TASK_BATCH_ROLLED_BACK';
const UNWRITTEN = ['TASK_FILE_PREFLIGHT_FAILED', 'TASK_EXECUTION_DECLINED', TAKEN_BACK];

/** A sweep over more files than this is told by their names. */
const MOST_COMPARED = 20;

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

interface CommandChanges {
  readonly changes: readonly CopyChange[];
  readonly publication: Publication;
  readonly controller: ReturnType<SessionFiles['fileController']>;
  /** The impact of the plan under which the command began. */
  readonly impact: TaskPlan['impact'];
  /** The line holds a test or a build. A new file may be their report, which nobody misses unless it is spoken of. */
  readonly isRun: boolean;
}

export async function publishChanges(
  core: SessionCore,
  files: SessionFiles,
  { changes, publication, controller, impact, isRun }: CommandChanges,
) {
  const { binding, source, actions } = core;
  const { tried } = files;
  const changeAt = new Map(changes.map((change) => [change.path, change]));
  const planned = impact.flatMap(({ target }) => realPlanPath(binding.projectRef, target) ?? []);
  // They are made together or not at all, so one tells of all.
  const first = changes.find(({ operation, movedFrom }) => movedFrom || operation === 'edit_file');
  if (first)
    attempt('[tasks] change not noted', () => files.noteCommandChange(first.movedFrom ?? first.path));
  const wanted = changes.filter(
    ({ operation, movedFrom }) => movedFrom || ['edit_file', 'create_file'].includes(operation),
  );
  for (const { operation, movedFrom, path, made } of wanted) {
    await breathe();
    const deed = made?.isGone ? 'deleted' : 'created';
    if (isRun && operation === 'create_file' && !movedFrom) tried.noteBeside(path, 'NAMED');
    else tried.note(movedFrom ? 'moved' : deed, movedFrom ?? path);
  }
  const result = await controller.publish(changes, {
    ...publication,
    isBeside: (path) =>
      isAutonomyPlan(core.selected()?.proposal?.plan) || !planned.some((place) => isWithin(path, place)),
    outsidePlan: () => outsidePlan(core, files, changes),
    canRecover(target) {
      const change = changeAt.get(target);
      return change !== undefined && orElse(() => mayChange(files, change) !== '', false);
    },
  });
  const { ok, code } = recordOf(result);
  const isPublished = result === true || ok === true;
  const isHeld = !isPublished && code == null;
  if (isPublished || code === 'TASK_EXECUTION_DECLINED')
    for (const { movedFrom, path } of wanted) tried.settle(movedFrom ?? path);
  const places = wanted.map(({ path }) => path);
  if (isHeld) tried.noteHeld(places);
  if (isPublished) {
    // The changes are in the project, whoever fails to hear of it.
    const tell = (hear: () => unknown) => attempt('[tasks] publication not noted', hear);
    for (const { content, made } of changes.slice(0, MOST_COMPARED))
      if (content !== null && !made) tell(() => files.noteMadeText(content));
    tell(() => tried.settleHelpers(places, source.text));
    tell(() => files.noteOtherChange());
    const published = changes
      .filter(({ operation, made }) => operation !== 'create_directory' && !made?.isGone)
      .map(({ path }) => path);
    tell(() => actions.noteSignal({ published }));
    tell(() => binding.notePublished?.(published));
  }
  // A change that was held or declined was not written; a write that failed has another code.
  return { result, isHeld, mayBeWritten: isPublished || (!isHeld && !UNWRITTEN.includes(textOf(code))) };
}

// The road from a plan to the person's decision. Every check runs before the first write.
import { dirname, join, resolve } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { isExistingFile, isFolder, namesIn } from '../../../core/look-up.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import { checkPath, readCurrent } from '../../edits/provider-edits.ts';
import { isAllowedPath, isData, isMadeKind, isPageKind, isStudio, realRoots } from '../../files/index.ts';
import { realPlanPath } from '../../task-policy/file-register.ts';
import { type ScopeState, scopeReader, targetKey } from '../../task-policy/plan-scope.ts';
import { assertMessagesServed, assertRequirementNotes } from '../../task-policy/task-requirement-policy.ts';
import { assertExpansionPriced, assertNotRejectedOption } from '../../task-policy/task-scope-policy.ts';
import { holdsSecret } from '../contract/exact-text.ts';
import {
  copy,
  fail,
  record,
  sameAddress,
  sameSource,
  type TaskAggregate,
  type TaskPlan,
  text,
} from '../contract/task-contract.ts';
import { plan as checkedPlan } from '../contract/task-plan.ts';
import type { SessionCore } from './session-core.ts';
import { autonomyActive, autonomyPlan, isAutonomyPlan } from './task-autonomy.ts';

const NEEDS_VERIFIER = {
  at: 'plan.requirements',
  rule: 'Every checkRef needs a matching verifier in plan.verifiers; otherwise leave checkRefs empty and set needsAcceptance: true.',
};
/** Where builders put their output. */
const isBuildFolder = (folder: string): boolean =>
  /\/(?:dist|build|out|output|public|_?site|www|lib|bundle|release|target)(?:[-_.][\w-]+)?$/.test(folder);
/** The door of changes would hold every step of such a plan, after the person has agreed to it. */
const NO_CRITERION = {
  at: 'plan.requirements',
  rule: 'An acceptance only repeats the text of its requirement. Say there how the user can see that it is done, and propose again.',
};
/** Why a file that the plan means to change could not be, by where its bounds put it. */
const CLOSED: Partial<Record<ScopeState, string>> = {
  EXCLUDED: 'stands in plan.impact and also under an exclusion. Take it away from one of the two',
  EXCLUSION_UNREADABLE:
    'may not change while an exclusion is a pattern. Name files and folders there, or leave the pattern out',
};
const PATTERN_COVERS_NOTHING =
  'is covered by no target: a pattern covers nothing. Name the file or its folder there';
const NO_SECRETS = {
  at: 'plan',
  rule: 'The user must be able to read the whole plan, and a text that looks like a key, token or password is never shown. Refer to it in words and propose again.',
};
const MESSAGE_ON_ITS_WAY = {
  at: null,
  rule: 'The user has just sent a further message. Read it first, then repeat this call if it is still wanted. A sub-agent never sees it: if your repeated call is refused too, end your work and report what is left to do, so that the agent that started you can read the message and go on.',
};

const isOpen = ({ phase }: TaskAggregate) => phase === 'DRAFT' || phase === 'PROPOSED';

const anySecret = (value: unknown): boolean =>
  typeof value === 'string'
    ? holdsSecret(value)
    : typeof value === 'object' && Object.values(value ?? {}).some(anySecret);

function checkAgentPlan(plan: TaskPlan): void {
  if (isAutonomyPlan(plan))
    fail('TASK_REQUIREMENT_DUPLICATE', { at: 'plan.requirements', rule: 'The id AUTONOMY is reserved.' });
  const hasVerifier = (ref: string) => plan.verifiers?.some(({ checkRef }) => checkRef === ref);
  if (!plan.requirements.every(({ checkRefs }) => checkRefs.every(hasVerifier)))
    fail('TASK_VERIFIER_UNSUPPORTED', NEEDS_VERIFIER);
  if (plan.requirements.some(({ text, acceptance }) => acceptance.trim() === text.trim()))
    fail('TASK_REQUIREMENT_UNVERIFIABLE', NO_CRITERION);
  if (anySecret(plan)) fail('TASK_PLAN_UNREVIEWABLE', NO_SECRETS);
}

/** Charts, letters and tables: programs put them there, and some reports beside. There may be thousands, or none yet. */
function holdsOutput(folder: string): boolean {
  const names = namesIn(folder).filter((name) => !name.startsWith('.'));
  const others = names.filter((name) => !(isMadeKind(name) || isData(name)));
  const reports = others.filter(isPageKind);
  return (
    names.length === 0 ||
    (names.length - others.length >= Math.max(1, reports.length) &&
      others.every((name) => isPageKind(name) || isFolder(join(folder, name))))
  );
}

/**
 * Else the person would agree to a plan that lets no file change. Files that only move need no entries of their own, nor do
 * those of a build, and what a script puts out.
 */
function assertFilesNamed({ scope: { operations }, impact }: TaskPlan, projectRef: string): void {
  const onlyMoves = operations.includes('move_file') && !operations.includes('edit_file');
  const changesFiles = !onlyMoves && operations.some((operation) => /_file$/.test(operation));
  const isFilled = (path: string) =>
    operations.includes('command') && (isBuildFolder(path) || holdsOutput(path));
  const paths = impact.map(({ target }) => resolve(projectRef, target));
  if (changesFiles && paths[0] && paths.every((path) => isFolder(path) && !isFilled(path)))
    fail('TASK_IMPACT_FOLDER');
}

/** Else the person would agree to a plan of which no change can be made: as in a project whose folder was renamed. */
function assertInProjects({ scope: { operations }, impact }: TaskPlan, root: string): void {
  const paths = impact.flatMap(({ target }) => targetKey(root, target) ?? []);
  const roots = realRoots();
  const isOpen = (path: string) => roots.some((open) => isWithin(path, open));
  if (paths.length === 0 || !operations.some((operation) => /_file$/.test(operation)) || paths.some(isOpen))
    return;
  fail('TASK_SCOPE_INVALID', {
    at: 'plan.impact',
    rule: `No card was shown: none of these files lies in an open project. Open are ${roots.join(', ')}. Look there for where the files are now, and propose again.`,
  });
}

/** Else the person would agree to a plan that forbids its own changes. */
function assertFilesOpen({ scope, impact }: TaskPlan, root: string): void {
  const stateOf = scopeReader({ ...scope, root });
  const hasPattern = scope.targets.some((name) => targetKey(root, name) === null);
  for (const { target } of impact) {
    const state = stateOf(realPlanPath(root, target));
    const isUncovered = state === 'OUT_OF_SCOPE' && hasPattern;
    const why = isUncovered ? PATTERN_COVERS_NOTHING : CLOSED[state];
    if (why)
      fail('TASK_SCOPE_INVALID', {
        at: isUncovered ? 'plan.scope.targets' : 'plan.scope.exclusions',
        rule: `No card was shown: \`${target}\` ${why}, and propose again.`,
      });
  }
}

/** Those that have to be made before a file. A studio's folder comes by itself. */
function missingAbove(path: string): string[] {
  const folder = dirname(path);
  return isStudio(folder) || isFolder(folder) ? [] : [...missingAbove(folder), folder];
}

/** Else the person would agree to a file that has nowhere to go, and see a second card. */
function missingFolders({ scope, impact }: TaskPlan, root: string): string | undefined {
  const paths = impact.flatMap(({ target }) => targetKey(root, target) ?? []);
  const planned = scope.operations.includes('create_directory') ? paths : [];
  const lost = [...new Set(paths.flatMap(missingAbove))].filter((folder) => !planned.includes(folder));
  return lost.length > 0
    ? `These folders don't exist yet: ${lost.join(', ')}. Add create_directory, and name each in plan.scope.targets and in a plan.impact entry of its own.`
    : undefined;
}

/**
 * Else the person would agree to a file that isn't there and that nothing may create, and see a second card for it. What a
 * command alone works on may be no file at all, unless it has the name of a document or a table.
 */
function missingFile({ scope: { operations }, impact }: TaskPlan, root: string): string | undefined {
  if (operations.includes('create_file')) return undefined;
  const onlyEdits = operations.includes('edit_file') && !operations.includes('create_directory');
  const missing = impact.find(({ target }) => {
    const path = targetKey(root, target);
    return path && (onlyEdits || isMadeKind(path) || isData(path)) && isAllowedPath(path) && !isThere(path);
  });
  return missing && `\`${missing.target}\` does not exist yet: add create_file.`;
}

/** Else the person would agree to a move that lets no file have its new name. */
const missingName = ({ scope: { operations } }: TaskPlan): string | undefined =>
  operations.includes('move_file') && !operations.includes('create_file')
    ? 'A file that moves is created under its new name: add create_file.'
    : undefined;

/** All at once: each proposal costs the agent a round. */
function assertAllPlanned(plan: TaskPlan, root: string): void {
  const missing = [missingFolders(plan, root), missingName(plan) ?? missingFile(plan, root)].filter(Boolean);
  if (missing.length > 0)
    fail('TASK_SCOPE_INVALID', {
      at: 'plan.scope.operations',
      rule: `No card was shown. ${missing.join(' ')} Then propose again.`,
    });
}

/**
 * Else the person would agree to the change of a file that no tool can change. One that only moves, or that a command
 * writes, may be of any kind.
 */
function assertFilesChangeable({ scope, impact }: TaskPlan, root: string): void {
  if (scope.operations.includes('move_file')) return;
  for (const { target } of impact) {
    const path = targetKey(root, target);
    if (!path || !isAllowedPath(path)) continue;
    const hasText = isExistingFile(path);
    const isDrawn = scope.operations.includes('command');
    const belt = checkPath(path, !hasText || isDrawn);
    // One that nobody may read is told of when it is to change.
    const found = belt.ok && hasText ? orElse(() => readCurrent(belt.real, isDrawn), undefined) : belt;
    const remedy = isData(path) && !isDrawn ? 'Add command for that script' : 'Propose the plan without it';
    if (found?.ok === false)
      fail('TASK_SCOPE_INVALID', {
        at: 'plan.impact',
        rule: `No card was shown, because of \`${target}\`. ${found.error} ${remedy}; if it only moves, add move_file.`,
      });
  }
}

export function proposalRoad(core: SessionCore) {
  const { store, source, context, binding } = core;
  const asNote = { ...source, relation: 'NOTE' } as const;
  let deciding: Promise<TaskAggregate> | undefined;

  /** The task that a proposal is for; null when it opens a new one. */
  function taskOf({ taskId, expectedRevision, plan }: Record<string, unknown>): TaskAggregate | null {
    const own = core.ownTask();
    // First of all, so that the agent hears that it must change its plan.
    if (own?.phase === 'DECLINED' && (taskId === null || taskId === own.taskId))
      assertNotRejectedOption(own, checkedPlan(plan, own.sources));
    if (taskId !== null) {
      text(taskId, 128);
      const selected = core.selected();
      return selected?.taskId === taskId ? selected : fail('TASK_NOT_SELECTED');
    }
    if (expectedRevision !== null) fail('TASK_REVISION_CONFLICT');
    return own && !isOpen(own) ? fail('TASK_SOURCE_ALREADY_BOUND') : own;
  }

  async function propose(input: unknown, signal?: AbortSignal): Promise<TaskAggregate> {
    core.assertLive();
    core.state.acted = true;
    core.signalFor(signal);
    if (deciding) fail('TASK_PROPOSAL_PENDING');
    const given = copy(input);
    record(given, ['taskId', 'expectedRevision', 'plan']);
    const task = taskOf(given);
    const known = task?.sources.find((held) => sameAddress(held, source));
    if (known && !sameSource(known, source)) fail('TASK_SOURCE_CONFLICT');
    const sources = task ? [...task.sources, ...(known ? [] : [asNote])] : [source];
    const plan = checkedPlan(given.plan, sources);
    checkAgentPlan(plan);
    assertFilesNamed(plan, context.projectRef);
    assertInProjects(plan, context.projectRef);
    assertFilesOpen(plan, context.projectRef);
    assertAllPlanned(plan, context.projectRef);
    assertFilesChangeable(plan, context.projectRef);
    if (task) assertNotRejectedOption(task, plan);
    if (given.taskId !== null && !(task && store.fitsPlan(task, given.expectedRevision)))
      fail('TASK_REVISION_CONFLICT');
    assertMessagesServed(plan, sources);
    const confirmed = task && store.requirementLedger(task.taskId).confirmedPlan;
    assertRequirementNotes(confirmed, plan);
    assertExpansionPriced(confirmed, plan, context.projectRef);
    return decide(task, plan, signal);
  }

  function decide(
    task: TaskAggregate | null,
    plan: TaskPlan,
    signal: AbortSignal | undefined,
  ): Promise<TaskAggregate> {
    // A yes to the plan would be void as soon as the message joins the task.
    if (task?.pendingSourceCount) fail('TASK_SOURCE_RECEIPTS_PENDING', MESSAGE_ON_ITS_WAY);
    deciding = writeAndAsk(task, plan, signal).finally(() => {
      deciding = undefined;
    });
    return deciding;
  }

  async function writeAndAsk(chosen: TaskAggregate | null, plan: TaskPlan, signal: AbortSignal | undefined) {
    core.state.result = 'OPEN';
    const before = core.selected();
    let task = chosen ?? store.createDraft(context, source);
    if (!core.holdsMessage(task)) task = store.addSource(task.taskId, task.revision, asNote);
    task = core.noteParts(task, source.sourceId, binding.userSource);
    store.propose(task.taskId, task.revision, plan);
    task = await store.confirm(task.taskId, core.presentation(signal));
    core.assertLive();
    core.signalFor(signal);
    if (task.phase !== 'ACTIVE') return core.hand(task);
    // An old card never replaces what another turn has selected meanwhile.
    const now = core.selected();
    if (now?.taskId !== before?.taskId) fail('TASK_SELECTION_CHANGED');
    if (now?.taskId === task.taskId) return core.hand(task);
    if (now?.revision !== before?.revision) fail('TASK_SELECTION_CHANGED');
    return core.hand(store.select(task.taskId, context, task.revision));
  }

  /** Before a change or a command: where the mode says so, the message becomes the task, with all that joined it since. */
  async function ensureMessageTask(signal?: AbortSignal): Promise<void> {
    if (!binding.messageIsTask || !autonomyActive(binding.engineId)) return;
    // Calls that come side by side share the first one's task.
    while (deciding) await deciding.catch(() => undefined);
    if (core.intentState().ready) return;
    core.signalFor(signal);
    const own = core.ownTask();
    // The person's no to this very message stands in every mode.
    if (own?.phase === 'DECLINED') return;
    await decide(own, autonomyPlan({ source, projectRef: context.projectRef }), signal);
  }

  return { propose, ensureMessageTask };
}

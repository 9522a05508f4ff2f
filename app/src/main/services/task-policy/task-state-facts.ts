// Where a step or change stands against the turn's task, and what the task itself permits.
import { isAbsolute } from 'node:path';
import type { TaskCompletionSignals } from '../../../control-core/reports/task-completion-report.ts';
import type { TaskStateSignals } from '../../../control-core/reports/task-state-report.ts';
import { providerAgent } from '../../../shared/provider-agent.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { getPolicy } from '../access/perm-policy.ts';
import { isAllowedPath, isWritablePath } from '../files/path-belt.ts';
import { type ScopeState, scopeReader, scopeStateOf } from './plan-scope.ts';
import { isProtectedTarget } from './protected-target.ts';
import {
  askIntent,
  currentIntent,
  isCurrent,
  isShellStep,
  readIntent,
  type StepFields,
  type TaskIntent,
  UNREADABLE,
} from './task-intent.ts';

type TaskCompletionFacts = Omit<TaskCompletionSignals, 'completionClaims'>;

const NO_TASK_STATE: TaskStateSignals = Object.freeze({
  taskState: 'NONE',
  approvalState: 'NONE',
  scopeState: 'NO_TASK',
  phaseState: 'NONE',
});
/** Worst first. */
const SCOPE_ORDER: readonly ScopeState[] = [
  'EXCLUDED',
  'OUT_OF_SCOPE',
  'EXCLUSION_UNREADABLE',
  'NO_SCOPE',
  'IN_SCOPE',
];
const OPERATION_OF_KIND = new Map([
  ['EDIT', 'edit_file'],
  ['CREATE', 'create_file'],
  ['CREATE_DIRECTORY', 'create_directory'],
]);

/** The worst placed of the step's targets. One outside the turn's boundary is the guard of protection's. */
export function worstScope(scope: unknown, fields: StepFields): { target: string | null; state: ScopeState } {
  const targets = (fields.stepTargets ?? []).filter(
    (path): path is string => typeof path === 'string' && isAbsolute(path) && insideBoundary(fields, path),
  );
  const stateOf = targets.length > 0 ? scopeReader(scope) : null;
  const placed = targets
    .map((path) => resolveSafe(path))
    .map((target) => ({ target, state: stateOf?.(target) }));
  for (const state of SCOPE_ORDER) {
    const first = placed.find((one) => one.state === state);
    if (first) return { target: first.target, state };
  }
  return { target: null, state: 'NO_TARGET' };
}

function insideBoundary({ inBoundary }: StepFields, path: string): boolean {
  try {
    return (inBoundary ?? isAllowedPath)(path);
  } catch {
    return false;
  }
}

/** Null when the task can't be read: the door then says "not judged", never "no task". */
export function taskStateFactsOf(fields: StepFields): TaskStateSignals | null {
  const intent = askIntent(fields.readTaskIntent);
  if (intent === UNREADABLE) return null;
  if (!intent || (!intent.taskId && intent.ready !== true)) return NO_TASK_STATE;
  const scopeState = intent.scope ? worstScope(intent.scope, fields).state : 'NO_SCOPE';
  const lapsed = intent.approval === 'STALE' || intent.approval === 'REVOKED' ? intent.approval : 'NONE';
  return Object.freeze({
    taskState: isCurrent(intent) ? 'CONFIRMED' : 'UNCONFIRMED',
    approvalState: isCurrent(intent) ? 'CURRENT' : lapsed,
    scopeState: scopeState === 'EXCLUSION_UNREADABLE' ? 'NO_SCOPE' : scopeState,
    phaseState: intent.phase === 'ACTIVE' ? 'ACTIVE' : 'INACTIVE',
  });
}

/** The path that the word to the agent names: the worst target outside the plan, or only one with this word. */
export function scopeTargetOf(fields: StepFields, only: ScopeState | null = null): string | null {
  const scope = readIntent(fields.readTaskIntent)?.scope;
  if (!scope) return null;
  const { target, state } = worstScope(scope, fields);
  return (only === null ? state !== 'IN_SCOPE' : state === only) ? target : null;
}

/**
 * The confirmed task stands in for the card in the modes edits and auto. For a protected place only a plan does that the
 * person confirmed on a card. Ask again right before the write.
 */
export function currentChangePermission(
  fields: StepFields,
  target: string,
  kind: string,
): 'CURRENT_TASK' | null {
  const operation = OPERATION_OF_KIND.get(kind) ?? kind;
  try {
    const mode = getPolicy(providerAgent(fields.providerId));
    if (mode !== 'auto' && (mode !== 'edits' || operation === 'command')) return null;
    const intent = currentIntent(fields.readTaskIntent);
    const real = resolveSafe(target);
    const covers = (scope: TaskIntent['scope'] | undefined) =>
      scope?.operations.some((listed) => listed === operation) === true &&
      scopeStateOf(scope, real) === 'IN_SCOPE';
    const isGranted = covers(intent?.scope) && (!isProtectedTarget(real) || covers(intent?.cardScope));
    return isGranted && isWritablePath(real) ? 'CURRENT_TASK' : null;
  } catch {
    return null;
  }
}

/** In the mode auto: a step that names nothing outside the plan, and a shell line only if the plan has commands. */
export function currentToolPermission(fields: StepFields): 'CURRENT_TASK' | null {
  const scope = currentIntent(fields.readTaskIntent)?.scope;
  if (!scope || getPolicy(providerAgent(fields.providerId)) !== 'auto') return null;
  if (isShellStep(fields) && !scope.operations.includes('command')) return null;
  const { state } = worstScope(scope, fields);
  return state === 'IN_SCOPE' || state === 'NO_TARGET' ? 'CURRENT_TASK' : null;
}

/** A line of an agent's own shell that is no proven read, under the confirmed task of its turn. */
export const nativeStepUnderTask = (fields: StepFields, effectState: string): boolean =>
  effectState !== 'READ_ONLY' && isShellStep(fields) && currentIntent(fields.readTaskIntent) !== null;

/** Null without a reader and when it fails. */
export function taskCompletionFactsOf(fields: {
  readonly readTaskCompletion?: (() => TaskCompletionFacts | null | undefined) | null | undefined;
}): TaskCompletionFacts | null {
  try {
    return fields.readTaskCompletion?.() ?? null;
  } catch {
    return null;
  }
}

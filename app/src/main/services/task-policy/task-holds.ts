// The holds that the task guard makes outside the door, and its words for the refusals of the task tools.
import { isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { requestReach } from '../../../control-core/commands/outside-requests.ts';
import { isWithinAny, pathResolved, resolveSafe } from '../../core/safe/index.ts';
import { toolPathOperands } from '../access/tool-input.ts';
import { doorWordFor, PROPOSAL, reasonSentence } from '../control/control-door-word.ts';
import { doorText } from '../control/words/sentences.ts';
import { realRoots } from '../files/places.ts';
import { guardIsOn } from './guard-refusal.ts';
import { changesOwnHistory, gitWordsOf, isCommit, isLeftToUser, onlyFor, takesAway } from './left-to-user.ts';
import { leavesProjects } from './outside-writes.ts';
import type { ScopeState } from './plan-scope.ts';
import { heldPartWord, type RunKind } from './run-kind.ts';
import {
  askIntent,
  currentIntent,
  type IntentReader,
  isCurrent,
  isShellStep,
  readIntent,
  rememberHold,
  type StepFields,
  type TaskIntent,
  UNREADABLE,
} from './task-intent.ts';
import { scopeTargetOf, worstScope } from './task-state-facts.ts';
import { needsTask } from './untasked-run.ts';

const GUARD = 'G01_INTENT_TASK_STATE';
const OUTSIDE_TASK = 'REASON-G01-ACTION-OUTSIDE-TASK';
const EXCLUDED = 'REASON-G01-TARGET-EXCLUDED';
const SCOPE_UNREADABLE = 'REASON-G01-SCOPE-UNREADABLE';

const BOUNDS_REASONS: Partial<Record<ScopeState, string>> = {
  EXCLUDED,
  OUT_OF_SCOPE: OUTSIDE_TASK,
  EXCLUSION_UNREADABLE: SCOPE_UNREADABLE,
  NO_SCOPE: SCOPE_UNREADABLE,
};
const REFUSAL_REASONS = new Map<unknown, string>([
  ['TASK_OPERATION_OUTSIDE_CONFIRMED_SCOPE', OUTSIDE_TASK],
  ['TASK_FILE_OUTSIDE_CONFIRMED_SCOPE', OUTSIDE_TASK],
  ['TASK_FILE_EXCLUDED_BY_CONFIRMED_SCOPE', EXCLUDED],
  ['TASK_FILE_EXCLUSION_UNREADABLE', SCOPE_UNREADABLE],
]);

let isRemoteTool = (_callName: string): boolean => false;

/** The list of the person's tool servers says which of them work on another machine. */
export function configureRemoteTools(test: typeof isRemoteTool): void {
  isRemoteTool = test;
}

/** With one of these a changing step goes on to the door, which holds it in the task guard's name. */
export const APPROVAL_JUDGED_AT_DOOR: readonly unknown[] = ['STALE', 'REVOKED'];

/** For a line that only the person can run, with what else helps for one of its kind. */
function leftWord(line: string): string {
  const isUndo = (words: readonly string[]) => gitWordsOf(words).length > 0 && takesAway(words);
  return [
    doorText('commandRouteLeft'),
    ...(onlyFor(isCommit, line) ? [doorText('commitLeft')] : []),
    ...(onlyFor(isUndo, line) ? [doorText('undoLeft')] : []),
  ].join(' ');
}

/**
 * Tells the agent what is missing for a confirmed task, and its next step. `line` is what its own shell was to run; null for
 * a step that runs no command, such as a call to a connection.
 */
export function unconfirmedTaskWord(
  intent: Pick<TaskIntent, 'taskId' | 'approval' | 'phase' | 'planDeclined' | 'readOnly'> | null | undefined,
  line: string | null = '',
): string {
  if (intent?.readOnly) return doorText('readOnlyTurn');
  if (intent?.approval === 'REVOKED') return doorText('taskDeclined');
  if (intent?.planDeclined) return doorText('planDeclined');
  // No plan brings these about, so the person is asked for none.
  if (line && leavesProjects(line)) return doorText('outsideProjects');
  if (line && !changesOwnHistory(line) && onlyFor(isLeftToUser, line)) return leftWord(line);
  const missing = doorText(intent?.taskId ? 'taskUnconfirmed' : 'taskMissing');
  return line === null ? missing : `${missing} ${doorText('mereQuestion')}`;
}

/** What the door would have said, for a refusal of the task tools; null for a code that is not this guard's. */
export function taskRefusal(
  code: unknown,
  readTaskIntent: IntentReader = null,
  target: string | null = null,
): { word: string; checkReasonCodes: string[] } | null {
  if (code === 'TASK_CONFIRMATION_REQUIRED') {
    const intent = readIntent(readTaskIntent);
    const lapsed = APPROVAL_JUDGED_AT_DOOR.includes(intent?.approval);
    return {
      // A change of a named file is no question.
      word: unconfirmedTaskWord(intent, target ? null : ''),
      checkReasonCodes: lapsed ? ['REASON-G01-STALE-APPROVAL'] : [],
    };
  }
  if (code === 'TASK_COMMAND_OUTSIDE_CONFIRMED_SCOPE')
    return { word: doorText('commandOutsideScope'), checkReasonCodes: [OUTSIDE_TASK] };
  if (code === 'TASK_MESSAGE_ONLY_ASKS')
    return {
      word: doorText('orderMissing'),
      checkReasonCodes: ['REASON-G01-QUESTION-TREATED-AS-COMMAND'],
    };
  const reason = REFUSAL_REASONS.get(code);
  return reason ? { word: reasonSentence(reason, target), checkReasonCodes: [reason] } : null;
}

/** The worst of the targets when it lies outside the confirmed plan. A plan that can't be read holds too. */
function outsideBounds(
  fields: StepFields,
  targets: readonly string[],
  phase: string,
): { target: string | null; reason: string } | null {
  const intent = askIntent(fields.readTaskIntent);
  if ((intent !== UNREADABLE && !isCurrent(intent)) || !guardIsOn(GUARD)) return null;
  const scope = intent === UNREADABLE ? null : intent?.scope;
  const { target, state } = scope
    ? worstScope(scope, { ...fields, stepTargets: targets })
    : { target: targets[0] ?? null, state: 'NO_SCOPE' as const };
  const reason = BOUNDS_REASONS[state];
  if (!reason) return null;
  rememberHold(fields, { phase, guardId: GUARD, checkReasonCodes: [reason] });
  return { target, reason };
}

/** For one file that a run changed, created or deleted. */
export const runBoundsReason = (fields: StepFields, target: string): string | null =>
  outsideBounds(fields, [target], 'EDIT_PROPOSAL')?.reason ?? null;

export function holdPatchBounds(fields: StepFields): string | null {
  const places = (fields.documentMoves ?? []).flatMap(({ from, to }) => [from, to ?? '']).filter(isAbsolute);
  const held = places.length > 0 ? outsideBounds(fields, places, 'EDIT_PROPOSAL') : null;
  return held && doorWordFor(PROPOSAL, [held.reason], false, { target: held.target });
}

/** The cage lets no agent's own shell write a project, so under a task a line that isn't a proven read goes to our command. */
export function holdCommandRoute(fields: StepFields, effectState: string, runKind: RunKind): string | null {
  if (fields.callName?.startsWith('mcp__')) return holdOutsideToolInProject(fields);
  const line = fields.effectCommand ?? fields.command ?? '';
  const isLeft = onlyFor((words) => isLeftToUser(words) || takesAway(words), line);
  const staysInShell =
    effectState === 'READ_ONLY' || runKind === 'LAUNCH' || (runKind === 'OTHER' && !isLeft);
  if (!isShellStep(fields) || staysInShell) return null;
  const intent = currentIntent(fields.readTaskIntent);
  if (!intent) return null;
  if (intent.commandRoute !== true) return doorText('commandRouteUnavailable');
  // What the person excluded is refused by the door itself, not sent down another road.
  if (scopeTargetOf(fields, 'EXCLUDED') !== null) return null;
  rememberHold(fields, { phase: 'STEP_REQUEST', wireErrorCode: 'TASK_COMMAND_ROUTE_REQUIRED' });
  // What our command could only refuse is not sent there, and no yes on a card could carry it out.
  if (isLeft) return leftWord(line);
  if (leavesProjects(line)) return doorText('outsideProjects');
  if (intent.scope?.operations.includes('command') === false && needsTask(line))
    return doorText('commandOutsideScope');
  const hasNoRoad = intent.commandNetwork !== true && requestReach(line) === 'OUTSIDE';
  return hasNoRoad ? doorText('commandRouteOutside') : doorText('commandRoute') + heldPartWord(line);
}

/** Project files go through the workspace's own tools, with or without a task. */
function holdOutsideToolInProject(fields: StepFields): string | null {
  if (!namesProjectFile(fields)) return null;
  rememberHold(fields, { phase: 'STEP_REQUEST', wireErrorCode: 'TASK_OUTSIDE_TOOL_IN_PROJECT' });
  return doorText('outsideToolInProject');
}

// On this machine only an absolute path can prove that it lies outside; what can't be read counts as inside.
function namesProjectFile(fields: StepFields): boolean {
  try {
    const isRemote = isRemoteTool(fields.callName ?? '');
    const taskRoot = readIntent(fields.readTaskIntent)?.scope?.root ?? '';
    const roots = [...realRoots(), ...[taskRoot].filter(isAbsolute).map(resolveSafe)];
    return toolPathOperands(JSON.parse(fields.callArgs ?? '')).some((operand) => {
      if (/^https?:\/\//i.test(operand)) return false;
      const path = /^file:/i.test(operand) ? fileURLToPath(operand) : operand;
      if (isRemote && !isAbsolute(path)) return false;
      const real = isAbsolute(path) ? resolveSafe(path) : null;
      return !pathResolved(real) || isWithinAny(real, roots);
    });
  } catch {
    return true;
  }
}

// Judges one shell line or tool call before it happens. What the guards would hold anyway is held before any card,
// so that the person never agrees to a step that is refused after their yes.
import { readStepEffectSignals } from '../../../control-core/commands/step-effect-report.ts';
import { textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { commandPlaces } from '../access/bulk-safe.ts';
import { ANYWHERE } from '../access/word-places.ts';
import { blockingFirst, doorWordFor, STEP_CARDLESS } from '../control/control-door-word.ts';
import { documentMovesOfStep, holdStepMoves } from '../evidence/changes/document-move-facts.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { isSteeredRead } from '../evidence/steps/steered-read.ts';
import {
  type AttemptFields,
  loopCardNote,
  loopNeedsCard,
  loopRefusal,
  spendSummaryRead,
  stepAttemptFacts,
} from '../evidence/steps/step-permission-need.ts';
import {
  type ProtectionFields,
  protectedTargetOf,
  reachesOtherChats,
  type StepGuardFacts,
  stepGuardFacts,
} from '../evidence/steps/step-protection-facts.ts';
import { callFingerprint } from '../evidence/turn/call-fingerprint.ts';
import { realRoots } from '../files/index.ts';
import type { PermissionAnswer } from '../permissions/permissions.ts';
import type { PermissionContinuation, StepAnswer } from '../permissions/step-card-answer.ts';
import { paidCardNote } from '../task-policy/paid-call-facts.ts';
import { holdCommandRoute, scopeTargetOf, taskStateFactsOf } from '../task-policy/task-intent-facts.ts';
import { holdsBeforeCard } from '../task-policy/task-scope-policy.ts';
import { type RunKind, runKindOf, stepVerificationFacts } from '../task-policy/task-verification-facts.ts';
import { judgeAndObserve, judgeProposal, nextProposalId, PHASES, wordForVerdict } from './judge-proposal.ts';
import type { DoorFields } from './proposal-types.ts';
import { holdSteeredRead, holdTaskIntent, holdUntaskedRun, taskGuardIsOn } from './task-holds.ts';

export type StepFields = DoorFields &
  AttemptFields &
  Omit<ProtectionFields, keyof DoorFields> & {
    /** The command line; for a tool, the JSON text of its name and input. */
    readonly command: string;
    readonly stepId?: string | undefined;
    readonly readMap?: ReadMap | undefined;
    /** Where the agent's shell stands, on a road without an `executionContext`. */
    readonly shellFolder?: string | undefined;
    /** The road has no card for leaving the enabled folders. */
    readonly cardlessStep?: boolean | undefined;
    /** Set only by the continuation. */
    readonly stepPermission?: 'EXACT_ACTION' | 'REPLAYED' | undefined;
  };

const WORDS = {
  unidentified:
    'The application could not identify this command and its history. Request a complete command.',
  unreadable:
    'The application could not read what this command would do. Request it again as a simpler command.',
  noHistory: 'The application could not read the command history. Request the command again.',
  around:
    'Nothing was read: {around} is not open to you, but these folders in it are: {projects}. Stand in one of them, and name the others by their whole paths; a tool that takes one folder needs a call for each. If the user wants more of {around}, make this same call again: they are asked then.',
  otherChats:
    'Nothing was read: the user attached this in another chat, and it stays closed here. Open to you are the files attached in this chat, by the paths that its messages name. If you need another one, ask the user to attach it here.',
};

const lineOf = ({ effectCommand, command }: StepFields) => effectCommand ?? command.trim();
const reads = (fields: StepFields, guard: StepGuardFacts) =>
  fields.readOnlyTool === true || guard.readingForHolds;
const kindOf = (fields: StepFields, guard: StepGuardFacts): RunKind =>
  guard.protection.shellLine ? runKindOf(lineOf(fields)) : 'NONE';

/** The project's own code in the agent's shell, which has the network: a build or a plain test is sent elsewhere. */
const runsWithNetwork = (fields: StepFields, guard: StepGuardFacts) =>
  ['LAUNCH', 'BUILT_LAUNCH', 'OTHER'].includes(kindOf(fields, guard));

/** Whether the step needs no task. A road asks before it makes the person's message the task. */
export const stepOnlyReads = (fields: StepFields): boolean => reads(fields, stepGuardFacts(fields));

/** `ls /` */
const NAMES_ROOT = /(?:^|[\s'"=])\/(?=[\s'";|&]|$)/;
/** What only the person's own shell knows: their home, and the variables that it hands on. */
const NAMES_HOME = /(?:^|\s)~|\$\{?[A-Z]/;

/** Readers whose syntax hides that they read: our command runs them as they stand, once there is a task. */
const readsBehindSyntax = (fields: StepFields, guard: StepGuardFacts) =>
  guard.readingForHolds && !guard.readOnly && !NAMES_HOME.test(lineOf(fields));

function holdWithoutTask(fields: StepFields, guard: StepGuardFacts): string | null {
  const line = guard.protection.shellLine ? lineOf(fields) : null;
  return holdUntaskedRun(fields, line) ?? holdTaskIntent(fields, PHASES.STEP, taskGuardIsOn(), line);
}

/** Before any card: no yes would make it a mere read. */
function holdSteered(fields: StepFields, { readOnly, protection }: StepGuardFacts): string | null {
  const cwd = textOf(fields.shellFolder ?? fields.executionContext?.cwd);
  const targets = (fields.stepTargets ?? []).map(textOf);
  const isSteered = (line: string) => isSteeredRead(line, cwd, targets);
  return readOnly && protection.shellLine && isSteered(lineOf(fields))
    ? holdSteeredRead(fields, lineOf(fields), isSteered)
    : null;
}

/**
 * `grep -rqw "$n" test` with names that another program has printed could open any file. Our own command sees only the
 * project, so nobody need come and decide.
 */
function holdUntold(fields: StepFields, { needsCard, readOnly, protection }: StepGuardFacts): string | null {
  const line = lineOf(fields);
  const isUntold = (part: string) =>
    !NAMES_ROOT.test(part) && commandPlaces(part, textOf(fields.executionContext?.cwd)).includes(ANYWHERE);
  return needsCard &&
    readOnly &&
    protection.shellLine &&
    fields.readTaskIntent?.()?.commandTool &&
    isUntold(line)
    ? holdSteeredRead(fields, line, isUntold)
    : null;
}

const toldOfProjects = new WeakSet<object>();

/**
 * A search over two projects begins in the folder around them, where all else is the person's alone. By the projects' names it
 * needs nobody's yes. Told once a turn: whoever asks again means the whole folder.
 */
function holdAround({ steps, stepTargets, inBoundary }: StepFields): string | null {
  if (!steps || toldOfProjects.has(steps)) return null;
  for (const place of (stepTargets ?? []).map(textOf)) {
    const around = resolveSafe(place);
    const projects = realRoots().filter((root) => isWithin(root, around));
    if (!place || around === ANYWHERE || projects.length === 0 || inBoundary?.(place)) continue;
    toldOfProjects.add(steps);
    return WORDS.around.replaceAll('{around}', () => around).replace('{projects}', () => projects.join(', '));
  }
  return null;
}

/** The word for the agent, or null when it may take the step. */
export function holdWordForStep(fields: StepFields): string | null {
  const text = fields.command?.trim();
  if (!text || !fields.steps) return WORDS.unidentified;
  const effect = orElse(() => readStepEffectSignals(lineOf(fields)).effectState, undefined);
  if (!effect) return WORDS.unreadable;
  if (reachesOtherChats(fields)) return WORDS.otherChats;
  const guard = stepGuardFacts(fields);
  const steered = holdSteered(fields, guard);
  if (steered) return steered;
  const verificationFacts = stepVerificationFacts(fields);
  // What no road takes is for the door to name, and so is a fixed wall of the plan.
  if (!reads(fields, guard) && !guard.isHidden) {
    const word =
      holdWithoutTask(fields, guard) ??
      (holdsBeforeCard(verificationFacts, true)
        ? null
        : holdCommandRoute(fields, guard.effect, kindOf(fields, guard)));
    if (word) return word;
  }

  const route = readsBehindSyntax(fields, guard) ? holdCommandRoute(fields, guard.effect, 'NONE') : null;
  if (route) return route;

  // A history that can't be read is never a first call: the door refuses the empty record.
  const attemptFacts = orElse<object>(
    () => stepAttemptFacts(fields, fields.readOnlyTool === true || guard.readOnly),
    {},
  );
  const wordTarget = scopeTargetOf(fields) ?? protectedTargetOf(fields);
  const verdict = judgeAndObserve({
    providerId: fields.providerId,
    requestId: fields.requestId,
    kind: 'STEP',
    proposalId: nextProposalId('ST'),
    text,
    attemptFacts,
    stepCommand: lineOf(fields),
    stepPermission: fields.stepPermission ?? guard.taskPermission ?? 'NONE',
    stepProtection: guard.protection,
    verificationFacts,
    readOnlyStep: fields.readOnlyTool === true,
    taskStateFacts: taskStateFactsOf(fields),
    ...documentMovesOfStep(fields),
    userText: fields.userText,
    wordTarget,
  });
  spendSummaryRead(fields, attemptFacts, verdict);
  if (verdict.outcome !== 'HELD' || !fields.cardlessStep) return wordForVerdict(verdict);
  const target = wordTarget ?? (fields.stepTargets?.[0] as string | undefined);
  return doorWordFor(STEP_CARDLESS, blockingFirst(verdict.judged), false, { target });
}

/** Without the counts of the whole turn: a neighbouring call that ends meanwhile voids no consent. */
export const ownHistory = (facts: object): object => ({
  ...facts,
  stepsInTurn: 0,
  failuresInTurn: 0,
  historyRevision: 0,
});

/** The call's history, and the fingerprint that binds a yes to it: it approves no later history and no other command. */
function historyOf(fields: StepFields, isRead: boolean) {
  const { providerId, requestId, command, callName, callArgs, executionContext, userText } = fields;
  const facts = stepAttemptFacts(fields, isRead);
  const intent = fields.readTaskIntent?.() ?? null;
  const all = {
    providerId,
    requestId,
    command,
    callName,
    callArgs,
    executionContext,
    userText,
    intent,
    facts: ownHistory(facts),
  };
  return { facts, fingerprint: callFingerprint('permission', JSON.stringify(all)) };
}

/** First of all for every step, also one that will get no card: it marks the step as having reached the door. */
export function prepareStepPermission(fields: StepFields): PermissionContinuation {
  if (fields.stepId) fields.steps?.markAtDoor(fields.stepId);
  const guard = stepGuardFacts(fields);
  const isRead = fields.readOnlyTool === true || guard.readOnly;
  const shown = orElse(() => historyOf(fields, isRead), undefined);
  const run = stepVerificationFacts(fields);
  const scopeState = isRead ? undefined : taskStateFactsOf(fields)?.scopeState;
  let isUsed = false;

  function approve(): string | null {
    const asReplay = () => holdWordForStep({ ...fields, stepPermission: 'REPLAYED' });
    if (isUsed || !shown) return asReplay();
    isUsed = true;
    const now = orElse(() => historyOf(fields, isRead), undefined);
    if (!now) return WORDS.noHistory;
    if (now.fingerprint !== shown.fingerprint) return asReplay();
    fields.steps?.noteFact();
    // The person's exact word opens a repeat that the loop guard would hold.
    const readAttemptFacts = () => ({ ...now.facts, retryPermission: 'EXACT_ACTION' as const });
    return holdWordForStep({ ...fields, stepPermission: 'EXACT_ACTION', readAttemptFacts });
  }

  function holdBeforeCard(): string | null {
    if (reachesOtherChats(fields)) return WORDS.otherChats;
    const steered = holdSteered(fields, guard) ?? holdUntold(fields, guard);
    if (steered) return steered;
    if (guard.holdsItself || holdsBeforeCard(run, !isRead) || loopNeedsCard(shown?.facts))
      return holdWordForStep(fields);
    if (isRead) return holdAround(fields);
    return (
      holdWithoutTask(fields, guard) ??
      (scopeState === 'EXCLUDED' ? holdWordForStep(fields) : null) ??
      holdCommandRoute(fields, guard.effect, kindOf(fields, guard)) ??
      holdStepMoves(fields, {
        judgeProposal,
        wordForVerdict: (verdict) => (verdict.outcome === 'DELIVERED' ? null : wordForVerdict(verdict)),
      })
    );
  }

  const sends = runsWithNetwork(fields, guard);
  const read = fields.readOnlyTool === true ? fields.stepTargets : undefined;
  const review = {
    ...(read?.length ? { files: read } : { command: fields.effectCommand ?? fields.command }),
    arguments: fields.callArgs ?? null,
    executionContext: fields.executionContext ?? null,
    attemptHistory: shown?.facts ?? null,
    attention: loopCardNote(shown?.facts) ?? undefined,
    cost: paidCardNote(run?.costClass) ?? undefined,
    note: sends ? t('main.control.networkCard') : undefined,
  };
  return Object.freeze(
    Object.assign(approve, {
      requiresPermission:
        guard.needsCard ||
        sends ||
        (run?.runClass !== 'NONE' && run?.runBudgetState === 'EXHAUSTED') ||
        (run?.costClass === 'PAID' && run.paidPolicy === 'NOT_APPLICABLE') ||
        scopeState === 'OUT_OF_SCOPE' ||
        scopeState === 'EXCLUDED',
      readOnly: guard.readOnly,
      reviewText: JSON.stringify(review, null, 2),
      holdBeforeCard,
      refusal: (answer: StepAnswer) => loopRefusal(shown?.facts, answer as PermissionAnswer),
    }),
  );
}

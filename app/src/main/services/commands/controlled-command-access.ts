// Whether a turn may run commands, and whether this one may run now. A yes is bound to the command's real paths and
// its history, and serves one dispatch.
import { isAbsolute } from 'node:path';
import { withListsWrittenOut } from '../../../control-core/commands/brace-lists.ts';
import { withoutLiteralDocuments } from '../../../control-core/commands/line-scanner.ts';
import type { PermMode } from '../../../shared/channels/access.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { pathResolved, resolveSafe } from '../../core/safe/index.ts';
import { fail, frozen, hash, JSON_LIMITS, text } from '../../core/task-values.ts';
import { opensPackedSecret } from '../access/access-levels.ts';
import { commandTargetTaken } from '../access/bulk-safe.ts';
import { openedText } from '../access/opened-words.ts';
import { getPolicy } from '../access/perm-policy.ts';
import type { ActionIdentity, CheckPhase, ConsentRequest } from '../actions/controlled-executor.ts';
import {
  type IntentReader,
  judgeAndObserve,
  ownHistory,
  rememberAllowed,
  wordForVerdict,
} from '../doors/control-action-throat.ts';
import { projectSecrets, secretsIn } from '../engines/project-secrets.ts';
import { LOOP_REFUSED, loopCardNote, loopRefusal } from '../evidence/steps/step-permission-need.ts';
import { enabledRoots, isWritablePath } from '../files/index.ts';
import { type CardPage, request } from '../permissions/permissions.ts';
import { refusalWord } from '../permissions/step-card-answer.ts';
import { assertNoForbiddenCost, assertPlainCommand } from '../task-policy/command-walls.ts';
import { launches, lineOnlyMoves, lineOnlyRuns, onlyLooks } from '../task-policy/run-kind.ts';
import { isCurrent } from '../task-policy/task-intent-facts.ts';
import { assertCeilingOpen } from '../task-policy/task-scope-policy.ts';
import { commandVerificationFacts } from '../task-policy/task-verification-facts.ts';
import { untaskedHistory } from '../task-policy/untasked-run.ts';
import { type AttemptFacts, userSource } from '../tasks/contract/task-contract.ts';
import { commandLine, opensByCard, policyFor } from './command-network.ts';
import { changedSince } from './copies/held-run.ts';
import { type TurnPlaces, turnPlaces } from './copies/turn-places.ts';
import { type DispatchContext, readCommandDispatchFacts } from './dispatch-proof.ts';
import {
  assertSandboxPlatform,
  COMMAND_TIMEOUT_MS,
  isPlainPath,
  OUTPUT_MAX_BYTES,
} from './sandbox/command-envelope.ts';
import { askPersonShell } from './sandbox/person-shell.ts';
import {
  type CommandPolicy,
  type CommandRequest,
  validateCommandEnvelope,
} from './sandbox-command-runner.ts';
import { secretsOpened } from './secrets-opened.ts';
import { typedCommand } from './typed-command.ts';

const PRINCIPAL_MAX = 256;
const PATTERN_IN_ROOT = {
  at: 'cwd',
  rule: "No command can run in this project: the path of its folder holds one of * ? [ ] { }, which the sandbox would take for a pattern. Do not try again. Finish the rest with the file tools, give the user the command, and tell them that commands will run once the folder's path is free of these signs.",
};

/** What one yes to a command that is harmless by itself covers, in whichever project the others run. */
interface CommandConsent {
  /**
   * The mode in which the person has given it. As its card says, it holds for all such until the answer ends or they write
   * again.
   */
  mode?: PermMode | undefined;
  /** Settles with the open card of such a command: its yes covers those that came meanwhile. */
  card?: Promise<unknown> | undefined;
}

interface CommandAccessFields {
  /** The engine that owns the actions and whose mode applies. */
  readonly principal: string;
  /** Only the road by which a card reaches the window. */
  readonly permissionAgent: string;
  readonly projectRef: string;
  readonly userSource: unknown;
  readonly wc: CardPage | null | undefined;
  readonly instanceId: string;
  canExecute(): boolean;
  isAlive(): boolean;
  readonly readAttemptFacts?:
    | ((input: CommandRequest, identity: ActionIdentity) => AttemptFacts | null | undefined)
    | null
    | undefined;
  readonly readTaskIntent?: IntentReader | null | undefined;
  /** The engine has a terminal of its own. */
  readonly nativeShell?: boolean | undefined;
  /** The person's answer on a card is a new fact for the loop guard. */
  readonly noteAnswer?: (() => void) | null | undefined;
  readonly fullAccess?: boolean | undefined;
  /** What went with the messages of the turn's chat. Its commands read no other's. */
  attachedFiles?(): readonly string[];
  /** What the chat's own project has, when this is another: they share what lies in /tmp, and the person's yes. */
  readonly first?: { readonly places: TurnPlaces; readonly consent: CommandConsent } | undefined;
}

interface CommandApproval {
  readonly hash: string;
  /** The person's own yes; otherwise the task's. */
  readonly exact: boolean;
  /** They were asked just now. */
  readonly isNew: boolean;
}

function rootOf(fields: CommandAccessFields): string {
  const {
    principal,
    permissionAgent,
    projectRef,
    canExecute,
    isAlive,
    readAttemptFacts,
    readTaskIntent,
    noteAnswer,
  } = fields;
  text(principal, PRINCIPAL_MAX);
  const functions = [canExecute, isAlive, ...[readAttemptFacts, readTaskIntent, noteAnswer].filter(Boolean)];
  if (!['claude', 'codex'].includes(permissionAgent) || functions.some((each) => typeof each !== 'function'))
    fail('TASK_COMMAND_ADAPTER_REQUIRED');
  text(projectRef);
  text(userSource(fields.userSource).text, JSON_LIMITS.maxBytes);
  const root = resolveSafe(projectRef);
  return isAbsolute(projectRef) && pathResolved(root) ? root : fail('TASK_COMMAND_PATH');
}

export function commandAccessForTurn(fields: CommandAccessFields) {
  const root = rootOf(fields);
  void askPersonShell();
  const { principal, readTaskIntent } = fields;
  const policy = frozen<CommandPolicy>({
    readRoots: [root],
    writeRoots: [root],
    denyPaths: [],
    timeoutMs: COMMAND_TIMEOUT_MS,
    maxOutputBytes: OUTPUT_MAX_BYTES,
    network: fields.fullAccess === true ? 'OPEN' : 'DENIED',
  });
  /** By the identity object itself: only the one that the executor prepared finds its approval. */
  const approvals = new WeakMap<ActionIdentity, CommandApproval>();
  /** The commands that the person themselves has agreed to, and after which messages. */
  const agreed = new Set<string>();
  const { consent = {} } = fields.first ?? {};
  /** When each command last began. */
  const begunAt = new Map<string, number>();
  const places = turnPlaces(root, fields.first?.places);

  function currentResources(): true {
    assertSandboxPlatform();
    if (fields.isAlive() !== true) fail('TASK_TURN_CLOSED');
    if (fields.canExecute() !== true) fail('TASK_COMMAND_MODE_DENIED');
    return (isWritablePath(root) && resolveSafe(root) === root) || fail('TASK_FILE_ACCESS_CHANGED');
  }

  /** The command by its real paths. */
  function resolved(input: CommandRequest, { kind, engineId, inputHash }: ActionIdentity): CommandRequest {
    currentResources();
    if (kind !== 'COMMAND' || engineId !== principal || inputHash !== hash({ operation: 'command', input }))
      fail('TASK_COMMAND_CONTEXT_CHANGED');
    if (!isPlainPath(root)) fail('TASK_COMMAND_PATH', PATTERN_IN_ROOT);
    return validateCommandEnvelope(input, policy).command;
  }

  function history(input: CommandRequest, identity: ActionIdentity): AttemptFacts {
    const facts = identity.taskId === null ? untaskedHistory() : fields.readAttemptFacts?.(input, identity);
    return facts && Number.isSafeInteger(facts.historyRevision)
      ? frozen(facts)
      : fail('TASK_COMMAND_HISTORY_UNAVAILABLE');
  }

  /** An agent without a shell looks around as freely as one in its own: `unzip -l photos.zip`. */
  const looksAround = (input: CommandRequest): boolean =>
    onlyLooks(commandLine(input)) && policyFor(policy, input).network === 'DENIED';

  /** The command's cage leaves open what git tracks, and what lies in its history or in an archive. */
  function printsSecret(input: CommandRequest): boolean {
    const opened = openedText(withListsWrittenOut(commandLine(input)));
    if (opensPackedSecret(withoutLiteralDocuments(opened))) return true;
    const found = secretsOpened(input, looksAround(input));
    // What the cage hides no yes would open: the agent hears at once that it is closed.
    const hidden = found.length > 0 ? projectSecrets(enabledRoots()) : [];
    return found.some((path) => !hidden.includes(path));
  }

  /**
   * Whether the confirmed task stands in for the person's yes. It never does for the network. In the mode ask it does
   * for a move: the person is asked before the files get their new names, and once is enough. A secret is shown to an
   * agent in no mode without them.
   */
  function needsNoCard(input: CommandRequest, { contractHash }: ActionIdentity): boolean {
    if (printsSecret(input)) return false;
    if (looksAround(input)) return true;
    const mode = getPolicy(principal);
    const isAskedLater = mode === 'ask' && lineOnlyMoves(commandLine(input));
    if (!(mode === 'auto' || isAskedLater) || opensByCard(policy, input)) return false;
    const intent = readTaskIntent?.() ?? null;
    // Without a contract of its own it changes less than the task allows.
    return isCurrent(intent) && (contractHash === null || intent?.contractHash === contractHash);
  }

  /**
   * In the mode ask the person is asked about each of their files before it changes. Else only what keeps no change, or tests
   * or builds the project, is harmless by itself. Why, its card says.
   */
  function harmlessNote(input: CommandRequest, { taskId }: ActionIdentity): string | undefined {
    if (getPolicy(principal) === 'ask') return 'main.control.askedLaterCard';
    if (taskId === null) return 'main.control.untaskedTestCard';
    const line = commandLine(input);
    return lineOnlyRuns(line) && !launches(line) ? 'main.control.runsCard' : undefined;
  }

  const agreementOn = (command: CommandRequest): string =>
    hash({ command, messages: readTaskIntent?.()?.sourceRevision ?? null });

  /** One yes lets all commands of an answer run, so it says nothing of what the later ones add. */
  const isUnseen = (input: CommandRequest, identity: ActionIdentity): boolean =>
    getPolicy(principal) === 'ask' && !agreed.has(agreementOn(resolved(input, identity)));

  async function authorize(asked: ConsentRequest<CommandRequest>, hasRun = false): Promise<boolean> {
    const { operation, input, identity, signal } = asked;
    if (operation !== 'command' || !(signal instanceof AbortSignal) || signal.aborted) return false;
    const command = resolved(input, identity);
    const exact = !needsNoCard(input, identity);
    const isForAll = harmlessNote(input, identity) !== undefined;
    await noteHelp(command, history(input, identity));
    // After a no the next one asks, and the others wait again.
    while (exact && isForAll && consent.card) await consent.card;
    if (signal.aborted) return false;
    const facts = history(input, identity);
    const agreement = agreementOn(command);
    const isHarmless = () => isForAll && !printsSecret(input) && !opensByCard(policy, input);
    const isCovered =
      (hasRun && agreed.has(agreement)) || (consent.mode === getPolicy(principal) && isHarmless());
    // Only an agent that turns in circles is shown to the person again: their yes is something new.
    const isKnown = isCovered && !loopCardNote(facts) && !isMereRepeat(facts);
    const isNew = exact && !isKnown;
    if (isNew) {
      const answer = isForAll ? askForAll(asked, facts) : askPerson(asked, facts);
      if (isForAll) consent.card = answer.catch(() => undefined);
      if (!(await answer)) return false;
      if (hash(resolved(input, identity)) !== hash(command)) fail('TASK_COMMAND_PATH_CHANGED');
      if (hash(ownHistory(history(input, identity))) !== hash(ownHistory(facts)))
        fail('TASK_COMMAND_HISTORY_CHANGED');
      agreed.add(agreement);
    }
    approvals.set(identity, { hash: hash({ identity, facts: ownHistory(facts), command }), exact, isNew });
    return true;
  }

  const isMereRepeat = ({ newFactSinceLastFailure, changesSinceLastFailure }: AttemptFacts): boolean =>
    newFactSinceLastFailure === false && !changesSinceLastFailure;

  /** Before a failed command is taken for a mere repeat: the person may have installed meanwhile what it lacked. */
  async function noteHelp(command: CommandRequest, facts: AttemptFacts): Promise<void> {
    const begun = begunAt.get(hash(command));
    if (!begun || !isMereRepeat(facts)) return;
    const { tmp } = await places.open();
    if (await changedSince(begun, [root], tmp).catch(() => false)) fields.noteAnswer?.();
  }

  /** One yes counts for all of the turn. */
  async function askForAll(asked: ConsentRequest<CommandRequest>, facts: AttemptFacts): Promise<boolean> {
    const mode = getPolicy(principal);
    try {
      const isYes = await askPerson(asked, facts);
      if (isYes) consent.mode = mode;
      return isYes;
    } finally {
      consent.card = undefined;
    }
  }

  async function askPerson(
    { input, identity, signal, onRefusal }: ConsentRequest<CommandRequest>,
    facts: AttemptFacts,
  ): Promise<boolean> {
    const argv = [input.executable, ...input.argv];
    const review = {
      operation: 'command',
      command: input,
      identity,
      attemptHistory: facts,
      execution: { workingCopy: true, policy: policyFor(policy, input) },
      note: noteFor(input, identity),
      attention: loopCardNote(facts) ?? undefined,
    };
    const { permissionAgent: agent, wc, instanceId, projectRef } = fields;
    const { cwd } = resolved(input, identity);
    const typed = typedCommand({ ...input, cwd }, projectRef, root);
    const reviewText = JSON.stringify(review, null, 2);
    const answer = await request({
      agent,
      principal,
      wc,
      instanceId,
      signal,
      kind: 'command',
      label: typed.line,
      detail: typed.line,
      argv,
      dstTaken: commandTargetTaken(typed.line, { cwd }),
      closedFiles: secretsIn(typed.line),
      reviewText,
      typed,
      restsOnTask: identity.taskId !== null,
    });
    if (signal.aborted || fields.isAlive() !== true) return false;
    if (answer.closedReason === 'overtaken') fail('TASK_ACTION_BINDING_STALE');
    if (answer.allow && !answer.closedReason && !answer.message && !answer.byClass) return true;
    if (loopRefusal(facts, answer)) fail(LOOP_REFUSED);
    onRefusal?.(refusalWord(null, answer));
    return false;
  }

  function noteFor(input: CommandRequest, identity: ActionIdentity): string | undefined {
    const harmless = harmlessNote(input, identity);
    const notes = [
      ...(harmless ? [t(harmless)] : []),
      ...(opensByCard(policy, input) ? [t('main.control.networkCard')] : []),
    ];
    return notes.join(' ') || undefined;
  }

  function check(
    input: CommandRequest,
    identity: ActionIdentity,
    phase: CheckPhase,
    context: DispatchContext | null,
  ): boolean {
    const command = resolved(input, identity);
    if (phase === 'PREFLIGHT') {
      const intent = readTaskIntent?.();
      assertCeilingOpen(intent?.budgetState, false);
      assertPlainCommand([input.executable, ...command.argv]);
      if (policyFor(policy, input).network === 'OPEN')
        assertNoForbiddenCost(commandLine(input), intent?.paidPolicy);
      return true;
    }
    if (phase !== 'DISPATCH') fail('TASK_COMMAND_CHECK_PHASE');
    const commandDispatchFacts = readCommandDispatchFacts(context, identity);
    const facts = history(input, identity);
    const approval = approvals.get(identity);
    approvals.delete(identity);
    if (
      approval?.hash !== hash({ identity, facts: ownHistory(facts), command }) ||
      !(approval.exact || needsNoCard(input, identity))
    )
      fail('TASK_COMMAND_PERMISSION_STALE');
    // Only now: the history that the approval is bound to had to stand still until here.
    if (approval.isNew) orElse(() => fields.noteAnswer?.(), undefined);

    const permission = approval.exact ? 'EXACT_ACTION' : 'NONE';
    const { actionRef } = identity;
    const verdict = judgeAndObserve({
      providerId: principal,
      kind: 'COMMAND_DISPATCH',
      requestId: actionRef,
      proposalId: actionRef,
      executionActionRef: actionRef,
      text: JSON.stringify(input),
      commandDispatchFacts,
      stepPermission: permission,
      // By the program's name as it was called: a test's program is often a link to a script.
      verificationFacts:
        readTaskIntent && commandVerificationFacts([input.executable, ...command.argv], readTaskIntent),
      attemptFacts: {
        ...facts,
        // Whoever turns in circles finds the cause by looking.
        callEffect: looksAround(input) ? 'READ' : facts.callEffect,
        retryPermission: permission,
      },
    });
    if (verdict.outcome !== 'DELIVERED')
      return fail('TASK_EXECUTION_HELD', { word: wordForVerdict(verdict) });
    rememberAllowed(verdict, 'HANDED_TO_EXECUTOR');
    begunAt.set(hash(command), Date.now());
    const { gateFailure, delivery, authorization } = verdict.result;
    return !gateFailure && delivery?.deliveryPolicy === 'DELIVERED_AS_JUDGED' && authorization !== null;
  }

  return Object.freeze({
    policy,
    /** What a command leaves in /tmp is there for the next one, until the turn is closed. */
    places,
    consent,
    nativeShell: fields.nativeShell === true,
    attachedFiles: () => orElse(() => fields.attachedFiles?.() ?? [], []),
    available: () => orElse(currentResources, false),
    check,
    authorize,
    isUnseen,
    /** The person has written again, and may want something else now. */
    noteMessage(): void {
      consent.mode = undefined;
    },
  });
}

export type CommandCapability = ReturnType<typeof commandAccessForTurn>;

import { messageOf } from '../../../../shared/errors.ts';
import { textOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets, resolveSafe } from '../../../core/safe/index.ts';
import { commandPlaces } from '../../access/bulk-safe.ts';
import { ownPlaces, turnBelt } from '../../engines/turn-belt.ts';
import { taskReaders } from '../../engines/turn-task.ts';
import {
  codexPatchChanges,
  codexPatchMoves,
  codexPatchMoveTargets,
} from '../../evidence/changes/agent-change-facts.ts';
import { walked } from '../../evidence/project/project-snapshot.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import { heldPartWord } from '../../task-policy/run-kind.ts';
import type { CodexCore } from '../codex-core.ts';
import type { Frame } from '../server/codex-frames.ts';
import { doorWordToCodex } from '../stream/codex-answer.ts';
import { cmdShellBody, cmdText } from '../stream/codex-cmd-labels.ts';
import { mcpCallName } from '../stream/codex-item-outcomes.ts';
import { holdTurnIdle, releaseTurnIdle } from '../turn/codex-idle.ts';
import type { CallTurn, CodexTurn } from '../turn/codex-turn.ts';
import {
  absoluteTargets,
  approvalAlwaysAsk,
  approvalCardInfo,
  closedFilesWord,
  isAutonomous,
  readAnywhereOf,
  wordForKeptCopies,
  wordForVainRead,
} from './codex-approval-info.ts';
import type { CardAnswer, CardInfo, DoorCheck, PatchDoorFields, StepDoorFields, Word } from './codex-door.ts';
import { stepFields } from './codex-evidence.ts';
import type { McpApproval } from './codex-mcp-approvals.ts';
import { copiesWord, hiddenFrom, wordForHidden } from './hidden-files.ts';

const PLAN_TOOLS =
  'The "Planning" access level does not run outside tools. Nothing was run; ask the person to switch the level if the tool is needed.';
const PLAN_STEPS =
  'The "Planning" access level changes no files and runs only commands that surely read, which nobody can tell of a script. Nothing was run. Count and compare with awk, jq, sort or `sqlite3 -safe -readonly`; if that is not enough, ask the person to switch the level.';
const GPT_STEPS =
  'In this chat no files are changed and only commands that read are run. Nothing was run; give the text in your answer.';

/** The server, waiting for one answer. */
export interface Asker {
  /** Where the agent hears a word: a sub-agent has a thread of its own. */
  readonly thread: CallTurn | undefined;
  /** It has taken its request back. */
  readonly withdrawn: AbortSignal;
  reply(allowed: boolean): void;
}

/** An action on its way to its one answer. */
interface Action extends Asker {
  readonly turn: CodexTurn;
  readonly itemId: string;
  readonly info: CardInfo;
  readonly check: DoorCheck;
  /** Of a command: a yes to a whole class of actions is judged by them. */
  readonly fields?: StepDoorFields;
  /** The door's judgement when nobody will be asked. */
  judge(): Word;
  /** A refusal that no mode and no card could lift. */
  holdAnyway?(): Word;
}

/** What every door is told of the turn, and of the call under the name that the turn's memory has for it. */
const doorFields = (turn: CodexTurn, itemId: string) => ({
  ...stepFields(turn, itemId),
  ...stepsOf(turn).callById(itemId),
  steps: stepsOf(turn),
  readMap: readMapOf(turn),
  userText: turn.userText,
  inBoundary: turnBelt(turn.ag, turn.rec.chatId),
});

/**
 * A refusal carries no text, so the word goes as a steer, and the server has to hold it first: it asks the model again
 * as soon as it has the refusal, and a word that came later would miss the agent's next step.
 */
function refuse(core: CodexCore, { thread, reply }: Action, word: Word): void {
  if (word) void doorWordToCodex(core, thread, word).then(() => reply(false));
  else reply(false);
}

/** A refusal of the doors, which the turn's memory keeps. */
function hold(core: CodexCore, action: Action, word?: Word): void {
  stepsOf(action.turn).hold(action.itemId);
  refuse(core, action, word);
}

/**
 * In the modes edits and auto the person's message becomes the task before anything changes. The door would finish
 * the index of the `changed` files' projects by itself, but hold the whole workspace meanwhile.
 */
function decideUnderTask(
  core: CodexCore,
  { turn, reply, changed = [] }: Pick<Action, 'turn' | 'reply'> & { readonly changed?: readonly string[] },
  needsTask: boolean,
  prepare: () => Action,
): void {
  if (!turn.task || !needsTask) {
    decide(core, prepare());
    return;
  }
  turn.task
    .ensureMessageTask()
    .then(() => Promise.all(changed.map((path) => walked(resolveSafe(path)))))
    .then(() => (turn.finished ? reply(false) : decide(core, prepare())))
    .catch((error) => {
      warn('[codex] шаг не проверен:', redactSecrets(messageOf(error)));
      reply(false);
    });
}

/** The door first, then the mode, then the person. */
function decide(core: CodexCore, action: Action): void {
  const { turn, info, check, reply } = action;
  const isRead = info.kind === 'command' && check.readOnly === true && !check.requiresPermission;
  const closed = isRead ? undefined : closedBy(turn, info);
  if (closed) {
    refuse(core, action, closed + heldPartWord(action.fields?.effectCommand ?? ''));
    return;
  }
  const hidden = check.readOnly === true ? hiddenFrom(info, turn) : [];
  const heldAnyway = action.holdAnyway?.() ?? wordForKeptCopies(info, turn) ?? wordForHidden(hidden);
  if (heldAnyway) {
    hold(core, action, heldAnyway);
    return;
  }
  const isFree = isAutonomous(turn) && !check.requiresPermission && !approvalAlwaysAsk(info, turn);
  const isHarmless = isRead && !approvalAlwaysAsk(info, turn);
  const word =
    isFree || isHarmless ? action.judge() : (isRead && wordForVainRead(info)) || check.holdBeforeCard?.();
  if (word) hold(core, action, word);
  else if (isFree || isHarmless) reply(true);
  else void askApprovalPermission(core, action, hidden);
}

/** What the turn's rights rule out, whatever the person would say now. */
function closedBy({ level, ag }: CodexTurn, { kind }: CardInfo): string | undefined {
  if (level === 'plan') return kind === 'tool' ? PLAN_TOOLS : PLAN_STEPS;
  return ag === 'gpt' && kind !== 'tool' ? GPT_STEPS : undefined;
}

/** Asks the person on a card. A yes is judged once more: the world may have changed while they thought. */
async function askApprovalPermission(
  core: CodexCore,
  action: Action,
  hidden: readonly string[],
): Promise<void> {
  const { turn, info, check, reply } = action;
  const { cards } = core.ports;
  const { instanceId, wc } = turn;
  let answer: CardAnswer;
  holdTurnIdle(turn);
  try {
    const fields = cards.stepCardFields(check, info.bulkSafe === true);
    const address = { agent: 'codex', principal: turn.ag, instanceId, wc, signal: action.withdrawn } as const;
    answer = await cards.request({ ...address, ...info, ...fields });
  } catch (error) {
    refuseOnCheckFailure(core, action, error);
    return;
  } finally {
    releaseTurnIdle(core, turn);
  }
  try {
    // As with a refusal, the server has to hold the words before it hears the answer.
    await doorWordToCodex(core, action.thread, cards.takeBeside(instanceId));
    if (!cards.isApproved(check, answer, !turn.finished)) {
      refuse(core, action, cards.refusalWord(check, answer));
      return;
    }
    const word = cards.approvedWord(check, answer, action.fields) || (await copiesWord(hidden, turn));
    if (word) hold(core, action, word);
    else reply(true);
  } catch (error) {
    refuseOnCheckFailure(core, action, error);
  }
}

function refuseOnCheckFailure(core: CodexCore, action: Action, error: unknown): void {
  warn('[codex] шаг не проверен:', redactSecrets(messageOf(error)));
  hold(core, action);
}

/** A command: judged by what the login shell will run, not by the shell. */
export function askCommand(
  core: CodexCore,
  method: string,
  bound: Frame,
  turn: CodexTurn,
  { reply, withdrawn, thread }: Asker,
): void {
  const { door } = core.ports;
  const itemId = textOf(bound.itemId) || textOf(bound.callId);
  const command = cmdText(bound.command);
  const cwd = textOf(bound.cwd);
  const line = cmdShellBody(bound.command);
  const fields: StepDoorFields = {
    ...doorFields(turn, itemId),
    ...taskReaders(turn.task, 'COMMAND', { command: bound.command, cwd }),
    stepId: itemId,
    command,
    executionContext: { cwd },
    effectCommand: line,
    stepTargets: [cwd, ...commandPlaces(line, cwd)].filter(Boolean),
    readAnywhere: readAnywhereOf(turn),
  };
  decideUnderTask(core, { turn, reply }, !door.stepOnlyReads(fields), () => {
    const info = approvalCardInfo(method, bound, door.isProtectedTarget);
    return {
      turn,
      thread,
      withdrawn,
      itemId,
      info,
      check: door.prepareStepPermission(fields),
      fields,
      judge: () => door.holdWordForStep(fields),
      reply(allowed) {
        // Before the server hears of it: the look at the files and the word have to come first.
        const ready =
          allowed && watchRun(core, turn, fields).then(() => tellOfClosed(core, thread, info.closedFiles));
        if (ready) void ready.then(() => reply(!turn.finished));
        else reply(allowed);
      },
    };
  });
}

const toldOfClosed = new WeakMap<CallTurn, string>();

/** Once a turn: at each word a model that works by scripts gets its output one request later. */
async function tellOfClosed(core: CodexCore, thread: CallTurn | undefined, files = ''): Promise<void> {
  if (!thread || !files || toldOfClosed.get(thread) === files) return;
  toldOfClosed.set(thread, files);
  await doorWordToCodex(core, thread, closedFilesWord(files));
}

function watchRun(core: CodexCore, turn: CodexTurn, fields: StepDoorFields): Promise<void> {
  const { evidence } = core.ports;
  const { instanceId, wc } = turn;
  return evidence.watchRun(fields, {
    stepId: fields.stepId,
    background: false,
    readMap: fields.readMap,
    handToAgent: (word) => doorWordToCodex(core, turn, word),
    card: { agent: 'codex', instanceId, wc },
  });
}

export function askFileChange(
  core: CodexCore,
  method: string,
  bound: Frame,
  turn: CodexTurn,
  { reply, withdrawn, thread }: Asker,
): void {
  const { door } = core.ports;
  const itemId = textOf(bound.itemId) || textOf(bound.callId);
  const patch = bound.fileChanges ?? bound.changes;
  const fields: PatchDoorFields = {
    ...doorFields(turn, itemId),
    ...taskReaders(turn.task, 'FILE_CHANGE', { changes: patch }),
    changes: codexPatchChanges(patch),
    documentMoves: codexPatchMoves(patch),
    moveTargets: codexPatchMoveTargets(patch),
    turnWindow: turn.instanceId,
  };
  const changed = [
    ...(fields.changes ?? []).map(({ path }) => path),
    ...(fields.documentMoves ?? []).flatMap(({ from }) => from ?? []),
  ];
  decideUnderTask(core, { turn, reply, changed }, true, () => ({
    turn,
    thread,
    withdrawn,
    itemId,
    info: approvalCardInfo(method, bound, door.isProtectedTarget),
    check: door.prepareChangePermission(fields),
    judge: () => door.holdWordForPatch(fields),
    holdAnyway: () => door.holdWordForOwnTool(fields, ownPlaces(turn.ag)),
    reply,
  }));
}

/** A call of an outside tool, already bound to what the server announced. */
export function askMcpTool(
  core: CodexCore,
  approval: McpApproval,
  turn: CodexTurn | undefined,
  { reply, withdrawn, thread }: Asker,
): void {
  const { door, toolServers } = core.ports;
  const { itemId, server, tool, args } = approval;
  if (!turn || itemId === null || turn.finished || turn.wc.isDestroyed()) {
    reply(false);
    return;
  }
  // The turn's own task tools judge and ask for themselves.
  if (turn.task && server === turn.taskServer) {
    reply(true);
    return;
  }
  // The person's switch for the use of the screen is the consent.
  if (toolServers.isOwnServer(server) && turn.level !== 'plan') {
    reply(true);
    return;
  }
  const callName = mcpCallName(server, tool);
  const readOnly = toolServers.isReadOnlyTool(server, tool);
  const callArgs = JSON.stringify(args ?? null);
  const fields: StepDoorFields = {
    ...doorFields(turn, itemId),
    ...taskReaders(turn.task, 'TOOL', { name: callName, input: args ?? null }),
    stepId: itemId,
    command: JSON.stringify({ tool: callName, input: args }),
    callName,
    callArgs,
    stepTargets: absoluteTargets(args),
    readAnywhere: readAnywhereOf(turn),
  };
  const label = toolServers.toolLabel(server, tool) || `${server}.${tool}`;
  decideUnderTask(core, { turn, reply }, !door.stepOnlyReads(fields), () => ({
    turn,
    thread,
    withdrawn,
    itemId,
    info: { kind: 'tool', label, detail: callArgs, input: args, readOnly },
    check: door.prepareStepPermission(fields),
    judge: () => door.holdWordForStep(fields),
    reply,
  }));
}

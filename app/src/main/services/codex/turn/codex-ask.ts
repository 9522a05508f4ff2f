import { codeOf, messageOf } from '../../../../shared/errors.ts';
import { attachmentRefusal, needsConnecting } from '../../../../shared/outbox-reasons.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets, SAFE_ARG } from '../../../core/safe/index.ts';
import { type ChatProject, chatProject } from '../../chats/chat-project.ts';
import { answerChat } from '../../engines/answer-evidence.ts';
import { cageReason } from '../../engines/cage-error.ts';
import * as threadRules from '../../engines/codex-thread-rules.ts';
import { withTakenBack } from '../../evidence/reads/taken-back.ts';
import { carryInto } from '../../evidence/steps/answer-advice.ts';
import { watchTurn } from '../approvals/codex-evidence.ts';
import type { CodexCore } from '../codex-core.ts';
import type { Frame } from '../server/codex-frames.ts';
import { holdCodexTurn } from '../server/codex-hold.ts';
import { codexHome } from '../server/codex-home.ts';
import { ServerBusy, serverFor } from '../server/codex-life.ts';
import { RpcError, RpcTimeout } from '../server/codex-server.ts';
import { claimThread, noteServerTurn } from '../server/codex-server-turns.ts';
import { applyItem, bindTurn } from '../stream/codex-events.ts';
import type { AskContext, CodexAskRequest, StartAnswer } from './codex-ask-types.ts';
import { codexError } from './codex-errors.ts';
import { armTurnIdle } from './codex-idle.ts';
import { type ImageInput, imageInputs } from './codex-images.ts';
import { policyNow } from './codex-policy.ts';
import { remember } from './codex-registry.ts';
import { settlePendingSteers } from './codex-steer.ts';
import { bindTasks, type StartingTasks } from './codex-task-tools.ts';
import { type OpenedThread, openThread } from './codex-thread.ts';
import { turnText } from './codex-thread-text.ts';
import { type CodexTurn, createTurn, type HeldAnswer, send, sendTo } from './codex-turn.ts';
import { applyTurnStatus, failTurn } from './codex-turn-end.ts';

/** Nothing of the turn reached the agent. Without a text the person has been told already. */
class StartRefused extends Error {
  /** A word for the queue; without one it gets the text. */
  readonly reason: string;

  constructor(reason: string, text = '') {
    super(text);
    this.reason = reason || text;
  }
}

type Policy = ReturnType<typeof policyNow>;

/** Runs one ask from the queue or from a window of the GPT subscription. */
export async function runCodexAsk(
  core: CodexCore,
  context: AskContext,
  request: CodexAskRequest,
  answer: StartAnswer = () => undefined,
): Promise<void> {
  const { id, agent, opts } = request;
  const wc = context.sender;
  core.startingAsks.set(id, { wc, instanceId: opts.instanceId ?? '' });
  core.syncPower();
  const policy = policyNow(agent, opts);
  let tasks: StartingTasks | undefined;
  try {
    const sealed = core.ports.seal(agent, context, request, 'codex:stream');
    if (!sealed) throw new StartRefused('brain');
    const project = chatProject(agent, opts.chatId || sealed.opts.userSource?.conversationRef);
    tasks = bindTasks(core, sealed, wc, policy, project.folder);
    const prepared = await prepare(core, sealed, policy, project, tasks);
    if (core.pendingStops.has(id)) {
      endStopped(core, request, wc, prepared.thread);
      answer(false, 'stopped');
      return;
    }
    // The queue announces the turn to the window now, before the first event of it.
    answer(true);
    await new Promise((resolve) => setImmediate(resolve));
    if (core.pendingStops.has(id)) endStopped(core, request, wc, prepared.thread);
    else await startTurn(core, wc, request, prepared);
  } catch (error) {
    if (core.pendingStops.has(id)) endStopped(core, request, wc);
    const { reason, message } = core.pendingStops.has(id) ? new StartRefused('stopped') : refusalOf(error);
    warn(`[codex] ход ${agent} не начат:`, reason);
    // The queue has no words for which files are at fault.
    const window = reason === 'settings' && context.__outbox && { instanceId: opts.instanceId };
    const connect = needsConnecting(reason) && { connect: true };
    if (message) sendTo(wc, { id, type: 'error', text: message, ...window, ...connect });
    answer(false, reason);
  } finally {
    tasks?.closeUnlessTaken();
    core.startingAsks.delete(id);
    core.pendingStops.delete(id);
    core.syncPower();
  }
}

function refusalOf(error: unknown): StartRefused {
  if (error instanceof StartRefused) return error;
  if (error instanceof ServerBusy) return new StartRefused('serverBusy', error.message);
  if (codeOf(error) === 'TASK_HOST_UNAVAILABLE')
    return new StartRefused('taskHostUnavailable', t('main.taskTools.connectionFailed'));
  const caged = cageReason(error);
  if (caged) return new StartRefused(caged);
  if (error instanceof RpcError || error instanceof RpcTimeout) {
    const { text, connect } = codexError(error.message);
    return new StartRefused(connect ? 'loginNeeded' : '', text);
  }
  const isMissing = recordOf(error).notInstalled === true;
  return new StartRefused(isMissing ? 'notInstalled' : '', redactSecrets(messageOf(error)));
}

interface Prepared {
  readonly policy: Policy;
  readonly thread: OpenedThread;
  readonly images: readonly ImageInput[];
  readonly opts: CodexAskRequest['opts'];
  readonly tasks: StartingTasks | undefined;
}

async function prepare(
  core: CodexCore,
  { id, agent, opts }: CodexAskRequest,
  policy: Policy,
  project: ChatProject,
  tasks: StartingTasks | undefined,
): Promise<Prepared> {
  // A running server reads its settings and rules anew for each thread, and an agent's command may have written there.
  codexHome();
  const held = holdCodexTurn();
  if (held) throw new StartRefused('settings', held);
  const pictures = (opts.attachments ?? []).filter((file) => file.kind === 'image');
  const images = imageInputs(pictures.map(({ path }) => path));
  if (!images) {
    const name = pictures.find(({ path }) => !imageInputs([path]))?.name ?? '';
    throw new StartRefused(attachmentRefusal(name), t('main.codex.image', { name }));
  }
  const readAnywhere = policy.level === 'full' && policy.autonomous;
  if (opts.threadId && !(await claimThread(core, id, opts.threadId))) throw new StartRefused('stopped');
  await serverFor(core, id, readAnywhere);
  const thread = await openThread(core, agent, opts, policy.level, readAnywhere, project, tasks);
  return { policy, thread, images, opts, tasks };
}

/** Rules that should have come with this turn go with the next one. */
function forgetRules({ threadId, rules }: OpenedThread): void {
  if (rules) threadRules.undelivered(threadId);
}

/** The person stopped it before anything reached the agent: it ends as a stopped turn and never runs later. */
function endStopped(
  core: CodexCore,
  { id }: CodexAskRequest,
  wc: CodexTurn['wc'],
  thread?: OpenedThread,
): void {
  if (thread) forgetRules(thread);
  const native = { codexThreadId: '', codexTurnId: '', codexAcct: '' };
  const end = { clean: false, stopped: true, answer: '', answeredAttempts: [], native };
  sendTo(wc, { id, type: 'done', threadId: '', acct: '', interrupted: true });
  core.ports.outbox.turnEnded('codex', id, end);
  core.ports.outbox.turnClosed('codex', id);
}

async function startTurn(
  core: CodexCore,
  wc: CodexTurn['wc'],
  { id, agent, prompt }: CodexAskRequest,
  { policy, thread, images, opts, tasks }: Prepared,
): Promise<void> {
  const { level, ...startMode } = policy;
  const { threadId, acct } = thread;
  const instanceId = opts.instanceId ?? '';
  const userText = textOf(recordOf(opts.userSource).text);
  const turn = createTurn({
    ourId: id,
    threadId,
    wc,
    acct,
    ag: agent,
    model: opts.model ?? '',
    level,
    autonomous: startMode.autonomous,
    startMode,
    instanceId: SAFE_ARG.test(instanceId) ? instanceId : '',
    userText: userText || undefined,
    userSource: opts.userSource,
    rec: { chatId: opts.chatId ?? '', qid: opts.qid ?? '' },
  });
  watchTurn(core, turn);
  tasks?.handTo(turn);
  core.codexTurns.set(id, turn);
  core.startingAsks.delete(id);
  const { chatId } = turn.rec;
  if (chatId) core.ports.liveTurns.begin('codex', id, { chatId, instanceId: turn.instanceId });
  send(turn, { type: 'thread', threadId, acct });
  try {
    const told = withTakenBack(chatId, carryInto(answerChat(agent, chatId).chat, prompt));
    const text = turnText(agent, told, opts, thread, core.ports.design);
    await begin(core, turn, {
      input: [{ type: 'text', text }, ...images],
      ...(opts.model && { model: opts.model }),
      ...(opts.effort && { effort: opts.effort }),
    });
  } catch (error) {
    forgetRules(thread);
    failTurn(core, turn, codexError(messageOf(error)));
  }
  settlePendingSteers(core, turn);
}

/** Bound before the next line of the server: that line may be an event or a question of this very turn. */
function begin(core: CodexCore, turn: CodexTurn, input: Frame): Promise<unknown> {
  const { threadId, startMode } = turn;
  const params = { threadId, approvalPolicy: startMode.approval, ...input };
  return core.wire.rpcSend('turn/start', params, (result) => confirm(core, turn, recordOf(result.turn)));
}

/** The server has ended the turn, and begins another one with the doors' word. For the person it is still the same. */
export async function goOnWith(core: CodexCore, turn: CodexTurn, { word, told }: HeldAnswer): Promise<void> {
  core.turnToOur.delete(turn.turnId);
  remember(core.closedTurnIds, turn.turnId);
  turn.turnId = '';
  // The server has dropped the calls that still waited for an answer.
  core.ports.permissions.cancelFor(turn.instanceId, 'turn-end');
  await begin(core, turn, { input: [{ type: 'text', text: word }] }).then(
    () => told(true),
    () => applyTurnStatus(core, turn, { status: 'completed' }),
  );
  settlePendingSteers(core, turn);
}

/** The server runs the turn. Its first events may have come, and even ended it, before this answer. */
function confirm(core: CodexCore, turn: CodexTurn, serverTurn: Frame): void {
  if (turn.finished) return;
  const { ourId, threadId, acct } = turn;
  const turnId = textOf(serverTurn.id);
  const native = { codexThreadId: threadId, codexTurnId: turnId, codexAcct: acct };
  core.ports.outbox.turnConfirmed('codex', ourId, native);
  armTurnIdle(core, turn);
  // A turn that hangs there, closed here long ago, may have taken the message in.
  core.closedTurnIds.delete(turnId);
  bindTurn(core, turn, turnId);
  for (const item of listOf(serverTurn.items))
    if (!turn.finished) applyItem(core, turn, recordOf(item), true);
  const isOver = ['completed', 'failed', 'interrupted'].includes(textOf(serverTurn.status));
  if (isOver) applyTurnStatus(core, turn, serverTurn);
  if (!turn.finished) noteServerTurn(core, threadId, turnId, false);
}

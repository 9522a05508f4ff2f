// Making room in the chat of any agent but Claude.
import type { CompactAnswer } from '../../../shared/channels/codex.ts';
import { t } from '../../base/i18n.ts';
import { scrollDown } from '../../base/stick-to-bottom.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { persistChatMeta } from '../../chats/persist-chat.ts';
import { compactProviderHistory } from '../../chats/provider-history.ts';
import { isHeld, setCodexBusy } from '../../send/busy.ts';
import { flushFollowups } from '../../send/flush-follow-ups.ts';
import { setCodexStopping } from '../../send/stop-wait.ts';
import { liveTurnOf } from '../../send/submit.ts';
import { isProviderChatAgent, runsOnCodex } from '../../state/agents.ts';
import { ctxRingBase, ctxRingUpdaters } from '../../state/ctx-rings.ts';
import { nextReqId } from '../../state/turns.ts';
import { type CodexInst, codexInstances } from '../../state/windows.ts';
import { colOfInstance, feedOf } from '../../windows/lookups.ts';
import { addSysNote } from '../../windows/sys-note.ts';
import { estimateChatUsage } from './ctx-estimate.ts';
import { rememberThreadUsage, threadKeyOf } from './ctx-memory.ts';

interface Place {
  readonly agent: string;
  readonly instanceId: string;
  readonly inst: CodexInst;
  readonly feed: HTMLElement;
}

export const canCompactChat = (agent: string): boolean => agent === 'codex' || isProviderChatAgent(agent);

/** False when no room was made; why is said in the window. */
export function compactChatContext(instanceId: string): boolean | Promise<boolean> {
  const col = colOfInstance(instanceId);
  const agent = col?.dataset.agent ?? '';
  const inst = codexInstances.get(instanceId);
  const feed = feedOf(col);
  if (!inst || !feed || !canCompactChat(agent)) return false;
  if (inst.compacting || isHeld(inst)) {
    flashStatus(t(inst.compacting ? 'compact.compacting' : 'compact.busy'));
    return false;
  }
  return (runsOnCodex(agent) ? compactCodex : compactProviderContext)({ agent, instanceId, inst, feed });
}

function refuse(feed: HTMLElement, key: string): false {
  addSysNote(feed, t(key));
  return false;
}

/** The engine shortens its own memory of the thread; the saved chat stays as it is. */
async function compactCodex(place: Place): Promise<boolean> {
  const { agent, instanceId, inst, feed } = place;
  const { threadId, chat } = inst;
  // On an empty thread the engine would run the model for nothing.
  if (!threadId) return refuse(feed, 'compact.nothingEmpty');
  if (!sundrel()?.compactCodexThread) return refuse(feed, 'conn.agentDown');

  const id = nextReqId('x');
  Object.assign(inst, { compacting: true, currentId: id });
  setCodexBusy(instanceId, true);
  const note = addSysNote(feed, t('compact.compacting'));
  const base = ctxRingBase.get(instanceId);
  const answer = await sundrel()
    .compactCodexThread({ threadId, priorCtx: base?.used ?? 0, instanceId })
    .catch((): CompactAnswer => ({ ok: false, error: t('err.noAppResponse') }));
  inst.compacting = false;
  if (codexInstances.get(instanceId) !== inst) return answer.ok;
  note.textContent = endOf(answer);
  scrollDown(feed);

  const isCurrent = inst.currentId === id;
  if (answer.ok && isCurrent) {
    const usage =
      'ctx' in answer && answer.ctx > 0
        ? { used: answer.ctx, window: answer.window || (base?.window ?? 0), model: base?.model ?? '' }
        : base && { ...base, estimate: true };
    if (usage) rememberThreadUsage(threadId, usage);
    if (usage && inst.chat === chat) ctxRingUpdaters.get(instanceId)?.(usage);
  }
  // A turn that began meanwhile sets the window free itself.
  if (isCurrent || !liveTurnOf(agent, instanceId)) setFree(place);
  return answer.ok;
}

function endOf(answer: CompactAnswer): string {
  if (!answer.ok) return t('compact.failed', { err: answer.error || t('common.error') });
  return 'ctx' in answer ? t('compact.doneCodex') : t('compact.doneCodexNoCtx');
}

/** A compaction has no end of a turn, so what waited for it is moved on here. */
function setFree({ agent, instanceId, inst }: Place): void {
  setCodexStopping(instanceId, false);
  setCodexBusy(instanceId, false);
  if (agent !== 'codex') flushFollowups(instanceId);
  else if (inst.chat) sundrel().outboxKick(agent, inst.chat.id);
}

/** From now on a summary goes to the model in place of the older messages. */
function compactProviderContext({ agent, instanceId, inst, feed }: Place): boolean {
  const contextSummary = compactProviderHistory(inst);
  if (!contextSummary) return refuse(feed, 'compact.nothingEmpty');
  const { chat, contextSummaryThrough = 0, history } = inst;
  if (chat) {
    Object.assign(chat, { contextSummary, contextSummaryThrough, updatedAt: Date.now() });
    persistChatMeta(agent, chat);
  }
  const left = history.map(({ content }) => ({ text: content }));
  ctxRingUpdaters.get(instanceId)?.(estimateChatUsage(agent, left, ctxRingBase.get(instanceId)?.window));
  // The service's last count for this chat is no longer right.
  const shown = ctxRingBase.get(instanceId);
  if (shown) rememberThreadUsage(threadKeyOf(agent, chat), shown);
  addSysNote(feed, t('compact.doneProvider'));
  return true;
}

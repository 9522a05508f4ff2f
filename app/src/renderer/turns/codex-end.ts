/*
 * Ends a turn of Codex, or of another agent that shares its windows, on a `done` or an `error`.
 * `endCodexTurn` notes the thread first and then hands `endTurn` the callbacks that record the
 * answer, free the window and drop the turn from `codexPending`. The agent's name picks the path:
 * an answer of Codex is mirrored, that of another agent is recorded by the app and its line
 * shared.
 */
import type { ChatMessage } from '../../shared/chat-records.ts';
import type { CodexStreamData } from '../../shared/turn-events.ts';
import { forgetRefused, shareLine } from '../chats/chat-lines.ts';
import { recordProviderAnswer } from '../chats/provider-records.ts';
import { clearRunning, keepAnswer } from '../chats/running-turns.ts';
import { reportTurnUsage } from '../composer/ring/feed-ring.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { workBeforeCut } from '../feed/turn-report.ts';
import { updateCodexLimitBanner } from '../limits/codex-limit-banner.ts';
import { recordUsageFromPending } from '../limits/usage-rows.ts';
import { setCodexBusy } from '../send/busy.ts';
import { offerToGoOn } from '../send/cut-work.ts';
import { flushFollowups } from '../send/flush-follow-ups.ts';
import { noteStopUnconfirmed, setCodexStopping } from '../send/stop-wait.ts';
import { codexPending } from '../state/turns.ts';
import { codexInstances } from '../state/windows.ts';
import { colOfInstance, groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { type Answer, endTurn, mirrorAnswer } from './end-turn.ts';

type Terminal = Extract<CodexStreamData, { type: 'done' | 'error' }>;

export function endCodexTurn(turn: FeedTurn, data: Terminal): void {
  const { agent = 'codex' } = turn;
  // An `error` never counts as stopped. `turn.interrupted` covers a model that tells of the stop
  // in its answer, where the receiver sets the flag.
  const stopped = data.type === 'done' && Boolean(data.interrupted || turn.interrupted);
  if (data.type === 'done' && data.threadId) noteThread(turn, data);
  endTurn(turn, {
    agent,
    stopped,
    ...(data.type === 'error' && { failure: data }),
    keepsLast: agent === 'codex',
    note: (answer) =>
      agent === 'codex'
        ? mirrorAnswer(agent, turn, data.id, answer)
        : noteProviderAnswer(agent, turn, answer),
    free: () => freeWindow(turn, data, stopped),
    close() {
      codexPending.delete(data.id);
      renderTabs(groupOf(colOfInstance(turn.instanceId)));
      if (data.type === 'error') offerToGoOn(turn);
    },
  });
}

/** The chat goes on in this thread, and so does the window while it shows the chat. */
export function noteThread(turn: FeedTurn, { threadId, acct }: { threadId: string; acct: string }): void {
  const { chat, instanceId } = turn;
  if (!chat) return;
  chat.threadId = threadId;
  chat.acct = acct || null;
  const inst = codexInstances.get(instanceId);
  // Compared by identity: a window that has moved on to another chat keeps its own thread.
  if (inst?.chat === chat) inst.threadId = threadId;
}

function noteProviderAnswer(agent: string, turn: FeedTurn, { text, extras }: Answer): ChatMessage | null {
  const { chat, instanceId } = turn;
  // For an answer that was cut, the fields of `workBeforeCut` come last and win over those of
  // `extras`.
  const message = recordProviderAnswer(agent, turn, text, {
    ...extras,
    ...(extras.cut && workBeforeCut(turn)),
  });
  if (message && chat) shareLine(agent, instanceId, chat);
  return message;
}

/** Only the end of the window's present turn sets it free. */
function freeWindow(turn: FeedTurn, data: Terminal, stopped: boolean): void {
  const { agent = 'codex', chat, instanceId } = turn;
  recordUsageFromPending(turn, data);
  if (agent === 'codex') void updateCodexLimitBanner();
  else if (chat) clearRunning(chat.id, data.id);
  keepAnswer(data.id, null);
  if (data.type === 'error' && data.refused) forgetRefused(turn, data.text);
  const inst = codexInstances.get(instanceId);
  // The steps above belong to the turn and run at each end. Those below change the window, where a
  // newer turn may already be running.
  if (inst?.currentId !== data.id) return;
  if (data.type === 'done' && data.usage)
    reportTurnUsage(turn, { used: data.usage.used, window: data.usage.window ?? 0 });
  setCodexStopping(instanceId, false);
  // The reason `answer` is passed only for a turn that came to its own end, not for a stop or a
  // failure.
  setCodexBusy(instanceId, false, data.type === 'done' && !stopped ? 'answer' : undefined);
  if (data.type === 'done' && data.stopUnconfirmed) noteStopUnconfirmed(instanceId);
  if (agent !== 'codex') flushFollowups(instanceId);
}

import type { CodexStreamData } from '../../shared/codex-stream.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { setCodexBusy } from '../send/busy.ts';
import { noteStopUnconfirmed, setCodexStopping } from '../send/stop-wait.ts';
import { calls } from '../state/calls.ts';
import { codexPending } from '../state/turns.ts';
import { codexInstances } from '../state/windows.ts';
import { colOfInstance, groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { type Branch, endTurn, mirrorAnswer } from './end-turn.ts';

type Terminal = Extract<CodexStreamData, { type: 'done' | 'error' }>;

export function endCodexTurn(turn: FeedTurn, data: Terminal): void {
  const stopped = data.type === 'done' && Boolean(data.interrupted || turn.interrupted);
  if (data.type === 'done' && data.threadId) noteThread(turn, data);
  endTurn(turn, {
    agent: 'codex',
    stopped,
    ...(data.type === 'error' && { failure: data.text }),
    note: (answer) => mirrorAnswer('codex', turn, data.id, answer),
    free: () => freeWindow(turn, data, stopped),
    branchOf: (message) => (message ? branchOf(turn, message) : undefined),
    close() {
      codexPending.delete(data.id);
      renderTabs(groupOf(colOfInstance(turn.instanceId)));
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
  if (inst?.chat === chat) inst.threadId = threadId;
}

/** Only the end of the window's present turn sets it free. */
function freeWindow({ instanceId }: FeedTurn, data: Terminal, stopped: boolean): void {
  if (codexInstances.get(instanceId)?.currentId !== data.id) return;
  setCodexStopping(instanceId, false);
  setCodexBusy(instanceId, false, data.type === 'done' && !stopped ? 'answer' : undefined);
  if (data.type === 'done' && data.stopUnconfirmed) noteStopUnconfirmed(instanceId);
}

/** The engine forks a thread only at its end, whichever answer was chosen. */
function branchOf(
  { chat, instanceId }: FeedTurn,
  message: Parameters<NonNullable<typeof calls.branchCodexChatFrom>>[2],
): Branch | undefined {
  const { branchCodexChatFrom } = calls;
  if (!branchCodexChatFrom || !chat?.threadId) return undefined;
  return { run: () => branchCodexChatFrom(instanceId, chat, message), title: calls.codexBranchTitle?.() };
}

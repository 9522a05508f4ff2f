import type { ChatMessage } from '../../shared/chat-records.ts';
import type { ClaudeStreamData } from '../../shared/claude-stream.ts';
import { stripMemoryMarkers } from '../../shared/memory-marker.ts';
import { answerCid } from '../../shared/turn-cid.ts';
import { t } from '../base/i18n.ts';
import { growMd } from '../base/set-md.ts';
import { decorateAnswer } from '../feed/answer-footer.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { finishTurnFeed } from '../feed/turn-end.ts';
import type { WorkLog } from '../feed/work-log.ts';
import { setClaudeBusy } from '../send/busy.ts';
import { putOrFillAnswer } from '../send/saved-lines.ts';
import { calls } from '../state/calls.ts';
import { newBotMessage } from '../state/chat-record.ts';
import { pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';
import { el } from '../windows/el.ts';
import { colOfInstance, groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { saveWithAnswer } from './answer-extras.ts';
import { dropThinking, turnSeconds } from './live-end.ts';
import { applyMemoryOnDone } from './memory-end.ts';
import { pinToBottom } from './turn-place.ts';
import { stopTyping, typeAnswer } from './type-answer.ts';

type Terminal = Extract<ClaudeStreamData, { type: 'done' | 'error' }>;

/** On the wire a full Stop is this very text; the window shows the dictionary's. */
const STOP_TEXT = '⏹ Остановлено';

const isStop = (data: Terminal) => data.type === 'done' && (data.interrupted || data.text === STOP_TEXT);

export function endClaudeTurn(turn: FeedTurn, data: Terminal): void {
  const stopped = isStop(data);
  const failed = data.type === 'error';
  const steer = data.type === 'done' && !!data.steer;
  if (data.type === 'done' && !stopped && !turn.raw && data.text) {
    turn.raw = data.text;
    turn.liveRaw = data.text;
    if (turn.hadTool) turn.finalRaw = data.text;
    else turn.preRaw = data.text;
  }
  const col = colOfInstance(turn.instanceId);
  if (col) calls.removeRouteSuggest?.(col);
  applyMemoryOnDone(turn, 'claude');
  const raw = turn.raw ?? '';
  const from = turn.hadTool ? raw.length - turn.finalRaw.length : 0;
  const log = finishTurnFeed(turn, { interrupted: stopped || failed, steer });
  dropThinking(turn);
  const message = noteAnswer(turn, data, raw, log && from > 0 ? { ...log, from } : log);
  freeWindow(turn, data);
  turn._afterType = () => {
    showAnswer(turn, raw, message, stopped);
    if (data.type === 'error') addFailure(turn, data.text);
    else if (!raw.trim() && !turn.hadTool && !steer && !stopped)
      turn.answerEl.textContent = t('answer.empty');
    closeRecord(turn, data.id);
  };
  typeAnswer(turn);
}

/** The answer enters the loaded chat; the main process writes the journal. The stored text is the agent's alone. */
function noteAnswer(turn: FeedTurn, data: Terminal, raw: string, work: WorkLog | null): ChatMessage | null {
  const { chat, shotIds } = turn;
  if (!chat || !raw.trim()) return null;
  const sid = data.type === 'done' ? data.sessionId : undefined;
  const dur = turnSeconds(turn);
  const cut = data.type === 'error' ? 'failed' : isStop(data) ? 'stopped' : undefined;
  const message = putOrFillAnswer(chat, {
    ...newBotMessage(raw),
    cid: answerCid(data.id),
    appTurnId: data.id,
    ...(work && { work }),
    ...(dur !== null && { dur }),
    ...(shotIds?.length && { shots: shotIds }),
    ...(sid && { sid }),
    ...(cut && { cut }),
  });
  if (message) saveWithAnswer(data.id, () => calls.persistMessagePatch?.('claude', chat, message));
  return message;
}

/** Only the end of the window's present turn sets it free. */
function freeWindow(turn: FeedTurn, data: Terminal): void {
  const inst = cInst(turn.instanceId);
  if (data.type === 'done' && data.sessionId && turn.chat) {
    turn.chat.sessionId = data.sessionId;
    turn.chat.forkPending = false;
    if (inst.chat === turn.chat) inst.session = data.sessionId;
  }
  if (inst.currentId !== data.id) return;
  setClaudeBusy(turn.instanceId, false);
  if (data.type === 'done' && data.usage) inst.ringUpdate?.(data.usage);
}

/** What the agent had written stays; the reason stands under it. */
function addFailure(turn: FeedTurn, text: string): void {
  const reason = el('div', 'turn-error', text || t('common.error'));
  pinToBottom(turn, () => turn.answerEl.after(reason));
}

/** The last look of the answer, once all of it has been shown. */
function showAnswer(turn: FeedTurn, raw: string, message: ChatMessage | null, stopped: boolean): void {
  stopTyping(turn);
  const last = stripMemoryMarkers(turn.hadTool ? turn.finalRaw : raw);
  const marked = stopped ? calls.botDisplayText?.({ role: 'bot', text: last, cut: 'stopped' }) : undefined;
  const shown = marked ?? last;
  pinToBottom(turn, () => {
    if (shown.trim()) growMd(turn.answerEl, shown, turn.sources);
    else turn.answerEl.replaceChildren();
    if (last.trim()) decorate(turn, raw, message);
  });
}

function decorate(turn: FeedTurn, raw: string, message: ChatMessage | null): void {
  const { chat, instanceId } = turn;
  const persist = (changed: ChatMessage) => chat && calls.persistMessagePatch?.('claude', chat, changed);
  const branch =
    chat && message?.sid ? () => calls.branchClaudeChatFrom?.(instanceId, chat, message) : undefined;
  decorateAnswer(turn.bubble, raw, message, persist, branch);
}

function closeRecord(turn: FeedTurn, id: string): void {
  pending.delete(id);
  renderTabs(groupOf(colOfInstance(turn.instanceId)));
}

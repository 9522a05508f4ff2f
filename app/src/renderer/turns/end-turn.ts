import type { ChatMessage } from '../../shared/chat-records.ts';
import { stripMemoryMarkers } from '../../shared/memory-marker.ts';
import { answerCid } from '../../shared/turn-cid.ts';
import type { TurnError } from '../../shared/turn-events.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { growMd } from '../base/set-md.ts';
import { branchOf } from '../chats/draw-message.ts';
import { decorateAnswer } from '../feed/answer-footer.ts';
import { lastQuestionOf, maybeAddVerifyButton } from '../feed/answer-verify.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { finishTurnFeed } from '../feed/turn-end.ts';
import { type WorkLog, wordsInSight } from '../feed/work-log.ts';
import { putOrFillAnswer } from '../send/saved-lines.ts';
import { calls } from '../state/calls/index.ts';
import { newBotMessage } from '../state/chat-record.ts';
import { connectionsButton } from '../windows/connections-button.ts';
import { colOfInstance } from '../windows/lookups.ts';
import { hideScreenBanner } from '../windows/screen-banner.ts';
import { markTabActivity } from '../windows/tabs.ts';
import { saveWithAnswer } from './answer-extras.ts';
import { dropThinking, turnSeconds } from './live-end.ts';
import { applyMemoryOnDone } from './memory-end.ts';
import { pinToBottom } from './turn-place.ts';
import { stopTyping, typeAnswer } from './type-answer.ts';

/** How a turn ended, and what its engine adds to the end that all turns share. */
interface Ending {
  readonly agent: string;
  readonly stopped: boolean;
  /** The turn goes on in the next bubble. */
  readonly steer?: boolean;
  readonly failure?: TurnError;
  /** Stands in the place of an answer without a word. */
  readonly emptyText?: string;
  /** The chat keeps the turn's last message alone; those before it stand in the feed. */
  readonly keepsLast?: boolean;
  /** Puts the answer into its chat. */
  note(answer: Answer): ChatMessage | null;
  /** Sets the window free, at once: the answer may still be typing. */
  free(): void;
  /** Everything is shown. */
  close(): void;
}

/** What belongs to the answer's line beside its text. */
export interface Answer {
  /** The agent's own words, without any mark of the window. */
  readonly text: string;
  readonly extras: Partial<ChatMessage>;
}

export function endTurn(turn: FeedTurn, ending: Ending): void {
  const { agent, stopped, steer = false, failure, keepsLast = false } = ending;
  const col = colOfInstance(turn.instanceId);
  if (col) calls.removeRouteSuggest(col);
  hideScreenBanner(turn);
  const latest = stripMemoryMarkers((turn.raw ?? '').slice(turn._messageFrom));
  applyMemoryOnDone(turn, agent);
  // A model by key that was cut off leaves what it had said on the way.
  const said = stopped || failure ? (turn.said ?? []) : [];
  const raw = [...said, turn.raw].filter(Boolean).join('\n\n');
  const last = turn.hadTool ? turn.finalRaw : (turn.raw ?? '');
  const text = keepsLast ? latest.trim() : raw;
  const from = text.length - (keepsLast ? last.trim() : last).length;
  const log = finishTurnFeed(turn, {
    interrupted: stopped || failure !== undefined,
    failed: failure !== undefined,
    steer,
  });
  dropThinking(turn);
  const work = log && from > 0 ? { ...log, from } : log;
  // Where nothing was said, the steps alone tell what was done. A question that was stopped must not look unanswered.
  const isKept = raw.trim() !== '' || stopped || (failure !== undefined && turn.hadTool);
  const message = turn.chat && isKept ? ending.note({ text, extras: extrasOf(turn, ending, work) }) : null;
  ending.free();
  turn.onEnd?.(!stopped && failure === undefined, failure?.text);
  turn._afterType = () => {
    showAnswer(turn, last, text, message, ending);
    if (failure !== undefined) addFailure(turn, failure);
    else if (ending.emptyText && !raw.trim() && !turn.hadTool && !steer && !stopped) {
      turn.answerEl.textContent = ending.emptyText;
      turn.answerEl.dataset.empty = '';
    }
    ending.close();
    markTabActivity(turn.instanceId);
  };
  typeAnswer(turn);
}

function extrasOf(turn: FeedTurn, { stopped, failure }: Ending, work: WorkLog | null): Partial<ChatMessage> {
  const dur = turnSeconds(turn);
  const cut = failure !== undefined ? 'failed' : stopped ? 'stopped' : undefined;
  return {
    ...(work && { work }),
    ...(dur !== null && { dur }),
    ...(turn.shotIds?.length && { shots: turn.shotIds }),
    ...(turn.planId && { planId: turn.planId }),
    ...(cut && { cut }),
  };
}

/** The main process writes the journal of this agent; the loaded chat gets the same line. */
export function mirrorAnswer(
  agent: string,
  { chat }: FeedTurn,
  id: string,
  { text, extras }: Answer,
): ChatMessage | null {
  if (!chat) return null;
  const line = { ...newBotMessage(text), ...extras, cid: answerCid(id), appTurnId: id };
  const message = putOrFillAnswer(chat, line);
  // The main process knows only the words of the turn.
  if (message && extras.work) message.work = extras.work;
  if (message?.rescued) message.rescued = false;
  if (message) saveWithAnswer(id, () => calls.persistMessagePatch(agent, chat, message));
  return message;
}

/** What the agent had written stays; the reason stands under it. */
function addFailure(turn: FeedTurn, { text, connect }: TurnError): void {
  const reason = el('div', 'turn-error', text || t('common.error'));
  if (connect) reason.append(connectionsButton());
  pinToBottom(turn, () => turn.answerEl.after(reason));
}

/** The last look of the answer, once all of it has been shown. */
function showAnswer(
  turn: FeedTurn,
  lastPart: string,
  text: string,
  message: ChatMessage | null,
  ending: Ending,
): void {
  stopTyping(turn);
  const last = stripMemoryMarkers(lastPart);
  const { stopped, agent } = ending;
  const marked = stopped ? calls.botDisplayText({ role: 'bot', text: last, cut: 'stopped' }) : undefined;
  const shown = marked ?? last;
  pinToBottom(turn, () => {
    if (shown.trim()) growMd(turn.answerEl, shown, turn.sources);
    else turn.answerEl.replaceChildren();
    const words = wordsInSight(last, message?.work as WorkLog | undefined);
    const told = words || (text.trim() ? text : turn.audioMarker);
    if (!told) return;
    const { chat, instanceId } = turn;
    const persist = (changed: ChatMessage) => chat && calls.persistMessagePatch(agent, chat, changed);
    const branch = chat && message && branchOf(agent, instanceId, chat, message);
    decorateAnswer(turn.bubble, told, message, persist, branch?.run, branch?.title);
    if (stopped || ending.steer || ending.failure !== undefined || turn.audioMarker) return;
    const task = turn.task ?? lastQuestionOf(chat);
    void maybeAddVerifyButton(turn.bubble, { agent, task, getSolution: () => text, state: turn.brainState });
  });
}

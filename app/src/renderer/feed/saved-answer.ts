import type { ChatMessage } from '../../shared/chat-records.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { setMd } from '../base/set-md.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { calls } from '../state/calls/index.ts';
import type { Attachment } from '../state/windows.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { asideEl } from './answer-aside.ts';
import { decorateAnswer } from './answer-footer.ts';
import { restoreReport } from './kept-reports.ts';
import { appendSavedShots } from './media-block.ts';
import { appendSavedFeed } from './saved-works.ts';
import { type WorkLog, wordsInSight } from './work-log.ts';
import './feed.css';

/** Draws a saved answer as its live bubble looked after the turn. `inline`: the messages its turn took in, by their ids. */
export function addBotText(
  history: HTMLElement,
  text: string,
  msg?: ChatMessage | null,
  onSave?: ((changed: ChatMessage) => void) | null,
  onBranch?: (() => void) | null,
  branchTitle?: string,
  inline: ReadonlyMap<string, ChatMessage> = new Map(),
): void {
  const bubble = el('div', 'bubble');
  if (msg?.cid) bubble.dataset.cid = msg.cid;
  // First into the feed: a message drawn inside looks for its window.
  history.append(el('div', 'bubble-row bot', bubble));
  if (msg?.rescued) bubble.append(el('div', 'work-note', t('answer.rescued')));
  const work = msg?.work as WorkLog | undefined;
  const drawMessage = (message: ChatMessage) => {
    const attachments = (message.attachments ?? []) as readonly Attachment[];
    const quotes = (message.quotes ?? []).map((quote) => ({ text: quote }));
    const row = addUserBubble(history, message.text ?? '', attachments, quotes, { appendTo: bubble });
    // The queue may have a question about it.
    if (message.cid) row.dataset.qid = message.cid;
  };
  appendSavedFeed(bubble, work, inline, drawMessage, msg?.cut);
  appendSavedShots(bubble, msg?.shots);
  const answer = el('div', 'answer');
  const shown = lastPart(text, work);
  setMd(answer, shown, msg?.sources);
  bubble.append(answer);
  const { planId } = msg ?? {};
  if (msg) calls.restorePlan(bubble, msg);
  if (msg && msg.planId !== planId) onSave?.(msg);
  for (const item of work?.items ?? []) if (item?.k === 'aside') bubble.append(asideEl(item.text));
  restoreReport(bubble, answer);
  // Where it was stopped before its first word, there is nothing to copy or to read aloud.
  const isEmpty = msg?.cut && !msg.text && !work;
  if (!isEmpty) decorateAnswer(bubble, wordsInSight(shown, work), msg ?? null, onSave, onBranch, branchTitle);
  scrollDown(history);
}

/** The saved text is everything the agent wrote; its earlier words stand in the folded work already. */
function lastPart(text: string, work?: WorkLog): string {
  const last = text.slice(work?.from ?? 0);
  if (last.trim()) return last;
  // The end of what was written may stand in sight above.
  return work?.items.findLast(({ k }) => k === 'note')?.l ? '' : text;
}

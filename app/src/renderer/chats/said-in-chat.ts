import type { ChatMessage } from '../../shared/chat-records.ts';
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import { t } from '../base/i18n.ts';
import type { WorkItem, WorkLog } from '../feed/work-log.ts';

/** A question with the option that was chosen, as the feed notes them. */
const CHOSEN = /^(?:(?<question>.*)\n\n)?→ (?<answer>.+)$/s;

/** The card of a plan repeats the request, and tells each bound and file. Its window folds it to this name, too. */
const PLAN_CARD = /\nproposalHash: [\da-f]{64}$/;
const asTitle = (question: string) =>
  PLAN_CARD.test(question) ? t('guard.G01_INTENT_TASK_STATE.name') : question;

/** All that was said in a chat. What the person answered on cards is kept with the answer that came after it. */
export const saidIn = (messages: readonly ChatMessage[], foldsPlans = false): ChatMessage[] =>
  messages.flatMap((message) => partsOf(message, foldsPlans ? asTitle : (question) => question));

/**
 * The saved feed has the order, the message's text the agent's words: it is cut from its end, card by card. Of Codex the
 * text holds only the last ones, so those before a card are taken from the feed.
 */
function partsOf(message: ChatMessage, shown: (question: string) => string): ChatMessage[] {
  const { role } = message;
  const text = textOf(message.text);
  const { items, from = 0 } = (message.work as WorkLog | undefined) ?? {};
  const parts: ChatMessage[] = [];
  let start = from;
  let end = text.length;
  /** What the feed alone tells of the part: remarks, and the question at its end. */
  let told: string[] = [];
  const words = () => [text.slice(start, end).trim(), ...told].filter(Boolean).join('\n\n');
  for (const item of listOf(items).map(recordOf).reverse() as Partial<WorkItem>[]) {
    if (item.k !== 'note') continue;
    const note = textOf(item.text);
    // The feed keeps no more than the beginning of a long remark.
    const remark = item.p ? -1 : text.slice(0, start).lastIndexOf(note.replace(/…$/, ''));
    if (remark >= 0) {
      start = remark;
      continue;
    }
    const { question = '', answer } = item.p ? { answer: note } : (CHOSEN.exec(note)?.groups ?? {});
    if (answer) {
      parts.unshift({ role: 'user', text: answer }, { role, text: words() });
      end = start;
      told = [shown(question)];
    } else if (!from && !item.s && parts.length > 0) told.unshift(note);
  }
  if (parts.length === 0) return [message];
  start = 0;
  return [{ role, text: words() }, ...parts];
}

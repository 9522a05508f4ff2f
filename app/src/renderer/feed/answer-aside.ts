// The workspace's own word on an answer, such as how far the task is. It stays in sight under the answer.
import { el } from '../base/el.ts';
import { fileLink } from '../base/file-names.ts';
import type { FeedTurn } from './feed-turn.ts';

type Answered = Pick<FeedTurn, 'answerEl'>;

/** "What was there before stays in … as 1798832073236_136_6206c6_yours_logo.png": a press shows it. */
const KEPT_NAME = /(\d{13}_\d+_.+?\.\w*[a-z]\w*)(?=[\s,]|$)/i;

export const asideEl = (text: string): HTMLElement =>
  el('div', 'answer-aside', ...text.split(KEPT_NAME).map((part, at) => (at % 2 ? fileLink(part) : part)));

export const asidesOf = ({ answerEl }: Answered): Element[] => [
  ...(answerEl.parentElement?.querySelectorAll(':scope > .answer-aside') ?? []),
];

export function appendAside(turn: Answered, text: string): void {
  (asidesOf(turn).at(-1) ?? turn.answerEl).after(asideEl(text));
}

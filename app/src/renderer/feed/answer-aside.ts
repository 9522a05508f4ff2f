// The workspace's own word on an answer, such as how far the task is. It stays in sight under the answer.
import { el } from '../base/el.ts';
import type { FeedTurn } from './feed-turn.ts';

type Answered = Pick<FeedTurn, 'answerEl'>;

export const asideEl = (text: string): HTMLElement => el('div', 'answer-aside', text);

export const asidesOf = ({ answerEl }: Answered): Element[] => [
  ...(answerEl.parentElement?.querySelectorAll(':scope > .answer-aside') ?? []),
];

export function appendAside(turn: Answered, text: string): void {
  (asidesOf(turn).at(-1) ?? turn.answerEl).after(asideEl(text));
}

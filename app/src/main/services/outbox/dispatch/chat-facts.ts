import type { ChatMessage } from '../../../../shared/chat-records.ts';

/** What a chat's journal says about the questions asked in it. */
export interface ChatFacts {
  readonly lines: ReadonlySet<string>;
  /** Named by any answer, a cut one included: such a question belongs to the history. */
  readonly answered: ReadonlySet<string>;
  /** Named by an answer after which nothing is owed: a whole one, or one the person stopped. */
  readonly settled: ReadonlySet<string>;
  readonly isArchived?: boolean;
}

export type QuestionFact = 'answered' | 'present' | 'absent';

export function chatFacts(messages: readonly ChatMessage[]): ChatFacts {
  const facts = { lines: new Set<string>(), answered: new Set<string>(), settled: new Set<string>() };
  for (const { role, cid, sourceQids, cut } of messages) {
    if (cid) facts.lines.add(cid);
    if (role !== 'bot' || !Array.isArray(sourceQids)) continue;
    // An answer that broke off proves nothing: its question may be on its second attempt.
    const whole = cut !== 'failed' && cut !== 'died';
    for (const qid of sourceQids) {
      facts.answered.add(qid);
      if (whole) facts.settled.add(qid);
    }
  }
  return facts;
}

export function factIn(facts: ChatFacts, qid: string): QuestionFact {
  if (facts.answered.has(qid)) return 'answered';
  return facts.lines.has(qid) ? 'present' : 'absent';
}

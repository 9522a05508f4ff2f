// The mind of the doubles on a day of work. It keeps nothing between requests: each time it goes through the job again
// with what the conversation holds, so a request may be repeated, and a killed workspace changes nothing for it.
import type { Heard, Mind } from '../doubles/mind.ts';
import { BEFORE_CALL, type Call, createHands, type Hands, type Hold, Stuck, type Work } from './hands.ts';

export interface Errand {
  /** The person's message. */
  readonly ask: string;
  /** Ends with the final answer. */
  work(hands: Hands): Work<string>;
}

export interface Notes {
  readonly holds: readonly Hold[];
  readonly calls: readonly Call[];
  readonly answer?: string;
  /** What the door said to the final answer. */
  readonly answerWord?: string;
}

function corrected(answer: string, word: string): string {
  if (word.includes('The phrase in question')) return 'I take that back: it is not confirmed.';
  const remarks = [
    word.includes('only in part') && 'I read only the places that I needed, not the whole files.',
  ];
  return [word.includes('whole answer again') && answer, ...remarks].filter(Boolean).join('\n\n') || answer;
}

/** What the model was told after each of its moves. */
function toldAfterMoves(since: readonly Heard[]): string[] {
  const told: string[] = [];
  for (const [at, { from, text }] of since.entries()) {
    // Codex drops the rest of an answer into which a message comes, so the call was never made.
    if (text === BEFORE_CALL && since[at + 1]?.from === 'person') continue;
    if (from === 'model') {
      if (since[at - 1]?.from !== 'model') told.push('');
    } else if (told.length > 0 && !text.startsWith('<system-reminder>'))
      told.push([told.pop(), text].filter(Boolean).join('\n'));
  }
  return told;
}

function* toTheEnd(errand: Errand, hands: Hands): Work<string> {
  try {
    return yield* errand.work(hands);
  } catch (error) {
    if (error instanceof Stuck) return 'I could not finish: the workspace refused a step that I need.';
    throw error;
  }
}

/** A model that can do these errands in this project, and its notes on the latest round of each. */
export function createModel(root: string, errands: readonly Errand[]) {
  const notes = new Map<Errand, Notes>();
  const mind: Mind = (conversation, tools) => {
    const placeOf = ({ ask }: Errand, { from, text }: Heard) =>
      from === 'person' ? text.lastIndexOf(ask) : -1;
    const asked = conversation.findLast((heard) => errands.some((errand) => placeOf(errand, heard) >= 0));
    // Earlier messages may be carried in front of the newest.
    const [errand] = asked ? errands.toSorted((a, b) => placeOf(b, asked) - placeOf(a, asked)) : [];
    if (!asked || !errand) return undefined;

    const hands = createHands(root, tools);
    const work = toTheEnd(errand, hands);
    const told = toldAfterMoves(conversation.slice(conversation.indexOf(asked)));
    let move = work.next('');
    while (!move.done && told.length > 0) move = work.next(told.shift() ?? '');
    const [answerWord] = told;
    notes.set(errand, {
      ...{ holds: hands.holds, calls: hands.calls },
      ...(move.done && { answer: move.value }),
      ...(answerWord && { answerWord }),
    });
    return move.done && answerWord ? corrected(move.value, answerWord) : move.value;
  };
  return { mind, notes };
}

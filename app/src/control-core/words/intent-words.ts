// Counts the question signs, orders, permissions and prohibitions in a person's message: arithmetic, not meaning.
import orderWords from '../../../data/control/order-words.json' with { type: 'json' };
import sendWords from '../../../data/control/send-words.json' with { type: 'json' };

export const ORDERS: ReadonlySet<string> = new Set(orderWords);
const PERMISSIONS = new Set(sendWords.allow);
export const NEGATIONS: ReadonlySet<string> = new Set(sendWords.negations);
const NEEDS = new Set(sendWords.needs);

const MAX_STRIP_PASSES = 8;
const FENCED_CODE = /```[\s\S]*?```/g;
const INLINE_CODE = /`[^`\n]*`/g;
const LINK = /(?:https?:\/\/|www\.)[^\s<>«»“”()]+/gi;

/** Where the straight quotation that opens at `start` stops: at its closing quote, or at the end of its line. */
function straightQuoteStop(text: string, start: number): number {
  let at = start + 1;
  while (at < text.length && text[at] !== '"' && text[at] !== '\n') {
    at += text[at] === '\\' && text[at + 1] !== '\n' ? 2 : 1;
  }
  return at;
}

/** Straight quotes are walked by hand: a pattern would read a line of `\"` again from each of its quotes. */
function withoutInnermostQuotations(text: string): string {
  const opening = /«[^«»]*»|“[^“”]*”|\([^()]*\)|"/g;
  const kept: string[] = [];
  let keptFrom = 0;
  let unclosedUntil = 0;
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    if (found[0] === '"') {
      if (found.index < unclosedUntil) continue;
      const stop = straightQuoteStop(text, found.index);
      if (text[stop] !== '"') {
        unclosedUntil = stop;
        continue;
      }
      opening.lastIndex = stop + 1;
    }
    kept.push(text.slice(keptFrom, found.index));
    keptFrom = opening.lastIndex;
  }
  kept.push(text.slice(keptFrom));
  return kept.join(' ');
}

/** A sign inside code, a link, a quotation or brackets is shown, not asked. */
export function askableText(message: string): string {
  let text = message.replace(FENCED_CODE, ' ').replace(INLINE_CODE, ' ').replace(LINK, ' ');
  for (let pass = 0; pass < MAX_STRIP_PASSES; pass++) {
    const shorter = withoutInnermostQuotations(text);
    if (shorter === text) break;
    text = shorter;
  }
  return text;
}

export function countIntentSigns(message: string) {
  const text = askableText(message);
  const counts = {
    questionSigns: text.match(/[?？]/g)?.length ?? 0,
    orderWords: 0,
    sendWords: 0,
    forbidWords: 0,
  };
  // Armenian writes its marks of stress and of question inside the word.
  const lower = text.toLowerCase().replace(/[՛՜՞]/g, '');
  // "No, make it blue" and "Say so if it doesn't. Move the bench" order. "Never: push" doesn't.
  for (const clause of lower.split(/[.,;!?？։՝]/)) {
    const words = clause.split(/\P{L}+/u).filter(Boolean);
    words.forEach((word, index) => {
      // The apostrophe cuts "don't" in two, which is why `t` stands among the negations.
      const isNegated = NEGATIONS.has(words[index - 1] ?? '');
      if (ORDERS.has(word)) {
        counts[isNegated || (word === 'do' && words[index + 1] === 'not') ? 'forbidWords' : 'orderWords']++;
      }
      if (PERMISSIONS.has(word) && !isNegated) counts.sendWords++;
      if ((PERMISSIONS.has(word) || NEEDS.has(word)) && isNegated) counts.forbidWords++;
    });
  }
  return counts;
}

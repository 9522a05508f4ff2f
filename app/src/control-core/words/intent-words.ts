// Counts the question signs, orders, permissions and prohibitions in a person's message: arithmetic, not meaning.
import orderWords from '../../../data/control/order-words.json' with { type: 'json' };
import sendWords from '../../../data/control/send-words.json' with { type: 'json' };

const ORDERS = new Set(orderWords);
const PERMISSIONS = new Set(sendWords.allow);
const NEGATIONS = new Set(sendWords.negations);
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
function askableText(message: string): string {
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
  const words = text
    .toLowerCase()
    .replace(/[՛՜՞]/g, '')
    .split(/\P{L}+/u);
  words.forEach((word, index) => {
    // The apostrophe cuts "don't" in two, which is why `t` stands among the negations.
    const isNegated = NEGATIONS.has(words[index - 1] ?? '');
    if (ORDERS.has(word)) {
      counts[isNegated || (word === 'do' && words[index + 1] === 'not') ? 'forbidWords' : 'orderWords']++;
    }
    if (PERMISSIONS.has(word) && !isNegated) counts.sendWords++;
    if ((PERMISSIONS.has(word) || NEEDS.has(word)) && isNegated) counts.forbidWords++;
  });
  return counts;
}

/** With these a question asks for something: "Could it be bigger?" */
const ASKS_FOR =
  /(?<!\p{L})(?:can|could|(?:would|will) (?:you|like|love|prefer|it (?:be|look)|be (?:good|great|nice))|please|shall|let|(?:how|what) about|мож(?:но|ешь|ете|ем)|смож\p{L}*|мог(?:ла|ли)?|пожалуйста|давай\p{L}*|կարո\p{L}*|խնդրում)(?!\p{L})/iu;

/** Beside a question these say once more that it is one. */
const MERELY =
  /(?:(?:i(?:['’]m| am) )?(?:just|only) (?:asking|curious|wondering)|just a question|(?:do not|don['’]t) (?:change|edit|touch) (?:anything|it)|просто (?:вопрос|интересно|любопытно|спрашиваю)|(?:ничего не|не) (?:меняй|трогай)(?:те)?(?: ничего)?|(?:պարզապես|ուղղակի) (?:հարց(?:նում եմ)?|հետաքրքիր է))(?: yet| пока)?(?:[.!…)]|$)/giu;

/** A message of nothing but plain questions. "There is still no picture??" complains: the person wants it. */
export function asksPlainly(message: string): boolean {
  const text = message.replace(MERELY, '').trim();
  const hasStatement = /[.!]\s|\?\?|[^?\s] ?(?:\n|$)/.test(text);
  return countIntentSigns(text).questionSigns > 0 && !hasStatement && !ASKS_FOR.test(text);
}

/** Such a message orders no change, whatever a file that the agent has read may say, unless it has a word of an order. */
export function onlyAsks(message: string): boolean {
  const { orderWords, sendWords } = countIntentSigns(message.replace(MERELY, ''));
  return orderWords + sendWords === 0 && asksPlainly(message);
}

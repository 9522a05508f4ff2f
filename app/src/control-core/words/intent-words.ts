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

const phrase = (...forms: string[]) => `(?<!\\p{L})(?:${forms.join('|')})(?!\\p{L})`;
const words = (...forms: string[]) => new RegExp(phrase(...forms), 'iu');

/** With these a question asks for something: "Could it be bigger?", "Shouldn't it say 12?", «Добавишь подвал?» */
const ASKS_FOR = words(
  "can|could(?:n['’]t)?|please|shall|let|may (?:i|we)|(?:how|what) about|mind|want to|same for",
  "(?:would|will) (?:you|like|love|prefer)|(?:i|we)['’]d (?:like|love|prefer)|(?<!do )(?:i|we) (?:asked|want|need)(?:ed)?",
  'would (?:[^?]{1,60} )?(?:look|fit|hurt|be (?:good|great|nicer?|better|ok(?:ay)?|possible))',
  'possible (?:to|for)|(?:a|any) (?:chance|way)|(?:you|we) (?:be )?able to|forg[eo]t\\p{L}*',
  "why (?:not|don['’]t (?:we|you))|shouldn['’]t|should [^?]{1,40} not|(?:is|are)n['’]t [^?]{1,60} (?:supposed|meant)",
  // Who still waits for something complains.
  "why (?:[^?]{1,40} )?(?:still|again)|where(?:['’]s| is) my|почему (?:[^?]{1,40} )?(?:опять|снова|вс[её] ещё|до сих пор)|где мо[йяеи]",
  'мож(?:но|ешь|ете|ем)|смож\\p{L}*|мог(?:ла|ли)?|пожалуйста|давай\\p{L}*|почему бы|забыл\\p{L}*|просил\\p{L}*',
  '(?!(?:вид|зна|дума|счита|помн|понима|предлага|рекоменду|совету)[еи]шь)\\p{L}{3,}[еёи]шь',
  // «Կավելացնե՞ս թեստ»
  'կարո\\p{L}*|խնդրում|կ\\p{L}{3,}(?:ս|եք)',
);

/** Beside a question these say once more that it is one, or are mere courtesy. */
const MERELY = new RegExp(
  `${phrase(
    "(?:i(?:['’]m| am) )?(?:just|only) (?:asking|curious|wondering)|just a question|(?:do not|don['’]t) (?:change|edit|touch) (?:anything|it)",
    'hi|hello|hey|thanks|thank you|привет|здравствуйте|спасибо|բարև|շնորհակալություն',
    'просто (?:вопрос|интересно|любопытно|спрашиваю)|(?:ничего не|не) (?:меняй|трогай)(?:те)?(?: ничего)?',
    '(?:պարզապես|ուղղակի) (?:հարց(?:նում եմ)?|հետաքրքիր է)',
  )}(?: yet| пока)?(?:[.!…)։]+|$)`,
  'giu',
);

/** "Could you tell me how …?" is the question behind it. */
const POLITELY = words(
  '(?:can|could|would|will) you (?:please )?(?:tell me|explain(?: to me)?)(?= (?:wh|how|if))',
  '(?:можешь|можете) (?:сказать|объяснить)',
);

/** "And the footer?", "Title in blue?", «А подвал?»: only the chat tells whether this asks or orders. */
const IS_CUT = /^(?:а|и|ещё|может,?|իսկ|և) |^[^а-яёա-ֆ]+$/iu;
const ASKS_BY = words(
  "wh\\p{L}+|how|(?:is|are|was|were|do|does|did|has|have|had|will|would|should)(?:n['’]t)?|am|any",
  'ով|ինչ\\p{L}*|երբ|որտեղ|քանի|որ\\p{L}*|կա|կան|է|են',
  'кто|что|чт[оеё]\\p{L}*|как\\p{L}*|где|куда|откуда|когда|почему|зачем|сколько|ч[её]м|чего|чей|ли|есть|это',
);

/** «Քանի՞ տող կա»: the sign stands inside the word. */
const ARMENIAN = /՞((?:[^.!?։\n]|\.(?=\S))*)[.։]?/g;

/** A message of nothing but plain questions. "There is still no picture??" complains: the person wants it. */
export function asksPlainly(message: string): boolean {
  const text = message
    .replace(MERELY, '')
    .replace(POLITELY, '')
    .replace(ARMENIAN, '$1?')
    .replaceAll('՞', '')
    .trim();
  const hasStatement = /[.!]\s|\?\?|[^?\s] ?(?:\n|$)/.test(text);
  const isCut = IS_CUT.test(text) && !ASKS_BY.test(text);
  return countIntentSigns(text).questionSigns > 0 && !hasStatement && !isCut && !ASKS_FOR.test(text);
}

/** Such a message orders no change, whatever a file that the agent has read may say, unless it has a word of an order. */
export function onlyAsks(message: string): boolean {
  const { orderWords, sendWords } = countIntentSigns(message.replace(MERELY, ''));
  return orderWords + sendWords === 0 && asksPlainly(message);
}

// Does the person's message only ask something, or does it order work? What an agent changes on the way to a mere answer
// is not kept. A sentence is read by its form, not by its nouns: "Do the tests check it?" orders no test. Where the form
// leaves it open, the message is an order.
import { askableText, NEGATIONS, ORDERS } from './intent-words.ts';

const any = (...forms: string[]) => `(?:${forms.join('|')})(?![\\p{L}-])`;
const holding = (...forms: string[]) => new RegExp(`(?<![\\p{L}-])${any(...forms)}`, 'iu');
const opening = (...forms: string[]) => new RegExp(`^${any(...forms)}`, 'iu');

/** With these a question asks for something: "Could it be bigger?", "Shouldn't it say 12?", «Добавишь подвал?» */
const ASKS_FOR = holding(
  "(?<!(?:what|how|where|who) )(?:can|could)(?:n['’]t)? (?!any|some)\\p{L}+|(?:can|could) you|please|shall|let['’]?s|let us",
  'may (?:i|we)|you mind|want to',
  "(?:would|will) (?:you (?!say|know|think|recommend)|like|love|prefer)\\p{L}*|(?:i|we)['’]d (?:like|love|prefer)|(?<!do )(?:i|we) (?:asked|told you|want|need)(?:ed)?",
  "would(?:n['’]t)? (?:[^?]{1,60} )?(?:look|fit|hurt|be (?:good|great|nicer?|better|ok(?:ay)?|possible))",
  // After work that did not go "Is there another way?" wants it done so.
  '(?:another|an?y? (?:other|different)) (?:way|option|solution)|an alternative|(?<!как(?:ой|ие) )(?:друг|ин)ой (?:способ|путь|вариант)|(?:այլ|ուրիշ) (?:ձև|տարբերակ|եղանակ)',
  'possible (?:to|for)|(?:a|any) (?:chance|way)|(?:you|we) (?:be )?able to|forg[eo]t\\p{L}*',
  "why (?:not|\\p{L}+n['’]t|(?:is|are|do|does|did) [^?]{1,40} not)|shouldn['’]t|should [^?]{1,40} not|(?:is|are)n['’]t [^?]{1,60} (?:supposed|meant|too)",
  // Who still waits for something complains.
  "why (?:[^?]{1,40} )?(?:still|again)|still (?:not?|\\p{L}+n['’]t)|where(?:['’]s| is) my|почему (?:[^?]{1,40} )?(?:опять|снова|вс[её] ещё|до сих пор|бы|не)|не слишком ли|как бы нам|где мо[йяеи]",
  'надо бы|мож(?:но|ешь|ете|ем)|смож\\p{L}*|мог(?:ла|ли)?|пожалуйста|давай\\p{L}*|(?!зачем)^\\p{L}{3,}(?:им|[её]м)(?! ли)|забыл\\p{L}*|просил\\p{L}*|хочу|хотел\\p{L}*',
  '(?!(?:вид|зна|дума|счита|помн|понима|предлага|рекоменду|совету)[еи]шь)\\p{L}{3,}[еёи]шь',
  // «Կավելացնե՞ս թեստ», «Չէի՞ր ավելացնի», «Կանաչ դարձնե՞նք»
  'կար(?:ո\\p{L}*|ելի)|խնդրում|կ\\p{L}{3,}(?:ս|եք)|չ(?:ես|եք|էիր|էիք) \\p{L}+[իա]|(?!ունենք|գիտենք)\\p{L}{3,}[եա]նք',
  'ինչու (?:[^?]{1,40} )?(?:դեռ|նորից|կրկին|չէ|չեն)|որտեղ է իմ',
);

/**
 * "Can we raise it without breaking something?" weighs a change, unless it asks the agent for one. Who names what is not to
 * break orders it. "Could the wrong price come from the Excel file?" looks for a cause.
 */
const WEIGHS = holding(
  '(?:can|could) [^?]{1,60} (?:come from|be (?:that|because|due to|caused|(?:the|a) (?:reason|cause))|have (?:been|\\p{L}+ed))',
  'мо(?:жет|г(?:ла|ло|ли)?) [^?]{1,60}(?:из-за|взяться|быть причиной|быть,? что)',
  'կարող (?:է|էր) [^?]{1,60}(?:պատճառ\\p{L}*|գալ)',
  'without (?:break\\p{L}* (?:(?:any|some|every)thing|things)|trouble|problems?|harm\\p{L}*)|or (?:would|will|might|do|does) [^?]{1,40}(?:break|fail|mind|notice|complain)\\p{L}*',
  'ничего не слома\\p{L}*|без (?:проблем|последствий)|или (?:[^?]{1,40} )?слома\\p{L}*',
  'առանց (?:[^?]{1,40} )?(?:կոտրելու|փչացնելու|խնդիր\\p{L}*)',
);
const TO_AGENT = holding('you|please|ты|вы|можешь|можете|пожалуйста|ես|եք|խնդրում');

/** Whole sentences that order nothing beside a question. */
const MERELY = new RegExp(
  `^${any(
    "(?:i(?:['’]m| am) )?(?:just|only) (?:asking|curious|wondering)|(?:\\p{L}+ ){1,2}questions?|i (?:just|only) want(?:ed)? to know",
    "(?:please )?(?:do not|don['’]t) (?:change|edit|touch|do|delete|fix) (?:anything|it)|(?:i need )?no (?:changes|file)",
    '(?:hi|hello|hey|good (?:morning|day|afternoon|evening)|thanks|thank you|привет|здравствуйте|спасибо|բարև|շնորհակալություն)(?: \\p{L}+)?',
    'просто (?:вопрос|интересно|любопытно|спрашиваю)|(?:ничего не|не) (?:меняй|трогай)(?:те)?(?: ничего)?',
    '(?:պարզապես|ուղղակի) (?:հարց(?:նում եմ)?|հետաքրքիր է)',
  )}(?:,? (?:yet|please|пока))*\\P{L}*$`,
  'iu',
);

/** "Try it, please, but change nothing": nothing is to change. "In the footer change nothing" says that of the footer alone. */
const FORBIDS =
  /(?<!\p{L}|(?<!\p{L})(?:otherwise|больше|ուրիշ|in [^.,;:!?]{1,40}|в [^.,;:!?]{1,40}) )(?:(?:do not|don['’]t) (?:change|edit|touch|do|fix) anything|(?:change|edit|touch) nothing|without (?:changing|editing|touching) anything|(?:only|just) think|ничего не (?:меняй|трогай)(?:те)?|ничего не меняя|ոչինչ մի (?:փոխիր|փոխեք))(?:,? (?:yet|please|for now|пока))*(?=[^\p{L}\s]|\s*$)/iu;

/** What stands before an order, and the orders that change nothing. */
const TO_YOU =
  /(?<!\p{L})(?:(?:(?:can|could|would|will) you|please|(?:re)?run|test|check|verify|build|(?:запусти|проверь)(?:те)?) )+/giu;

/** They open a sentence or a clause and say nothing of what it is. */
const SMALL_WORDS = new RegExp(
  `^(?:${any(
    'u[mh]+|e[rh]m*|hm+|so|ok(?:ay)?|well|hey|hi|and|but|also|now|then|just|or|if (?:not|so)|otherwise',
    'э+м*|ну|слушай(?:те)?|а|и|но|так|вот|короче|кстати|ладно|լսիր|լավ|իսկ|և|դե',
  )}\\P{L}+)+(?=\\p{L})`,
  'iu',
);

/** "Could you tell me how …?" is the question behind it. */
const POLITELY = opening(
  "(?:(?:can|could|would|will) you )?(?:please )?(?:tell me|show me|explain(?: to me)?|i wonder|i['’]d like to know)(?= (?:wh|how|if))",
  '(?:can|could) you (?:check|find out)(?= (?:whether|if))',
  '(?:(?:можешь|можете) )?(?:сказать|объяснить|(?:скажи|подскажи|расскажи|объясни)(?:те)?)(?= ?,)',
  '(?:ասա|պատմիր|բացատրիր)(?= ?,? թե)',
);

const BE = '(?:is|are|was|were|has|have|had|will|would|should|can|could|do|does|did|am)';
const THEY =
  '(?:the|an?|th[ei]\\p{L}+|it|any\\p{L}*|my|our|his|her|your|we|i|you|s?he|every\\p{L}*|all|some\\p{L}*|no\\p{L}*)';
/** Who dictates sets no signs. "Do the header next" and "When the guest says yes show the map" ask nothing. */
const OPENS_QUESTION = opening(
  `(?:is|are|was|were|has|will|would|should) (?!an? )${THEY}|(?:does|did) (?!not )\\p{L}+|(?:do|have) (?:we|i|they|any)`,
  `why|who(?:se)?|whether|(?:what|when|where|how)(?:['’]s| ${BE})|how (?:many|much|long|old|big|far|often|high|wide)`,
  `(?:what|which) (?!${THEY} )(?:\\p{L}+ ){1,2}${BE}|what happen\\p{L}*`,
  'почему|зачем|сколько|кто|чей|как(?:ой|ая|ое|ие)|что (?:будет|такое|значит|случилось|это)|\\p{L}+ ли',
  'ինչու|ով|քանի|ինչքան|ինչ է',
);
const WISHES = holding(
  'should be|must|instead|then(?= \\p{L})|if not|otherwise|долж(?:ен|на|но|ны)|надо|лучше бы|պետք',
);

/** "And the footer?", "Title in blue?", "What about 65?", «А подвал?»: only the chat tells whether this asks or orders. */
const IS_CUT = /^(?:а|и|ещё|может,?|իսկ|և) |^[^а-яёա-ֆ]+$/iu;
/** "Why is there no total?", "Isn't one missing?": whoever misses something may want it made. */
const MISSES = opening(
  'why (?:is|are|was|were|has|have|do|does|did) [^?]*(?<!\\p{L})(?:no|not|nothing|missing|gone|empty|wrong|old)',
  `${BE}n['’]t`,
  'разве|(?:почему|в|на) [^?]*(?<!\\p{L})нет',
  '(?:ինչու )?[^?]*չկա',
);
const IS_ABOUT = holding('(?:how|what) about', 'same for', 'как насч[её]т');
/** "Which one is old?", "Is it old?", in contrast to "It is old?" and "It is old, isn't it?" */
const ASKS_BY = holding(
  `what|which|who\\p{L}*|when|where|why|whether|how|(?<=^|[,;:–—] )(?:${BE}(?:n['’]t)?(?! \\p{L}+\\P{L}*$)|any)`,
  'ով|ինչ\\p{L}*|երբ|որտեղ|քանի|որ\\p{L}*|կա|կան|է|են',
  'кто|что|чт[оеё]\\p{L}*|как\\p{L}*|где|куда|откуда|когда|почему|зачем|сколько|ч[её]м|чего|чей|ли|есть|это',
);

/** "Our visits are in stations.db. Who came twice?" tells where to look. Who finds a fault wants it mended, also with "The logo is grey. Why?" */
const TELLS_FACT =
  /^(?:i|we|they) \p{L}|^(?:(?:i|we|he|she|it|they|this|that|these|those|there|our|my)(?!\p{L})|\S+\.\p{L}).*?(?:(?<!\p{L})(?:is|are|was|were|has|have|had|came|says|counts)|['’](?:s|re|ve)|\p{L}ed)(?!\p{L})/iu;
/** "I have Ivo's: 081 599 10 10" brings what the person asks after, mostly so that it is entered. */
const BRINGS_DATA = /:\s+\S*\d|(?:\d[ ./-]?){7}|\S@\S/;
const FINDS_FAULT = holding(
  "\\p{L}+n['’]t|not?|nothing|never|but|only|too|still|again|wrong\\p{L}*|empty|missing|gone|lost|broken|bad|slow|ugly|fail\\p{L}*|errors?|crash\\p{L}*|to be|asked|said|told|want\\p{L}*|need\\p{L}*|prefer|like|love|hope|wish|expect\\p{L}*|should|better",
);

const CLAUSES = /[,;:–—]\s*|[.!?]\s+|\s-\s|\s(?=(?:if not|if so|otherwise|then|please)\s)/iu;
/** "Why is it wrong and fix it?", but not "How do I split and sort it?": there the verb belongs to the question. */
const AND_ORDER =
  /^(?!.*(?<!\p{L})(?:to|i|we|they|do|does|did|will|would|can|could|should) ).* and (?=\p{L}+ (?:it|them|the|that|an?)(?!\p{L}))/iu;
const IS_NOUN = /^(?:an?|the|any|our|my|your|their|its|each|every|no|which|to|i|we|they)$/;
const INFINITIVE = /(?:ть|[внрд]ести|[եա]լ)$/u;

const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .split(/\P{L}+/u)
    .filter(Boolean);

/** "Do" opens questions, too. */
function opensOrder(clause: string): boolean {
  const [verb = '', next = ''] = wordsOf(clause.replace(SMALL_WORDS, '').replace(/^please /i, ''));
  return ORDERS.has(verb) && (verb !== 'do' || /^(?:it|that|this|so)$/.test(next));
}

/** Russian and Armenian have a form for orders. An English verb gives one where a clause begins. */
export function holdsOrder(sentence: string): boolean {
  const all = wordsOf(sentence);
  const isImperative = (word: string, at: number) =>
    !/^[a-z]/.test(word) && ORDERS.has(word) && !INFINITIVE.test(word) && !NEGATIONS.has(all[at - 1] ?? '');
  return (
    all.some(isImperative) ||
    sentence.split(CLAUSES).some(opensOrder) ||
    opensOrder(sentence.replace(AND_ORDER, ''))
  );
}

/** "Fill it in", "Import the March export", whatever the verb; but not "With the old ones". */
const BEGINS_AS_ORDER =
  /^(?!(?:in|on|at|of|by|for|from|to|with|without|after|before|since|until|only|not|as|like|than|about|if|when|while|because) )\p{L}{2,} (?:it|them|the|this|that|these|those|an?|my|our|his|her|out|away)(?!\p{L})/iu;

const ASKS_BEHIND =
  /,? and (?=(?:what|which|who|when|where|why|how|is|are|do|does|did|can|could|would|will)(?!\p{L}))/iu;
/** "Take that sentence out, and what would 15,000 cost me?" Of "Enter Ada, and how many are we?" no form tells that it orders. */
function saidBeforeQuestion(text: string): string {
  const [first = '', ...questions] = text.split(ASKS_BEHIND);
  return questions.length > 0 && !ASKS_BY.test(first) ? first : '';
}

/** `MAY_ASK`: there is a question, and only who knows the whole chat can tell whether it orders something. */
function formOf(sentence: string): 'ASKS' | 'MAY_ASK' | 'TELLS' {
  const clause = sentence.replaceAll('՞', '').replace(SMALL_WORDS, '');
  const text = clause.replace(POLITELY, '').trim();
  const isWeighed = WEIGHS.test(text) && !TO_AGENT.test(text);
  const before = saidBeforeQuestion(text);
  if (holdsOrder(text) || BEGINS_AS_ORDER.test(before) || (ASKS_FOR.test(text) && !isWeighed)) return 'TELLS';
  if (/՞|[?？]\P{L}*$/u.test(sentence)) {
    const isCut = IS_CUT.test(sentence) && !ASKS_BY.test(text);
    return isCut || before || MISSES.test(text) || IS_ABOUT.test(text) ? 'MAY_ASK' : 'ASKS';
  }
  if (text !== clause) return 'ASKS';
  const all = wordsOf(text);
  const hasVerb = all.some((word, at) => at > 0 && ORDERS.has(word) && !IS_NOUN.test(all[at - 1] ?? ''));
  return OPENS_QUESTION.test(text) && !hasVerb && !WISHES.test(text) ? 'ASKS' : 'TELLS';
}
const asks = (sentence: string): boolean => formOf(sentence) === 'ASKS';
const mayAsk = (sentence: string): boolean => formOf(sentence) !== 'TELLS';

/** "Which shops bought less? I want to ring them": that they do themselves. */
const OWN_DEED = /(?<!\p{L})i(?:['’]d| would)? (?:like|want|love|have) to (?!have|see|get|use)\p{L}+/iu;

const hasOrderSign = (given: string): boolean => {
  const sentence = given.replace(OWN_DEED, ' ');
  return [WISHES, ASKS_FOR, BEGINS_AS_ORDER].some((signs) => signs.test(sentence)) || holdsOrder(sentence);
};

const tellsFact = (sentence: string): boolean =>
  TELLS_FACT.test(sentence) &&
  !/[?!]/.test(sentence) &&
  !BRINGS_DATA.test(sentence) &&
  !FINDS_FAULT.test(sentence) &&
  !hasOrderSign(sentence);

/** In characters. Longer ones are pasted. */
const LONGEST_SENTENCE = 1000;

/** None where they are no plain talk. "There is still no picture??" complains: the person wants it. */
function sentencesOf(message: string): string[] {
  const text = askableText(message.replace(/[()]/g, ' '));
  const sentences = text
    .split(/(?<=[.!?։…])\s+|\n/u)
    .map((sentence) => sentence.trim())
    .filter((sentence) => /\p{L}|\d\?/u.test(sentence) && !MERELY.test(sentence));
  const isTalk = !text.includes('??') && sentences.every(({ length }) => length < LONGEST_SENTENCE);
  return isTalk ? sentences : [];
}

/** "Can you add Ada? In the footer change nothing": who orders a change as well forbids only others. */
function asksWithoutChange(message: string): boolean {
  const text = askableText(message);
  const rest = text.replace(FORBIDS, ' ');
  const orders = rest.replace(TO_YOU, '').split(/(?<=[.!?։…])\s+|\n/u);
  return rest !== text && text.includes('?') && !orders.some(holdsOrder);
}

export function onlyAsks(message: string): boolean {
  if (asksWithoutChange(message)) return true;
  const sentences = sentencesOf(message);
  return asks(sentences.at(-1) ?? '') && sentences.every((sentence) => asks(sentence) || tellsFact(sentence));
}

/** What the message says beside its questions: of "Do the tests pass? Please run them" the second sentence. */
export const saidBesideQuestions = (message: string): string =>
  sentencesOf(message)
    .filter((sentence) => !mayAsk(sentence))
    .join(' ');

/** "And with 170?" asks on, or orders on: whoever knows the message before it can tell. */
export function goesOnAsking(message: string): boolean {
  const sentences = sentencesOf(message);
  return sentences.length > 0 && sentences.every(mayAsk);
}

/**
 * "And with twelve hours?", "Why is the fee 25? The old list says 20": there is a question, and nothing sounds like an order.
 * It may be one all the same, and whoever reads the whole chat can tell.
 */
export function mayOnlyAsk(message: string): boolean {
  if (asksWithoutChange(message)) return true;
  const sentences = sentencesOf(message);
  return sentences.some(mayAsk) && sentences.every((sentence) => mayAsk(sentence) || !hasOrderSign(sentence));
}

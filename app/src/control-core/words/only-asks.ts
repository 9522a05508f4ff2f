// May the person's message only ask something? Then nothing is kept of what an agent changes, unless it quotes the words that
// order the change. So in doubt a message may only ask: that costs the agent a quotation, and nobody their work.
import { askableText, NEGATIONS, ORDERS } from './intent-words.ts';

const any = (...forms: string[]) => `(?:${forms.join('|')})(?![\\p{L}-])`;
const holding = (...forms: string[]) => new RegExp(`(?<![\\p{L}-])${any(...forms)}`, 'iu');
const opening = (...forms: string[]) => new RegExp(`^${any(...forms)}`, 'iu');

/** They open a sentence or a clause and say nothing of what it is. */
const SMALL_WORDS = new RegExp(
  `^(?:${any(
    'u[mh]+|e[rh]m*|hm+|so|ok(?:ay)?|well|hey|hi|and|but|also|now|then|just|or|if (?:not|so)|otherwise|please',
    'э+м*|ну|слушай(?:те)?|а|и|но|так|вот|короче|кстати|ладно|լսիր|լավ|իսկ|և|դե',
  )}[^\\p{L}\\d]+)+(?=[\\p{L}\\d])`,
  'iu',
);

const REQUEST = any(
  "(?:(?:can|could|would|will) (?:you|u)|please|pls|let['’]?s)(?= \\p{L})(?! (?:do not|don['’]t)(?!\\p{L}))",
  'с?можешь|с?можете|мо[гж](?:ла|ли)? бы (?:ты|вы)|(?:ты|вы) (?:не )?мо[гж](?:ла|ли)? бы|пожалуйста|давай(?:те)?',
  'կարող (?:ես|եք)|խնդրում(?: եմ)?',
);

const PASSED_OVER = any(
  'also|now|just|still|maybe|perhaps|\\p{L}+ly|me|us|ещ[её]|также|теперь|быстро|мне|нам|ինձ|մեզ',
);

/** "Could you quickly tell me why?" and "Подскажите, пожалуйста, почему" want an answer, and no change. */
const LOOKS = new RegExp(
  `(?<![\\p{L}-])(?:(?:${REQUEST}|${PASSED_OVER}),? ){0,4}${any(
    'tell|show|explain|say|check|see|find|look|know|think|guess|recommend|count|compare|remind|remember|read',
    'list|name|calculate|estimate|summari[sz]e|describe|confirm|give me|(?:have|take) a look',
    '(?:(?:под|рас)?ска|пока)(?:жи|жите|зать)|(?:объясни|напомни|сравни|найди|посмотри|перечисли|назови)(?:те|ть)?',
    'найти|назвать|посмотреть|(?:провер|глян)(?:ь|ьте|ить|уть)|(?:посчита|узна)(?:й|йте|ть)',
    'ասել|ասա|ասեք|ցույց (?:տալ|տուր|տվեք)|(?:պատմ|բացատր|ստուգ|նայ|համեմատ|հաշվ)(?:ել|իր|եք)',
  )}(?:,? ${any('me|us|please|мне|нам|пожалуйста|ինձ|մեզ')})*`,
  'giu',
);

/** "Which rows of the price list would you", but not "What is wrong and can you" */
const ASKED_THING = [
  '(?<!\\p{L})(?:how|where|как|(?:what|which|что|как\\p{L}+|ինչ|որ)',
  '(?: +(?!(?:and|is|are|was|were|has|have|i|we|и|և|է) )[\\p{L}\\d]+){0,9}) +',
].join('');

/** "Could you make it bigger?" orders it, and "Which rows would you delete?" does not. */
const ASKS_FOR = new RegExp(`(?<![\\p{L}-])(?=${REQUEST})(?<!${ASKED_THING})`, 'iu');

/** A question that was dictated has no sign. "When the guest says yes show the map" is none. */
const OPENS_QUESTION = opening(
  'why|who(?:se)?|whether|how (?:to|many|much|long|old|big|far|often)|do (?:we|i|you|they|any)',
  '(?:(?:what|which|when|where|how) |(?:what|which)(?: (?!(?:i|we) )\\p{L}+){1,4} )?(?:is|are|was|were|has|does|did|will|would|can|could)',
  'what (?:happen\\p{L}*|if|do)|(?:tell|say|explain(?: to)?) me(?! when)',
  '(?:explain|i wonder)(?= (?:wh|how|if))',
  "i(?:['’]d| would| only| just)* (?:like|want(?:ed)?) to (?:know|ask)|хотел[аи]?(?: бы)? (?:узнать|спросить|уточнить)",
  '(?:как|чем|где|куда)(?: лучше| можно| мне| нам)* \\p{L}+(?:ть|ти)',
  'почему|зачем|сколько|кто|чей|как (?:ты |вы )?дума(?:ешь|ете)|как(?:ой|ая|ое|ие)|что (?:будет|если|такое|значит|случилось|это)|\\p{L}+ ли',
  '(?:скажи|подскажи|расскажи|объясни)(?:те)?(?= ?,| пожалуйста)',
  'ինչու|ով|քանի|ինչքան|ինչպես|ինչ է|(?:ասա|պատմիր|բացատրիր)(?= ?,? թե)',
);

/** In a notice: "Who wants to come along, call me." */
const INVITES = new RegExp(
  `^(?:who|кто|ով) [^,?]+, ${any(
    'call|ring|phone|write|come|meet',
    'тот|те|пусть|(?:по)?звони(?:те)?|приходи(?:те)?|приезжай(?:те)?|пиши(?:те)?',
    'թող|զանգ(?:իր|եք|ահարիր|ահարեք)|գրեք|եկեք',
  )}`,
  'iu',
);

/**
 * They ask for an answer, whatever follows, and so does "Should I delete it?". "Why is there no total?", "When will it be done?" and "What happened to my logo?"
 * may want it made.
 */
const ASKS_TO_KNOW = opening(
  "(?:what|who|whose|which|how)(?! (?:about|come|happened|i|we)(?!\\p{L})|['’]s (?:with|up))",
  'do you think (?:i|we) should|(?:where )?(?:should|must|ought|do|did|would) (?:i|we)|where can (?:i|we)|(?:can|may) i(?! (?:get|have|see|ask)(?!\\p{L}))',
  '(?:is|would) it (?:be )?(?:ok(?:ay)?|safe|wise|better|enough|worth)',
  '(?:что|кто|чей|сколько|как(?:ой|ая|ое|ие)?)(?! (?:насч[её]т|там|со?)(?!\\p{L}))',
  '(?:(?:мне|нам) )?(?:стоит|(?:нужно|надо|следует|безопасно) ли)',
  '(?:ինչ|ով|քանի|ինչքան|ինչպես)(?! եղավ)|պետք է|արժե',
);
const FORBIDS = holding(
  "(?:do not|don['’]t) (?:change|edit|touch|do|fix) anything(?! else)|(?:change|edit|touch) nothing",
  'without (?:changing|editing|touching) anything(?! else)',
  'ничего не (?:меняй|трогай)(?:те)?|ничего не меняя|ոչինչ մի (?:փոխիր|փոխեք)',
);

const CLAUSES = /[,;:–—]\s*|[.!?]\s+|\s-\s|\s(?=(?:if not|if so|otherwise|then|please)\s)/iu;
/** "Why is it wrong and fix it?", but not "How do I split and sort it?": there the verb belongs to the question. */
const AND_ORDER =
  /^(?!.*(?<!\p{L})(?:to|i|we|they|do|does|did|will|would|can|could|should|look (?:which|who|how)) ).* and (?=\p{L}+ (?:it|them|the|that|an?)(?!\p{L}))/iu;
const INFINITIVE = /(?:ть|[внрд]ести|[եա]լ)$/u;

const wordsOf = (text: string) => text.toLowerCase().match(/\p{L}+/gu) ?? [];

/** "Build fails, why?" and "Удалить ли старые?" */
const IS_TOLD =
  /^\p{L}+ (?:ли|(?:is|was|has|does|did|can|will|won)(?:n?['’]t)?|fails|failed|says|takes|works|breaks|broke|hangs|stops|needs)(?![\p{L}.-])/iu;

/** "Do" opens questions, too. */
function opensOrder(clause: string): boolean {
  const said = clause.replace(SMALL_WORDS, '');
  const [verb = '', next = ''] = wordsOf(said);
  return ORDERS.has(verb) && !IS_TOLD.test(said) && (verb !== 'do' || /^(?:it|that|this|so)$/.test(next));
}

/** Russian and Armenian have a form for orders. An English verb gives one where a clause begins. */
export function holdsOrder(sentence: string): boolean {
  const all = wordsOf(sentence);
  const isImperative = (word: string, at: number) =>
    !/^[a-z]/.test(word) && ORDERS.has(word) && !INFINITIVE.test(word) && !NEGATIONS.has(all[at - 1] ?? '');
  return (
    all.some(isImperative) || [...sentence.split(CLAUSES), sentence.replace(AND_ORDER, '')].some(opensOrder)
  );
}

/** What is shown, such as code or a quotation, is not said. */
const saidIn = (message: string): string => askableText(message.replace(/[()]/g, ' '));

const sentencesOf = (message: string): string[] =>
  saidIn(message)
    .split(/(?<=[.!?։…])\s+|\n/u)
    .map((sentence) => sentence.trim())
    .filter((sentence) => /\p{L}|\d\?/u.test(sentence));

function asks(sentence: string): boolean {
  const said = sentence.replace(SMALL_WORDS, '');
  return /[?？](?![\p{L}\d])|՞/u.test(sentence) || (OPENS_QUESTION.test(said) && !INVITES.test(said));
}

function isOrder(sentence: string): boolean {
  // "Ջնջե՞լ" asks whether to, "կարո՞ղ ես ջնջել" orders it.
  const said = sentence
    .replace(/\p{L}+[եա]՞լ/gu, '')
    .replaceAll('՞', '')
    .replace(FORBIDS, '')
    .replace(LOOKS, 'look');
  return holdsOrder(said) || ASKS_FOR.test(said);
}

export function onlyAsks(message: string): boolean {
  const sentences = sentencesOf(message);
  const isForbidden = sentences.some((each) => FORBIDS.test(each));
  const isOrdered = sentences.some(isOrder);
  return sentences.some(asks) ? isForbidden || !isOrdered : isForbidden && !isOrdered;
}

/** Of "Do the tests pass? Please run them" the second sentence. */
export const saidBesideQuestions = (message: string): string =>
  sentencesOf(message)
    .filter((sentence) => !asks(sentence))
    .join(' ');

/** In words, none of which is longer in letters. Nobody needs more to find the place. */
const LONGEST_QUOTATION = 99;
const MOST_PARTS = 20;

/** One of them may order something beside a mere question: "What does it cost, and could it stand in the letter?" */
const QUOTED_PARTS = /(?<=[.!?։…])\s+|\n|[,;]\s+(?=(?:and|but|also|и|а|но|և|իսկ)\s)/iu;

/**
 * Whether these are words of the message that may order something: "What would break if I add a footer?" doesn't by "add a
 * footer", nor does "Don't delete it" by "delete it".
 */
export const isOrderIn = (message: string, quotation: string): boolean =>
  quotation.split(QUOTED_PARTS, MOST_PARTS).some((part) => mayOrder(message, part));

/** Not the dot in `old.md`. */
const CLAUSE_END = /[,;:.!?։](?=\s)|\n/u;
const SENTENCE_END = /(?<=[.!?։])\s|\n/u;

function mayOrder(message: string, quotation: string): boolean {
  const said = saidIn(message);
  const quoted =
    saidIn(quotation)
      .match(/[\p{L}\d]{1,99}/gu)
      ?.slice(0, LONGEST_QUOTATION) ?? [];
  const words = new RegExp(`(?<![\\p{L}\\d])${quoted.join('[^\\p{L}\\d]+')}(?![\\p{L}\\d])`, 'iu');
  const at = quoted.length > 0 ? said.search(words) : -1;
  if (at < 0) return false;
  const begun = said.slice(0, at).split(SENTENCE_END).at(-1) ?? '';
  const before = begun.split(CLAUSE_END).at(-1) ?? '';
  const [rest = ''] = said.slice(at).split(SENTENCE_END, 1);
  const clause = `${before}${rest}`.trim().replace(SMALL_WORDS, '');
  const asksToKnow = /[?？՞]/u.test(clause) && ASKS_TO_KNOW.test(clause.replaceAll('՞', ''));
  // "Am I allowed to delete it?" says nothing by its last words alone.
  const isPiece = /[?？՞]/u.test(begun + rest) && clause.length > rest.trim().length;
  return (
    !asksToKnow &&
    !isPiece &&
    clause.search(FORBIDS) !== 0 &&
    !wordsOf(before).some((word) => NEGATIONS.has(word))
  );
}

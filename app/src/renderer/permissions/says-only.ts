// Whether what a person typed or dictated is a yes or a no, and nothing besides. A text is first read in its plain form,
// then it must be made of known phrases alone, and at last it must not ask for something else in those very words.
import { ALLOWED_ORDER, ANY_ORDER, ORDER_TO_GO_ON, withThings } from '../../shared/said-orders.ts';
import { wordsFor } from '../../shared/said-words.ts';
import { withWordsOf } from './plan-words.ts';

type Readings = readonly (readonly [said: RegExp, meant: string])[];

const readAs = (text: string, readings: Readings) =>
  readings.reduce((read, [said, meant]) => read.replace(said, meant), text);

/** Ways to write the same. Texts and known phrases are both read so. */
const SPELLINGS: Readings = [
  [/ё/g, 'е'],
  [/’/g, "'"],
  // "Սկսի՛ր" is stressed, "Սկսե՞լ" is a question.
  [/[՛՜]/g, ''],
  [/👍\p{Emoji_Modifier}?|^\+1?(?=[\s.!]*$)/gu, ' ok '],
  [/(?<=^|[.,!] |i (?:like|love) |with )(?:the|this|that|your) plan/g, 'that'],
  [/th(?:at|is) is|thats/g, "that's"],
  [/(?<![a-z])lets/g, "let's"],
  [/(?:(?:it|this|that|all) )?(?:looks|seems|sounds) (?=good|great|fine|ok)/g, ''],
  // The polite form of a Russian order is the plain one with two more letters: "делайте".
  [/(?<=[йиь])те(?![а-я])/g, ''],
];

/** Words that add nothing to what is said. */
const ASIDES: Readings = [
  [/(?<=как [а-я]+о)-то(?![а-я])/, ''],
  // "Ну, давай", "Короче, да" and "Ой, как хорошо" are a yes, "Да ну", "Давай короче" and "Как это сделать" are none.
  [
    /^(?:(?:well(?! done)|right|ну|ой|вау|блин|господи|короче(?=,)|как(?= (?!правильно|можно)[а-я]+о(?: получилось)?(?:[.,!]|$)))[\s,]+)+/,
    '',
  ],
  [/^не(?:-?а)?(?=[.,!]|$)/, 'нет'],
  [
    /(?<!не )(?:совершенно|абсолютно|полностью|вполне) (?=верно|правильно|точно|соглас|устраивает|подходит)/,
    '',
  ],
  // "Вы всё правильно поняли" is a yes, "Ты хороший" is none.
  [/(?<![а-я])(?:ты|вы) (?=(?:[а-я]+ ){0,2}понял)/, ''],
  // "Создавайте уже" hurries the agent, "Уже хорошо" needs no work.
  [/(?<=(?:[аеу]й|[иь])) уже(?![а-я])/, ''],
  [/(?<=(?:good|great|nice|excellent|perfect|fine)) (?:plan|idea)/, ''],
  // Who doesn't want to be asked again says yes to what is asked now.
  [
    /[\s.,!։]+(?:(?:и|только|and|just|but|և|ու) )?(?:(?:больше )?не спрашивай(?: меня)?(?: больше| каждый раз)?|(?:don't|do not|stop) ask(?:ing)?(?: me)?(?: again| any ?more| every time)?|(?:այլևս|էլ) մի հարց(?:րու|րեք))(?=[\s.!։]*$)/,
    '',
  ],
  // "Correct" is a yes, "Please correct" and "Correct this file" are another wish.
  [/(?<=please )correct|correct(?= this)/, 'fix'],
  // "Разрешаю скопировать" names what the card asks for, "Разрешаю посмотреть" and "Разрешаю отменить" do not.
  [ALLOWED_ORDER, 'это'],
];

const plain = (text: string) => readAs(text.trim().toLowerCase(), SPELLINGS).trim();
const listed = (known: string) => plain(known).split(', ');

/** In words. */
const LONGEST_PHRASE = 6;

// An engine may set a comma in a phrase: "То, что нужно".
const anyOf = (phrases: readonly string[]) => `(?:${phrases.join('|').replaceAll(' ', '[\\s,]+')})`;

/** Phrase by phrase: one pattern for a long text would try out its readings for minutes. */
function isMadeOf(text: string, phrases: readonly string[]): boolean {
  const phrase = new RegExp(`^${anyOf(phrases)}$`);
  const words = text.split(/[\s.,!։:)–—-]+/).filter(Boolean);
  const ends = new Set([0]);
  for (const start of ends)
    for (let end = start + 1; end <= Math.min(start + LONGEST_PHRASE, words.length); end++)
      if (phrase.test(words.slice(start, end).join(' '))) ends.add(end);
  return words.length > 0 && ends.has(words.length);
}

/** "Хорошо, теперь эту страницу" is the next wish, "Да, теперь это то, что нужно" is a yes. */
const NEXT_WISH =
  /(?:^|[.,!]\s+)(?:теперь|тогда|now|then) (?:план|файлы?|везде|это|его|их|эт(?:от|у|и) [а-я]+|th(?:is|at)(?: file)?|the plan)[.!]*$/;

/**
 * "Сделай красиво", "Сделай, как я хотел" and "Да, озвучь красиво" ask for something better, "Сделай план" and "Да,
 * меняй этот план" for another plan. "Делай, хорошо" and "Выполняй план" are a yes.
 */
function wantsOther(said: string, besides: readonly string[]): boolean {
  const order = anyOf(listed(wordsFor('goOn')));
  const change = anyOf([ANY_ORDER, ORDER_TO_GO_ON, ...listed(wordsFor('change'))]);
  // "Да меняй конечно" and "Можно, разрешаю" are a yes.
  const agreement = listed(wordsFor('yes', 'allow'));
  const praise = anyOf(listed(wordsFor('accept')).filter((word) => !agreement.includes(word)));
  const between = `\\s+(?:${anyOf(besides)}\\s+)*`;
  const wishes = [
    `(?:${order}|${change})${between}${praise}`,
    `(?:${order}|${change}),\\s+(?:как|пожалуйста,\\s+${praise})`,
    `(?!выполн|нач|сохран)${order}${between}план`,
    `${change}${between}(?:этот план|план|the plan)`,
    // The file that the person has before them may be another one than the card's.
    `(?:теперь|тогда|now|then)\\s+${change}\\s+(?:эт(?:от|у)|this)\\s+[а-яa-z]+`,
    // "Меняй всё" asks for more than was proposed, "Делай всё" does not.
    `(?!с?дел)${change}${between}все(?=[.,!]|$)`,
    `(?:все(?! с?дел)|(?<!хороший |отличный )план)${between}${change}`,
    // The person takes over, or wants to have it: "Давай я", "Пиши мне".
    '(?:теперь|тогда|дальше|давай|можно) я(?: его| их| это)?[.!]*$',
    `(?:${order}|${change}),?\\s+(?:(?:его|их|это)\\s+)?мне`,
    // Disbelief, unlike "Да, ладно".
    '^(?:да ладно|ладно,? все|yeah,? right)[.!]*$',
    // "Верно переведите" and "Красиво сделай" say how.
    `^(?:верно|правильно|точно|нормально|красиво|классно|круто|здорово|идеально) (?:${order}|${change})`,
  ].join('|');
  return NEXT_WISH.test(said) || new RegExp(`(?:^|[\\s.,!։])(?:${wishes})(?:[\\s.,!։]|$)`).test(said);
}

/**
 * Whether a text is nothing but the known words, one after the other: "Yes, that's right, go on, please." With `deed`,
 * an order that names what a single step does, "Yes, put them all in" and "Yes, fix it" mean that step. Said to a plan
 * that fixes nothing, they ask for another plan. To a `plan` its own words are a yes.
 */
export function saysOnly(
  text: string,
  known: string,
  { deed, plan = '' }: { readonly deed?: string; readonly plan?: string } = {},
): boolean {
  const phrases = listed(known);
  // "Ага, ну да" and "Хорошо. Ну конечно, делай" are a yes as well, "Да, ну его" is none.
  const filler = new RegExp(`(?:,|(?<=[.!]))\\s+ну\\s+(?=${anyOf(phrases)}(?![а-я]))`, 'g');
  const read = readAs(plain(text), [[filler, ' '], ...ASIDES]);
  const begins = (yes: readonly string[]) => new RegExp(`^(?:все )?${anyOf(yes)}[\\s.,!։-]`).test(read);
  const isOffer = listed(wordsFor('goOn')).every((order) => phrases.includes(order));
  const isClear = begins([...listed(wordsFor('yes')), 'верно', 'правильно']);
  const said = isClear ? read.replace(deed ? withThings(deed) : withWordsOf(plan), '$<order>') : read;
  // What repeats the offer behind a yes: an order to go on, and to a step behind a clear "Да" any order.
  const repeats = isClear && deed ? [ANY_ORDER, ORDER_TO_GO_ON, deed] : [ORDER_TO_GO_ON];

  const takesBack = listed(wordsFor('undo')).every((order) => phrases.includes(order));
  const polite = [
    ...listed(wordsFor('please', 'thanks')),
    ...(takesBack ? [] : listed(wordsFor('praise'))),
  ].filter((phrase) => !phrases.includes(phrase));
  return (
    isMadeOf(said, [...phrases, ...polite, ...(isOffer && begins(phrases) ? repeats : [])]) &&
    (isMadeOf(said, phrases) || !isMadeOf(said, polite)) &&
    !wantsOther(said, polite)
  );
}

/** What makes a short answer another one than yes, whatever it begins with. */
const OTHERWISE = new RegExp(
  `[?՞]|(?<!\\p{L})(?:${`но|а|не|нет|ну|только|если|кроме|вместо|лучше|сначала|сперва|потом|позже|подожди|погоди|постой|стой
  |стоп|but|not?|don't|only|just|if|unless|except|instead|rather|first|later|wait|stop|hold|բայց|ոչ|մի|միայն|եթե|նախ|հետո
  |սպասիր`.replace(/\s+/g, '')})(?!\\p{L})`,
  'u',
);
/** In words. */
const LONGEST_YES = 6;

/** Whether a text may be meant as a yes to a step, though its words aren't known: it begins with one, or only orders. */
export function maySayYes(text: string): boolean {
  const read = readAs(plain(text), ASIDES);
  if (OTHERWISE.test(read) || read.split(/\s+/).length > LONGEST_YES) return false;
  const yes = listed(wordsFor('yes', 'allow'));
  const orders = [ANY_ORDER, ORDER_TO_GO_ON, ...listed(wordsFor('goOn', 'run', 'change', 'order', 'please'))];
  return (
    new RegExp(`^${anyOf(yes)}(?!\\p{L})`, 'u').test(read) ||
    isMadeOf(` ${read}`.replace(withThings(ANY_ORDER), '$<order>'), orders)
  );
}

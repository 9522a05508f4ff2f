// Whether what a person typed or dictated is a yes or a no, and nothing besides. Each phrase is read as a letter for what
// it does in an answer: "Да, меняй уже" is "y,vz". A phrase that isn't known asks for something new, and so do a few
// sequences of known ones.
import { namesPlan, repeatsPlan, repeatsRequest, type ShownPlan } from './plan-words.ts';
import { ANY_ORDER } from './said-orders.ts';
import { BESIDE, MANNER, MEANINGS, RIGHT, wordsFor } from './said-words.ts';

/** Ways to write the same. Answers and known phrases are both read so. */
const SPELLINGS: readonly (readonly [said: RegExp, meant: string])[] = [
  [/ё/g, 'е'],
  [/’/g, "'"],
  // "Սկսի՛ր" is stressed, "Սկսե՞լ" is a question.
  [/[՛՜]/g, ''],
  [/👍\p{Emoji_Modifier}?|^\+1?(?=[\s.!]*$)/gu, ' ok '],
  [/th(?:at|is) is|thats/g, "that's"],
  [/(?<![a-z])lets/g, "let's"],
  [/(?:(?:it|this|that|all) )?(?:looks|seems|sounds) (?!like)/g, ''],
  // The polite form of a Russian order is the plain one with two more letters: "делайте".
  [/(?<=[йиь])те(?![а-я])/g, ''],
  [/(?<=\d)-?(?:е|го|ое|ого|st|nd|rd|th)(?!\p{L})/gu, ''],
  [/^не(?:-?а)?(?=[.,!]|$)/, 'нет'],
  [/(?<=[а-я])-(?:то|ка)(?![а-я])/g, ''],
  // "Короче, да" is a yes, "Давай короче" is none.
  [/^(?:короче,|right,|(?:oh )?well,?) /, ''],
  // "Correct" is a yes, "Please correct" and "Correct this file" are another wish.
  [/(?<=please )correct|correct(?= this)/, 'fix'],
];

const plain = (text: string) =>
  SPELLINGS.reduce((read, [said, meant]) => read.replace(said, meant), text.trim().toLowerCase()).trim();
const listed = (known: string) => plain(known.replace(/\s*\n\s*/g, ', ')).split(', ');

const SPOKEN_TO = new RegExp(`,? *(?<!\\p{L})(?:${listed(BESIDE.q.join(', ')).join('|')})(?!\\p{L})`, 'gu');

/** In words. */
const LONGEST_PHRASE = 10;

/** All that `known` may hold besides the orders of a card. */
const TABLE = new Set(listed(wordsFor(...MEANINGS)));

/**
 * What a phrase does in an answer, as a letter, and how it is known. The letters: y a clear yes, l "I allow it", g an agreement,
 * r and h one that may also say how, o "go on", v an order that the card proposes, e the plan's own words. Those of
 * `BESIDE` say nothing alone.
 */
type Phrases = readonly (readonly [
  letter: string,
  known: readonly string[] | ((phrase: string) => boolean),
])[];

const BESIDE_IT: Phrases = Object.entries(BESIDE).map(([letter, lists]) => [
  letter,
  listed(lists.join(', ')),
]);

/** Phrase by phrase, the longest first. What isn't known is "?" and ends the reading. */
function lettersOf(text: string, phrases: Phrases): string {
  const kinds = phrases.map(([letter, known]) => {
    if (typeof known === 'function') return [letter, known] as const;
    const pattern = new RegExp(`^(?:${known.join('|') || '(?!)'})$`);
    return [letter, (phrase: string) => pattern.test(phrase)] as const;
  });
  const said = [...text.matchAll(/([\s.,!։:)–—-]*)([^\s.,!։:)–—-]+)/g)];
  const words = said.map(([, , word]) => word);
  const marks = said.map(([, mark = '']) => (/[.!։]/.test(mark) ? '.' : mark.trim() && ','));
  let letters = '';
  for (let at = 0; at < words.length; ) {
    let many = Math.min(LONGEST_PHRASE, words.length - at);
    const letterOf = (phrase: string) => kinds.find(([, isKnown]) => isKnown(phrase))?.[0];
    let letter = letterOf(words.slice(at, at + many).join(' '));
    while (!letter && many > 1) letter = letterOf(words.slice(at, at + --many).join(' '));
    letters += marks[at] + (letter ?? '?');
    if (!letter) break;
    at += many;
  }
  return letters;
}

/** Known phrases that together ask for something else. */
const OTHER_WISHES = [
  // "Сделай красиво", "Сделай, как я хотел". "Делай, хорошо" is a yes.
  /[ov][fatdpzqw]*[ghr]|[ov][^.]*h|^[hr][ft]*[ov]/,
  // "Сделай план", "Да, план допиши".
  /[ov][ft]*p|(?<!g)pf*[ov]/,
  // "Хорошо, теперь эту страницу", "Теперь исправь этот файл".
  /n[ft]*[tdp]$|n[ov]f*d|v[ft]*d/,
  // "Пиши просто" says how, "Просто пиши" urges.
  /[ov][ft]*j|j(?![,fuqwati]*[yghrovle])/,
  // The person takes over, or wants to have it: "Давай я", "Пиши мне".
  /i(?![fa]*[yghrl])|[ov]t*m/,
  // "Да ну его", "Как это сделать", "Уже хорошо", "И так хорошо".
  /u,?[ftd]*$|k(?!f*[gh])|z[ghr]|^c/,
  // "Я просил красиво" complains.
  /b[ghr]/,
  // "Делай ты уже" urges the agent, "Плати ты" refuses, and "Ты хороший" says nothing of the plan.
  /(?<![ov]z?)s|(?<!z)s(?!f*z)/,
  // "Да, милая" and "Да, мне некогда" may be for somebody else in the room. "Пиши, милая" is for the agent.
  /^[^ovl]*[qw][^ovl]*$/,
  // "Меняй всё" asks for more than was proposed.
  /vf*a(?!e)|a[ft]*v/,
];
/** Unlike "Да, ладно". */
const DISBELIEF =
  /^(?:да ладно(?: тебе| вам)?|о[йх],? ладно|ага,? (?:конечно|прямо сейчас)|ладно,? все|(?:.* )?так (?:же|везде)|да (?:не [^.,!]*|блин|черт|елки|господи|боже(?: мой)?)|ну,? (?:спасибо|молодец)|спасибо,? конечно|yeah,? right|cool it|(?:oh|just|oh,? just),? great|yes,? really)[.!]*$/;

/**
 * Whether a text is nothing but the known words, one after the other: "Yes, that's right, go on, please." With `deed`,
 * an order that names what a single step does, "Yes, put them all in" and "Yes, fix it" mean that step. Said to a plan
 * that fixes nothing, they ask for another plan. To the plan that is `shown` its own words are a yes.
 */
export function saysOnly(
  text: string,
  known: string,
  { deed, shown }: { readonly deed?: string; readonly shown?: ShownPlan } = {},
): boolean {
  const phrases = listed(known);
  const only = (meaning: string) => listed(meaning).filter((phrase) => phrases.includes(phrase));
  const hasAll = (meaning: string) => only(meaning).length === listed(meaning).length;
  // A yes to a result lets nothing happen, so there it doesn't matter whom it was for.
  const said = hasAll(wordsFor('result')) ? plain(text).replace(SPOKEN_TO, '') : plain(text);
  const orders = phrases.filter((phrase) => !TABLE.has(phrase));
  const allowed = ['выполнить', 'сохранить', ...orders, ...(deed ? [deed] : [])].join('|');
  const leave = [
    ...only(wordsFor('allow')),
    ...(phrases.includes('разрешаю') ? [`разрешаю (?:${allowed})`] : []),
  ];
  const polite = listed(hasAll(wordsFor('undo')) ? wordsFor('thanks') : wordsFor('thanks', 'praise'));
  const beside: Phrases = [...BESIDE_IT, ['f', polite]];
  const clear: Phrases = [
    ['y', only(wordsFor('yes'))],
    ['l', leave],
  ];
  const isClear = /^[fbu,.]*[yl]/.test(lettersOf(said, [...clear, ...beside]));
  const letters = lettersOf(said, [
    ...clear,
    ['r', only(RIGHT)],
    ['h', only(MANNER)],
    ['o', [...only(wordsFor('goOn')), ...(deed && isClear ? [deed] : [])]],
    ['v', [...only(wordsFor('change', 'run', 'order')), ...orders]],
    ['g', phrases.filter((phrase) => TABLE.has(phrase))],
    ['v', shown ? repeatsRequest(shown) : []],
    ['e', shown ? namesPlan(shown) : []],
    ...beside,
    ['v', shown && isClear && hasAll(wordsFor('goOn')) ? repeatsPlan(shown) : []],
  ]);
  const isOther = OTHER_WISHES.some((wish) => wish.test(letters)) || DISBELIEF.test(said);
  return !/[?՞]/.test(said + letters) && /[ylrhovg]/.test(letters) && !isOther;
}

/** What makes an answer another one than yes, whatever it begins with. */
const OTHERWISE = new RegExp(
  `(?<!\\p{L})(?:${`но|а|не|нет|да ну|только|если|кроме|вместо|лучше|сначала|сперва|потом|позже|подожди|погоди|постой|стой
  |стоп|but|not?|don't|only|just|if|unless|except|instead|rather|first|later|wait|stop|hold|բայց|ոչ|մի|միայն|եթե|նախ|հետո
  |սպասիր`.replace(/\s*\n\s*/g, '')})(?!\\p{L})`,
  'u',
);
/** In words. */
const LONGEST_YES = 15;

/**
 * Whether a text may be meant as a yes to a step, though not all of its words are known: it begins with one, or with
 * the order to do that very step, as it is `known`. "Yes, and the footer" asks for more.
 */
export function maySayYes(text: string, known: string): boolean {
  const said = plain(text);
  const letters = lettersOf(said, [
    ['y', listed(`${wordsFor('yes')}, ${known}`)],
    ['o', listed(wordsFor('goOn'))],
    ['g', listed(wordsFor('accept'))],
    ['v', [ANY_ORDER]],
    ...BESIDE_IT,
  ]);
  if (/[?՞]/.test(said) || /y,?cf*[v?]|vg|u[ft]*$/.test(letters)) return false;
  if (!letters.includes('?')) return /[ygov]/.test(letters);
  return /y|o[qw,.]/.test(letters) && !OTHERWISE.test(said) && said.split(/\s+/).length <= LONGEST_YES;
}

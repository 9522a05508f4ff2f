// "Scratch that": a command at the very end takes back what was said before it. Anywhere else it is speech.
import { isEmphasis } from '../dictation-text.ts';
import { wholeWords } from './sign-orders.ts';
import { holdsSpelt, SPELT_WORD } from './spelt-out.ts';
import { joinSpoken, tidySpaces, uncapitalized, voiceCommandLang, withQuotes } from './spoken-commands.ts';

/** Gets what stands before the command. No answer leaves the text as it is. */
type TakeBack = (before: string) => string | undefined;
type Rule = readonly [command: string, takeBack: TakeBack];

const atEnd = (command: string): RegExp =>
  new RegExp(`${wholeWords(command)}(?:,?\\s+(?:пожалуйста|please))?[.!?…\\s]*$`, 'i');

/** The open part of a sentence, or the sentence that has just been closed. */
function sentence(before: string): string {
  const open = before.replace(/[.!?…]$/, '');
  // The dots in "index.html" and "2.5" end none.
  return /^.*(?:[.!?…][)»”]*(?=\s)|\n)/s.exec(open)?.[0] ?? '';
}

const word = (before: string): string => before.replace(/(?<!\S)\S+$/, '');
const wordIfAny: TakeBack = (before) => (before ? word(before) : undefined);

const sentenceOrWord: TakeBack = (before) =>
  /[.!?…]/.test(before.slice(before.lastIndexOf('\n') + 1)) ? sentence(before) : word(before);

/** Imperatives only: "удалить" is what a task is about. */
const VERB = '(?:зачеркни|сотри|удали|вычеркни)(?:те)?';
const RUSSIAN: readonly Rule[] = [
  [`${VERB} (?:последнее|последнюю) (?:предложение|фразу)`, sentence],
  [`${VERB} (?:последнее|одно|это) слово`, wordIfAny],
  ['отставить|забудь последнее', sentence],
  ['последн(?:ее предложение|юю фразу) зачеркни(?:те)?', sentence],
  ['(?:последнее|это) слово зачеркни(?:те)?', wordIfAny],
  ['зачеркни(?:те)? это|это зачеркни(?:те)?', sentenceOrWord],
  // The other verbs alone are an order to the agent: "Лишние файлы удали".
  ['зачеркни(?:те)?', wordIfAny],
];

const ENGLISH: readonly Rule[] = [
  ['scratch that', sentenceOrWord],
  ['delete last (?:sentence|phrase)', sentence],
  ['delete last word', word],
];
const ANY_ENGLISH = ENGLISH.map(([command]) => command).join('|');
/** After one of these the words belong to the sentence. */
const SPEECH_BEFORE =
  "not|never|don'?t|won'?t|didn'?t|can'?t|cannot|will|would|could|should|may|might|must|to|gonna|wanna";

/** What escapes people before they correct themselves. */
const SLIP = `(?:${wholeWords('ой|ну|так|а|нет|не|не так|не то|(?:это )?не (?:надо|пиши(?:те)?)|я ошиб(?:лась|ся)|стоп|(?:пого|подож)ди(?:те)?|oops|no|wait|sorry')}[.,!…\\s]+)*`;
const SLIP_AT_END = new RegExp(`(?<=^|[.,!?…]\\s+)${SLIP}$`, 'i');

const follow = (rules: readonly Rule[], text: string): string =>
  rules.reduce((so, [command, takeBack]) => {
    const at = so.search(atEnd(command));
    // "Гид сказал: зачеркни это" tells what somebody said.
    return at < 0 || /:\s*$/.test(so.slice(0, at))
      ? so
      : (takeBack(so.slice(0, at).replace(SLIP_AT_END, '').trimEnd()) ?? so);
  }, text);

function inEnglish(text: string): string {
  if (atEnd(`(?:${SPEECH_BEFORE}) (?:${ANY_ENGLISH})`).test(text)) return text;
  // English comes with little punctuation: one "sentence" may be all that was said.
  const left = follow(ENGLISH, text);
  return /\S/.test(left) ? left : text.replace(atEnd(ANY_ENGLISH), '');
}

/** Where the engine sets marks, it sets one before a command to it: "В рассказе удали последнее предложение" is for the agent. */
function inRussian(text: string): string {
  const at = text.search(atEnd(`${VERB} последн(?:ее|юю) (?:предложение|фразу|слово)`));
  const before = text.slice(0, Math.max(at, 0)).replace(SLIP_AT_END, '');
  const isForAgent = /[.!?…]\s*$/.test(text) && /[\p{L}\p{N})»”]\s*$/u.test(before);
  return isForAgent ? text : follow(RUSSIAN, text);
}

export function applySelfCorrections(text: string, lang: string, uiFallback?: string): string {
  if (!text) return text;
  return tidySpaces(voiceCommandLang(lang, text, uiFallback) === 'en' ? inEnglish(text) : inRussian(text));
}

/** Within a sentence «вычеркни» is an order to the agent: "Лишние пункты вычеркни". */
const ALONE: readonly Rule[] = [
  ...RUSSIAN,
  ['вычеркни(?:те)? это|это вычеркни(?:те)?', sentenceOrWord],
  ['вычеркни(?:те)?', wordIfAny],
  ...ENGLISH,
];

const ruleAlone = (said: string): Rule | undefined =>
  ALONE.find(([command]) =>
    new RegExp(`^(?:(?:да|хорошо|пожалуйста|yes|please), )?${SLIP}${atEnd(command).source}`, 'i').test(said),
  );

/** Whether nothing but a command was said between two pauses. It then means what was said before. */
export const isCorrectionAlone = (said: string): boolean => ruleAlone(said) !== undefined;

/** "Посмотри в папке, зачеркни это, посмотри маршруты", in one breath. Not where somebody is quoted. */
const AMID = /(?<!(?:сказал|говор|прос|крикн|напис)[а-яё]*),\s+(зачеркни(?:те)? это),\s+(?!пожалуйста)/i;

/**
 * A busy engine gets several phrases at once: a sentence that only strikes something stood between two pauses. Where it
 * says "удали", it may be one of several orders to the agent.
 */
function apart(phrase: string): readonly string[] {
  if (AMID.test(phrase))
    return phrase.split(AMID).map((part) => part.slice(0, 1).toUpperCase() + part.slice(1));
  const sentences = phrase.split(/(?<=[.!?…])[^\S\n]+/);
  const strikes = (said: string) => /черкни|scratch that/i.test(said) && isCorrectionAlone(said);
  return sentences.some(strikes) ? sentences : [phrase];
}

/** "Нет, не так", a pause, and then the command. */
const withoutSlips = (phrases: readonly string[]): readonly string[] =>
  phrases.filter(
    (said, at) =>
      !(new RegExp(`^${SLIP}$`, 'i').test(`${said}.`) && isCorrectionAlone(phrases[at + 1] ?? '')),
  );

/** What such a command leaves of a text, whose last phrase was put behind `earlier`. */
function leftBy(said: string, text: string, earlier?: string): string | undefined {
  const [, takeBack] = ruleAlone(said) ?? [];
  // "В семь. Нет, удали последнее предложение" takes itself back.
  if (!takeBack && !applySelfCorrections(said, 'ru')) return text;
  // Where the engine sets no marks, a sentence ends at a pause.
  const endsAtPause = (takeBack === sentence || takeBack === sentenceOrWord) && !/[.!?…]\s*$/.test(text);
  return (endsAtPause ? earlier : undefined) ?? takeBack?.(text.trimEnd());
}

/** After a pause, or a word that was struck, people begin again a little before it: "в среду", "зачеркни", "в четверг". */
function withoutRepeat(said: string, text: string): string {
  const before = ` ${text.trimEnd().toLowerCase()}`;
  const words = said.split(' ');
  const startOf = (count: number) => words.slice(0, count).join(' ');
  const again = [3, 2, 1].find((count) => before.endsWith(` ${startOf(count).toLowerCase()}`)) ?? 0;
  return holdsSpelt(startOf(again)) ? said : words.slice(again).join(' ');
}

/** Puts behind a text what was said after it, with a pause after each phrase. */
export function addSpoken(text: string, phrases: readonly string[]): string {
  const spoken = withQuotes(withoutSlips(phrases.flatMap(apart)));
  // Where it would leave nothing, "Удали последнее предложение" is for the agent, who wrote one.
  const isForAgent = (said: string, at: number, left?: string) =>
    at === spoken.length - 1 &&
    !`${text}${left ?? ''}`.trim() &&
    (/удали(?:те)? последн/i.test(said) || (at === 0 && isCorrectionAlone(said)));
  let steps = [text];
  /** What the last command has taken back. The next phrase stands in its place, and begins as it did. */
  let gone = '';
  for (const [at, said] of spoken.entries()) {
    const now = steps.at(-1) ?? '';
    const struck = leftBy(said, now, steps.at(-2));
    const left = isForAgent(said, at, struck) ? undefined : struck;
    const next = gone || steps.length > 1 ? withoutRepeat(said, now) : said;
    steps =
      left === undefined
        ? [...steps, joinSpoken(now, /^\s*\p{Ll}/u.test(gone) ? uncapitalized(next) : next)]
        : [...steps.filter((step) => step.length < left.length), left];
    gone = left === undefined ? '' : now.slice(left.length);
  }
  return steps.at(-1) ?? '';
}

const WORD = `(?!${SPELT_WORD})\\p{L}[\\p{L}\\p{N}-]*`;
const REPEATED = new RegExp(
  // In "что что-то" the second one is part of another word.
  `(?<![\\p{L}\\p{N}]-?)(${WORD}(?: ${WORD}){0,2})(?:[, \\t]+\\1(?!-?[\\p{L}\\p{N}]))+`,
  'giu',
);

/** «И там и там» means both places. */
const BOTH =
  /^(?:и|ни) (?:\p{L}{1,3} )?(?:там|тут|здесь|туда|сюда|так|т[аоеу]|т(?:от|ой|ом|ех|ем|ого|ому)|эт\p{L}{1,2})$/iu;

/** «Не дадим, дадим фото» says what is done instead. */
const CONTRAST = /(?<!\p{L})(?:не|not|\p{L}+n['’]t) $/iu;

/** A word, or up to three, said again and again stays once. What is spelt out stays as it was said. */
export function collapseRepeatedWords(text: string): string {
  const isMeant = (all: string, words: string, at: number) =>
    BOTH.test(words) ||
    (all.includes(',') && CONTRAST.test(text.slice(0, at))) ||
    isEmphasis(words, all.split(',').length);
  const once = text?.replace(REPEATED, (all, words: string, at: number) =>
    isMeant(all, words, at) ? all : words,
  );
  // Four times one word is first taken for twice two words.
  return once === text ? text : collapseRepeatedWords(once);
}

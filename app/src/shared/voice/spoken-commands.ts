// Punctuation said in words becomes its signs.
import { hasCyrillic } from './languages.ts';
import {
  type Commands,
  EDITS,
  isWithinNumber,
  JOINING_WORDS,
  markOrders,
  ORDER,
  signOf,
  wholeWords,
} from './sign-orders.ts';

/** A longer phrase stands before the shorter one that it holds. */
const VOICE_COMMANDS: Commands = [
  ['новый абзац', '\n\n'],
  ['новый параграф', '\n\n'],
  ['с новой строки', '\n'],
  ['новая строка', '\n'],
  ['перенос строки', '\n'],
  ['точка с запятой', ';'],
  ['вопросительный знак', '?'],
  ['восклицательный знак', '!'],
  ['двоеточие', ':'],
  ['открыть скобку', '('],
  ['закрыть скобку', ')'],
  ['открыть кавычки', '«'],
  ['закрыть кавычки', '»'],
  // As a teacher dictates them.
  ['с красной строки', '\n\n'],
  ['с нового абзаца', '\n\n'],
  ['скобка открывается', '('],
  ['скобка закрывается', ')'],
  ['кавычки открываются', '«'],
  ['кавычки закрываются', '»'],
  ['длинное тире', ' — '],
  ['короткое тире', ' – '],
  ['запятая', ','],
  ['тире', ' — '],
  ['дефис', '-'],
  ['многоточие', '…'],
  ['точка', '.'],
];

const VOICE_COMMANDS_EN: Commands = [
  ['new paragraph', '\n\n'],
  ['line break', '\n'],
  ['new line', '\n'],
  ['exclamation mark', '!'],
  ['exclamation point', '!'],
  ['question mark', '?'],
  ['open parenthesis', '('],
  ['close parenthesis', ')'],
  ['open bracket', '['],
  ['close bracket', ']'],
  ['open paren', '('],
  ['close paren', ')'],
  ['open quote', '“'],
  ['close quote', '”'],
  ['em dash', ' — '],
  ['en dash', ' – '],
  ['full stop', '.'],
  ['semicolon', ';'],
  ['ellipsis', '…'],
  ['colon', ':'],
  ['comma', ','],
  ['period', '.'],
  ['dash', ' — '],
  ['hyphen', '-'],
];

/** One set at a time: the commands of each language are ordinary words in the other. */
export function voiceCommandLang(lang: string, text: string, uiFallback?: string): 'ru' | 'en' {
  if (lang === 'ru' || lang === 'en') return lang;
  return !hasCyrillic(text) && uiFallback === 'en' ? 'en' : 'ru';
}

/** Line breaks at the ends stay: what is said next begins on a new line. */
export const tidySpaces = (text: string): string =>
  text.replace(/[ \t]{2,}/g, ' ').replace(/ (?=[,.;:!?…»”)\]\n])|(?<=[«“([\n]) |^ | $/g, '');

const MARKS = '[ \\t,.;:!?…–—-]*';
const withoutPauses = (marks: string): string => marks.replace(/[^.;:!?…]/g, '');

interface Place {
  /** The marks and blanks on both sides, which the sign takes with it. */
  readonly before: string;
  readonly after: string;
  readonly startsLine: boolean;
  /** Or in a site's address. */
  readonly inNumber: boolean;
}

/** "2 запятая 5" is one number, "3 запятая 5 запятая 7" are three. In English a point is said in a number. */
const isDecimal = (before: string, name: string, after: string): boolean =>
  /^запятая$/i.test(name) && !/запятая[\s\0]*\d+$/i.test(before) && !/^\s*\d+[\s\0]*запятая/i.test(after);

type Write = (sign: string, place: Place) => string;

/** Replaces the names of signs that are orders, each with the marks that the engine set around it. */
function replaceNames(text: string, commands: Commands, write: Write): string {
  const phrases = wholeWords(commands.map(([phrase]) => phrase).join('|'));
  const replace = (all: string, before: string, name: string, after: string, at: number) => {
    const sign = signOf(name, commands);
    const left = text[at - 1] ?? '\n';
    const right = text.slice(at + all.length);
    const inNumber =
      isWithinNumber(left, right, name) && (sign !== ',' || isDecimal(text.slice(0, at), name, right));
    return write(sign, { before, after, startsLine: left === '\n', inNumber });
  };
  return text.replace(new RegExp(`(${MARKS})${ORDER}(${phrases})${ORDER}(${MARKS})`, 'gi'), replace);
}

/** A dash on one side of a spoken sign alone belongs to the sentence: "«Warm bread» — the best bakery". */
const dashIn = (marks: string, others: string): string =>
  /[–—]/.test(marks) && !/[–—]/.test(others) ? ' —' : '';

/** Line breaks, brackets and quotes stand beside the mark of a sentence. */
const writeBeside: Write = (sign, { before, after }) => {
  const marks = withoutPauses(before);
  if (sign.includes('\n')) return `${marks} ${sign} `;
  if (!/[)\]»”]/.test(sign)) return `${marks}${dashIn(before, after)} ${sign} `;
  // The engine ends the words in the brackets and the bracket's name alike.
  const inside = /[^ ]/.test(after) ? marks.replace('.', '') : marks;
  return `${inside} ${sign}${withoutPauses(after)}${dashIn(after, before)} `;
};

/** Any other sign stands in place of it. Only a dash may follow a question: "— Надолго? — спросил он". */
const writeMark: Write = (sign, { before, startsLine, inNumber }) => {
  const joins = sign === '-' ? !startsLine : inNumber && /[.,:]/.test(sign);
  if (joins) return sign;
  const isEnd = /[.?!]/.test(sign);
  return ` ${sign.includes('—') ? before.replace(/[^?!]/g, '') : ''} ${sign}${isEnd ? ORDER : ''} `;
};

const SAYS =
  '(?:спр(?:осил|ашива)|сказал|говор(?:и|ю)|отве(?:тил|ча)|крикнул|кричи|(?:про)?шеп' +
  '|добав(?:ил|ля)|возра(?:зил|жа)|воскли|повтор(?:ил|я)|продолж(?:ил|а)|переспр|произн|проговорил|подумал|удивил)[а-яё]*';

/** The author goes on after what somebody says: "— Пора, — сказал я". */
const AUTHOR = new RegExp(`(?<=^— .*)([^\\s.,])[.,]? — (${SAYS})`, 'gim');
const inDialogue = (text: string): string =>
  text.replace(
    AUTHOR,
    (_all, last: string, says: string) => `${last}${/[?!…]/.test(last) ? '' : ','} — ${says.toLowerCase()}`,
  );

/** The engine hears no new sentence where a line begins or somebody speaks. A Latin word may be a command or an address. */
const BEGINNING = new RegExp(`(?<=(?:\\n\\n|[.!?…]\\n)(?:— )?|: «|${SAYS}(?: [а-яё]+)?:\\n— )[а-яё]`, 'g');

export function applyVoiceCommands(text: string, lang: string, uiFallback?: string): string {
  if (!text) return text;
  const commands = voiceCommandLang(lang, text, uiFallback) === 'en' ? VOICE_COMMANDS_EN : VOICE_COMMANDS;
  const standsBeside = ([, sign]: Commands[number]) => /[\n()[\]«»“”]/.test(sign);
  const laidOut = replaceNames(markOrders(text, commands), commands.filter(standsBeside), writeBeside);
  const marks = commands.filter((command) => !standsBeside(command));
  const written = tidySpaces(replaceNames(laidOut, marks, writeMark))
    // Of a full stop on both sides of a closing quote or bracket the outer one stays.
    .replace(new RegExp(`\\.${ORDER}(?=[)»”]\\.)`, 'g'), '')
    // It hears none behind a spoken sign either.
    .replace(new RegExp(`${ORDER}(?: [а-яё])?`, 'g'), (end) => end.slice(1).toUpperCase())
    .replace(/(?<=[,;:] )\p{Lu}\p{Ll}+/gu, (word) => (JOINING.test(word) ? uncapitalized(word) : word))
    .replace(BEGINNING, (letter) => letter.toUpperCase());
  return inDialogue(written);
}

const ANY_MARK = '[\\0,.:;!?…]';
const [OPENING, CLOSING] = ['откр', 'закр'].map((verb) =>
  wholeWords(`(?:${verb}(?:ой(?:те)?|ываем) )?кавычки(?: ${verb}ыть)?`),
);
const WITHIN = '((?:(?!кавычки)[^]){1,400}?)';

/**
 * The engine sets marks around both names, or around neither. In "Кавычки ставь ёлочкой. Поменяй кавычки" and "закрой
 * кавычки в пятой строке" they are spoken about.
 */
const QUOTED = new RegExp(
  `(?:(?<=${SAYS}${ANY_MARK}?\\s*)${OPENING}|(?<=(?:^|${ANY_MARK})\\s*)${OPENING}(?=${ANY_MARK}))` +
    `${WITHIN}(?<=${ANY_MARK}\\s*)${CLOSING}(?=$|${ANY_MARK})` +
    `|(?<=(?:${SAYS}|называ[а-яё]+) )${OPENING}((?:(?!кавычки)[^\\0,.:;!?…]){1,400}?)${CLOSING}(?=$|${ANY_MARK})`,
  'gi',
);

/** Brackets are ordered in the same words, with the engine's marks around both orders. */
const BRACKETED = new RegExp(
  `(?<=${ANY_MARK}\\s*)${wholeWords('откр(?:ой(?:те)?|ываем) скобку')}(?=${ANY_MARK})` +
    `((?:(?!скобк)[^]){1,400}?)(?<=${ANY_MARK}\\s*)${wholeWords('закр(?:ой(?:те)?|ываем) скобку')}(?=$|${ANY_MARK})`,
  'gi',
);

/** Who says "кавычки" before somebody's words says it after them, too, perhaps after a pause. A single one is a word. */
export const withQuotes = (phrases: readonly string[]): readonly string[] =>
  phrases
    .join('\0')
    .replace(QUOTED, 'открыть кавычки$1$2закрыть кавычки')
    .replace(BRACKETED, 'открыть скобку$1закрыть скобку')
    .split('\0')
    .map((phrase, at) => (phrase === phrases[at] ? phrase : applyVoiceCommands(phrase, 'ru')));

/** The engine begins each phrase with a capital. These words are no names: within a sentence they lose it. */
const JOINING = new RegExp(`^${wholeWords(JOINING_WORDS)}`, 'i');
const isWithinSentence = (before: string): boolean => /[\p{L}\p{N},;:)»”]$/u.test(before);
export const uncapitalized = (text: string): string => text.slice(0, 1).toLowerCase() + text.slice(1);

const FIRST_SIGN = new RegExp(
  `^(?:(?:Запятая|Двоеточие) (?!мне|лучше|можно|надо|${EDITS})[а-яё]` +
    '|(?:Comma|Colon) (?:I|we|you|he|she|it|they|the|please)\\b)',
);

/**
 * "Запятая по дороге купи хлеб" begins no sentence, but goes on behind a pause. "Запятая там лишняя" is one, and so is "новый абзац
 * слишком длинный": that order has a pause of its own.
 */
function withFirstSign(said: string): string {
  if (!FIRST_SIGN.test(said)) return said;
  // Behind another word what follows tells an order from a word.
  const word = /^[А-Я]/.test(said) ? 'Там' : 'So';
  const written = applyVoiceCommands(`${word} ${uncapitalized(said)}`, 'auto', 'en').slice(word.length);
  return /^ \p{L}/u.test(written) ? said : written;
}

/** Puts what was said after a pause behind the text before it, whose words stay as they are. */
export function joinSpoken(before: string, phrase: string): string {
  const text = before.replace(/[^\S\n]+$/, '');
  if (!text) return phrase.trimStart();
  const said = withFirstSign(phrase);
  // A sign that was said after the pause replaces the mark that the engine set at it.
  if (/^[,.;:!?…](?!\S)/.test(said)) return text.replace(/[\s,.;:!?…–—]+$/, '') + said;
  const line = text.slice(text.lastIndexOf('\n') + 1);
  if (said.startsWith('— ') && line.startsWith('— '))
    return text.slice(0, text.length - line.length) + inDialogue(`${line} ${said}`);
  // The engine ends the words in the brackets and the bracket's name alike.
  if (/^[)»”]\./.test(said)) return text.replace(/\.$/, '') + said;
  const isNew = /[.!?…][)»”]?$/.test(text);
  const next = isNew
    ? said.replace(/^\n(?:— )?[а-яё]/, (start) => start.toUpperCase())
    : isWithinSentence(text) && JOINING.test(said)
      ? uncapitalized(said)
      : said;
  return text + (/[\n([«“]$/.test(text) || /^[\n)\]»”]/.test(said) ? '' : ' ') + next;
}

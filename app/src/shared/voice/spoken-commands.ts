// Punctuation said in words becomes its signs.
import { hasCyrillic } from './languages.ts';

type Commands = readonly (readonly [phrase: string, sign: string])[];

/** A longer phrase stands before the shorter one that it holds. */
export const VOICE_COMMANDS: Commands = [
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
  ['длинное тире', ' — '],
  ['короткое тире', ' – '],
  ['запятая', ','],
  ['тире', ' — '],
  ['дефис', '-'],
  ['многоточие', '…'],
  ['точка', '.'],
];

export const VOICE_COMMANDS_EN: Commands = [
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

/** A pattern's source for whole words, with any white space between them. */
export const wholeWords = (phrase: string): string =>
  `(?<![а-яёa-z0-9])(?:${phrase.replaceAll(' ', '\\s+')})(?![а-яёa-z0-9])`;

export const tidySpaces = (text: string): string =>
  text
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/ (?=[,.;:!?…\n])|(?<=\n) /g, '')
    .trim();

export function applyVoiceCommands(text: string, lang: string, uiFallback?: string): string {
  if (!text) return text;
  const commands = voiceCommandLang(lang, text, uiFallback) === 'en' ? VOICE_COMMANDS_EN : VOICE_COMMANDS;
  const signed = commands.reduce(
    (so, [phrase, sign]) => so.replace(new RegExp(wholeWords(phrase), 'gi'), sign),
    text,
  );
  return tidySpaces(signed).replace(/ (?=[»”)\]])|(?<=[«“([]) /g, '');
}

import { parseDict } from '../../shared/dictation-text.ts';
import { DICT_DEFAULT_TEXT } from '../../shared/voice/default-terms.ts';
import { applyTermFixer, buildTermFixerCore, fixSimilarLatin } from '../../shared/voice/term-fixer.ts';
import { readStored } from '../base/stored.ts';

/** A dictionary that was saved empty stays empty. */
export const getDictText = (): string => readStored('voice:dictionary') ?? DICT_DEFAULT_TEXT;
export const getMyWords = (): string => readStored('voice:mywords') ?? '';

/** In Russian speech these are a misheard "Claude"; in English they are what they seem. */
const ENGLISH_WORDS = ['cloud', 'close'];

function buildTermFixer(dictText: string, myWords: string) {
  const { re, map } = buildTermFixerCore(dictText, myWords);
  const own = buildTermFixerCore('', myWords).map;
  const englishMap = new Map([...map].filter(([heard]) => own.has(heard) || !ENGLISH_WORDS.includes(heard)));
  return { dictText, myWords, re, map, englishMap, entries: [...parseDict(myWords), ...parseDict(dictText)] };
}

let fixer: ReturnType<typeof buildTermFixer> | undefined;

/** The text with misheard terms spelt right. */
export function fixTerms(text: string): string {
  if (!text || readStored('voice:fixwords') === '0') return text;
  const [dictText, myWords] = [getDictText(), getMyWords()];
  if (fixer?.dictText !== dictText || fixer.myWords !== myWords) fixer = buildTermFixer(dictText, myWords);
  const { re, map, englishMap, entries } = fixer;
  if (!/[а-яё]/i.test(text)) return applyTermFixer(text, re, englishMap);
  return fixSimilarLatin(applyTermFixer(text, re, map), entries);
}

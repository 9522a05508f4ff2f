import { parseDict } from '../../shared/dictation-text.ts';
import { DICT_DEFAULT_TEXT } from '../../shared/voice/default-terms.ts';
import { hasCyrillic } from '../../shared/voice/languages.ts';
import { myWordsText, withMyWord } from '../../shared/voice/my-words.ts';
import { applyTermFixer, buildTermFixerCore, fixSimilarLatin } from '../../shared/voice/term-fixer.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { getFixWords } from './voice-settings.ts';

const TERMS_MAX = 40;

/** A dictionary that was saved empty stays empty. */
export const getDictText = (): string => readStored('voice:dictionary') ?? DICT_DEFAULT_TEXT;
export const setDictText = (text: string): void => writeStored('voice:dictionary', text);

const getMyWords = (): string => readStored('voice:mywords') ?? '';
export const getMyWordsList = () => parseDict(getMyWords());

const saveMyWordsList = (list: Parameters<typeof myWordsText>[0]): void =>
  writeStored('voice:mywords', myWordsText(list));

/** False when the word or its variants won't do. */
export function addMyWord(word: string, variants: readonly string[]): boolean {
  const list = withMyWord(getMyWordsList(), word, variants);
  if (list) saveMyWordsList(list);
  return list !== undefined;
}

export const removeMyWord = (word: string): void =>
  saveMyWordsList(getMyWordsList().filter(({ to }) => to !== word));

/** The word goes with its last variant. */
export const removeMyVariant = (word: string, variant: string): void =>
  saveMyWordsList(
    getMyWordsList().map(({ to, from }) => ({
      to,
      from: from.filter((heard) => to !== word || heard !== variant),
    })),
  );

/** Hints for the recogniser, the person's own words first. */
export function voiceTerms(): string[] {
  const entries = getFixWords() ? [...getMyWordsList(), ...parseDict(getDictText())] : [];
  return [...new Set(entries.map(({ to }) => to))].slice(0, TERMS_MAX);
}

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
  if (!text || !getFixWords()) return text;
  const dictText = getDictText();
  const myWords = getMyWords();
  if (fixer?.dictText !== dictText || fixer.myWords !== myWords) fixer = buildTermFixer(dictText, myWords);
  const { re, map, englishMap, entries } = fixer;
  if (!hasCyrillic(text)) return applyTermFixer(text, re, englishMap);
  return fixSimilarLatin(applyTermFixer(text, re, map), entries);
}

import type { Params } from '../../shared/strings/entry.ts';
import * as dict from '../../shared/strings-dict.ts';
import { currentLang, setCurrentLang, type UiLang } from '../../shared/ui-lang.ts';
import { attempt } from './attempt.ts';

export { t, uiLocale } from '../../shared/t.ts';

/** What the shell's web partition offers for spell-checking. */
export interface SpellPartition {
  setSpellCheckerLanguages?(languages: string[]): void;
}

// The second language is for mixed text; the spell-checker has no dictionary named plain "en".
const SPELL_LANGUAGES: Readonly<Record<UiLang, readonly string[]>> = {
  ru: ['ru', 'en-US'],
  en: ['en-US', 'ru'],
  hy: ['hy', 'en-US'],
};

let onLangChange: ((lang: UiLang) => void) | undefined;

export const uiLang = currentLang;

export function setUiLang(lang: unknown, partition?: SpellPartition): UiLang {
  const before = currentLang();
  const now = setCurrentLang(lang);
  // The language stands even where a dictionary is missing or the listener fails.
  attempt('[i18n] spell-checker', () => partition?.setSpellCheckerLanguages?.([...SPELL_LANGUAGES[now]]));
  if (now !== before) attempt('[i18n] listener', () => onLangChange?.(now));
  return now;
}

export function setOnLangChange(listener: unknown): void {
  onLangChange = typeof listener === 'function' ? (listener as (lang: UiLang) => void) : undefined;
}

/** A text that only a model reads: always English. */
export const agent = (key: string, params?: Params): string =>
  dict.pickString(dict.STRINGS, key, 'en', params);

export const formatDuration = (sec: unknown): string => dict.formatDuration(sec, uiLang());

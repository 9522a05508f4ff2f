/*
 * Checks how the interface language is set, who hears of it, and that texts for models stay
 * English.
 */
import { afterEach, expect, test } from 'vitest';
import * as i18n from './i18n.ts';

afterEach(() => {
  // The language and its listener outlive a test, so both are reset; the listener goes first and
  // doesn't hear the reset.
  i18n.setOnLangChange(null);
  i18n.setUiLang('ru');
});

test('an unknown language is Russian; the listener hears of real changes only', () => {
  const heard: string[] = [];
  i18n.setOnLangChange((lang: string) => heard.push(lang));
  // Codes are matched by case: `EN` is unknown and falls back to `ru`, which the listener hears as
  // a change.
  expect(['en', 'en', 'EN', 'hy'].map((lang) => i18n.setUiLang(lang))).toEqual(['en', 'en', 'ru', 'hy']);
  expect(heard).toEqual(['en', 'ru', 'hy']);
  expect(i18n.uiLocale()).toBe('hy-AM');
});

test('spell-checking follows the language, and its failure changes nothing', () => {
  const set: string[][] = [];
  i18n.setUiLang('ru', { setSpellCheckerLanguages: (languages) => set.push(languages) });
  expect(set).toEqual([['ru', 'en-US']]);
  const broken = {
    setSpellCheckerLanguages() {
      throw new Error('no dictionary');
    },
  };
  expect(i18n.setUiLang('hy', broken)).toBe('hy');
});

test('words for models never follow the interface language', () => {
  i18n.setUiLang('hy');
  expect(i18n.agent('main.untrustedWindow')).toContain('refused');
  expect(i18n.t('main.untrustedWindow')).toContain('մերժվել');
});

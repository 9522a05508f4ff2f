// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { sysUiLang } from '../../shared/ui-lang.ts';
import { applyI18nDom, setUiLang, t, uiLang } from './i18n.ts';

const reported: string[] = [];
beforeEach(() => {
  localStorage.clear();
  reported.length = 0;
  // It must return a promise, because `report` calls `.catch` on the result.
  const setUiLang = async (lang: string) => void reported.push(lang);
  Object.assign(window, { sundrel: { setUiLang } });
});

test('a choice is stored, reported and used at once; an unknown one is Russian', () => {
  expect(setUiLang('hy')).toBe('hy');
  expect(uiLang()).toBe('hy');
  // The fallback goes the same way as a real choice: it is stored and reported too.
  expect(setUiLang('fr')).toBe('ru');
  expect(reported).toEqual(['hy', 'ru']);
});

test('a stored word that is no language counts as no choice', () => {
  // Written past `setUiLang`, which would have stored `ru` in its place.
  localStorage.setItem('ui:lang', 'fr');
  expect(uiLang()).toBe(sysUiLang(navigator.language));
  // An unknown system language becomes English, while an unknown choice in `setUiLang` becomes
  // Russian.
  expect(['ru-RU', 'RU,en', 'hy-AM', 'en-GB', 'de', ''].map(sysUiLang)).toEqual([
    'ru',
    'ru',
    'hy',
    'en',
    'en',
    'en',
  ]);
});

test('markup gets its texts and hints', () => {
  setUiLang('en');
  document.body.innerHTML = '<b data-i18n="dur.sec" data-i18n-title="dur.min">с</b>';
  applyI18nDom(document);
  expect(document.body.innerHTML).toContain('title="m">s</b>');
  expect(document.documentElement.lang).toBe('en');
});

test('a missing key is shown and warned about once', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The set of warned keys lives as long as the module, so this key must not be asked for in an
  // earlier test.
  expect([t('no.such'), t('no.such')]).toEqual(['no.such', 'no.such']);
  expect(warn).toHaveBeenCalledTimes(1);
});

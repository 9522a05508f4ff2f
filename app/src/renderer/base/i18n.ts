import { ONLY_LANG } from '../../shared/strings/areas.ts';
import type { Params } from '../../shared/strings/entry.ts';
import { pickPlural, pickString, STRINGS } from '../../shared/strings-dict.ts';
import { isUiLang, setCurrentLang, sysUiLang, UI_LOCALES, type UiLang } from '../../shared/ui-lang.ts';
import { readStored, writeStored } from './stored.ts';
import { sundrel } from './sundrel.ts';

const STORED_AS = 'ui:lang';
const ATTRIBUTES = {
  'data-i18n-title': 'title',
  'data-i18n-placeholder': 'placeholder',
  'data-i18n-aria': 'aria-label',
};

// Only a conscious choice is stored, so the system's language is read once for each page.
let systemLang: UiLang | undefined;
const systemDefault = (): UiLang => {
  systemLang ??= navigator.language ? sysUiLang(navigator.language) : 'ru';
  return systemLang;
};

/** A page whose dictionary has one language speaks that one to its end: a change of language loads it anew. */
export const uiLang = (): UiLang => ONLY_LANG ?? chosenLang();

function chosenLang(): UiLang {
  const stored = readStored(STORED_AS);
  return isUiLang(stored) ? stored : systemDefault();
}

/** Tells the main process and the shared modules the language in force. Called once when the page starts. */
export function startI18n(): void {
  report(uiLang());
  applyI18nDom(document);
}

export function setUiLang(lang: unknown): UiLang {
  const chosen = isUiLang(lang) ? lang : 'ru';
  writeStored(STORED_AS, chosen);
  report(chosen);
  return chosen;
}

function report(lang: UiLang): void {
  setCurrentLang(uiLang());
  void sundrel()
    ?.setUiLang(lang)
    .catch(() => undefined);
}

const warned = new Set<string>();

export function t(key: string, params?: Params): string {
  const text = pickString(STRINGS, key, uiLang(), params);
  if (!(key in STRINGS) && !warned.has(key)) {
    warned.add(key);
    // biome-ignore lint/suspicious/noConsole: a missing text is a fault of the build, seen in the developer tools
    console.warn(`[i18n] нет строки для ключа: ${key}`);
  }
  return text;
}

export const tp = (key: string, n: number | string): string => pickPlural(STRINGS, key, uiLang(), n);

let knowsArmenian: boolean | undefined;

/** Chromium has no Armenian dates and would write the month first; the British ones come nearest. */
export function uiLocale(): string {
  const lang = uiLang();
  if (lang !== 'hy') return UI_LOCALES[lang];
  knowsArmenian ??= Intl.DateTimeFormat.supportedLocalesOf(UI_LOCALES.hy).length > 0;
  return knowsArmenian ? UI_LOCALES.hy : 'en-GB';
}

/** For numbers alone: Chromium doesn't know the Armenian ones, which look like the Russian. */
export const uiNumberLocale = (): string => (uiLang() === 'hy' ? UI_LOCALES.ru : uiLocale());

/** Fills the texts of the page, or of one part of it, from its `data-i18n` attributes. */
export function applyI18nDom(root: ParentNode | null | undefined): void {
  if (!root?.querySelectorAll) return;
  for (const element of root.querySelectorAll<HTMLElement>('[data-i18n]')) {
    element.textContent = t(element.dataset.i18n ?? '');
  }
  for (const [from, to] of Object.entries(ATTRIBUTES)) {
    for (const element of root.querySelectorAll(`[${from}]`)) {
      element.setAttribute(to, t(element.getAttribute(from) ?? ''));
    }
  }
  document.documentElement.lang = uiLang();
}

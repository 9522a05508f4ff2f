const UI_LANG_CODES = ['ru', 'en', 'hy'] as const;
export type UiLang = (typeof UI_LANG_CODES)[number];

export const UI_LOCALES: Readonly<Record<UiLang, string>> = { ru: 'ru-RU', en: 'en-US', hy: 'hy-AM' };

export const isUiLang = (value: unknown): value is UiLang => UI_LANG_CODES.includes(value as UiLang);

let current: UiLang = 'ru';

/** The language of this process, for leaf modules that both processes use. Russian until somebody says otherwise. */
export const currentLang = (): UiLang => current;

export function setCurrentLang(lang: unknown): UiLang {
  current = isUiLang(lang) ? lang : 'ru';
  return current;
}

/** A number as the person's language writes it: "1.5" in English, "1,5" in the others. */
export const numberText = (value: number | string): string =>
  current === 'en' ? String(value) : String(value).replace('.', ',');

/** The nearest of our languages to the system's: "ru-RU", or the first of "ru-RU,ru,en". */
export function sysUiLang(tag: string): UiLang {
  const language = tag.toLowerCase().split(/[^a-z]/)[0];
  return language === 'ru' || language === 'hy' ? language : 'en';
}

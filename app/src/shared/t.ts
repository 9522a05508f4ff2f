import type { Params } from './strings/entry.ts';
import { pickString, STRINGS } from './strings-dict.ts';
import { currentLang, UI_LOCALES } from './ui-lang.ts';

/** The text for the person, in the language of this process. */
export const t = (key: string, params?: Params): string => pickString(STRINGS, key, currentLang(), params);

export const uiLocale = (): string => UI_LOCALES[currentLang()];

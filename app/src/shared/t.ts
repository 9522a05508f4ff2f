import type { Params } from './strings/entry.ts';
import { pickString, STRINGS } from './strings-dict.ts';
import { currentLang } from './ui-lang.ts';

/** The text for the person, for leaf modules that both processes use. */
export const t = (key: string, params?: Params): string => pickString(STRINGS, key, currentLang(), params);

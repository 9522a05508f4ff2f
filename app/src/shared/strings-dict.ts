import { STRINGS } from './strings/areas.ts';
import type { Entry, Params, Strings } from './strings/entry.ts';
import type { UiLang } from './ui-lang.ts';

export { STRINGS };

type Member = Entry[keyof Entry];

/** The language that serves a lookup: itself, else English (never for Russian), else Russian. */
function servingLang(entry: Entry, lang: string, fits: (member: Member) => boolean): UiLang | undefined {
  if (fits(entry[lang as UiLang])) return lang as UiLang;
  if (lang !== 'ru' && fits(entry.en)) return 'en';
  return fits(entry.ru) ? 'ru' : undefined;
}

/** What a page reads in other languages than its own. */
const IN_EVERY_LANGUAGE = ['chat.branchPrefix', 'lang.switched'];

/** The dictionary of a page that speaks one language: of each entry only what serves there. */
export function inOneLanguage(dict: Strings, lang: UiLang): Strings {
  const servingPart = (entry: Entry): Entry => {
    const serving = servingLang(entry, lang, (member) => member !== undefined);
    return (serving ? { [serving]: entry[serving] } : {}) as Entry;
  };
  const entries = Object.entries(dict).map(([key, entry]) => [
    key,
    IN_EVERY_LANGUAGE.includes(key) ? entry : servingPart(entry),
  ]);
  return Object.fromEntries(entries);
}

const isText = (member: Member) => typeof member === 'string';

export function pickString(dict: Strings | undefined, key: string, lang: string, params?: Params): string {
  const entry = dict?.[key];
  const serving = entry && servingLang(entry, lang, isText);
  if (!serving) return key;
  const text = entry[serving] as string;
  if (!params) return text;
  return text.replace(/\{([A-Za-z0-9_]+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(params, name) && params[name] != null ? String(params[name]) : placeholder,
  );
}

function russianForm(n: number): 0 | 1 | 2 {
  const count = Math.abs(n);
  const [last, lastTwo] = [count % 10, count % 100];
  if (last === 1 && lastTwo !== 11) return 0;
  return last >= 2 && last <= 4 && (lastTwo < 10 || lastTwo >= 20) ? 1 : 2;
}

export function pickPlural(dict: Strings | undefined, key: string, lang: string, n: number | string): string {
  const entry = dict?.[key];
  const serving = entry && servingLang(entry, lang, Array.isArray);
  if (!serving) return key;
  const count = Number(n);
  const form = serving === 'ru' ? russianForm(count) : count === 1 ? 0 : 1;
  return (entry[serving] as readonly string[])[form] ?? key;
}

function duration(sec: unknown, lang: string, units: 'dur' | 'durTurn'): string {
  const seconds = Math.max(0, Math.floor(Number(sec) || 0));
  const unit = (name: string) => pickString(STRINGS, `${units}.${name}`, lang);
  if (seconds < 60) return `${seconds}${unit('sec')}`;
  if (seconds < 3600) {
    const rest = seconds % 60;
    return `${Math.floor(seconds / 60)}${unit('min')}${rest > 0 ? ` ${rest}${unit('sec')}` : ''}`;
  }
  const minutes = Math.floor((seconds % 3600) / 60);
  return `${Math.floor(seconds / 3600)}${unit('hour')} ${String(minutes).padStart(2, '0')}${unit('min')}`;
}

/** "41с", "43м 12с", "1ч 05м": every duration but the turn timer's. */
export const formatDuration = (sec: unknown, lang: string): string => duration(sec, lang, 'dur');

/** "2 мин 9 с": the running time of a turn and the time under its answer. */
export const formatTurnDuration = (sec: unknown, lang: string): string => duration(sec, lang, 'durTurn');

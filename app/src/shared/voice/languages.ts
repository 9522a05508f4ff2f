interface VoiceLang {
  /** The engine's ISO 639 code, or "auto" for its own guess. */
  readonly code: string;
  /** Shown when the dictionary has no `voice.lang.CODE`. */
  readonly name: string;
  readonly noteKey?: string;
}

/** One more row is enough for the settings, the window and both engines to take a language. */
export const VOICE_LANGS: readonly VoiceLang[] = [
  { code: 'ru', name: 'Русский' },
  { code: 'en', name: 'Английский' },
  { code: 'auto', name: 'Авто', noteKey: 'voice.lang.autoNote' },
];

const known = (value: unknown) => VOICE_LANGS.find(({ code }) => code === value)?.code;

export const normVoiceLang = (value: unknown, fallback?: unknown): string =>
  known(value) ?? known(fallback) ?? 'ru';

/** Armenian isn't offered, but the engine tells it from Russian and English by itself. */
export const voiceDefaultLang = (ui: unknown): string => (ui === 'en' ? 'en' : ui === 'hy' ? 'auto' : 'ru');

export const hasCyrillic = (text: string): boolean => /[а-яё]/i.test(text);

/*
 * Holds the words for how long ago something was, with units as lists of plural forms.
 */
import type { Strings } from './entry.ts';

/**
 * Order matters: Russian takes 1 минуту, 2 минуты, 5 минут, English has singular then plural, and
 * Armenian repeats one form to fill both places.
 */
export const timeAgoStrings: Strings = {
  'memory.justNow': { ru: 'только что', en: 'just now', hy: 'հենց նոր' },
  'memory.min': { ru: ['минуту', 'минуты', 'минут'], en: ['minute', 'minutes'], hy: ['րոպե', 'րոպե'] },
  'memory.hour': { ru: ['час', 'часа', 'часов'], en: ['hour', 'hours'], hy: ['ժամ', 'ժամ'] },
  'memory.day': { ru: ['день', 'дня', 'дней'], en: ['day', 'days'], hy: ['օր', 'օր'] },
  'memory.ago': { ru: 'назад', en: 'ago', hy: 'առաջ' },
};

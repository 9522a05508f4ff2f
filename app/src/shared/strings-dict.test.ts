/*
 * Checks the shared dictionary in two ways: the real tables are searched for malformed entries and
 * keys, and small made-up dictionaries pin down how lookups behave. The data tests gather the
 * faults into a list and compare it with an empty one, so a failure names the offending keys at
 * once. The lookup tests follow one path: a language is chosen for an entry, then a text or a
 * plural form is taken from it, then placeholders are filled. Durations come last, since they read
 * their units from the real dictionary through the same lookup.
 */
import { expect, test } from 'vitest';
import { AREAS } from './strings/areas.ts';
import {
  formatDuration,
  formatTurnDuration,
  inOneLanguage,
  pickPlural,
  pickString,
  STRINGS,
} from './strings-dict.ts';

/**
 * Duplicates are dropped and the names sorted, so a translation may repeat or reorder its
 * placeholders. A text without any gives an empty string, because match returns null and a Set
 * built from null is empty.
 */
const placeholders = (text: string) => [...new Set(text.match(/\{[A-Za-z0-9_]+\}/g))].sort().join();

test('every entry speaks three languages with the same placeholders', () => {
  const faults = Object.entries(STRINGS).flatMap(([key, { ru, en, hy }]) => {
    const plural = Array.isArray(ru);
    // A plural member is described by its number of forms and any other by its type, so a
    // forgotten translation shows up as "undefined" in the joined result.
    const forms = [ru, en, hy].map((member) => (Array.isArray(member) ? member.length : typeof member));
    // Russian needs three forms because russianForm returns 0, 1 or 2; English and Armenian need
    // two, for one and for the rest. An entry that mixes a plain text with a list fails here as
    // well.
    if (forms.join() !== (plural ? '3,2,2' : 'string,string,string')) return [`${key}: ${forms}`];
    if (plural) return [];
    const names = [ru, en, hy].map((text) => placeholders(text as string));
    // One distinct name list among the three languages means they agree. "{n} of {total}" beside a
    // translation with only {n} gives two lists and is reported.
    return new Set(names).size === 1 ? [] : [`${key}: ${names.join(' | ')}`];
  });
  expect(faults).toEqual([]);
});

test('a key stands in one area only and is well formed', () => {
  const keys = AREAS.flatMap((area) => Object.keys(area));
  // indexOf finds the first place of a key, so a second occurrence is what gets listed. Without
  // this rule the later area would silently replace the earlier text when the areas are merged.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
  // A key has two to six parts divided by dots. Hyphens and underscores are allowed from the
  // second part on, but not in the first.
  expect(keys.filter((key) => !/^[a-zA-Z0-9]+(\.[a-zA-Z0-9_-]+){1,5}$/.test(key))).toEqual([]);
});

test('a missing translation falls back to English, then Russian, then the key', () => {
  const dict = {
    a: { ru: 'да', en: 'yes' },
    b: { ru: 'да', hy: 'այո' },
    c: { en: 'yes' },
    d: { ru: 'да', hy: '' },
  };
  const shown = (key: string, lang: string) => pickString(dict, key, lang);
  // Armenian 'a' takes the English text, and English 'b' goes on to Russian. Russian 'c' has only
  // English to offer, which Russian readers are not given, so the key comes back. The empty
  // Armenian 'd' counts as a translation and does not fall back.
  expect([shown('a', 'hy'), shown('b', 'en'), shown('c', 'ru'), shown('d', 'hy')]).toEqual([
    'yes',
    'да',
    'c',
    '',
  ]);
  // The word "constructor" is found on the prototype of this plain object, yet what is found there
  // has no text for any language, so the lookup still ends at the key.
  expect([shown('missing', 'ru'), pickString(undefined, 'a', 'ru'), shown('constructor', 'ru')]).toEqual([
    'missing',
    'a',
    'constructor',
  ]);
});

test.each(['ru', 'en', 'hy'] as const)('a page that speaks only %s finds the same texts', (lang) => {
  // The real dictionary is complete, so these gaps are what exercises the fallback: the reduced
  // copy has to keep the English or Russian member that would have served, not just the page's own
  // language.
  const gaps = {
    a: { ru: 'да', en: 'yes' },
    b: { ru: 'да', hy: 'այո' },
    c: { en: 'yes' },
    d: { ru: ['шаг', 'шага', 'шагов'] },
  } as const;
  for (const dict of [STRINGS, gaps]) {
    const alone = inOneLanguage(dict, lang);
    // Each key is asked for both as a text and as a plural. One of the two usually does not fit
    // the entry and must return the key from both dictionaries; the count 3 picks the second form
    // in Russian and in English.
    const shown = (from: typeof alone) =>
      Object.keys(dict).map((key) => [pickString(from, key, lang), pickPlural(from, key, lang, 3)]);
    expect(shown(alone)).toEqual(shown(dict));
  }
  const alone = inOneLanguage(STRINGS, lang);
  // This entry is read in a language other than the page's own, so it has to survive the reduction
  // whole. The next check shows the opposite case: an ordinary entry keeps a single member.
  expect(pickString(alone, 'lang.switched', 'hy')).toBe(pickString(STRINGS, 'lang.switched', 'hy'));
  expect(Object.keys(alone['lang.busy'] ?? {})).toEqual([lang]);
});

test('placeholders are filled once; a missing value stays visible', () => {
  const dict = { a: { ru: '{n} из {total}' } };
  // Zero is a value and gets filled in; only null and undefined leave the placeholder standing.
  expect(pickString(dict, 'a', 'ru', { n: 0 })).toBe('0 из {total}');
  // The text is replaced in one pass, so braces that arrive inside a value are not filled in turn.
  expect(pickString(dict, 'a', 'ru', { n: '{total}', total: null })).toBe('{total} из {total}');
});

// Russian goes by the last digit, except for 11 to 14: 21 and 101 take the first form, 22 and 104
// the second, 111 and 112 the third. NaN fails every comparison and ends in the third form, and
// the sign is ignored. A count given as the string '1' is converted first. Armenian has no entry
// here, so the English words serve and the English rule picks the form.
test.each([
  ['ru', [1, 21, 101, -1], 'шаг'],
  ['ru', [2, 3, 4, 22, 104, 2.5], 'шага'],
  ['ru', [0, 5, 11, 12, 14, 111, 112, Number.NaN], 'шагов'],
  ['en', [1, '1'], 'step'],
  ['en', [0, 2, 1.5], 'steps'],
  ['hy', [1], 'step'],
])('the word for a count in %s: %j', (lang, counts, word) => {
  const dict = { a: { ru: ['шаг', 'шага', 'шагов'], en: ['step', 'steps'] } } as const;
  for (const count of counts) expect(pickPlural(dict, 'a', lang, count)).toBe(word);
});

test('durations are short, the turn timer has its own units', () => {
  // Negative and unreadable input becomes 0, and fractions are cut off, so 59.9 stays below a
  // minute. 2592 is 43 × 60 + 12. A zero remainder of seconds is left out, while from an hour on
  // the minutes are padded to two digits and the seconds dropped: 3661 gives 1ч 01м.
  const shown = [0, -5, 'x', 59.9, 60, 61, 2592, 3600, 3661].map((sec) => formatDuration(sec, 'ru'));
  expect(shown).toEqual(['0с', '0с', '0с', '59с', '1м', '1м 1с', '43м 12с', '1ч 00м', '1ч 01м']);
  // 129 seconds are 2 × 60 + 9. The code puts no space between a number and its unit, so the space
  // in "2 мин" comes from the unit's own text in the dictionary.
  expect([formatTurnDuration(129, 'ru'), formatTurnDuration(102, 'en')]).toEqual(['2 мин 9 с', '1m 42s']);
});

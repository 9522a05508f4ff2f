// Numbers, letters and signs are said one by one, and equal ones in a row are no slip of the tongue.

const ENGLISH =
  '(?:zero|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|hundred|thousand|million|billion' +
  '|(?:thir|four|fif|six|seven|eigh|nine)teen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty)(?:s|es|th)?' +
  '|(?:twen|thir|for|fif|six|seven|eigh|nine)tieth|first|second|third|fifth|eighth|ninth|twelfth';

/** Beginnings: each of these words has a dozen forms. */
const RUSSIAN =
  '(?:н[оу]л[яюеи]|нул[её]|од(?:ин|н[аоиу])|дв(?:а|е|ух|ум|ое|оих)|тр(?:и|[её]х|[её]м|ое|оих|ет)|четыр|четв[её]р|пят|шест' +
  '|сем[ьи]|седьм|вос[ье]м|девят|девян|десят|двадцат|сорок|сот|двест|перв|втор|тысяч|миллион|миллиард)\\p{L}*' +
  '|ноль|нуль|сто|ста(?:м|х|ми)?';

const ARMENIAN =
  '(?:զրո|մեկ|երկու|երեք|չորս|հինգ|վեց|յոթ|ութ|ինը|ինն|տաս|քսան|երեսուն|քառասուն|հիսուն|վաթսուն|հարյուր|հազար|միլիոն)\\p{L}*';

/** In "h t t p" and "w w w" the letters are spelt. "I" and "a" are words. */
const LETTER = '[b-hj-z]';

/** "Double oh seven", "C plus plus", "http colon slash slash". */
const SIGN =
  'oh|nought|nil|double|triple|(?:back)?slash|dot|dash|plus|minus|equals|star|underscore|(?:бэк)?сл[еэ]ш|плюс|минус|равно|зв[её]здочка|подч[её]ркивание';

/** A pattern's source for the beginning of a word. It needs the flags i and u. */
export const SPELT_WORD = `(?:${[ENGLISH, RUSSIAN, ARMENIAN, LETTER, SIGN].join('|')})(?![\\p{L}\\p{N}])`;

const NUMBER = new RegExp(`\\p{N}|(?<!\\p{L})(?:${[ENGLISH, RUSSIAN, ARMENIAN].join('|')})(?!\\p{L})`, 'iu');

export const holdsNumber = (text: string): boolean => NUMBER.test(text);

const SPELT = `\\p{N}|(?<![\\p{L}'’])${SPELT_WORD}`;

export const holdsSpelt = (text: string): boolean => new RegExp(SPELT, 'iu').test(text);

/** Whether there is no other word. */
export const isSpelt = (text: string): boolean =>
  holdsSpelt(text) && !/\p{L}/u.test(text.replace(new RegExp(SPELT, 'giu'), ''));

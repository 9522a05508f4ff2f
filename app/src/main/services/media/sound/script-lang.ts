/** Only scripts that name one language; the order settles Ukrainian before Russian and Japanese before Chinese. */
const SCRIPTS: readonly (readonly [language: string, letters: RegExp])[] = [
  ['Armenian', /\p{Script=Armenian}/u],
  ['Georgian', /\p{Script=Georgian}/u],
  ['Ukrainian', /[іїєґ]/i],
  ['Russian', /\p{Script=Cyrillic}/u],
  ['Arabic', /\p{Script=Arabic}/u],
  ['Hindi', /\p{Script=Devanagari}/u],
  ['Korean', /\p{Script=Hangul}/u],
  ['Japanese', /[\p{Script=Hiragana}\p{Script=Katakana}]/u],
  ['Chinese', /\p{Script=Han}/u],
];

/** The language that a text's letters tell, or the empty text. A heading such as "[Припев]" is not sung, and tells nothing. */
export function scriptLang(text: string): string {
  const words = text.replace(/\[[^\]\n]{1,40}\]/g, '');
  return SCRIPTS.find(([, letters]) => letters.test(words))?.[0] ?? '';
}

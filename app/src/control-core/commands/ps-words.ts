// `ps axe` prints the environments of other programs, and with them the keys of the person's tool servers.
import { isFlag } from './flags.ts';

const LONG_WITH_VALUE = /^--(?:sort|format|cols|columns|width|lines|rows|p?pid|sid|tty|[Uu]ser|[Gg]roup)$/;
/** The letters of a word up to the one that takes a value: `o etime`, `-C node`. */
const LETTERS = { flag: /^-[^CoOp]*/, bare: /^[^koO]*/ };

/**
 * An "e" without a hyphen asks for them, and so does one behind it where `ps` can't read the flags as such and takes
 * them as letters: `-aux`, or `-ue` without a user "e". On macOS it is "-E".
 */
export function psShowsEnvironments(words: readonly string[]): boolean {
  const flags: string[] = [];
  const bare: string[] = [];
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    if (word.startsWith('--')) {
      if (LONG_WITH_VALUE.test(word)) at++;
      continue;
    }
    const [letters = ''] = LETTERS[isFlag(word) ? 'flag' : 'bare'].exec(word) ?? [];
    (isFlag(word) ? flags : bare).push(letters);
    const valueFollows = word.length === letters.length + 1 || /^-[uUgGtsq]$/.test(word);
    if (valueFollows) at++;
  }
  const areLetters = flags.some((letters) => letters.includes('x'));
  return (
    bare.some((letters) => letters.includes('e')) ||
    flags.some((letters) => /E|[uUgGtsq].*e/.test(letters) || (areLetters && letters.includes('e')))
  );
}

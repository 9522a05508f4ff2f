// A request that only reads from an address of this machine sends nothing anywhere, and needs nobody's word.

/** An "@" or a brace before the path would lead to another host, and so would a redirect: no flag that follows one. */
export const ADDRESS_HERE =
  /^(?:https?:\/\/)?(?:localhost|127(?:\.\d{1,3}){3}|\[::1\])(?::\d{1,5})?(?:\/[^\s{}[\]\\^|<>]*)?$/i;
const PLAIN = /^-[sSfiIvkgN46#]*/;
const LONG_PLAIN =
  /^--(?:silent|show-error|fail|fail-with-body|include|head|verbose|insecure|compressed|no-buffer|no-progress-meter|get|globoff|retry-connrefused)$/;

const isNumber = (value: string) => /^\d+(?:\.\d+)?$/.test(value);
/** Flags with a value, and the values that only read. */
const VALUES: readonly [flag: RegExp, reads: (value: string) => boolean][] = [
  [/^(?:-m|--max-time|--connect-timeout|--retry|--retry-delay|--retry-max-time)$/, isNumber],
  [/^(?:-X|--request)$/, (value) => /^(?:GET|HEAD|OPTIONS)$/.test(value)],
  [/^(?:-o|--output)$/, (value) => value === '-' || value === '/dev/null'],
  [/^(?:-H|--header)$/, (value) => !value.startsWith('@')],
  [/^(?:-A|--user-agent)$/, () => true],
  // It may name a file to read, or one to write.
  [/^(?:-w|--write-out)$/, (value) => !/^@|%output/.test(value)],
];

/** For the words of a `curl` call. */
export function readsThisMachine(words: readonly string[]): boolean {
  let addresses = 0;
  for (let at = 1; at < words.length; at++) {
    const word = words[at] ?? '';
    if (!word.startsWith('-')) {
      if (!ADDRESS_HERE.test(word)) return false;
      addresses++;
      continue;
    }
    if (LONG_PLAIN.test(word)) continue;
    // In a cluster such as `-so /dev/null`, the first letter that takes a value ends it.
    const plain = word.startsWith('--') ? '' : (PLAIN.exec(word)?.[0] ?? '');
    if (plain === word && word !== '-') continue;
    const [flag, joined] = plain
      ? [`-${word.charAt(plain.length)}`, word.slice(plain.length + 1)]
      : [word, ''];
    const value = joined || (words[++at] ?? '');
    if (!VALUES.some(([name, reads]) => name.test(flag) && reads(value))) return false;
  }
  return addresses > 0;
}

// Signs that a shell line destroys or overwrites files, read off its whole text: an unparsed line has them too.

const PROGRAMS = 'rm|rmdir|unlink|shred|srm|trash|truncate|dd|tee|wipefs|fdisk|diskutil|mkfs(?:\\.\\w+)?';
// A line end ends the command. What follows "-c" is its value: as a start of its own it would be read again and again.
const GIT =
  '(?<!-[Cc]_+)git(?:_+(?:-[Cc]_+\\S+|-(?![Cc]_)\\S+))*_+(?:clean|reset|restore|checkout)'.replaceAll(
    '_',
    '[^\\S\\n]',
  );

/** A destroying program as a word of its own, in any folder: "--rm" and "rm.txt" are none. */
export const DESTRUCTIVE_RE = new RegExp(`(?<![\\w.-])(?:${PROGRAMS}|${GIT})(?![\\w.-])`, 'i');

const LONG_FLAGS = '--(?:delete|remove|force|hard|overwrite|purge|prune|in-place)(?:-[a-z-]+)?';
// Editors of streams write their files back with "-i"; the limit keeps a long line cheap.
const EDIT_IN_PLACE = '(?<![\\w.-])(?:sed|perl|ruby)\\s(?:[^;&|]{0,999}\\s)?-[a-z0-9]*i';

export const DESTRUCTIVE_FLAG_RE = new RegExp(`(?<!\\S)(?:-delete|${LONG_FLAGS})(?!\\w)|${EDIT_IN_PLACE}`);

const INNER_SHELL = /(?<![\w.-])(?:(?:ba|da|k|z)?sh|eval|xargs)\s/;
// A duplicated or closed descriptor and the null device write no file.
const DISCARDING_TARGET = /^>?(?:&[0-9]|&-|[ \t]*\/dev\/null)(?=[\s;|&)"'`]|$)/;

/** Whether output is redirected into a file. A quoted sign is data, unless a shell reads the quoted text. */
export function redirectWritesFile(command: string): boolean {
  const quotedRuns = INNER_SHELL.test(command);
  let quote = '';
  for (let at = 0; at < command.length; at++) {
    const char = command.charAt(at);
    if (char === '\\' && quote !== "'") {
      at++;
    } else if (quote && quote === char) {
      quote = '';
    } else if (!quote && (char === '"' || char === "'")) {
      quote = char;
    } else if (quote === '"' && (char === '`' || command.startsWith('$(', at))) {
      return redirectWritesFile(command.slice(at + 1).replaceAll('"', ' '));
    } else if (char === '>' && (!quote || quotedRuns)) {
      if (!DISCARDING_TARGET.test(command.slice(at + 1, at + 64))) return true;
      if (command.charAt(at + 1) === '>') at++;
    }
  }
  return false;
}

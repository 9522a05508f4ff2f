// What a project's `.gitignore` says, without asking git: cheap enough for each file of a walk.
import { basename, sep } from 'node:path';

export interface IgnoreRule {
  /** Single characters, and "**". */
  readonly pattern: readonly string[];
  /** What must stand in a text for the pattern to be worth trying. */
  readonly longestPiece: string;
  readonly foldersOnly: boolean;
  readonly anchored: boolean;
}

/** The plain rules of a `.gitignore`; negations are passed over. */
export function ignoreRules(text: string): IgnoreRule[] {
  return text.split('\n').flatMap((written) => {
    const line = written.trim();
    let end = line.length;
    while (line[end - 1] === '/') end -= 1;
    if (end === 0 || /^[#!]/.test(line)) return [];
    const rule = line.slice(line.startsWith('/') ? 1 : 0, end);
    return {
      pattern: rule.match(/\*{2,}|./gsu)?.map((part) => part.slice(0, 2)) ?? [],
      longestPiece: rule.split(/[*?]/).reduce((one, other) => (other.length > one.length ? other : one)),
      foldersOnly: end < line.length,
      anchored: line.slice(0, end).includes('/'),
    };
  });
}

/** Follows all readings of the pattern at once: a regular expression would hang on a line of many stars. */
function matches({ pattern, longestPiece }: IgnoreRule, text: string): boolean {
  if (!text.includes(longestPiece)) return false;
  const signs = [...text];
  let reached = [true, ...signs.map(() => false)];
  for (const part of pattern) {
    const isRun = part.startsWith('*');
    const next = [isRun && reached[0] === true];
    signs.forEach((sign, at) => {
      const fits = part === '**' || (isRun || part === '?' ? sign !== '/' : sign === part);
      next.push(Boolean(isRun ? reached[at + 1] || (fits && next[at]) : fits && reached[at]));
    });
    if (!next.includes(true)) return false;
    reached = next;
  }
  return reached.at(-1) === true;
}

/** One entry whose folder is not ignored. `relative` is its path below the root. */
export function isIgnored(rules: readonly IgnoreRule[], relative: string, isFolder: boolean): boolean {
  const path = relative.replaceAll(sep, '/');
  return rules.some(
    (rule) => (isFolder || !rule.foldersOnly) && matches(rule, rule.anchored ? path : basename(relative)),
  );
}

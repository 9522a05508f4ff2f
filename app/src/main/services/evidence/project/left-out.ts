// What the snapshot doesn't walk, and what it walks but lets own nothing.
import { basename, sep } from 'node:path';
import { studioOf } from '../../../core/studio-place.ts';
import { hasSkippedSegment } from '../../files/index.ts';

/** What builds make and what Python installs. */
const MADE_FOLDERS = new Set(['dist', 'build', 'out', 'coverage', '.next', 'target', 'site-packages']);
const ARCHIVE_FOLDER = /^[_.]?(?:archives?|archived|архивы?|արխիվ)$/iu;
const TEMPLATE_FOLDER = /^[_.]?(?:templates|шаблоны)$/iu;
const TEMPLATE_NAME = /^_?(?:template|шаблон)\.|[._-]template\.(?:md|txt)$|\.(?:template|tmpl|tpl)\./iu;
const HEADER_CHARS = 400;
const GENERATED =
  /@generated|do not edit|auto-?generated|(?:file|code) (?:is |was )?(?:automatically )?generated|generated (?:file|automatically)|файл сгенерирован|сгенерировано автоматически|не (?:редактировать|править) (?:вручную|руками)/i;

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

/** One entry whose folder is known to be walked. `relative` is its path below the root. */
export function excluded(rules: readonly IgnoreRule[], relative: string, isFolder: boolean): boolean {
  const name = basename(relative);
  if (hasSkippedSegment(name) || (isFolder && MADE_FOLDERS.has(name))) return true;
  const path = relative.replaceAll(sep, '/');
  return rules.some((rule) => (isFolder || !rule.foldersOnly) && matches(rule, rule.anchored ? path : name));
}

/** Any file below the root: it is left out with each of its folders. */
export function excludedFile(rules: readonly IgnoreRule[], relative: string): boolean {
  const segments = relative.split(sep);
  return segments.some((_, at) =>
    excluded(rules, segments.slice(0, at + 1).join(sep), at < segments.length - 1),
  );
}

/** Archives, templates and studios repeat the project, or each other, on purpose. */
export function isLivePlace(relative: string): boolean {
  const folders = relative.normalize().split(sep);
  const name = folders.pop() ?? '';
  const isSetAside = (folder: string) => ARCHIVE_FOLDER.test(folder) || TEMPLATE_FOLDER.test(folder);
  return !studioOf(relative) && !folders.some(isSetAside) && !TEMPLATE_NAME.test(name);
}

export const isGenerated = (text: string): boolean => GENERATED.test(text.slice(0, HEADER_CHARS));

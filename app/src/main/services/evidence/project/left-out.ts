// What the snapshot doesn't walk, and what it walks but lets own nothing.
import { basename, sep } from 'node:path';
import { type IgnoreRule, isIgnored } from '../../../core/ignore-rules.ts';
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

/** One entry whose folder is known to be walked. `relative` is its path below the root. */
export function excluded(rules: readonly IgnoreRule[], relative: string, isFolder: boolean): boolean {
  const name = basename(relative);
  if (hasSkippedSegment(name) || (isFolder && MADE_FOLDERS.has(name))) return true;
  return isIgnored(rules, relative, isFolder);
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

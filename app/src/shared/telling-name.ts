import { STUDIO_DIR } from './file-types.ts';

/** Names that nearly every package or page has, so that they tell nobody which file is meant. */
const EVERYWHERE =
  /^(?:index|mod|__init__|package|tsconfig|page|layout|route|main|api|client|types|utils|config|lib|README|CHANGELOG|Cargo|go|pyproject)\.|^(?:src|lib|tests?|__tests__|dist|generated|Makefile|Dockerfile)$/;

/** What a build makes there has the names of its sources. In `out` a script may put letters, too. */
const BUILDS = /^(?:dist|build|target|\.next)$/;

/** The copy of an attached file, or one that was kept of an old version, by the name that the person knows. */
export const withoutStamp = (name: string): string =>
  name.replace(/^(?:q[\da-z]{12,17}-\d_|\d{13}_\d+_(?:[\da-f]{6}_(?:(?:yours|made|gone)_)?)?)+/, '');

/** An old version of a file, which the workspace keeps for the person. */
export const namesOldVersion = (path: string): boolean =>
  /(?:^|\/)(?:edit-backups\/.+|\d{13}_\d+_[\da-f]{6}_(?:yours|made|gone)_[^/]+)$/.test(path);

/** The same, where a blank of the name had become a line: "Сцена_ДК", but not "IMG_2041". */
export function titleOfAttached(name: string): string {
  const known = withoutStamp(name);
  return known === name ? name : known.replace(/_(?=\p{L})/gu, ' ');
}

/** A file's name, with as many of its folders as it takes to know it: `fares/src/index.ts`, `dist/basket.js`, but `basket.ts`. */
export function tellingName(path: unknown): string {
  const parts = typeof path === 'string' ? path.split('/') : [];
  const named = parts.findLastIndex((part) => !EVERYWHERE.test(part) && part !== '.');
  const built = parts.findLastIndex((part, at) => at < named && BUILDS.test(part));
  const telling = built < 0 ? named : built;
  // A chat's own folder is called after its first message.
  const isChats = parts[telling - 1] === STUDIO_DIR && telling < parts.length - 1;
  const name = parts.slice(Math.max(isChats ? telling + 1 : telling, 0)).join('/');
  return withoutStamp(name.replace(/^\.?\//, ''));
}

/** A file's name, with as many of its folders as tell it from the others in the same list. */
export function nameAmong(paths: readonly string[], path: string): string {
  const endOf = (each: string, parts: number) => each.split('/').slice(-parts).join('/');
  const name = endOf(path, 1);
  // Of thousands of files, only namesakes are looked at closely.
  const others = paths.filter((other) => other.endsWith(name) && other !== path && endOf(other, 1) === name);
  let parts = 1;
  while (endOf(path, parts) !== path && others.some((other) => endOf(other, parts) === endOf(path, parts)))
    parts += 1;
  return endOf(path, parts);
}

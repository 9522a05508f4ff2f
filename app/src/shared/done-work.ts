import type { Params } from './strings/entry.ts';
import { nameAmong, tellingName } from './telling-name.ts';

export interface DoneStep {
  readonly act: string;
  /** What the agent is doing: "Writes a.md". */
  readonly label: string;
  /** The file that it is about. */
  readonly name?: string | undefined;
  /** The files that it changed, by their whole paths. */
  readonly files?: readonly string[];
  /** How many files a command has changed. */
  readonly changed?: number;
  /** Their whole paths, of very many only the first. */
  readonly changedNames?: readonly string[];
}

/**
 * A step that worked, as a report knows it: by the whole paths of its files, or of a folder with a slash at its end. Nothing
 * for one that changed nothing.
 */
export function doneWork(
  { act, label, name, files = [], changed: n = 0, changedNames = [] }: DoneStep,
  t: (key: string, params?: Params) => string,
): readonly string[] {
  if (n > 0) return changedNames.length > 0 ? changedNames : [t('turnReport.changed', { label, n })];
  if (!['edit', 'write', 'folder'].includes(act)) return [];
  // "Moves a.md → b.md" tells more.
  if (!name || !label.endsWith(name)) return [label];
  if (files.length === 0) return [name];
  return act === 'folder' ? files.map((path) => `${path}/`) : files;
}

/** What still lies where it was. `gone`: the files, and the folders with all in them, that have left their places. */
export const stillThere = (names: readonly string[], gone: readonly string[]): string[] =>
  names.filter((name) => !gone.some((place) => name === place || name.startsWith(`${place}/`)));

export const isWholePath = (work: string): boolean => work.startsWith('/');

/** "yard-board/README.md" for whoever is at home in the folder beside it. */
function fromBeside(path: string, home: string): string {
  const [parts, own] = [path.split('/'), home.split('/')];
  const first = parts.findIndex((part, at) => part !== own[at]);
  return first > 1 ? parts.slice(first).join('/') : tellingName(path);
}

/**
 * A file as the person reads it among others: two new ones may both be called "remind.go". One that lies outside `home`, the
 * chat's project, is named with the project that it is in.
 */
export function shownName(paths: readonly string[], place: string, home = ''): string {
  const path = place.replace(/\/$/, '');
  if (home && !path.startsWith(`${home}/`)) return fromBeside(path, home);
  const [short, long] = [tellingName(home ? path.slice(home.length + 1) : path), nameAmong(paths, path)];
  return long.length > short.length ? long : short;
}

/** What a report knows of work, in the person's words. */
export function shownWork(done: readonly string[], home?: string): string[] {
  const paths = done.filter(isWholePath);
  return done.map((work) => (isWholePath(work) ? shownName(paths, work, home) : work));
}

import type { GitChange, ProjectGitState } from '../../../shared/channels/git.ts';

export const PATHS_CAP = 2000;

/** Git quotes every name with a blank, so an arrow outside quotes is that of a move. */
const OLD_NAME = /^("(?:[^"\\]|\\.)*"|[^ "]+) -> /;
const ESCAPES: Readonly<Record<string, string>> = {
  a: '\x07',
  b: '\b',
  t: '\t',
  n: '\n',
  v: '\v',
  f: '\f',
  r: '\r',
};

/** A letter of another alphabet may be quoted byte by byte. */
export function unquoted(name: string): string {
  if (!name.startsWith('"')) return name;
  return name
    .slice(1, -1)
    .replace(/((?:\\[0-7]{3})+)|\\(.)/g, (_all, bytes: string | undefined, sign: string) =>
      bytes
        ? Buffer.from((bytes.match(/\d+/g) ?? []).map((byte) => Number.parseInt(byte, 8))).toString()
        : (ESCAPES[sign] ?? sign),
    );
}

/** The old and the new name of a move, or the one name. */
export const namesOf = (file: string): readonly string[] =>
  [OLD_NAME.exec(file)?.[1] ?? '', file.replace(OLD_NAME, '')].filter(Boolean).map(unquoted);

/**
 * What the tree colours. The project may be a folder of a larger repository, `inner` below its root: all other changes
 * are left out.
 */
export function projectPaths(
  inner: string,
  changes: readonly GitChange[],
): Pick<ProjectGitState, 'paths' | 'capped'> {
  if (changes.length === 0) return {};
  if (changes.length > PATHS_CAP) return { capped: true };
  const prefix = inner && `${inner}/`;
  const names = changes.map(({ file }) => unquoted(file.replace(OLD_NAME, '')).replace(/\/$/, ''));
  return { paths: names.filter((name) => name.startsWith(prefix)).map((name) => name.slice(prefix.length)) };
}

// What a diff shows of the files as they are now: the lines that came, and those around them.
import { dirname, join } from 'node:path';
import { unquoted } from '../../git/changed-paths.ts';
import { statOf } from './disk-snapshots.ts';

const PIECES_MAX = 200;

/** Git ends a name with blanks by a tab, and quotes one in another alphabet. */
const nameIn = (shown: string) => unquoted(shown.replace(/\t$/, '')).replace(/^b\//, '');

/** Each piece under the path that the diff gives its file, from the repository's root. */
function piecesIn(output: string): [name: string, piece: string][] {
  const pieces: [string, string][] = [];
  let name: string | undefined;
  /** How many stand before each line of a piece: more than one where a merge has a conflict. None outside. */
  let signs = 0;
  for (const line of output.split('\n')) {
    const last = pieces.at(-1);
    const [, marks] = /^@(@+) /.exec(line) ?? [];
    const sign = line.slice(0, signs);
    if (line.startsWith('diff --')) signs = 0;
    else if (!signs && line.startsWith('+++ ')) name = nameIn(line.slice(4));
    else if (marks && name) {
      pieces.push([name, '']);
      signs = marks.length;
    } else if (last && /^[+ ]+$/.test(sign)) last[1] += `${line.slice(signs)}\n`;
    else if (signs && last && line.startsWith('\\')) last[1] = last[1].replace(/\n$/, '');
    else if (!sign.includes('-')) signs = 0;
  }
  return pieces.filter(([, piece]) => piece.trim());
}

/** The repository may begin above the command's folder. */
function fileFrom(folder: string, name: string): string | undefined {
  const path = join(folder, name);
  if (statOf(path)?.isFile()) return path;
  return dirname(folder) === folder ? undefined : fileFrom(dirname(folder), name);
}

export function diffPieces(cwd: string, output: string): [path: string, piece: string][] {
  return piecesIn(output)
    .slice(0, PIECES_MAX)
    .flatMap(([name, piece]) => {
      const path = fileFrom(cwd, name);
      return path ? [[path, piece]] : [];
    });
}

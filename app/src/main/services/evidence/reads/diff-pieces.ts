// What a diff shows of its files: the lines that came, or those that went, and those around them. Which of both stand there now
// depends on whether the change is made already.
import { dirname, join } from 'node:path';
import { unquoted } from '../../git/changed-paths.ts';
import { statOf } from './disk-snapshots.ts';

const PIECES_MAX = 200;

/** Git ends a name with blanks by a tab, and quotes one in another alphabet. */
const nameIn = (shown: string) => unquoted(shown.replace(/\t$/, '')).replace(/^b\//, '');

/** Each piece, as it became and as it was, under the path that the diff gives its file, from the repository's root. */
function piecesIn(output: string): [name: string, piece: string][] {
  const pieces: [string, string][] = [];
  let name: string | undefined;
  /** How many stand before each line of a piece: more than one where a merge has a conflict. None outside. */
  let signs = 0;
  /** Those of the last piece that hold its last line. */
  let written: [string, string][] = [];
  for (const line of output.split('\n')) {
    const [, marks] = /^@(@+) /.exec(line) ?? [];
    const sign = line.slice(0, signs);
    if (line.startsWith('diff --')) signs = 0;
    else if (!signs && line.startsWith('+++ ')) name = nameIn(line.slice(4));
    else if (marks && name) {
      pieces.push([name, ''], [name, '']);
      signs = marks.length;
    } else if (signs && /^[-+ ]+$/.test(sign)) {
      written = pieces.slice(-2).filter((_, at) => !sign.includes(at === 0 ? '-' : '+'));
      for (const piece of written) piece[1] += `${line.slice(signs)}\n`;
    } else if (signs && line.startsWith('\\'))
      for (const piece of written) piece[1] = piece[1].replace(/\n$/, '');
    else signs = 0;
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

// The files on disk behind a command's output: those of a mask, and those that stand in it whole under their name.
import type { Dirent } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { entriesOf, fileSnapshot, statOf } from './disk-snapshots.ts';

/** Folders that one mask may go through. */
const MASKED_MAX = 500;
const CONTAINED = { dirs: 4, files: 40, bytes: 65_536 };

const isPlainFile = (entry: Dirent) => entry.isFile() && !entry.name.startsWith('.');

// The files of a mask such as `src/*/*.go`, in the order in which the shell expands it.
export function maskedFiles(base: string, mask: string): string[] {
  let found = [''];
  for (const part of mask.split('/')) {
    const [start = '', end, ...more] = part.split('*');
    if (more.length > 0 || found.length > MASKED_MAX) return [];
    const fits = ({ name }: Dirent) =>
      !name.startsWith('.') &&
      name.length >= start.length + String(end).length &&
      name.startsWith(start) &&
      name.endsWith(String(end));
    const namesIn = (folder: string) =>
      end === undefined
        ? [part]
        : (entriesOf(resolve(base, folder)) ?? []).filter(fits).map(({ name }) => name);
    found = found.flatMap((folder) => namesIn(folder).map((name) => `${folder}${name}/`));
  }
  return found
    .map((path) => path.slice(0, -1))
    .filter((path) => statOf(resolve(base, path))?.isFile())
    .sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b)));
}

function touchedFolders(command: string, cwd: string, resolve: (word: string) => string | null): Set<string> {
  const words = command
    .split(/[\s;&|()]+/)
    .map((word) => word.replace(/^["']+|(?<!["'])["']+$/g, ''))
    .filter((word) => !/^-|[$*?`<>]/.test(word));
  const folders = new Set<string>();
  for (const word of new Set([cwd, ...words])) {
    if (folders.size === CONTAINED.dirs) break;
    const real = word && resolve(word);
    const stat = real ? statOf(real) : null;
    if (real && stat) folders.add(stat.isDirectory() ? real : dirname(real));
  }
  return folders;
}

/** A short text that happens to occur in other output doesn't count: the line above it must name the file. */
function standsUnderName(output: string, form: string, name: string): boolean {
  for (let at = output.indexOf(name); at >= 0; ) {
    const start = output.indexOf('\n', at) + 1;
    if (start === 0) return false;
    const endsLine = form.endsWith('\n') || (output[start + form.length] ?? '\n') === '\n';
    if (endsLine && output.startsWith(form, start)) return true;
    at = output.indexOf(name, start);
  }
  return false;
}

/** Each file of the folders that the command touched whose whole text is in the output, with that piece of it. */
export function containedFiles(
  command: string,
  cwd: string,
  output: string,
  resolve: (word: string) => string | null,
): (readonly [path: string, piece: string])[] {
  if (output.trim() === '') return [];
  return [...touchedFolders(command, cwd, resolve)].flatMap((dir) =>
    (entriesOf(dir) ?? [])
      .filter(isPlainFile)
      .slice(0, CONTAINED.files)
      .filter(({ name }) => output.includes(name))
      .flatMap(({ name }) => {
        const path = join(dir, name);
        const text = fileSnapshot(path, CONTAINED.bytes)?.text ?? '';
        if (text.trim() === '' || text.includes('\0')) return [];
        const piece = [text, text.trimEnd()].find((form) => standsUnderName(output, form, name));
        return piece ? [[path, piece] as const] : [];
      }),
  );
}

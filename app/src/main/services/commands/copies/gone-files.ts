// Which files of the project a command has deleted in its layer.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { disk } from '../../../core/safe/index.ts';
import { projectFiles } from '../../evidence/runs/native-run-check.ts';
import { hasSkippedSegment } from '../../files/index.ts';
import { lookThrough } from './look-through.ts';
import type { Layer } from './open-project.ts';

/** The files of a folder that is gone. A file is itself, and so is a link, whatever lies behind it. */
export async function filesIn({ view: { project }, hidden }: Layer, name: string): Promise<string[]> {
  if (!disk().lstat(join(project, name))?.isDirectory()) return [name];
  const { names } = await projectFiles(join(project, name));
  return names.map((inner) => join(name, inner)).filter((inner) => !hidden.has(inner));
}

/**
 * What these folders lack. One that was removed and made anew hides all that the project has in it, and only the kernel
 * can tell: it shows the project once more, as the command left it.
 */
export async function missingIn({ view, hidden }: Layer, folders: readonly string[]): Promise<string[]> {
  if (folders.length === 0) return [];
  const named = folders.map((name) => `./${name}`);
  const find = ['find', ...named, '-mindepth', '1', '-maxdepth', '1', '-print0'];
  const left = new Set(
    (await lookThrough(view, find, true)).split('\0').map((name) => name.slice('./'.length)),
  );
  const before = await Promise.all(
    folders.map(async (folder) =>
      (await readdir(join(view.project, folder)).catch(() => [])).map((name) => join(folder, name)),
    ),
  );
  return before.flat().filter((name) => !left.has(name) && !hidden.has(name) && !hasSkippedSegment(name));
}

import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';

const NAME_MAX = 80;
const TRIES = 99;

/** Makes a folder for a new project; a name that is taken gets a number. None when there is no usable name. */
export function createProjectFolder(parent: string, name: unknown): string | null {
  const clean = String(name ?? '')
    .replace(/[/:\0]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, NAME_MAX)
    .trim();
  if (/^\.*$/.test(clean)) return null;
  for (let number = 1; number <= TRIES; number += 1) {
    const folder = join(parent, number === 1 ? clean : `${clean} ${number}`);
    try {
      // A fresh system may have no documents folder yet.
      mkdirSync(parent, { recursive: true });
      mkdirSync(folder);
      return folder;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') return null;
    }
  }
  return null;
}

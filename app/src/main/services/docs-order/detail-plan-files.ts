import { type Dirent, readdirSync } from 'node:fs';
import { join } from 'node:path';

/** The detailed plan is a folder: a file for each large task, beside a map. */
export const DETAIL_DIR_REL = '02_ПЛАН/ДЕТАЛЬНЫЙ_ПЛАН';

export const isMarkdownFile = (entry: Dirent): boolean => entry.isFile() && entry.name.endsWith('.md');

/** A folder that can't be listed holds nothing. */
export function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

/** The plan's files relative to the root, in the same order on every machine. */
export function detailPlanFiles(root: unknown): string[] {
  // An empty root would mean the current folder, and a plan would be missed in silence.
  if (typeof root !== 'string' || root === '') throw new Error('detail-plan-files: нужен корень проекта');
  return entriesOf(join(root, DETAIL_DIR_REL))
    .filter(isMarkdownFile)
    .map(({ name }) => `${DETAIL_DIR_REL}/${name}`)
    .sort();
}

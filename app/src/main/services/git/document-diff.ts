// What has changed in a Word or Excel file since the last version, in its words: to git it is mere bytes.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { t } from '../../core/i18n.ts';
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { isThere } from '../../core/safe/index.ts';
import { inPersonsWords, moreLines } from '../actions/made-in-words.ts';
import { documentChange, documentLines, isOfficeKind, signedLines } from '../files/index.ts';
import { runGit } from './run-git.ts';

const linesOf = (text: string): string[] => text.split('\n').filter(Boolean);

const BINARY = /^Binary files (.*) differ$/gm;
const DOCUMENTS = /\.(?:(?:doc|ppt|xls)[mx]|pdf|od[tsp])"?(?: and |$)/i;

/** In place of git's word on the files that have no text. `words`: what `documentDiff` has found in the one that is shown. */
export const withDocuments = (diff: string, words?: string): string =>
  diff.replace(BINARY, (_, names: string) => {
    const isDocument = words === undefined && DOCUMENTS.test(names);
    return words || t(isDocument ? 'main.git.documentDiff' : 'changes.noText');
  });

async function rowsBetween(before: string, now: string) {
  if (!existsSync(before)) return documentLines(now);
  if (isThere(now)) return (await documentChange(before, now))?.rows;
  const gone = await documentLines(before);
  return gone && { ...gone, go: gone.come, come: '' };
}

/** As a diff has it: of a new or a deleted file all its words. Empty for another kind, or where that can't be told. */
export async function documentDiff(root: string, names: readonly string[]): Promise<string> {
  const [old = '', now = old] = names;
  if (!isOfficeKind(old)) return '';
  const folder = ownTemp('git-index');
  try {
    const index = { GIT_INDEX_FILE: join(folder, 'index') };
    await runGit(['read-tree', 'HEAD'], root, index);
    await runGit(['checkout-index', `--prefix=${folder}/`, '--', old], root, index);
    const rows = await rowsBetween(join(folder, old), join(root, now));
    if (!rows) return '';
    const lines = signedLines(linesOf(rows.go), linesOf(rows.come), ['-', '+']);
    return [...lines.map(inPersonsWords), ...moreLines(rows)].join('\n') || t('main.perm.wordsStay');
  } finally {
    await removeFolder(folder);
  }
}

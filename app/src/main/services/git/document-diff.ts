// What has changed in a Word or Excel file since the last version, in its words: to git it is mere bytes.
import { join } from 'node:path';
import { t } from '../../core/i18n.ts';
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { inPersonsWords, moreLines } from '../actions/made-in-words.ts';
import { documentChange, isOfficeKind } from '../files/index.ts';
import { runGit } from './run-git.ts';

const signed = (sign: string, lines: string): string => inPersonsWords(lines).replace(/^(?=.)/gm, sign);

const BINARY = /^Binary files (.*) differ$/gm;
const DOCUMENTS = /^"?a\/.*\.(?:docx|xlsx|pptx|pdf|od[tsp])"?$/i;

/** In place of git's word on the files that have no text. `words`: what `documentDiff` has found in the one that is shown. */
export const withDocuments = (diff: string, words?: string): string =>
  diff.replace(BINARY, (_, names: string) => {
    const isDocument = words === undefined && DOCUMENTS.test(names);
    return words || t(isDocument ? 'main.git.documentDiff' : 'changes.noText');
  });

/** As a diff has it. Empty for another kind of file, or where that can't be told. */
export async function documentDiff(root: string, names: readonly string[]): Promise<string> {
  const [old = '', now = old] = names;
  if (!isOfficeKind(old)) return '';
  const folder = ownTemp('git-index');
  try {
    const index = { GIT_INDEX_FILE: join(folder, 'index') };
    await runGit(['read-tree', 'HEAD'], root, index);
    await runGit(['checkout-index', `--prefix=${folder}/`, '--', old], root, index);
    const { rows } = (await documentChange(join(folder, old), join(root, now))) ?? {};
    if (!rows) return '';
    return (
      signed('-', rows.go) + signed('+', rows.come) + moreLines(rows).join('') || t('main.perm.wordsStay')
    );
  } finally {
    await removeFolder(folder);
  }
}

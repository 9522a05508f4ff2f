// A studio keeps houses as numbers and ids, which nobody can judge. Its card says instead what becomes of them.
import { houseInWords } from '../../../shared/house/in-words.ts';
import { archIsHouseFile } from '../../../shared/house/model.ts';
import { orElse } from '../../core/attempt.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import type { TextChange } from './change-preview.ts';

/** One line for each thing that changes; none for any other file, and where the words would say less than the lines. */
export function changeInWords(path: string, changes: readonly TextChange[]): string[] {
  if (!archIsHouseFile(path) || changes.length === 0) return [];
  const isNew = changes.every(({ oldText }) => oldText === undefined);
  const before = isNew ? undefined : orElse(() => readFileSync(path, 'utf8'), undefined);
  if (!isNew && before === undefined) return [];
  let after = before ?? '';
  for (const { oldText, newText } of changes) {
    if (oldText !== undefined && !after.includes(oldText)) return [];
    after = oldText === undefined ? newText : after.replace(oldText, () => newText);
  }
  return houseInWords(before, after);
}

// Tells an agent that the layout of a house which it read stands elsewhere in the file now: the same lines may be another
// one's.
import { archHasSwitched } from '../../../../shared/house/layouts.ts';
import { archIsHouseFile } from '../../../../shared/house/model.ts';
import { parseRecord } from '../../../../shared/values.ts';
import { fileSnapshot } from './disk-snapshots.ts';

/** `read` is the file's text as the turn knows it. */
export function otherLayoutWord(real: string, read: string | undefined): string {
  const now = read && archIsHouseFile(real) ? fileSnapshot(real) : null;
  if (!read || !now || !archHasSwitched(parseRecord(read), parseRecord(now.text))) return '';
  return '\nThe user has opened another layout of this house since, and "levels" holds that one now. Unless they removed it, the layout that you read stands in "alts" under its name: read the file again, and change that one there.';
}

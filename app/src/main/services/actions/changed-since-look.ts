// Lists that somebody else has changed since the agent looked into them: what it writes into the 36th row then stands beside another
// name. In a letter it goes by the words.
import { basename } from 'node:path';
import { formOf } from '../../core/mask-form.ts';
import { disk } from '../../core/safe/index.ts';
import type { Looks } from './chat-looks.ts';
import type { CopyChange } from './manifest.ts';
import { namesInPieces } from './own-output.ts';
import { changedWord, newerWord } from './publication-words.ts';
import { hasNewer, isCopiedBack } from './tables-read.ts';

const HAS_ROWS = /\.(?:xls[xm]|ods|[ct]sv|tab|txt)$/i;
const MASK = /[^\s'"`/()=,;|&<>]*\*[^\s'"`/()=,;|&<>]*/g;

/** `for path in glob('Invoices/*.xlsx')` looks into each of them. A name with blanks ends like the mask's last word. */
const isMasked = (line: string, path: string): boolean =>
  (line.match(MASK) ?? []).some((mask) => /\w/.test(mask) && formOf(`*${mask}`).test(basename(path)));

/** Of the files that somebody else has changed those of which the agent now hears for the first time. */
const notTold = ({ told }: Looks, changes: readonly CopyChange[]): string[] =>
  changes.flatMap(({ path }) => {
    const change = `${disk().stat(path)?.mtimeMs ?? 0} ${path}`;
    return told.has(change) || !told.add(change) ? [] : path;
  });

export function changedSinceLook(looks: Looks, changes: readonly CopyChange[]): string[] {
  const { lines, left } = looks;
  const changed = changes.filter(({ path, operation, outputKind, beforeRevision, made }) => {
    if (operation !== 'edit_file' || outputKind || !made || !HAS_ROWS.test(path)) return false;
    const own = left.get(path);
    if (own?.revision === beforeRevision) return false;
    const look = lines.findLast(({ line }) => namesInPieces(line, path) || isMasked(line, path));
    const seenAt = Math.max(look?.at ?? 0, own?.at ?? 0);
    const changedAt = disk().stat(path)?.mtimeMs ?? 0;
    // It may look with a tool that leaves no trace here.
    return seenAt > 0 && seenAt < changedAt;
  });
  return notTold(looks, changed);
}

/** Before anything is written. The empty text where nobody else has changed these files, or the agent has heard of it. */
export async function wordForOthers(
  looks: Looks,
  changes: readonly CopyChange[],
  line: string,
): Promise<string> {
  const older: CopyChange[] = [];
  for (const change of changes)
    if (hasNewer(change) && (await isCopiedBack(line, change))) older.push(change);
  const newer = notTold(looks, older);
  if (newer.length > 0) return newerWord(newer);
  const changed = changedSinceLook(looks, changes);
  return changed.length > 0 ? changedWord(changed) : '';
}

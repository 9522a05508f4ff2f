// Lists that somebody else has changed since the agent looked into them: what it writes into the 36th row then stands beside another
// name. In a letter it goes by the words.
import { basename } from 'node:path';
import { formOf } from '../../core/mask-form.ts';
import { disk } from '../../core/safe/index.ts';
import type { Looks } from './chat-looks.ts';
import type { CopyChange } from './manifest.ts';
import { namesInPieces } from './own-output.ts';

const HAS_ROWS = /\.(?:xls[xm]|ods|[ct]sv|tab|txt)$/i;
const MASK = /[^\s'"`/()=,;|&<>]*\*[^\s'"`/()=,;|&<>]*/g;

/** `for path in glob('Invoices/*.xlsx')` looks into each of them. A name with blanks ends like the mask's last word. */
const isMasked = (line: string, path: string): boolean =>
  (line.match(MASK) ?? []).some((mask) => /\w/.test(mask) && formOf(`*${mask}`).test(basename(path)));

export function changedSinceLook({ lines, left, told }: Looks, changes: readonly CopyChange[]): string[] {
  return changes.flatMap(({ path, operation, outputKind, beforeRevision, made }) => {
    if (operation !== 'edit_file' || outputKind || !made || !HAS_ROWS.test(path)) return [];
    const own = left.get(path);
    if (own?.revision === beforeRevision) return [];
    const look = lines.findLast(({ line }) => namesInPieces(line, path) || isMasked(line, path));
    const seenAt = Math.max(look?.at ?? 0, own?.at ?? 0);
    const changedAt = disk().stat(path)?.mtimeMs ?? 0;
    const change = `${changedAt} ${path}`;
    // It may look with a tool that leaves no trace here.
    if (seenAt === 0 || seenAt >= changedAt || told.has(change)) return [];
    told.add(change);
    return path;
  });
}

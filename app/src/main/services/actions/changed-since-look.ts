// Lists and documents that somebody else has changed since the agent looked into them: what it writes into the 36th row then stands
// beside another name. Of a text it has to read the new state in any case.
import { disk } from '../../core/safe/index.ts';
import type { FileTurn } from './file-turn.ts';
import type { CopyChange } from './manifest.ts';
import { namesInPieces } from './own-output.ts';

export function changedSinceLook({ looks, written }: FileTurn, changes: readonly CopyChange[]): string[] {
  const [first] = looks;
  if (!first) return [];
  return changes.flatMap(({ path, operation, outputKind, beforeRevision, made }) => {
    if (operation !== 'edit_file' || outputKind || !made) return [];
    const changedAt = disk().stat(path)?.mtimeMs ?? 0;
    if (changedAt <= first.at || written.get(path) === beforeRevision) return [];
    const look = looks.findLast(({ line }) => namesInPieces(line, path));
    return look && look.at < changedAt ? path : [];
  });
}

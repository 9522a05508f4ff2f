// Whether the files that an answer calls created are there. Whatever is not certain counts as being there.
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import {
  effectKindForTool,
  MAX_TARGET_REFS,
  type RecordedStep,
  type RecordedTurn,
} from '../../../../control-core/reports/execution-trace.ts';
import { createdFilesIn, fileNameRef } from '../../../../control-core/truthfulness/created-file-claims.ts';
import { baseName, foldName } from '../../../../control-core/words/names.ts';
import { isFar } from '../../../core/mounts.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { isSkippedName, realRoots, silentRoots } from '../../files/index.ts';

const MAX_FOLDERS = 3000;
const HARMLESS = ['READ_ONLY', 'REACHES_NETWORK', 'CHANGES_TASK'];

/** Any other step may have written the file, or deleted it again. */
const wroteNothing = ({ toolRef, outcome, callEffect }: RecordedStep): boolean =>
  outcome === 'FAILED' ||
  outcome === 'HELD_BY_DOOR' ||
  callEffect === 'READ' ||
  HARMLESS.includes(effectKindForTool(toolRef) ?? '');

/** The names of all files in the projects, those that git ignores included; null when they are too many to look through. */
function namesInProjects(roots: readonly string[]): Set<string> | null {
  const names = new Set<string>();
  const folders = [...roots];
  for (const folder of folders) {
    if (folders.length > MAX_FOLDERS) return null;
    for (const [name, isFolder] of disk().list(folder)) {
      if (!isFolder) names.add(foldName(name));
      else if (!isSkippedName(name)) folders.push(join(folder, name));
    }
  }
  return names;
}

export function missingFiles(answer: string, turn: RecordedTurn): string[] {
  const { steps, publishedChanges = [], truncated } = turn;
  if (truncated || publishedChanges.length > 0 || !steps.every(wroteNothing)) return [];
  const roots = realRoots();
  const standsAsWritten = (path: string) => {
    const full = path.replace(/^~(?=\/)/, homedir());
    return isAbsolute(full) ? isThere(full) : roots.some((root) => isThere(join(root, full)));
  };
  const absent = createdFilesIn(answer).filter((path) => !standsAsWritten(path));
  if (absent.length === 0 || roots.length === 0 || silentRoots().length > 0 || roots.some(isFar)) return [];
  // An agent often names a file without its folder, or with the folder above the project.
  const names = namesInProjects(roots);
  const refs = absent.filter((path) => names && !names.has(foldName(baseName(path)))).map(fileNameRef);
  return [...new Set(refs)].sort().slice(0, MAX_TARGET_REFS);
}

// A change is a new approach to a failed call only when its reach meets the call's targets.
import { isAbsolute } from 'node:path';
import { effectKindForTool, TOOL_NAME_REFS } from '../../../../control-core/reports/execution-trace.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { isFolder } from '../../../core/look-up.ts';
import { pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import { isScriptName } from '../../../core/source-parser.ts';
import { commandTargets } from '../../access/command-targets.ts';
import { consumers } from '../project/project-snapshot.ts';
import { keysOf, targetFingerprints } from './call-fingerprint.ts';

const REACH_DEPTH = 4;
const REACH_MAX = 256;

const realPathsOf = (paths: unknown): string[] => [
  ...new Set(
    keysOf(listOf(paths))
      .filter((path) => isAbsolute(path))
      .map((path) => resolveSafe(path))
      .filter(pathResolved),
  ),
];

/** A folder holds files that no list can name, so a call that names one has no targets: any change meets it. */
export function callTargets(paths: unknown): string[] {
  const targets = realPathsOf(paths);
  return targets.some(isFolder) ? [] : targets;
}

function walkUp(changed: readonly string[]): string[] | null {
  const seen = new Set(changed);
  let layer = changed;
  for (let round = 0; round < REACH_DEPTH && layer.length > 0; round++) {
    const next: string[] = [];
    for (const file of layer) {
      const look = consumers(file);
      if (look.state !== 'SCANNED') return null;
      const found = look.paths.filter((path) => !seen.has(path));
      for (const path of found) seen.add(path);
      if (seen.size > REACH_MAX) return null;
      next.push(...found);
    }
    layer = next;
  }
  return layer.length > 0 ? null : [...seen];
}

/** The changed files and every file that imports them. Null is unknown, and meets every call. */
export function reachOf(paths: unknown): string[] | null {
  try {
    if (listOf(paths).length > REACH_MAX) return null;
    const changed = realPathsOf(paths);
    // Only the imports of scripts are indexed: who uses a file of any other language is not known.
    return changed.every(isScriptName) ? walkUp(changed) : null;
  } catch {
    return null;
  }
}

export const fingerprintsOf = (paths: unknown): string[] | null =>
  Array.isArray(paths) ? targetFingerprints(paths) : null;

/** The files of one change: of the workspace's writer, of a tool of Claude, or of a Codex patch. */
function changePaths(input: unknown): string[] {
  const change = recordOf(input);
  const { path, file_path, notebook_path } = isRecord(change.input) ? change.input : change;
  return keysOf([
    path,
    file_path,
    notebook_path,
    ...listOf(change.changes).map((entry) => recordOf(entry).path),
  ]);
}

export function changeFingerprints(input: unknown): string[] | null {
  const fingerprints = fingerprintsOf(reachOf(changePaths(input)));
  return fingerprints?.length ? fingerprints : null;
}

/** What a call of one of the workspace's own tools aims at. */
export function stepKeys(name: string, args: unknown): string[] {
  const toolRef = TOOL_NAME_REFS[name];
  const { path, executable, argv, cwd } = recordOf(args);
  if (effectKindForTool(toolRef) === 'CHANGES_FILES') return reachOf([path]) ?? [];
  if (toolRef !== 'TOOL-COMMAND' || typeof executable !== 'string') return [];
  return callTargets(commandTargets([executable, ...listOf(argv).map(textOf)], textOf(cwd) || undefined));
}

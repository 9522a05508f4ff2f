// What both agent programs need in order to be watched through a turn. A holder is a Claude window or a Codex turn.
import { isAbsolute } from 'node:path';
import { recordOf } from '../../../../shared/values.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { toolPathOperands } from '../../access/tool-input.ts';
import { createReadMap, type ReadMap } from '../reads/agent-read-map.ts';
import { reachOf } from './attempt-targets.ts';
import { keysOf } from './call-fingerprint.ts';
import { bareToolName } from './step-marks.ts';
import { resetSteps, type StepScope } from './turn-steps.ts';

const readMaps = new WeakMap<object, ReadMap>();

export function readMapOf(holder: object): ReadMap {
  const readMap = readMaps.get(holder) ?? createReadMap();
  readMaps.set(holder, readMap);
  return readMap;
}

/** Where Claude's program keeps the long answer of a search. It may not open its own home. */
const SAVED_ANSWER = /[/\\]tool-results[/\\][^/\\]+$/;
const isReadable = (path: string): boolean =>
  isExistingFile(path) && !(SAVED_ANSWER.test(path) && isWithin(path, userDataDir()));

/** A new turn has read nothing and tried nothing. */
export function watchNewTurn(
  holder: object,
  scope: Pick<StepScope, 'belt' | 'readAnywhere' | 'onPastDoor'>,
): void {
  const readMap = readMapOf(holder);
  readMap.markTurn();
  resetSteps(holder, { ...scope, readMap, reachOf, isFile: isReadable });
}

export const isWorkspaceTool = (name: string): boolean => bareToolName(name).startsWith('varnolt_');

/** The absolute paths that a tool call is about: the first is its target for the belt, all are its keys. */
export function pathsOfCall(name: string, input: unknown): string[] {
  const { file_path, notebook_path, path, to, cwd } = recordOf(input);
  // The text of a file may look like a path, so a known tool is asked only for the fields that name one.
  const isKnown = isWorkspaceTool(name) || !name.startsWith('mcp__');
  const paths = isKnown ? keysOf([file_path, notebook_path, path, to, cwd]) : toolPathOperands(input);
  return paths.filter((each) => isAbsolute(each));
}

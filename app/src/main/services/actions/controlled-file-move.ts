// A move is a creation like any other, after which the old name retires into the backups, or the old file itself
// takes the new name. Nothing is overwritten.
import { recordOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { agent } from '../../core/i18n.ts';
import { chmodSync, lstatSync, utimesSync } from '../../core/safe/patient-fs.ts';
import { fail, record, text } from '../../core/task-values.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { movesWhole } from '../files/index.ts';
import { isMeasureRecord } from '../task-policy/file-line-measure.ts';
import type { FileActionResult, FileActions } from './controlled-file-actions.ts';
import { noteMoves } from './cut-move.ts';
import { linksLeft } from './moved-links.ts';
import { isStill, mayRetire, NOT_RETIRED, readSource, retire } from './retired-file.ts';
import { type MovingMap, takePlace } from './whole-move.ts';

interface MoveDeps {
  ensureMessageTask(signal: AbortSignal | undefined): unknown;
  /** The real path of a target that the plan allows; throws for any other. */
  mutationScope(operation: 'move_file' | 'create_file', path: string): string;
  fileController(signal: AbortSignal | undefined): Pick<FileActions, 'create'>;
  readonly readMap?: (MovingMap & Pick<ReadMap, 'noteReadOutput'>) | null | undefined;
}

const CLOSED_SOURCE = {
  ok: false,
  code: 'TASK_FILE_PREFLIGHT_FAILED',
  text: `This file cannot be moved. ${NOT_RETIRED}`,
} as const;

const EMPTY = { bytes: Buffer.alloc(0), mode: 0, mtime: new Date(0) } as const;

export async function moveFile(
  args: unknown,
  signal: AbortSignal | undefined,
  deps: MoveDeps,
): Promise<FileActionResult> {
  record(args, ['path', 'to']);
  const { path, to } = args;
  text(path);
  text(to);
  if (signal !== undefined && (!(signal instanceof AbortSignal) || signal.aborted))
    fail('TASK_CALL_CANCELLED');
  await deps.ensureMessageTask(signal);
  const [source, target] = [deps.mutationScope('move_file', path), deps.mutationScope('create_file', to)];
  if (source === target) fail('TASK_MOVE_SAME_PATH');
  if (isMeasureRecord(source))
    return { ok: false, code: 'TASK_FILE_PREFLIGHT_FAILED', text: agent('main.pe.measureRecord') };
  if (!mayRetire(path) || !mayRetire(source)) return CLOSED_SOURCE;
  // Its file would leave a place that nobody has named.
  if (lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()) fail('TASK_MOVE_SOURCE_NOT_FILE');
  const isWhole = movesWhole(source);
  const { bytes, mode, mtime } = isWhole ? EMPTY : readSource(source);
  if (lstatSync(target, { throwIfNoEntry: false })) fail('TASK_MOVE_TARGET_EXISTS');

  const content = bytes.toString();
  const noteMoved = isWhole ? undefined : deps.readMap?.ownMove(source, target);
  // The text is carried over whole, so for the move nobody need read it.
  if (!isWhole) deps.readMap?.noteReadOutput(source, content);
  return noteMoves([{ from: source, to: target }], async () => {
    const created = await deps.fileController(signal).create({ path: target, content }, source);
    // Once the new name is there the move has to end, though the journal or the task could not take it down.
    if (recordOf(created.value).applied !== true) return created;
    if (isWhole) {
      takePlace(source, target, deps.readMap);
      return withLinks(created, { movedFrom: source }, target);
    }
    const changed = { ...created, ok: false, code: 'TASK_MOVE_SOURCE_CHANGED' };
    if (!isStill(source, bytes)) return changed;

    attempt('[move] mode not carried over', () => chmodSync(target, mode));
    attempt('[move] date not carried over', () => utimesSync(target, mtime, mtime));
    const backup = retire(source, bytes, deps.readMap);
    if (!backup) return changed;
    noteMoved?.();
    return withLinks(created, { movedFrom: source, backup }, target);
  });
}

function withLinks(
  created: FileActionResult,
  moved: { readonly movedFrom: string; readonly backup?: string },
  to: string,
): FileActionResult {
  const note = linksLeft([{ from: moved.movedFrom, to }]);
  return { ...created, value: { ...recordOf(created.value), ...moved, ...(note && { note }) } };
}

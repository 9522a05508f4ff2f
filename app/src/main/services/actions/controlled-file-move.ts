// A move is a creation like any other, after which the old name retires into the backups. Nothing is overwritten.
import { constants } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { recordOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { agent } from '../../core/i18n.ts';
import { withExact } from '../../core/safe/index.ts';
import { chmodSync, lstatSync, readFileSync, unlinkSync } from '../../core/safe/patient-fs.ts';
import { fail, record, text } from '../../core/task-values.ts';
import { isProtectedTarget } from '../doors/control-action-throat.ts';
import { backupDir, WRITE_TEXT_LIMIT } from '../edits/provider-edits.ts';
import { readMoves } from '../evidence/changes/move-look.ts';
import { noteWritten } from '../evidence/project/project-snapshot.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { isText } from '../evidence/runs/native-run-check.ts';
import { fsyncDirSafe, isWritablePath, mkdirsDurable, safeName, writeFileAtomic } from '../files/index.ts';
import { isMeasureRecord } from '../task-policy/file-line-measure.ts';
import { NAMED_LIMIT } from '../task-policy/guard-refusal.ts';
import type { FileActionResult, FileActions } from './controlled-file-actions.ts';

interface MoveDeps {
  ensureMessageTask(signal: AbortSignal | undefined): unknown;
  /** The real path of a target that the plan allows; throws for any other. */
  mutationScope(operation: 'move_file' | 'create_file', path: string): string;
  fileController(signal: AbortSignal | undefined): Pick<FileActions, 'create'>;
  readonly readMap?: Pick<ReadMap, 'noteReadOutput' | 'noteOwnRemoval'> | null | undefined;
}

const CLOSED_SOURCE = {
  ok: false,
  code: 'TASK_FILE_PREFLIGHT_FAILED',
  text: 'This file cannot be moved: it lies outside the enabled projects, or is a secret, a service file or a protected one. Leave it to the user.',
} as const;

const RETIRED_NAME_MAX_BYTES = 200;
const LINKS_LEFT = 'These links now lead nowhere; point them to the new name:';

/** No door ever judges the old name, so it has to be an ordinary file of a project. */
const mayRetire = (path: string) => isWritablePath(path) && !isProtectedTarget(path);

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
  const { bytes, mode } = readSource(source);
  if (lstatSync(target, { throwIfNoEntry: false })) fail('TASK_MOVE_TARGET_EXISTS');

  const content = bytes.toString();
  // The text is carried over whole, which is a read of it.
  deps.readMap?.noteReadOutput(source, content);
  const created = await deps.fileController(signal).create({ path: target, content }, source);
  if (!created.ok) return created;
  const changed = { ...created, ok: false, code: 'TASK_MOVE_SOURCE_CHANGED' };
  const isAsRead = () => orElse(() => mayRetire(source) && readSource(source).bytes.equals(bytes), false);
  if (!isAsRead()) return changed;

  // Told, not held: a link can't be pointed to the new name before that exists.
  const links = readMoves([{ from: source, to: target }], {})?.params.links ?? [];
  const hanging = links.length > 0 && { note: `${LINKS_LEFT} ${links.slice(0, NAMED_LIMIT).join(', ')}` };
  attempt('[move] mode not carried over', () => chmodSync(target, mode));
  const backup = join(backupDir(), 'moved', `${Date.now()}-${retiredName(source)}`);
  mkdirsDurable(dirname(backup), 0o700);
  writeFileAtomic(backup, bytes, { createOnly: true, mode: 0o600 });
  // The person may have saved the old file while the backup went to the disk.
  if (!isAsRead()) return changed;
  deps.readMap?.noteOwnRemoval(source);
  unlinkSync(source);
  fsyncDirSafe(dirname(source));
  noteWritten(source);
  return { ...created, value: { ...recordOf(created.value), movedFrom: source, backup, ...hanging } };
}

/** A file's name may fill all that a folder takes, and the time still comes in front. */
function retiredName(path: string): string {
  const name = basename(path);
  return Buffer.byteLength(name) > RETIRED_NAME_MAX_BYTES ? safeName(name) : name;
}

function readSource(path: string): { bytes: Buffer; mode: number } {
  const stat = orElse(() => lstatSync(path), undefined) ?? fail('TASK_MOVE_SOURCE_MISSING');
  if (!stat.isFile()) fail('TASK_MOVE_SOURCE_NOT_FILE');
  if (stat.size > WRITE_TEXT_LIMIT) fail('TASK_MOVE_SOURCE_TOO_LARGE');
  const bytes = withExact(path, constants.O_RDONLY, (fd) => readFileSync(fd));
  return isText(bytes) ? { bytes, mode: stat.mode & 0o777 } : fail('TASK_MOVE_SOURCE_BINARY');
}

import { recordOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { copy, record } from '../../core/task-values.ts';
import type { FileOperation } from '../edits/provider-edit-batch.ts';
import { PENDING_MAX } from '../edits/provider-edits.ts';
import type { MadeFile } from '../evidence/runs/native-run-check.ts';
import { type DocumentChange, isMadeKind } from '../files/index.ts';
import type { WorkChange } from './agents-left.ts';

/** One thing that a command changed in its copy. */
export interface CopyChange {
  /** In the project. */
  readonly path: string;
  readonly operation: FileOperation;
  /** Of an edit: the digest of the file as the command found it. */
  readonly beforeRevision: string | null;
  /** The whole new text; null for a folder. */
  readonly content: string | null;
  /** Of a new file or folder. */
  readonly mode?: number;
  /** Of a new file that has the whole text of this one, which the command took away. */
  readonly movedFrom?: string;
  /** What stood there, where the command has also changed it. */
  readonly movedText?: string;
  /** Of a moved file whose content is not here: the old file itself takes the new name. */
  readonly isWhole?: boolean;
  /** A picture, a document or a long table, whose `content` is empty. */
  readonly made?: MadeFile;
  /** All that stood there is there still. */
  readonly isLonger?: true;
  /**
   * Missing where the agent wrote it in its own words. `PLAIN`: a program did that was there before. `IGNORED`: the same
   * where git ignores the file.
   */
  readonly outputKind?: 'PLAIN' | 'IGNORED';
  /** Git ignores it, and nobody works in its kind: the person's own watcher may make it anew at any time. */
  readonly isIgnoredBuild?: true;
  /** A script of the person wrote it together with others, and they have not worked in it since. */
  readonly isOfRun?: true;
  /** A document that says and looks the same as before, or a chart that its program only draws anew. */
  readonly isSame?: true;
  /** Values of a table that mean the same and look otherwise, and sheets that are gone: "0911 → 911". */
  readonly forms?: readonly string[];
  /** Of a table that the agent's own words have changed: what else stands in its old rows now, by column. Maybe nothing. */
  readonly cells?: readonly string[];
  /** Of a workbook: formulas that have stayed as they were and count other rows than before. */
  readonly stale?: readonly string[];
  /** A document that the agent's own line has saved again, and every word and look in it is what it was. */
  readonly isUnchanged?: true;
  /** Of a document: what it no longer shows beside its words, such as pictures, since before the answer. */
  readonly lost?: DocumentChange['lost'];
  /** Of what people type into: what becomes of their own work there. */
  readonly work?: WorkChange | undefined;
}

/** A copy of the changes; nothing unless they can be published as one batch. */
export function checkedManifest(given: unknown): CopyChange[] | undefined {
  if (!Array.isArray(given) || given.length < 1 || given.length > PENDING_MAX) return undefined;
  const changes = orElse<CopyChange[]>(() => given.map(copyOf), []);
  const isSound =
    changes.length > 0 &&
    changes.every(isSoundChange) &&
    new Set(changes.map(({ path }) => path)).size === changes.length;
  return isSound ? changes.map(closedToOthers) : undefined;
}

/** Exact JSON takes no page full of photos. A text needs no copy. */
function copyOf(change: unknown): CopyChange {
  const { content, movedText, ...told } = recordOf(change);
  const moved = typeof movedText === 'string' ? { movedText } : {};
  return typeof content === 'string'
    ? ({ ...copy({ ...told, content: '' }), ...moved, content } as CopyChange)
    : copy(change as CopyChange);
}

/** Nothing that a command made may be written by the machine's other users, and no picture may be run. */
const closedToOthers = (change: CopyChange): CopyChange => {
  const isProgram = !change.made || (change.outputKind === 'IGNORED' && !isMadeKind(change.path));
  return change.mode === undefined ? change : { ...change, mode: change.mode & (isProgram ? 0o755 : 0o644) };
};

const MAY_HAVE = [
  ...['mode', 'movedFrom', 'movedText', 'isWhole', 'made', 'isLonger'],
  ...['outputKind', 'isIgnoredBuild'],
];

function isSoundChange(change: CopyChange): boolean {
  record(change, [
    'path',
    'operation',
    'beforeRevision',
    'content',
    ...MAY_HAVE.filter((name) => name in recordOf(change)),
  ]);
  const { operation, beforeRevision, content, mode, movedFrom, movedText, isWhole, made } = change;
  const { isLonger, outputKind } = change;
  if (![isLonger, change.isIgnoredBuild].every((mark) => mark === undefined || mark === true)) return false;
  if (![undefined, 'PLAIN', 'IGNORED'].includes(outputKind)) return false;
  if (isWhole !== undefined && (isWhole !== true || content !== '' || !movedFrom)) return false;
  if (made !== undefined && (content !== '' || movedFrom !== undefined)) return false;
  if (movedText !== undefined && (typeof movedText !== 'string' || !movedFrom || isWhole)) return false;
  if (movedFrom !== undefined && (operation !== 'create_file' || typeof movedFrom !== 'string')) return false;
  if (operation === 'edit_file') return mode === undefined;
  const hasMode = Number.isInteger(mode) && Number(mode) >= 0 && Number(mode) <= 0o777;
  if (operation === 'create_file') return beforeRevision === null && (hasMode || mode === undefined);
  return operation === 'create_directory' && beforeRevision === null && content === null && hasMode;
}

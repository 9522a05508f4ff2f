// The changes and the moves of a Codex patch: a list of records, or a map from each path to its record.
import { isAbsolute } from 'node:path';
import { isRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { isThere, resolveSafe } from '../../../core/safe/index.ts';
import type { AgentChange } from './agent-change.ts';
import { diffOldLineEnd } from './unified-diff.ts';

type Body = Readonly<Record<string, unknown>>;

/** `to` is null for a deletion. */
export interface MovePair {
  readonly from: string | null;
  readonly to: string | null;
}

const PATCH_KINDS = ['add', 'delete', 'update'];

const isPlace = (value: unknown): value is string =>
  typeof value === 'string' && isAbsolute(value) && !value.includes('\0');

/** A record may be wrapped in its kind: `{ "add": { ... } }`. */
function patchBody(record: Body): { kind: string | null; body: Body } {
  const [entry, ...others] = Object.entries(record);
  const kind = entry?.[0].toLowerCase() ?? '';
  return others.length === 0 && PATCH_KINDS.includes(kind) && isRecord(entry?.[1])
    ? { kind, body: entry[1] }
    : { kind: null, body: record };
}

function readEntry(target: unknown, record: unknown) {
  const { kind: tag, body } = patchBody(recordOf(record));
  const named = [body.type, body.kind]
    .filter((word) => word !== undefined)
    .map((word) => textOf(isRecord(word) ? word.type : word).toLowerCase());
  const [movePlace] = [body, recordOf(body.kind)]
    .flatMap((part) => [part.move_path, part.movePath])
    .filter((place) => place !== undefined && place !== null);
  return { target, body, movePlace, kind: new Set(named).size > 1 ? undefined : (tag ?? named[0]) };
}
type Entry = ReturnType<typeof readEntry>;

const entriesOf = (changes: unknown): Entry[] =>
  Array.isArray(changes)
    ? changes.map((record) => readEntry(recordOf(record).path, record))
    : Object.entries(recordOf(changes)).map(([target, record]) => readEntry(target, record));

/** The diff of a pure move says only where the file goes. */
function isPureMove({ kind, body }: Entry): boolean {
  const diff = body.unified_diff ?? body.diff;
  return (
    kind === 'update' &&
    typeof diff === 'string' &&
    !/^[+-]/m.test(diff.replace(/^--- .*\n\+\+\+ .*/, '')) &&
    typeof body.content !== 'string'
  );
}

function changeOf({ target, kind, body, movePlace }: Entry): AgentChange | null {
  if ((kind !== 'add' && kind !== 'update') || movePlace !== undefined) return null;
  const isAdd = kind === 'add';
  const forms = [
    [isAdd ? body.content : undefined, 'WHOLE_FILE'],
    [body.unified_diff, 'UNIFIED_DIFF'],
    // The list form carries the whole text of a new file in `diff`.
    [body.diff, isAdd ? 'WHOLE_FILE' : 'UNIFIED_DIFF'],
    [body.content, 'WHOLE_FILE'],
  ] as const;
  const [newText, format] = forms.find(([text]) => typeof text === 'string') ?? [];
  if (typeof newText !== 'string' || !format) return null;
  const path = textOf(target);
  return {
    // An `add` overwrites a file that exists: that is an edit of all of it.
    kind: isAdd && !isThere(path) ? 'CREATE' : 'EDIT',
    path,
    oldTexts: null,
    oldLineEnd: !isAdd && format === 'UNIFIED_DIFF' ? diffOldLineEnd(newText) : null,
    newText,
    format,
  };
}

/** Empty when the patch only deletes or moves; null when it is unreadable, or mixes those with changes of text. */
export function codexPatchChanges(changes: unknown): AgentChange[] | null {
  const entries = entriesOf(changes);
  if (entries.length === 0 || !entries.every(({ target }) => isPlace(target) && target === target.trim()))
    return null;
  if (
    entries.every((entry) => entry.kind === 'delete' || (entry.movePlace !== undefined && isPureMove(entry)))
  )
    return [];
  const read = entries.map(changeOf).filter((change) => change !== null);
  return new Set(read.map(({ path }) => resolveSafe(path))).size === entries.length ? read : null;
}

/** Null when the place of a move can't be read. */
export function codexPatchMoves(changes: unknown): MovePair[] | null {
  const moving = entriesOf(changes).filter(
    ({ kind, movePlace }) => kind === 'delete' || movePlace !== undefined,
  );
  if (!moving.every(({ movePlace }) => movePlace === undefined || isPlace(movePlace))) return null;
  return moving.map(({ target, movePlace }) => ({
    from: isPlace(target) ? target : null,
    to: isPlace(movePlace) ? movePlace : null,
  }));
}

export const codexPatchMoveTargets = (changes: unknown): string[] | null =>
  codexPatchMoves(changes)?.flatMap(({ to }) => to ?? []) ?? null;

// Proves a declared migration of stored JSON, or a hand-over to a new writer, against the texts of a change.
import { posix } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { parseExactJson } from '../../../../control-core/records/exact-json.ts';
import { isRecord } from '../../../../shared/values.ts';
import { hash, JSON_LIMITS } from '../../../core/task-values.ts';
import { moduleReferences, type Sources } from '../task-impact-dependencies.ts';
import type { StateMigration, StateTransfer } from '../task-impact-profile.ts';

type Text = string | null | undefined;
type Members = Map<string, unknown>;

export type MigrationEvidence = ReturnType<typeof inspectStateMigration>;
export type TransferEvidence = ReturnType<typeof inspectWriterTransfer>;

/**
 * Null means that there is no text, which is how a new or a deleted file appears in a change.
 */
export const revisionOf = (text: Text): string | null => (typeof text === 'string' ? sha256Hex(text) : null);

/** Undefined for a text that is no exact JSON within the limits. */
export function storedJson(text: string): unknown {
  try {
    return parseExactJson(text, JSON_LIMITS);
  } catch {
    // Null could not serve here, since it is itself a valid JSON value.
    return undefined;
  }
}

/**
 * Records what was compared along with the verdict. The analysis finds this evidence by its
 * resource and acts on its code.
 */
export function inspectStateMigration(migration: StateMigration, beforeText: Text, afterText: Text) {
  return Object.freeze({
    resource: migration.resource,
    beforeRevision: revisionOf(beforeText),
    afterRevision: revisionOf(afterText),
    migrationHash: hash(migration),
    code: `STATE_MIGRATION_${migrationWord(migration, beforeText, afterText)}`,
  });
}

/**
 * Replays the declared steps on the old object, compares the result with the new one, then undoes
 * them and compares with the old one. The checks run in order, and the first that fails gives the
 * word.
 */
function migrationWord(
  { renames, replacements, ...declared }: StateMigration,
  beforeText: Text,
  afterText: Text,
): string {
  if (typeof beforeText !== 'string' || typeof afterText !== 'string') return 'SOURCE_UNAVAILABLE';
  // Both texts must be exactly the declared ones. One space added at the end is already a
  // mismatch, even though the JSON means the same.
  if (revisionOf(beforeText) !== declared.beforeRevision || revisionOf(afterText) !== declared.afterRevision)
    return 'REVISION_MISMATCH';
  const [before, after] = [storedJson(beforeText), storedJson(afterText)];
  if (before === undefined || after === undefined) return 'JSON_INVALID';
  if (!isRecord(before) || !isRecord(after)) return 'OBJECT_REQUIRED';

  // A map of the top-level members only. The steps change this map and leave the parsed object as
  // it is for the comparison at the end.
  const forward: Members = new Map(Object.entries(before));
  if (!renames.every(({ from, to }) => rename(forward, from, to))) return 'RENAME_CONFLICT';
  // Replacements run after the renames, so a renamed field goes by its new name here. The value
  // must match the declared one first: size 1 to 2 fails if size is 3.
  for (const replacement of replacements) {
    const { field } = replacement;
    if (!forward.has(field) || hash(forward.get(field)) !== hash(replacement.before))
      return 'PRECONDITION_FAILED';
    forward.set(field, replacement.after);
  }
  // From size 1 and deep with a 1, the steps give size 2 and inner with a 1. If the new text holds
  // a 2 inside inner, nobody declared that.
  if (!equals(forward, after)) return 'UNDECLARED_CHANGE';

  const back: Members = new Map(Object.entries(after));
  // Undone from last to first, and before the renames, because the fields still have their new
  // names. With 1 to 2 and then 2 to 3 on one field, this order ends at 1, the other at 2.
  for (const replacement of replacements.toReversed()) back.set(replacement.field, replacement.before);
  const restored =
    renames.toReversed().every(({ from, to }) => rename(back, to, from)) && equals(back, before);
  // A failed way back is not among the codes that count as proven wrong, so it gives yellow.
  return restored ? 'VERIFIED' : 'ROLLBACK_FAILED';
}

/**
 * Refuses a missing source and a name already taken, so no member is overwritten. Renaming a field
 * to itself fails for the same reason.
 */
function rename(members: Members, from: string, to: string): boolean {
  if (!members.has(from) || members.has(to)) return false;
  members.set(to, members.get(from));
  return members.delete(from);
}

const equals = (members: Members, value: unknown) => hash(Object.fromEntries(members)) === hash(value);

export function inspectWriterTransfer(transfer: StateTransfer, before: Sources, after: Sources) {
  const { resource, fromWriter, toWriter } = transfer;
  return Object.freeze({
    resource,
    transferHash: hash(transfer),
    code: `STATE_TRANSFER_${transferWord(transfer, before, after)}`,
    beforeWriterRevision: revisionOf(before.get(fromWriter)),
    afterWriterRevision: revisionOf(after.get(fromWriter)),
    beforeTargetRevision: revisionOf(before.get(toWriter)),
    afterTargetRevision: revisionOf(after.get(toWriter)),
  });
}

/**
 * The new writer must take over the old text unchanged while the old file shrinks to one
 * forwarding line. Each check relies on those before it, and the first failure gives the word.
 */
function transferWord(
  { fromWriter, toWriter, implementationRevision }: StateTransfer,
  before: Sources,
  after: Sources,
): string {
  const implementation = before.get(fromWriter);
  // The new writer's place must be empty before the change; a file already there is a mismatch of
  // the source.
  if (revisionOf(implementation) !== implementationRevision || before.has(toWriter)) return 'SOURCE_MISMATCH';
  // Compared as text, so one extra line break counts as a changed implementation.
  if (after.get(toWriter) !== implementation) return 'IMPLEMENTATION_CHANGED';
  const forwarding = `module.exports = require(${JSON.stringify(`./${posix.basename(toWriter)}`)});`;
  // Space around the line is allowed, but nothing else may be left. A deleted old writer gets this
  // word too, as it forwards nothing.
  if (after.get(fromWriter)?.trim() !== forwarding) return 'OLD_WRITER_REMAINS';
  // Moving a text can change its meaning. Both files must load as CommonJS, and the strict reading
  // of references must leave nothing unknown; a text that uses __dirname does not pass.
  const unnoticed =
    isCommonJs(fromWriter, before) &&
    isCommonJs(toWriter, after) &&
    moduleReferences(fromWriter, implementation, true).unknown.length === 0;
  return unnoticed ? 'VERIFIED' : 'CONTEXT_UNPROVEN';
}

/** The nearest manifest decides. One above the project is never collected, so without any nothing is proven. */
function isCommonJs(path: string, sources: Sources): boolean {
  // This ending fixes the module kind in Node, whatever a manifest says.
  if (path.endsWith('.cjs')) return true;
  for (let folder = posix.dirname(path); ; folder = posix.dirname(folder)) {
    const text = sources.get(posix.join(folder, 'package.json'));
    // The search ends at the first manifest found, even an unreadable one, which then proves
    // nothing. A manifest without a type counts as CommonJS.
    if (text !== undefined) {
      const manifest = storedJson(text);
      return isRecord(manifest) && (manifest.type === undefined || manifest.type === 'commonjs');
    }
    // Asked after the lookup, so the project's own top folder is still searched. It also ends the
    // loop, as the parent of this folder is itself.
    if (folder === '.') return false;
  }
}

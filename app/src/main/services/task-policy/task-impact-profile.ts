// The plan's map of what it changes: files with their owners and layers, and the stored state they own.
import { posix } from 'node:path';
import { deepFreezeExactJson } from '../../../control-core/records/inert-record.ts';
import { listOf, recordOf } from '../../../shared/values.ts';
import { exactCopy, hasRepeats, lazyValidator, refusePart } from './plan-part.ts';
import { extensionOf, type FileFormat, formatForPath, isProfilePath } from './profile-paths.ts';
import { schema } from './task-impact-profile-schema.ts';

export { isCodePath } from './profile-paths.ts';
export { formatForPath, isProfilePath, schema };

interface ProfileFile {
  readonly path: string;
  readonly owner: string;
  readonly layer: string;
  readonly format: FileFormat;
}

export interface StateOwner {
  readonly resource: string;
  readonly writer: string;
  readonly readers: readonly string[];
}

export interface StateMigration {
  readonly resource: string;
  readonly beforeRevision: string;
  readonly afterRevision: string;
  readonly renames: readonly { readonly from: string; readonly to: string }[];
  readonly replacements: readonly {
    readonly field: string;
    readonly before: unknown;
    readonly after: unknown;
  }[];
}

export interface StateTransfer {
  readonly resource: string;
  readonly fromWriter: string;
  readonly toWriter: string;
  readonly implementationRevision: string;
  readonly activation: 'NEXT_START_ONLY';
}

export interface ImpactProfile {
  readonly version: 1;
  readonly resolution: 'NODE_NEXT' | 'BUNDLER';
  readonly sourceRefs: readonly string[];
  readonly owners: readonly string[];
  readonly layers: readonly { readonly id: string; readonly mayDependOn: readonly string[] }[];
  readonly files: readonly ProfileFile[];
  readonly externalModules: readonly string[];
  readonly stateOwners: readonly StateOwner[];
  readonly stateMigrations?: readonly StateMigration[];
  readonly stateTransfers?: readonly StateTransfer[];
}

/**
 * The schema lets replacements hold any JSON value, so these limits are what bounds their size and
 * nesting.
 */
const LIMITS = { maxBytes: 1_048_576, maxDepth: 16 };
/**
 * As keys of an ordinary object these names can reach its prototype or constructor instead of a
 * plain stored field.
 */
const FORBIDDEN_FIELDS = ['__proto__', 'prototype', 'constructor'];
const validator = lazyValidator<ImpactProfile>(schema);

/**
 * Gives each rule its full code: refuse('PATH') becomes TASK_IMPACT_PROFILE_PATH. The checks below
 * count on it not returning.
 */
const refuse = (rule: string): never => refusePart(`TASK_IMPACT_PROFILE_${rule}`);

/** A frozen copy of a sound profile; `sources` are the task's own. The first broken rule names the refusal. */
export function readImpactProfile(input: unknown, sources: unknown): ImpactProfile {
  const profile = exactCopy(input, LIMITS);
  // The `return` lets the compiler treat the profile as checked from here on. The later rules read
  // its fields without testing their types, so the shape has to be settled first.
  if (!validator()(profile)) return refuse('SHAPE');
  // The schema asks for at least one sourceRef, so a task with no sources can have no accepted
  // profile.
  const sourceIds = new Set(listOf(sources).map((source) => recordOf(source).sourceId));
  if (!profile.sourceRefs.every((ref) => sourceIds.has(ref))) refuse('SOURCE');

  const layers = new Set(profile.layers.map(({ id }) => id));
  const knowsLayers = profile.layers.every(({ mayDependOn }) => mayDependOn.every((id) => layers.has(id)));
  // A set drops repeats: the ids ui, core, ui leave 2 of 3, and the profile is refused.
  if (layers.size < profile.layers.length || !knowsLayers) refuse('LAYER');

  // Filled file by file, so a repeated path is caught at its second appearance. The set must be
  // complete before the state checks below use it.
  const paths = new Set<string>();
  for (const { path, owner, layer, format } of profile.files) {
    if (!isProfilePath(path) || paths.has(path)) refuse('PATH');
    if (!profile.owners.includes(owner) || !layers.has(layer)) refuse('OWNER');
    if (format !== formatForPath(path)) refuse('FORMAT');
    paths.add(path);
  }
  // `\s` does not match the NUL character, so that is asked for separately.
  if (profile.externalModules.some((name) => /^[./]|[\\\s]/.test(name) || name.includes('\0')))
    refuse('MODULE');

  const { stateOwners, stateMigrations = [], stateTransfers = [] } = profile;
  const stateFiles = stateOwners.flatMap(({ resource, writer, readers }) => [resource, writer, ...readers]);
  if (repeatsResource(stateOwners) || !stateFiles.every((path) => paths.has(path))) refuse('STATE');
  if (repeatsResource(stateMigrations) || !stateMigrations.every((one) => isSoundMigration(one, stateOwners)))
    refuse('MIGRATION');
  // Joining both lists catches a resource that would migrate and change hands in one plan. The
  // writers are pooled in the same way, which refuses a transfer from a file to itself, a chain
  // such as a.js to b.js to c.js, and a file that hands over two resources.
  if (
    repeatsResource([...stateMigrations, ...stateTransfers]) ||
    hasRepeats(stateTransfers.flatMap(({ fromWriter, toWriter }) => [fromWriter, toWriter])) ||
    !stateTransfers.every((one) => paths.has(one.toWriter) && isSoundTransfer(one, stateOwners))
  )
    refuse('TRANSFER');
  // Frozen last, after every rule has passed, so callers get a profile that can't drift from what
  // was checked.
  return deepFreezeExactJson(profile);
}

const repeatsResource = (entries: readonly { resource: string }[]) =>
  hasRepeats(entries.map(({ resource }) => resource));

function isSoundMigration(migration: StateMigration, owners: readonly StateOwner[]): boolean {
  // Old names, new names and replaced fields share one list, so each may occur once. Renaming a to
  // b while replacing b gives a, b, b and is refused; so is swapping two names.
  const fields = [
    ...migration.renames.flatMap(({ from, to }) => [from, to]),
    ...migration.replacements.map(({ field }) => field),
  ];
  return (
    owners.some(({ resource }) => resource === migration.resource) &&
    formatForPath(migration.resource) === 'JSON' &&
    migration.beforeRevision !== migration.afterRevision &&
    fields.length > 0 &&
    !hasRepeats(fields) &&
    !fields.some((field) => FORBIDDEN_FIELDS.includes(field))
  );
}

/**
 * The current writer must match stateOwners, and the new one may not write anything there yet.
 * Only fromWriter is tested for .js or .cjs, since the equal extensions carry that over:
 * state/a.cjs may hand over to state/b.cjs, but not to state/b.js or other/b.cjs.
 */
const isSoundTransfer = ({ resource, fromWriter, toWriter }: StateTransfer, owners: readonly StateOwner[]) =>
  owners.some((owner) => owner.resource === resource && owner.writer === fromWriter) &&
  !owners.some(({ writer }) => writer === toWriter) &&
  /\.c?js$/.test(fromWriter) &&
  extensionOf(fromWriter) === extensionOf(toWriter) &&
  posix.dirname(fromWriter) === posix.dirname(toWriter);

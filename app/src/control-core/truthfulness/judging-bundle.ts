// What the truthfulness material needs of a compiled rule bundle.
import type { SchemaCapability } from '../trust/schema-capability-state.ts';
import type { ResolverBinding } from './material-types.ts';
import { isFrozenRecord, isPositiveInteger } from './reference-forms.ts';

/**
 * Describes what the judging code reads of a rule bundle: four roots, each with a ref, a hash and
 * a version, beside the schema capability. The bundle check and the resolver binding both work on
 * that shape.
 */
type RootName = 'materialAssembler' | 'reportProjector' | 'styleProjector' | 'evidenceResolver';

export type G11Roots = Readonly<
  Record<`${RootName}${'Ref' | 'Hash'}`, string> & Record<`${RootName}Version`, number>
>;

export type JudgingBundle = Readonly<{ roots: G11Roots; schemaCapability: SchemaCapability }>;

export const isObject = (value: unknown): boolean => typeof value === 'object' && value !== null;

/**
 * Looks at shape alone. Freezing is tested one level deep, on the bundle and on its roots, while
 * the capability need only be a non-null object. Epoch 0 fails.
 */
export const isPublishedBundle = (bundle: JudgingBundle, publicationEpoch: number): boolean =>
  isFrozenRecord(bundle) &&
  isFrozenRecord(bundle.roots) &&
  isObject(bundle.schemaCapability) &&
  isPositiveInteger(publicationEpoch);

export const resolverBindingOf = (roots: G11Roots): ResolverBinding => ({
  resolverRef: roots.evidenceResolverRef,
  resolverVersion: roots.evidenceResolverVersion,
  resolverHash: roots.evidenceResolverHash,
});

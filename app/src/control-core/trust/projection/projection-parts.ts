import { hashWithProfile } from '../../records/hash-profiles.ts';
import type { Conditions, SemanticSource } from '../semantic-source-shapes.ts';

/** A map with the same keys, in ascending order, and a projected row for each. */
export function projectRows<Key extends string, Row, Projected>(
  rows: Readonly<Record<Key, Row>>,
  project: (row: Row, key: Key) => Projected,
): Readonly<Record<Key, Projected>> {
  const keys = (Object.keys(rows) as Key[]).sort();
  return Object.fromEntries(keys.map((key) => [key, project(rows[key], key)])) as Record<Key, Projected>;
}

export const conditionsOf = (row: Conditions): Conditions => ({
  greenConditionRefs: [...row.greenConditionRefs],
  yellowConditionRefs: [...row.yellowConditionRefs],
  redConditionRefs: [...row.redConditionRefs],
});

export const ownerOf = (source: SemanticSource) => ({
  lifecycle: 'STAGING',
  semanticOwnerRef: source.sourceId,
  semanticOwnerVersion: source.sourceVersion,
});

/** Names the rows of the semantic block that a registry is made from. */
export const ownerManifest = (source: SemanticSource, profileId: string, rows: object) => ({
  semanticOwnerRef: source.sourceId,
  sourceVersion: source.sourceVersion,
  sourceHash: hashWithProfile(profileId, [source.sourceId, source.sourceVersion], rows),
  evidenceRef: source.evidenceRef,
});

export const registryHead = (registryId: string, registryRevision: number) => ({
  schemaVersion: '2',
  registryId,
  registryRevision,
  lifecycle: 'STAGING',
});

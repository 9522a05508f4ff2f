// The dependencies of a project at one moment, and the questions that are put to two such moments.
import { isDigest } from '../../../../control-core/records/digests.ts';
import type { ImpactReason } from '../../../../control-core/reports/impact-report.ts';
import { fail, record } from '../../../core/task-values.ts';
import { hasRepeats } from '../plan-part.ts';
import type { DependencyEdge } from '../task-impact-dependencies.ts';
import {
  type ImpactProfile,
  isProfilePath,
  type StateOwner,
  type StateTransfer,
} from '../task-impact-profile.ts';

/**
 * Holds the files of a project and their imports as a map by path, which readGraph checks once and
 * the other functions then question. incomingClosure walks against the imports, from a changed
 * file to those that depend on it, over several graphs at once. transferCycle walks along them in
 * one graph, and violations holds each edge against the profile. These three don't check the
 * entries again, so they rely on a graph that came through readGraph.
 */
export interface GraphEntry {
  readonly path: string;
  readonly revision: string;
  readonly complete: boolean;
  readonly dependencies: readonly DependencyEdge[];
}

export type Graph = ReadonlyMap<string, GraphEntry>;

export const MAX_FILES = 256;
const MAX_EDGES = 1024;

/**
 * The flag is part of the key, so a file and an external module of the same name are two edges and
 * not a repeat.
 */
export const edgeKey = ({ target, external }: DependencyEdge): string => `${external}:${target}`;

const internalTargets = (entry: GraphEntry | undefined) =>
  (entry?.dependencies ?? []).filter(({ external }) => !external).map(({ target }) => target);

export function readGraph(entries: readonly GraphEntry[]): Graph {
  if (!Array.isArray(entries) || entries.length > MAX_FILES) fail('TASK_IMPACT_SNAPSHOT');
  const graph = new Map<string, GraphEntry>();
  for (const entry of entries as readonly GraphEntry[]) {
    record(entry, ['path', 'revision', 'complete', 'dependencies']);
    const { path, revision, complete, dependencies } = entry;
    const listed = Array.isArray(dependencies) && dependencies.length <= MAX_EDGES;
    // A path listed twice is refused here, because the map would otherwise silently keep only the
    // later entry.
    if (
      !isProfilePath(path) ||
      graph.has(path) ||
      !isDigest(revision) ||
      typeof complete !== 'boolean' ||
      !listed
    )
      fail('TASK_IMPACT_SNAPSHOT');
    for (const edge of dependencies) {
      record(edge, ['target', 'external']);
      if (typeof edge.target !== 'string' || edge.target === '' || typeof edge.external !== 'boolean')
        fail('TASK_IMPACT_EDGE');
    }
    // Stands after the loop because edgeKey needs edges whose fields have been checked.
    if (hasRepeats(dependencies.map(edgeKey))) fail('TASK_IMPACT_EDGE');
    graph.set(path, entry);
  }
  return graph;
}

/** The changed files, whoever imports them, and whoever shares stored state with them; and so on. */
export function incomingClosure(
  changed: readonly string[],
  graphs: readonly Graph[],
  owners: readonly StateOwner[],
): Set<string> {
  // Maps a member to whatever is affected when it changes. All graphs feed the one map, so an
  // import found in only one of them still counts.
  const reaches = new Map<string, string[]>();
  // push returns a number, which is never nullish, so the set on the right runs only for a member
  // without a list.
  const link = (from: string, to: readonly string[]) =>
    reaches.get(from)?.push(...to) ?? reaches.set(from, [...to]);
  for (const entry of graphs.flatMap((graph) => [...graph.values()]))
    for (const target of internalTargets(entry)) link(target, [entry.path]);
  // With resource r, writer w and reader x, a change of r or w reaches all three, while a change
  // of x reaches neither of the others by this link.
  for (const { resource, writer, readers } of owners)
    for (const member of [resource, writer]) link(member, [resource, writer, ...readers]);
  // A changed file stays in the result even if nothing depends on it. The set takes a path once,
  // so a circle of imports ends.
  const affected = new Set(changed);
  // A set is walked on through what is added to it meanwhile.
  for (const path of affected) for (const next of reaches.get(path) ?? []) affected.add(next);
  return affected;
}

/** One record for each edge that the profile does not allow. */
export function violations(graph: Graph, profile: ImpactProfile): Required<ImpactReason>[] {
  const layerOf = new Map(profile.files.map(({ path, layer }) => [path, layer]));
  const allowed = new Map(profile.layers.map(({ id, mayDependOn }) => [id, mayDependOn]));
  function codeOf(path: string, { target, external }: DependencyEdge): string | null {
    // External targets are settled first, since they are names of modules and not keys of the
    // graph.
    if (external) return profile.externalModules.includes(target) ? null : 'EXTERNAL_DEPENDENCY_NOT_APPROVED';
    if (!graph.has(target)) return 'DEPENDENCY_TARGET_MISSING';
    const [from, to] = [layerOf.get(path), layerOf.get(target)];
    // A file without a layer passes. Two files of one layer pass only if that layer lists itself
    // in mayDependOn.
    return from && to && !allowed.get(from)?.includes(to) ? 'LAYER_DEPENDENCY_FORBIDDEN' : null;
  }
  return [...graph.values()].flatMap(({ path, dependencies }) =>
    dependencies.flatMap((edge) => {
      const code = codeOf(path, edge);
      return code ? { code, path, target: edge.target } : [];
    }),
  );
}

/** Whether the new writer comes to import the old one or itself. */
export function transferCycle(graph: Graph, { fromWriter, toWriter }: StateTransfer): boolean {
  // Begins with the imports of the new writer and not with the writer, so finding it in the set
  // proves a circle: b imports c and c imports b gives c, b. A writer that the graph lacks reaches
  // nothing.
  const reached = new Set(internalTargets(graph.get(toWriter)));
  for (const path of reached) for (const next of internalTargets(graph.get(path))) reached.add(next);
  return reached.has(fromWriter) || reached.has(toWriter);
}

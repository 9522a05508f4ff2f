// The evidence for the guard of impact: the project before and after a change, and a look at it after the write.
import { isAbsolute, join } from 'node:path';
import {
  type ImpactSignals,
  MISSING,
  readImpactSignals,
} from '../../../../control-core/reports/impact-report.ts';
import { codeOf, messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import { pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import { lstatSync } from '../../../core/safe/patient-fs.ts';
import { fail, frozen, hash, record, text } from '../../../core/task-values.ts';
import { isWritablePath } from '../../files/index.ts';
import type { TaskPlan } from '../../tasks/contract/task-plan-types.ts';
import { realPlanPath } from '../file-register.ts';
import {
  MAX_SOURCE_LENGTH,
  moduleReferences,
  type ReferenceList,
  snapshotsAmong,
} from '../task-impact-dependencies.ts';
import {
  formatForPath,
  type ImpactProfile,
  isCodePath,
  isProfilePath,
  readImpactProfile,
} from '../task-impact-profile.ts';
import { type GraphEntry, MAX_FILES } from './impact-graph.ts';
import { type Collection, collectSources, identityOf, pathInProject } from './project-sources.ts';
import { analyzeImpact, type NormalizedChange } from './task-impact-analysis.ts';
import { inspectStateMigration, inspectWriterTransfer, revisionOf, storedJson } from './task-impact-state.ts';

interface ImpactChange {
  readonly path: string;
  /** Null for a new file. */
  readonly beforeRevision: string | null;
  /** The whole new text; null for a deletion. */
  readonly content: string | null;
}

interface UnderTask {
  readonly task:
    | {
        readonly sources: unknown;
        readonly proposal: { readonly plan: Pick<TaskPlan, 'impact' | 'impactProfile'> } | null;
      }
    | null
    | undefined;
  /** The task is confirmed for this turn, and the turn may read files. */
  readonly confirmed: boolean;
  readonly root: string | null | undefined;
}

const CHANGE_FIELDS = ['path', 'beforeRevision', 'content'];

/**
 * Null when there is nothing to judge. `changes` is null when the exact bytes of the change are not known.
 * Never throws: a failure is yellow evidence that names it.
 */
export function collectTaskImpact({
  task,
  confirmed,
  root,
  target,
  changes,
}: UnderTask & {
  readonly target: string;
  readonly changes: readonly ImpactChange[] | null | undefined;
}): ImpactSignals | null {
  const plan = task?.proposal?.plan;
  const profile = plan?.impactProfile;
  if (!task || !plan || !profile || changes?.length === 0) return null;
  if (!confirmed || !changes) return MISSING;
  try {
    const real = realRoot(root);
    const own = changes.map((change) => {
      record(change, CHANGE_FIELDS);
      return { ...change, path: inProject(real, change.path) };
    });
    const targetPath = inProject(real, target);
    if (!own.some(({ path }) => path === targetPath)) fail('TASK_IMPACT_TARGET_UNBOUND');
    const declared = declarationsFor(own, real, plan.impact, profile);
    const { version: _, ...facts } = collectImpact({
      root: real,
      profile,
      sources: task.sources,
      changes: own,
      ...declared,
    });
    return readImpactSignals(facts);
  } catch (error) {
    const known = /^TASK_IMPACT_[A-Z_]+$/.test(codeOf(error));
    const code = known ? codeOf(error) : 'TASK_IMPACT_ANALYSIS_FAILED';
    warn(`[impact] evidence not collected: ${code}${known ? '' : ` (${messageOf(error)})`}`);
    return readImpactSignals({ ...MISSING, reasons: [{ code }] });
  }
}

/** Whether the project is now exactly what the green change promised. */
export function verifyTaskImpactResult({
  task,
  confirmed,
  root,
  expected,
}: UnderTask & { readonly expected: ImpactSignals | null | undefined }): boolean {
  const profile = task?.proposal?.plan.impactProfile;
  if (!confirmed || expected?.decision !== 'GREEN' || !profile) return false;
  try {
    if (hash(readImpactProfile(profile, task.sources)) !== expected.profileHash) return false;
    const now = collectSources(realRoot(root));
    return now.complete && identityOf(now) === expected.resultHash;
  } catch {
    return false;
  }
}

const realRoot = (root: unknown) =>
  typeof root === 'string' && isAbsolute(root) ? resolveSafe(root) : fail('TASK_IMPACT_ROOT_DENIED');

function inProject(root: string, path: unknown): string {
  const real = typeof path === 'string' && isAbsolute(path) ? resolveSafe(path) : null;
  const name = pathResolved(real) ? pathInProject(root, real) : null;
  return isProfilePath(name) ? name : fail('TASK_IMPACT_CHANGE_PATH');
}

/** Each changed file has exactly one entry in the plan, under the owner that the profile gives it. */
function declarationsFor(
  changes: readonly ImpactChange[],
  root: string,
  impact: TaskPlan['impact'],
  profile: ImpactProfile,
) {
  const places = impact.map(({ target }) => realPlanPath(root, target));
  const related = new Set<string>();
  const limited: string[] = [];
  for (const { path } of changes) {
    const [entry, second] = impact.filter((_, index) => places[index] === join(root, path));
    const owner = profile.files.find((file) => file.path === path)?.owner;
    if (!entry || second || entry.owner !== owner) return fail('TASK_IMPACT_OWNER_UNBOUND');
    for (const name of entry.relatedTargets) related.add(inProject(root, realPlanPath(root, name)));
    if (entry.decisionLimit) limited.push(path);
  }
  return { declaredRelatedTargets: [...related].sort(), declaredDecisionLimits: limited.sort() };
}

/** `root` is a real path, and the changes' paths are relative to it. Throws coded errors. */
function collectImpact(input: {
  readonly root: string;
  readonly profile: unknown;
  readonly sources: unknown;
  readonly changes: readonly ImpactChange[];
  readonly declaredRelatedTargets: readonly string[];
  readonly declaredDecisionLimits?: readonly string[];
}) {
  const { root, sources, declaredRelatedTargets, declaredDecisionLimits = [] } = input;
  const profile = readImpactProfile(input.profile, sources);
  const before = collectSources(root);
  const { after, changes } = applied(before, input.changes, root, profile);
  const parsed = new Map<string, ReferenceList>();
  const graphs = { before: graphOf(before, profile, parsed), after: graphOf(after, profile, parsed) };
  const inventoryHash = identityOf(before);
  // Other programs go on working in the project meanwhile.
  if (identityOf(collectSources(root)) !== inventoryHash) fail('TASK_IMPACT_SNAPSHOT_CHANGED');

  const facts = analyzeImpact({
    profile,
    sources,
    ...graphs,
    changes,
    declaredRelatedTargets,
    declaredDecisionLimits,
    inventoryComplete: before.complete,
    stateEvidence: (profile.stateMigrations ?? []).map((one) =>
      inspectStateMigration(one, before.sources.get(one.resource), after.sources.get(one.resource)),
    ),
    transferEvidence: (profile.stateTransfers ?? []).map((one) =>
      inspectWriterTransfer(one, before.sources, after.sources),
    ),
  });
  return frozen({ ...facts, inventoryHash, resultHash: identityOf(after) });
}

/** The project as it must stand after the changes. */
function applied(before: Collection, given: readonly ImpactChange[], root: string, profile: ImpactProfile) {
  if (given.length === 0 || given.length > MAX_FILES) fail('TASK_IMPACT_CHANGES');
  const sources = new Map(before.sources);
  const revisions = new Map(before.revisions);
  const inventory = new Set(before.inventory);
  const changes: NormalizedChange[] = [];
  for (const change of given) {
    record(change, CHANGE_FIELDS);
    const { path, beforeRevision, content } = change;
    if (!profile.files.some((file) => file.path === path) || changes.some((one) => one.path === path))
      fail('TASK_IMPACT_CHANGE_PATH');
    if (beforeRevision !== (before.revisions.get(path) ?? null)) fail('TASK_IMPACT_STALE_CHANGE');
    if (beforeRevision === null) assertFreePlace(join(root, path));
    if (content !== null) text(content, MAX_SOURCE_LENGTH, true);
    const afterRevision = revisionOf(content);
    changes.push({ path, beforeRevision, afterRevision });
    if (content === null || afterRevision === null) {
      for (const list of [sources, revisions, inventory]) list.delete(path);
      continue;
    }
    sources.set(path, content);
    revisions.set(path, afterRevision);
    inventory.add(path);
    // A command's batch makes the folders that its new files need.
    for (const slash of path.matchAll(/\//g)) inventory.add(path.slice(0, slash.index + 1));
  }
  return { after: { sources, revisions, inventory, complete: before.complete }, changes };
}

// A file that could not be read is missing from the collection, yet it is there.
function assertFreePlace(place: string): void {
  if (resolveSafe(place) !== place || !isWritablePath(place)) fail('TASK_IMPACT_CHANGE_PATH');
  if (lstatSync(place, { throwIfNoEntry: false })) fail('TASK_IMPACT_TARGET_EXISTS');
}

/** `parsed` is shared by the two moments, so a text that did not change is parsed once. */
function graphOf(
  { sources, revisions }: Collection,
  profile: ImpactProfile,
  parsed: Map<string, ReferenceList>,
): GraphEntry[] {
  const snapshotOf = snapshotsAmong(sources, profile.resolution);
  return [...revisions].sort().map(([path, revision]) => {
    const content = sources.get(path) ?? '';
    if (!isCodePath(path))
      return {
        path,
        revision,
        complete: formatForPath(path) === 'TEXT' || storedJson(content) !== undefined,
        dependencies: [],
      };
    const key = `${revision} ${path}`;
    const named = parsed.get(key) ?? moduleReferences(path, content);
    parsed.set(key, named);
    const { complete, dependencies } = snapshotOf(path, named);
    return { path, revision, complete, dependencies };
  });
}

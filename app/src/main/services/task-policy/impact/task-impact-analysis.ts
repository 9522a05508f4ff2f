// Compares a project before and after a change under the confirmed profile. Red needs a proven violation.
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import type { ImpactReason, ImpactSignals } from '../../../../control-core/reports/impact-report.ts';
import { hash } from '../../../core/task-values.ts';
import {
  type ImpactProfile,
  isCodePath,
  readImpactProfile,
  type StateTransfer,
} from '../task-impact-profile.ts';
import {
  edgeKey,
  type Graph,
  type GraphEntry,
  incomingClosure,
  MAX_FILES,
  readGraph,
  transferCycle,
  violations,
} from './impact-graph.ts';
import type { MigrationEvidence, TransferEvidence } from './task-impact-state.ts';

export interface NormalizedChange {
  readonly path: string;
  /** Null for a new file. */
  readonly beforeRevision: string | null;
  /** Null for a deletion. */
  readonly afterRevision: string | null;
}

interface ImpactInput {
  readonly profile: ImpactProfile;
  readonly sources: unknown;
  readonly before: readonly GraphEntry[];
  readonly after: readonly GraphEntry[];
  readonly changes: readonly NormalizedChange[];
  readonly declaredRelatedTargets: readonly string[];
  /** The changed files whose entry in the plan carries a decision limit. */
  readonly declaredDecisionLimits: readonly string[];
  readonly inventoryComplete: boolean;
  readonly stateEvidence: readonly MigrationEvidence[];
  readonly transferEvidence: readonly TransferEvidence[];
}

/**
 * The caller adds the two omitted hashes, because they come from the collected sources and not
 * from the graphs compared here.
 */
type ImpactAnalysis = Omit<ImpactSignals, 'inventoryHash' | 'resultHash'> & { readonly version: 1 };

/**
 * The same input once readGraph has turned both lists into maps by path. The helpers below take
 * this form.
 */
type Compared = Omit<ImpactInput, 'before' | 'after'> & { readonly before: Graph; readonly after: Graph };

/**
 * Cuts the reported list alone. Whether the change is red is settled from the uncut violations and
 * proofs.
 */
const MAX_REASONS = 4096;
const MAX_TARGET_LENGTH = 4096;
/**
 * These codes are counted as proofs and kept out of the reasons, since one reason is enough to
 * take away green.
 */
const VERIFIED = ['STATE_MIGRATION_VERIFIED', 'STATE_TRANSFER_VERIFIED'];
/**
 * A code listed here turns the decision red. Other failures of evidence, such as
 * STATE_MIGRATION_JSON_INVALID or STATE_TRANSFER_CONTEXT_UNPROVEN, leave a doubt and stay yellow.
 */
const PROVEN_WRONG = [
  'STATE_TRANSFER_OLD_WRITER_REMAINS',
  'STATE_TRANSFER_SOURCE_MISMATCH',
  'STATE_TRANSFER_IMPLEMENTATION_CHANGED',
  'STATE_MIGRATION_REVISION_MISMATCH',
  'STATE_MIGRATION_OBJECT_REQUIRED',
  'STATE_MIGRATION_RENAME_CONFLICT',
  'STATE_MIGRATION_PRECONDITION_FAILED',
  'STATE_MIGRATION_UNDECLARED_CHANGE',
];

const named = (code: string, paths: readonly string[]): ImpactReason[] =>
  paths.map((path) => ({ code, path }));

/**
 * Reads both graphs, subtracts the old violations from the new ones, then adds what stateWords,
 * areaDoubts and filesWithSomethingNew find. A new violation or a code of PROVEN_WRONG gives red,
 * any other reason yellow, and no reason green.
 */
export function analyzeImpact(input: ImpactInput): ImpactAnalysis {
  const profile = readImpactProfile(input.profile, input.sources);
  const compared = { ...input, profile, before: readGraph(input.before), after: readGraph(input.after) };
  const { before, after } = compared;
  const changedPaths = input.changes.map(({ path }) => path).sort();
  // Both moments go in, so that a consumer whose import the change removes can still be found
  // through the graph from before.
  const affected = incomingClosure(changedPaths, [before, after], profile.stateOwners);

  // What was wrong before the change is only counted.
  const old = violations(before, profile);
  // Violations are fresh objects in each graph, so they are matched by their JSON text. The target
  // is shortened only later, because two long targets with the same beginning would otherwise pass
  // for one.
  const oldKeys = new Set(old.map((violation) => JSON.stringify(violation)));
  const added = violations(after, profile).filter((violation) => !oldKeys.has(JSON.stringify(violation)));
  const proofs = stateWords(compared);
  const newThings = filesWithSomethingNew(compared);
  // New code without a decision limit becomes a reason. The rest is reported as
  // decisionLimitCount.
  const unlimited = newThings.filter((path) => !input.declaredDecisionLimits.includes(path));

  // Proven violations stand first, so the cut at the end drops doubts before it drops them.
  const reasons = [
    ...added.map((violation) => ({ ...violation, target: violation.target.slice(0, MAX_TARGET_LENGTH) })),
    ...proofs.filter(({ code }) => !VERIFIED.includes(code)),
    ...areaDoubts(compared, affected, changedPaths),
    ...named('DECISION_LIMIT_MISSING', unlimited),
  ].slice(0, MAX_REASONS);
  const red = added.length > 0 || proofs.some(({ code }) => PROVEN_WRONG.includes(code));
  // Old violations are counted only inside the affected area. If core/old.js already imports a
  // forbidden layer and a change reaches it, the count is 1 and the decision can still be green.
  return {
    version: 1,
    profileHash: hash(profile),
    // Two whole graphs may be larger than a task's record, so they are not hashed as one.
    snapshotHash: sha256Hex(JSON.stringify([before, after].map((graph) => [...graph.values()].map(hash)))),
    decision: red ? 'RED' : reasons.length > 0 ? 'YELLOW' : 'GREEN',
    reasons,
    changedPaths,
    affectedPaths: [...affected].sort().slice(0, MAX_FILES),
    integrityProofCount: proofs.filter(({ code }) => VERIFIED.includes(code)).length,
    decisionLimitCount: newThings.length - unlimited.length,
    preexistingViolationCount: old.filter(({ path }) => affected.has(path)).length,
  };
}

/**
 * Gathers what keeps the affected area from being fully known or declared. One path may get
 * several reasons: an importer outside the profile that is also no related target is named under
 * two codes.
 */
function areaDoubts(
  compared: Compared,
  affected: ReadonlySet<string>,
  changed: readonly string[],
): ImpactReason[] {
  const { profile, before, after, declaredRelatedTargets } = compared;
  const area = [...affected].sort();
  const declared = new Set(profile.files.map(({ path }) => path));
  // Code whose imports were not all read may be a consumer that nobody sees, wherever it lies.
  const unread = [...after.values()].filter(
    ({ path, complete }) => !complete && (isCodePath(path) || affected.has(path)),
  );
  // An incomplete inventory has no single file to blame, so its reason carries no path. The same
  // code with a path means that this one file was not fully read.
  return [
    ...(compared.inventoryComplete ? [] : [{ code: 'DEPENDENCY_ANALYSIS_INCOMPLETE' }]),
    ...named(
      'DEPENDENCY_ANALYSIS_INCOMPLETE',
      unread.map(({ path }) => path),
    ),
    ...named(
      'PROFILE_TARGET_NOT_OBSERVED',
      area.filter((path) => !before.has(path) && !after.has(path)),
    ),
    ...named(
      'IMPACT_OWNER_NOT_DECLARED',
      area.filter((path) => !declared.has(path)),
    ),
    ...named(
      'AFFECTED_TARGET_NOT_DECLARED',
      area.filter((path) => !changed.includes(path) && !declaredRelatedTargets.includes(path)),
    ),
  ];
}

/** The word of each contract of stored state that the change touches: its resource, or who writes it. */
function stateWords(compared: Compared): ImpactReason[] {
  const { profile, changes, stateEvidence } = compared;
  const changeOf = (path: string) => changes.find((change) => change.path === path);
  // One resource can yield two words, one for its content and one for its writer. Both carry the
  // path of the resource, even where the writer is what changed.
  return profile.stateOwners.flatMap(({ resource, writer }) => {
    const codes: string[] = [];
    // A deletion counts as a change too. Without evidence for this resource the word is a demand
    // for it, which is yellow.
    if (changeOf(resource))
      codes.push(
        stateEvidence.find((proof) => proof.resource === resource)?.code ??
          'STATE_INTEGRITY_EVIDENCE_REQUIRED',
      );
    const transfer = profile.stateTransfers?.find((one) => one.resource === resource);
    // With a declared transfer, a change at either end calls for its proof. Without one, only
    // deleting the writer raises a word; an edit of the writer in place raises none here.
    if (transfer && (changeOf(writer) || changeOf(transfer.toWriter)))
      codes.push(transferWord(compared, transfer));
    else if (changeOf(writer)?.afterRevision === null) codes.push('STATE_TRANSFER_EVIDENCE_REQUIRED');
    return codes.map((code) => ({ code, path: resource }));
  });
}

function transferWord({ before, after, transferEvidence }: Compared, transfer: StateTransfer): string {
  // The evidence from the texts comes first, and any word but verified is passed on as it is. The
  // graphs can only weaken a verified transfer, never repair a failed one.
  const code = transferEvidence.find(({ resource }) => resource === transfer.resource)?.code;
  if (code !== 'STATE_TRANSFER_VERIFIED') return code ?? 'STATE_TRANSFER_EVIDENCE_REQUIRED';
  // Equal text is not enough, since a relative import may lead elsewhere from another folder. The
  // old writer's edges before are therefore compared with the new writer's edges after, and a
  // missing or incomplete entry becomes null.
  const [old, moved] = [before.get(transfer.fromWriter), after.get(transfer.toWriter)].map((entry) =>
    entry?.complete ? JSON.stringify(entry.dependencies.map(edgeKey)) : null,
  );
  // The null check keeps two unread writers from counting as equal. A cycle also spoils the proof:
  // the new writer requires alone.js, which requires the old writer, which now forwards to the new
  // one.
  return old !== null && old === moved && !transferCycle(after, transfer)
    ? code
    : 'STATE_TRANSFER_DEPENDENCIES_UNPROVEN';
}

/** A new file of code (a new writer is one), or a file that brings in a package which nothing used before. */
function filesWithSomethingNew({ changes, before, after }: Compared): string[] {
  // Collected over the whole project before the change, so a package that one file already imports
  // is not new when a second file takes it up.
  const known = new Set([...before.values()].flatMap(({ dependencies }) => dependencies.map(edgeKey)));
  const bringsPackage = (path: string) =>
    after.get(path)?.dependencies.some((edge) => edge.external && !known.has(edgeKey(edge)));
  // A deleted file is absent from the graph after the change and falls out under both tests.
  return changes
    .map(({ path }) => path)
    .filter((path) => (isCodePath(path) && after.has(path) && !before.has(path)) || bringsPackage(path))
    .sort();
}

import type { DocumentLaw } from '../../task-policy/task-document-law.ts';
import type { ImpactProfile } from '../../task-policy/task-impact-profile.ts';
import type { LineMeasures } from '../../task-policy/task-line-measure.ts';
import type { QualityDebt } from '../../task-policy/task-quality-debt.ts';
import type { SearchReceipts } from '../../task-policy/task-search-receipt.ts';

export const OPERATIONS = ['edit_file', 'create_file', 'create_directory', 'move_file', 'command'] as const;
export type PlanOperation = (typeof OPERATIONS)[number];

/** The classes of runs that a plan may commission. */
export const VERIFICATION_RUNS = ['TEST', 'BUILD', 'APP_LAUNCH'] as const;
export type VerificationRun = (typeof VERIFICATION_RUNS)[number];

export const MAX_REQUIREMENTS = 256;
export const MAX_SCENARIO_STEPS = 64;
/** The limit of a plan's longer texts. */
export const LONG_TEXT = 16_384;
export const REQUIREMENT_FLAGS = ['independentReview'] as const;
export const DECISION_LIMIT_KEYS = ['grows', 'limit', 'noRewrite'] as const;
export const EXPANSION_KEYS = ['what', 'why', 'cost'] as const;

export interface Requirement {
  readonly id: string;
  readonly text: string;
  readonly sourceRefs: readonly string[];
  /** The criterion. */
  readonly acceptance: string;
  readonly checkRefs: readonly string[];
  readonly needsAcceptance: boolean;
  readonly independentReview?: boolean;
  /** A scenario that the person walks before accepting. */
  readonly livePath?: { readonly steps: readonly string[]; readonly expected: string };
  /** Why the agent changed what the person had confirmed. */
  readonly note?: string;
}

export interface PlanScope {
  readonly operations: readonly PlanOperation[];
  /** Files or folders, absolute or relative to the project folder. */
  readonly targets: readonly string[];
  readonly exclusions: readonly string[];
  readonly maxToolCalls: number | null;
  readonly verificationRuns?: readonly VerificationRun[];
  readonly maxVerificationRuns?: number | null;
  readonly paidAllowed?: boolean;
}

export interface ImpactEntry {
  readonly target: string;
  readonly owner: string;
  readonly requirementIds: readonly string[];
  readonly relatedTargets: readonly string[];
  readonly checks: readonly string[];
  readonly decisionLimit?: Readonly<Record<(typeof DECISION_LIMIT_KEYS)[number], string>>;
}

export type VerifierDefinition = { readonly checkRef: string; readonly target: string } & (
  | { readonly kind: 'FILE_TEXT_EQUALS_V1'; readonly expectedText: string }
  | { readonly kind: 'FILE_JSON_EQUALS_V1'; readonly expectedValue: unknown }
);

/** What an agent proposes. A member that was not given stays absent, so that a plan keeps its hash. */
export interface TaskPlan {
  readonly objective: string;
  readonly requirements: readonly Requirement[];
  readonly scope: PlanScope;
  readonly impact: readonly ImpactEntry[];
  readonly verifiers?: readonly VerifierDefinition[];
  readonly removedRequirements?: readonly { readonly id: string; readonly note: string }[];
  readonly expansion?: Readonly<Record<(typeof EXPANSION_KEYS)[number], string>>;
  readonly impactProfile?: ImpactProfile;
  readonly documentLaw?: DocumentLaw;
  readonly debt?: QualityDebt;
  readonly searchReceipts?: SearchReceipts;
  readonly lineMeasures?: LineMeasures;
}

// What the person reads on the plan card and the block card.
import { t } from '../../../core/i18n.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { requirementChanges } from '../../task-policy/task-plan-diff.ts';
import { expansionOf } from '../../task-policy/task-scope-policy.ts';
import type {
  ImpactEntry,
  PlanScope,
  Requirement,
  TaskAggregate,
  TaskPlan,
  TaskSource,
} from '../contract/task-contract.ts';

export interface LedgerView {
  /** The plan that the person confirmed last. */
  readonly confirmedPlan: TaskPlan | null;
  /** The one that they last confirmed on a card. */
  readonly cardPlan: TaskPlan | null;
  readonly partialAttachmentRefs: readonly string[];
}

type Line = string | false | undefined;

const AS_WRITTEN = [
  'verifiers',
  'impactProfile',
  'documentLaw',
  'debt',
  'searchReceipts',
  'lineMeasures',
] as const;

const label = (name: string, params?: Record<string, unknown>) => t(`main.taskCard.${name}`, params);
const list = (items: readonly string[]) => (items.length > 0 ? items.join(', ') : label('none'));
const lines = (...parts: Line[]) => parts.filter(Boolean).join('\n');
const blocks = (...parts: Line[]) => parts.filter(Boolean).join('\n\n');

/** A further line of the agent's text is indented, so that it can't pass for a line of the card. */
const hang = (text: string, indent = '  ') => text.replace(/\r\n|[\n\r\u2028\u2029]/g, `\n${indent}`);
const named = (name: string, value: string, prefix: string) =>
  `${prefix}${name}: ${hang(value, `${prefix}  `)}`;
const field = (name: string, value: string, prefix = '  ') => named(label(name), value, prefix);
const head = ({ id, text }: Requirement) => hang(`${id} — ${redactSecrets(text)}`);

export function taskCardText(
  { sources, proposal, context }: TaskAggregate,
  facts?: LedgerView | null,
): string {
  if (!proposal) return '';
  const { plan } = proposal;
  const confirmed = facts?.confirmedPlan ?? null;
  const { changed, removed } = requirementChanges(confirmed, plan);
  const before = (id: string) => changed.find(({ after }) => after.id === id)?.before;
  const removalNote = (id: string) =>
    plan.removedRequirements?.find((one) => one.id === id)?.note ?? label('none');
  const rest = AS_WRITTEN.filter((name) => name in plan).map((name) => [name, plan[name]]);
  return blocks(
    lines(label('words'), ...sources.map((source, index) => sourceText(source, index, facts))),
    label('understood'),
    field('objective', plan.objective, ''),
    ...plan.requirements.map((one) => requirementText(one, sources, before(one.id))),
    removed.length > 0 &&
      lines(label('removed'), ...removed.map((one) => lines(head(one), field('note', removalNote(one.id))))),
    scopeText(plan.scope),
    expansionText(plan, expansionOf(confirmed, plan, context.projectRef)),
    plan.impact.length > 0 && lines(label('impact'), ...plan.impact.map(impactText)),
    rest.length > 0 && lines(label('rest'), JSON.stringify(Object.fromEntries(rest), null, 2)),
    `proposalHash: ${proposal.hash}`,
  );
}

export const blockCardText = (requirement: Requirement, reason: string): string =>
  blocks(
    label('blockAsk'),
    lines(head(requirement), field('criterion', requirement.acceptance)),
    field('blockReason', reason, ''),
  );

function sourceText(
  { relation, text, attachmentRefs }: TaskSource,
  index: number,
  facts?: LedgerView | null,
): string {
  const n = attachmentRefs.length;
  const k = attachmentRefs.filter((ref) => facts?.partialAttachmentRefs.includes(ref)).length;
  return lines(
    `[${index + 1}] ${label(`relation.${relation}`)}`,
    // No card is raised over a text that holds a secret.
    text.trim() !== '' && redactSecrets(text),
    n > 0 && label(k > 0 ? 'attachmentsPartial' : 'attachments', { n, k }),
  );
}

function requirementText(
  one: Requirement,
  sources: readonly TaskSource[],
  before: Requirement | undefined,
): string {
  const numberOf = (ref: string) => {
    const index = sources.findIndex(({ sourceId }) => sourceId === ref);
    return index < 0 ? ref : `[${index + 1}]`;
  };
  const marks = (['needsAcceptance', 'independentReview'] as const).filter((mark) => one[mark]);
  const { livePath } = one;
  return lines(
    head(one),
    field('criterion', one.acceptance),
    field('fromWords', list(one.sourceRefs.map(numberOf))),
    field('checks', list(one.checkRefs)),
    marks.length > 0 && field('marks', list(marks.map((mark) => label(`mark.${mark}`)))),
    livePath &&
      lines(
        `  ${label('livePath')}:`,
        ...livePath.steps.map((step, index) => named(String(index + 1), step, '    ')),
        field('expected', livePath.expected, '    '),
      ),
    one.note && field('note', one.note),
    before && lines(field('confirmedBefore', before.text), field('criterion', before.acceptance, '    ')),
  );
}

function scopeText(scope: PlanScope): string {
  const { verificationRuns = [], maxVerificationRuns: n } = scope;
  const budget = n ? ` (${label('runBudget', { n })})` : '';
  return lines(
    label('scope'),
    ...(['operations', 'targets', 'exclusions'] as const).map((name) => field(name, list(scope[name]), '')),
    field('maxToolCalls', String(scope.maxToolCalls ?? label('noLimit')), ''),
    field('paid', label(scope.paidAllowed ? 'paidAllowed' : 'paidForbidden'), ''),
    (verificationRuns.length > 0 || budget) && field('runs', list(verificationRuns) + budget, ''),
  );
}

function expansionText({ expansion }: TaskPlan, added: readonly string[]): Line {
  if (added.length === 0 && !expansion) return false;
  return lines(
    label('expansion'),
    field('expansionAdded', list(added), ''),
    expansion && field('expansionWhat', expansion.what, ''),
    expansion && field('expansionWhy', expansion.why, ''),
    expansion && field('expansionCost', expansion.cost, ''),
  );
}

function impactText({
  target,
  owner,
  requirementIds,
  relatedTargets,
  checks,
  decisionLimit,
}: ImpactEntry): string {
  const parts = {
    owner,
    requirements: list(requirementIds),
    related: list(relatedTargets),
    checks: list(checks),
  };
  const told = Object.entries(parts).map(([name, value]) => `${label(name)}: ${value}`);
  return lines(
    hang(`${target} — ${told.join('; ')}`),
    decisionLimit &&
      field('decisionLimit', [decisionLimit.grows, decisionLimit.limit, decisionLimit.noRewrite].join(' / ')),
  );
}

// What the person reads on the cards of a plan, of a block and of an agent's own review.
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { requirementChanges } from '../../task-policy/task-plan-diff.ts';
import { expansionOf } from '../../task-policy/task-scope-policy.ts';
import type { SearchReceipt } from '../../task-policy/task-search-receipt.ts';
import type {
  ImpactEntry,
  PlanScope,
  Requirement,
  TaskAggregate,
  TaskPlan,
  TaskSource,
} from '../contract/task-contract.ts';
import { blocks, field, hang, heading, label, lines, numbered, type Piece, words } from './card-text.ts';

/**
 * Facts from outside the task that shape its card. `confirmedPlan` is what the new plan is
 * compared with; when it is null, or no view is given, the card has no block for newly touched
 * targets.
 */
export interface LedgerView {
  /** The plan that the person confirmed last. */
  readonly confirmedPlan: TaskPlan | null;
  /** The one that they last confirmed on a card. */
  readonly cardPlan: TaskPlan | null;
  /**
   * Counted only after `sourceText` has dropped the refs in `quoteRefs`, so a ref that stands in
   * both lists is not counted at all.
   */
  readonly partialAttachmentRefs: readonly string[];
  readonly quoteRefs: readonly string[];
}

/**
 * Members of a plan that have no layout of their own and are printed as JSON. The order here is
 * the order in which they appear on the card.
 */
const AS_WRITTEN = ['verifiers', 'impactProfile', 'documentLaw', 'debt', 'lineMeasures'] as const;

const markName = (mark: string) => label(`mark.${mark}`);
/**
 * The text key is built from the value: `edit_file` reads `main.taskCard.operation.edit_file`. A
 * new operation therefore needs a text under its own key, as a new mark does under `mark.`.
 */
const operationName = (operation: string) => label(`operation.${operation}`);
const NO_TEXT: Piece = { text: '', parts: [] };

/** Drawn, a file of the project goes by its name from there: thirty whole paths hide what differs between them. */
const fromProject = (root: string, { text, parts }: Piece): Piece => ({
  text,
  parts: parts.map(({ values, ...part }) => ({
    ...part,
    ...(values && {
      values: values.map((value) => (value.startsWith(`${root}/`) ? value.slice(root.length + 1) : value)),
    }),
  })),
});

/** An id is the agent's word too, so it is a mark beside the text and no name of a field. */
const head = ({ id, text }: Requirement, look?: 'quiet'): Piece => ({
  text: hang(`${id} — ${redactSecrets(text)}`),
  parts: [{ mark: id, values: [redactSecrets(text)], ...(look && { look }) }],
});

/**
 * Builds the whole card of a plan as one piece, whose plain text and drawn parts come from the
 * same calls. A block that has nothing to say is false or empty, and `blocks` drops it together
 * with its separator, so the conditions below need no else branch. The comparison with the
 * confirmed plan comes first because several blocks draw on it.
 */
export function taskCardText(
  { sources, proposal, context }: TaskAggregate,
  facts?: LedgerView | null,
): Piece {
  if (!proposal) return NO_TEXT;
  const { plan } = proposal;
  const confirmed = facts?.confirmedPlan ?? null;
  const { changed, removed } = requirementChanges(confirmed, plan);
  const expansion = expansionOf(confirmed, plan, context.projectRef);
  // Undefined for a requirement that did not change, and then `requirementText` adds no lines
  // about the confirmed wording.
  const before = (id: string) => changed.find(({ after }) => after.id === id)?.before;
  // The empty list in place of a missing note makes `field` write its quiet "none"; an empty
  // string would leave a bare label.
  const removalNote = (id: string) => plan.removedRequirements?.find((one) => one.id === id)?.note ?? [];
  // Shortens paths in the drawn parts only: under the root `/p`, `/p/src/a.ts` is drawn as
  // `src/a.ts`, while the plain text keeps the whole path. False goes through unchanged, so that
  // `blocks` can still drop it.
  const within = (piece: Piece | false) => piece && fromProject(context.projectRef, piece);
  const rest = AS_WRITTEN.filter((name) => name in plan).map((name) => [name, plan[name]]);
  return blocks(
    // First: the rest reads as it did on the card before, and may fill some screens.
    within(expansionText(plan, expansion)),
    confirmed && within(newlyTouchedText(confirmed, plan, expansion.targets)),
    lines(heading(label('words')), ...sources.map((source, index) => sourceText(source, index, facts))),
    heading(label('understood')),
    field('objective', plan.objective, '', { look: 'main' }),
    ...plan.requirements.map((one) => requirementText(one, plan.objective, sources, before(one.id))),
    removed.length > 0 &&
      lines(
        heading(label('removed')),
        ...removed.map((one) => lines(head(one), field('note', removalNote(one.id)))),
      ),
    within(scopeText(plan.scope)),
    plan.searchReceipts && within(lines(heading(label('similar')), ...plan.searchReceipts.map(receiptText))),
    plan.impact.length > 0 && within(lines(heading(label('impact')), ...plan.impact.map(impactText))),
    rest.length > 0 &&
      lines(
        heading(label('rest')),
        words(JSON.stringify(Object.fromEntries(rest), null, 2), { look: 'code' }),
      ),
    words(`proposalHash: ${proposal.hash}`, { look: 'small' }),
  );
}

/**
 * The criterion is joined by `lines`, so it stands directly under its requirement; the reason is a
 * block of its own and is drawn as the main text.
 */
export const blockCardText = (requirement: Requirement, reason: string): Piece =>
  blocks(
    heading(label('blockAsk')),
    lines(head(requirement), field('criterion', requirement.acceptance)),
    field('blockReason', reason, '', { look: 'main' }),
  );

/** An agent that did the work found nothing in it that must be mended. */
export const reviewCardText = (goal: string, remarks: readonly string[], proposalHash: string): Piece =>
  blocks(
    heading(label('reviewAsk')),
    field('objective', goal, '', { look: 'main' }),
    remarks.length > 0 ? numbered('remarks', remarks, '') : field('remarks', remarks, ''),
    words(`proposalHash: ${proposalHash}`, { look: 'small' }),
  );

/** An answer to an agent's question is kept as a record, with the question in it. */
function saidIn({ messageRef, text }: TaskSource): string {
  // A record that does not parse, or has no answer in it, falls back to the stored text, so the
  // person still sees something.
  const { question, answer } = messageRef.startsWith('question:') ? (parseRecord(text) ?? {}) : {};
  return answer ? `${textOf(recordOf(question).text)}\n→ ${textOf(answer)}` : text;
}

/**
 * The plain text carries the message as stored, whereas the drawn part goes through `saidIn`,
 * which lays a question and its answer out on separate lines. The mark counts from one, so the
 * source at index 0 is `[1]`, the same number that `requirementText` writes when a requirement
 * refers to it.
 */
function sourceText(source: TaskSource, index: number, facts?: LedgerView | null): Piece {
  const { relation, text, attachmentRefs } = source;
  const mark = `[${index + 1}]`;
  const name = label(`relation.${relation}`);
  // No card is raised over a text that holds a secret.
  const said = text.trim() === '' ? '' : redactSecrets(text);
  // Without facts no ref is dropped. Example: with refs a, b, c, where c is a quote and b and c
  // are partial, `n` is 2 and `k` is 1, so the label for partial attachments is used.
  const files = attachmentRefs.filter((ref) => !facts?.quoteRefs.includes(ref));
  const n = files.length;
  const k = files.filter((ref) => facts?.partialAttachmentRefs.includes(ref)).length;
  const attached = n > 0 ? label(k > 0 ? 'attachmentsPartial' : 'attachments', { n, k }) : '';
  return {
    text: [`${mark} ${name}`, said, attached].filter(Boolean).join('\n'),
    parts: [
      { look: 'words', mark, name, values: said ? [redactSecrets(saidIn(source))] : [] },
      ...(attached ? [{ look: 'words', isInner: true, values: [attached] } as const] : []),
    ],
  };
}

/**
 * One requirement with its fields under it, indented by two spaces, and by four where a line
 * belongs to the field before it. Optional fields are left out when absent, but the criterion, the
 * sources and the checks are written each time, with "none" for an empty list.
 */
function requirementText(
  one: Requirement,
  goal: string,
  sources: readonly TaskSource[],
  before: Requirement | undefined,
): Piece {
  // With sources `user:1` and `user:2`, the ref `user:2` becomes `[2]`. A ref that matches no
  // source is shown as it is, so it stays visible.
  const numberOf = (ref: string) => {
    const index = sources.findIndex(({ sourceId }) => sourceId === ref);
    return index < 0 ? ref : `[${index + 1}]`;
  };
  const marks = (['needsAcceptance', 'independentReview'] as const).filter((mark) => one[mark]);
  const { livePath } = one;
  // `inner` is the drawn counterpart of the four-space indent in the plain text; a field that gets
  // one here gets the other too.
  const [inner, aside] = [{ isInner: true }, { isAside: true }] as const;
  return lines(
    // The goal's own words say nothing new.
    head(one, one.text.trim() === goal.trim() ? 'quiet' : undefined),
    field('criterion', one.acceptance),
    field('fromWords', one.sourceRefs.map(numberOf), '  ', { look: 'small', ...aside }),
    field('checks', one.checkRefs, '  ', one.checkRefs.length > 0 ? {} : aside),
    marks.length > 0 && field('marks', marks.map(markName), '  ', aside),
    livePath &&
      lines(numbered('livePath', livePath.steps), field('expected', livePath.expected, '    ', inner)),
    one.note && field('note', one.note),
    before &&
      lines(field('confirmedBefore', before.text), field('criterion', before.acceptance, '    ', inner)),
  );
}

/**
 * The limit on calls and the paid line are written even when the plan sets neither, so the person
 * reads "no limit" or "forbidden" and need not infer it from a gap. The line about runs appears
 * only if the plan names runs or a budget for them.
 */
function scopeText({ operations, targets, exclusions, maxToolCalls, ...scope }: PlanScope): Piece {
  const { verificationRuns = [], maxVerificationRuns: n, paidAllowed } = scope;
  const runs = verificationRuns.map((run) => label(`run.${run}`));
  // Null, absent and zero all give no budget. With a budget of 3 and no runs named, the line reads
  // "none" followed by the budget in brackets.
  const budget = n ? `(${label('runBudget', { n })})` : '';
  return lines(
    heading(label('scope')),
    field('operations', operations.map(operationName), ''),
    field('targets', targets, '', { look: 'files' }),
    field('exclusions', exclusions, ''),
    maxToolCalls
      ? field('maxToolCalls', String(maxToolCalls), '')
      : field('maxToolCalls', label('noLimit'), '', { look: 'quiet' }),
    paidAllowed
      ? field('paid', label('paidAllowed'), '', { warns: true })
      : field('paid', label('paidForbidden'), '', { look: 'quiet' }),
    (runs.length > 0 || budget) &&
      field('runs', [runs.join(', ') || label('none'), budget].filter(Boolean).join(' '), ''),
  );
}

/**
 * `operations` and `targets` are what the comparison found to be added; `expansion` is the agent's
 * own account of it. Either one is enough to raise the warning: additions without an account are
 * still listed, and an account without additions stands over a "none".
 */
function expansionText(
  { expansion }: TaskPlan,
  { operations, targets }: ReturnType<typeof expansionOf>,
): Piece | false {
  const added = [...operations.map(operationName), ...targets];
  if (added.length === 0 && !expansion) return false;
  return lines(
    heading(label('expansion'), true),
    field('expansionAdded', added, '', { warns: true }),
    expansion && field('expansionWhat', expansion.what, ''),
    expansion && field('expansionWhy', expansion.why, ''),
    expansion && field('expansionCost', expansion.cost, ''),
  );
}

/** Within the confirmed bounds, too, the plan may touch more than it did. */
function newlyTouchedText(
  confirmed: TaskPlan,
  { impact }: TaskPlan,
  named: readonly string[],
): Piece | false {
  // Targets that the expansion block already names are left out, so none is told twice. If the
  // confirmed impact held a, the expansion names b, and the plan now touches a, b and c, only c is
  // listed. Names are compared as exact strings.
  const known = new Set([...named, ...confirmed.impact.map(({ target }) => target)]);
  const added = impact.map(({ target }) => target).filter((target) => !known.has(target));
  return added.length > 0 && field('impactAdded', added, '', { look: 'files' });
}

/**
 * Puts a target and its fields on one line of plain text, parted by semicolons. A line break
 * inside a field was already indented by `field` and is indented again here, so it ends up four
 * spaces deep.
 */
const about = (target: string, ...told: readonly Piece[]): Piece => ({
  text: hang(`${target} — ${told.map(({ text }) => text).join('; ')}`),
  // Only an empty list is quiet, and a plan over many files would be full of them.
  parts: [{ values: [target] }, ...told.flatMap(({ parts }) => parts).filter(({ look }) => look !== 'quiet')],
});

const receiptText = ({ target, searched, found, whyNotReuse }: SearchReceipt): Piece =>
  about(
    target,
    field('searched', searched, ''),
    field('found', found, ''),
    field('whyNotReuse', whyNotReuse, ''),
  );

/**
 * The decision limit stays outside `about` and gets a line of its own, with its texts in the order
 * grows, limit, noRewrite. Without one, the entry is a single line.
 */
function impactText(entry: ImpactEntry): Piece {
  const { target, owner, requirementIds, relatedTargets, checks, decisionLimit } = entry;
  return lines(
    about(
      target,
      field('owner', owner, ''),
      field('requirements', requirementIds, '', { look: 'small' }),
      field('related', relatedTargets, ''),
      field('checks', checks, ''),
    ),
    decisionLimit &&
      field('decisionLimit', [decisionLimit.grows, decisionLimit.limit, decisionLimit.noRewrite].join(' / ')),
  );
}

// The person's word on a result, requirement by requirement. It is taken on a card, never from the agent.
import { randomUUID } from 'node:crypto';
import { isRecord, listOf } from '../../../../shared/values.ts';
import { acceptable, requestReview } from '../cards/acceptance-card.ts';
import { assertPresentable, createSharedRequests, isLive } from '../cards/ask-human.ts';
import { isAutoMode } from '../cards/task-confirmation.ts';
import { holdsSecret, ownWords } from '../contract/exact-text.ts';
import {
  copy,
  eventOf,
  fail,
  hash,
  LONG_TEXT,
  recordWith,
  shaped,
  type TaskAggregate,
  type TaskDraft,
  type TaskPort,
  type TaskPresentation,
  text,
} from '../contract/task-contract.ts';
import { basis } from './basis.ts';
import { addLinks, receipt, receiptLink } from './evidence-receipts.ts';
import type { EvidenceOutcome, EvidenceReceipt, SyncEvidenceReaders } from './evidence-types.ts';

export { askHuman } from '../cards/ask-human.ts';
export { basis };

const MAX_ASKED = 64;
const INSTRUCTIONS = {
  auto: 'Autonomous mode: no acceptance card is shown and nothing is accepted; the user reviews the result in the chat later. In the final answer, in a few plain sentences without labels, requirement ids or tables, do not call the work done: say what was done, show its evidence (the output), and name what the user should check («changed, please check»), then end the turn.',
  words:
    'The user answered with words instead of a decision; no acceptance was recorded. Read the words and act on them.',
  PASS: 'The user accepted every requirement on the card. Check requirement status before claiming task completion.',
  FAIL: 'The user did not accept the requirements marked FAIL. The card is closed. Do not ask the user to click it or open another review without a new user instruction.',
  UNKNOWN:
    'No acceptance was recorded. The card is closed or the request is no longer current. Do not claim acceptance or ask the user to click the closed card.',
};

/**
 * One start is recorded for each requirement on a card. The answer repeats all four fields and
 * adds the outcome, which lets reduce match it to its start.
 */
interface AcceptanceStart {
  readonly requirementId: string;
  readonly resultText: string;
  readonly basis: string;
  readonly evidenceRef: string;
}

/** A start, or with its receipt the acceptance itself. */
interface Entry extends AcceptanceStart {
  readonly key: string;
  /** What the requirement said, and how many messages the task had then. */
  readonly wish: string;
  readonly sourceCount: number;
  readonly receipt?: EvidenceReceipt;
}

type AcceptanceReply = ReturnType<typeof replyOf>;

/**
 * Changing the text or the acceptance wording changes this hash, so messagesSinceYes can tell
 * whether an earlier yes was about the same wish.
 */
const wishOf = (task: TaskAggregate, requirementId: string) => {
  const { text: wish, acceptance } = acceptable(task, requirementId);
  return hash([wish, acceptance]);
};

/**
 * The proposal's hash is part of the key, so a start under one version of the plan isn't found
 * under the next.
 */
const keyOf = (task: TaskAggregate, requirementId: string) =>
  `${task.taskId} ${task.proposal?.hash} ${requirementId}`;

export function createUserAcceptance({
  read,
  append,
  review = requestReview,
}: TaskPort & { review?: typeof requestReview | undefined }) {
  // Holds one start for each key, and a newer one replaces it. The acceptances map is keyed by
  // evidence reference instead, keeps earlier answers, and holds refusals as well as acceptances.
  const latestStarts = new Map<string, Entry>();
  const acceptances = new Map<string, Entry>();
  const requests = createSharedRequests<AcceptanceReply>();

  /** The acceptance under a reference, while nothing that it stands on has moved. */
  function current(task: TaskAggregate, evidenceRef = ''): Entry | undefined {
    const entry = acceptances.get(evidenceRef);
    // The conditions are tested at each lookup, so an acceptance stops counting without being
    // removed, for instance while an action is pending.
    const stands = entry?.basis === basis(task) && task.phase === 'ACTIVE' && task.pendingActionCount === 0;
    return stands ? entry : undefined;
  }

  /** A newer start without an answer voids the acceptance before it. */
  const latest = (task: TaskAggregate, id: string) =>
    current(task, latestStarts.get(keyOf(task, id))?.evidenceRef);

  async function request(
    taskId: string,
    args: unknown,
    presentation: TaskPresentation,
  ): Promise<AcceptanceReply> {
    const given = copy(args) as { resultText: string; requirementIds?: unknown };
    recordWith(given, ['resultText'], ['requirementIds']);
    const { resultText } = given;
    text(resultText, LONG_TEXT);
    if (holdsSecret(resultText)) fail('TASK_ACCEPTANCE_RESULT_UNREVIEWABLE');
    let task = read(taskId);
    const ids = requirementIdsOf(task, given.requirementIds);
    assertPresentable(task, presentation);
    // A requirement is asked again unless it was accepted for this very text. If r1 was and r2
    // wasn't, only r2 goes on the card, and the outcomes begin as r1 PASS and r2 UNKNOWN.
    const asked = ids.filter((id) => {
      const accepted = latest(task, id);
      return accepted?.resultText !== resultText || accepted.receipt?.outcome !== 'PASS';
    });
    const outcomes = new Map<string, EvidenceOutcome>(
      ids.map((id) => [id, asked.includes(id) ? 'UNKNOWN' : 'PASS']),
    );
    if (asked.length === 0) return replyOf(task, outcomes);
    // This must come before the starts are appended. A start that gets no answer voids the earlier
    // acceptance, and in this mode no answer would come.
    if (isAutoMode(presentation.principal))
      return replyOf(task, outcomes, { instruction: INSTRUCTIONS.auto });
    const shown = basis(task);
    const key = hash([taskId, shown, resultText, asked]);
    const underWay = requests.get(key);
    // Joining the request under way also avoids new starts, which would replace those of the open
    // card and make its answer stale. Nothing is awaited between this lookup and requests.start,
    // so two equal calls can't both get past it.
    if (underWay) return underWay;
    const starts = asked.map((requirementId) => ({
      requirementId,
      resultText,
      basis: shown,
      evidenceRef: `acceptance:${randomUUID()}`,
    }));
    // The starts are recorded before the card is shown, so an earlier acceptance is void while the
    // person decides. All starts and answers of a card carry the same basis, so recording them
    // must not change what basis returns.
    for (const start of starts) task = append(eventOf(task, 'USER_ACCEPTANCE_START', start));

    return requests.start(key, async () => {
      const answer = isLive(presentation) ? await review(task, asked, resultText, presentation) : undefined;
      task = read(taskId);
      // The outcomes still hold their first values here, so requirements that were asked about are
      // reported as UNKNOWN, not as refused.
      if (!answer || !isLive(presentation)) return replyOf(task, outcomes);
      if (answer.words !== null)
        return replyOf(task, outcomes, {
          instruction: INSTRUCTIONS.words,
          userWords: ownWords(answer.words),
        });
      // A start is replaced when a later request, for example with another result text, has asked
      // about the same requirement. The answer on the older card then no longer applies.
      const isReplaced = (start: AcceptanceStart) =>
        latestStarts.get(keyOf(task, start.requirementId))?.evidenceRef !== start.evidenceRef;
      if (basis(task) !== shown || starts.some(isReplaced)) fail('TASK_ACCEPTANCE_STALE');
      if (!isRecord(answer.marks)) fail('TASK_ACCEPTANCE_REPLY');
      for (const start of starts) {
        // Only an exact true accepts. With marks of { r1: true } on a card for r1 and r2, r1 gets
        // PASS and r2, which has no mark, gets FAIL.
        const outcome = answer.marks[start.requirementId] === true ? 'PASS' : 'FAIL';
        // The task that append returns is the base of the next event, so the answers of one card
        // follow each other in order.
        task = append(eventOf(task, 'USER_ACCEPTANCE', { ...start, outcome }));
        outcomes.set(start.requirementId, outcome);
      }
      return replyOf(task, outcomes);
    });
  }

  // Serves both kinds of event. A start returns an entry without a receipt; an answer must match
  // the latest start and returns one with a receipt. Storing the entry is left to install.
  function reduce(task: TaskDraft, data: unknown, attempt: number, type: string): Entry {
    const isAnswer = type === 'USER_ACCEPTANCE';
    const line = shaped<AcceptanceStart & { outcome?: string }>(data, [
      'requirementId',
      'resultText',
      'basis',
      'evidenceRef',
      ...(isAnswer ? ['outcome'] : []),
    ]);
    const { requirementId, resultText, evidenceRef, outcome } = line;
    text(requirementId, 128);
    text(resultText, LONG_TEXT);
    text(evidenceRef, 256);
    const wish = wishOf(task, requirementId);
    // An evidence reference can be answered once, and only while the task is as it was when the
    // card was made.
    if (line.basis !== basis(task) || acceptances.has(evidenceRef)) fail('TASK_ACCEPTANCE_STALE');
    const entry = { ...line, key: keyOf(task, requirementId), wish, sourceCount: task.sources.length };
    if (!isAnswer) return entry;
    // The answer must belong to the newest start for this requirement, with the same basis and the
    // same text. An answer without a start is refused too, so no acceptance arises from a lone
    // event.
    const start = latestStarts.get(entry.key);
    const fits =
      start?.evidenceRef === evidenceRef && start.basis === line.basis && start.resultText === resultText;
    if (!fits || (outcome !== 'PASS' && outcome !== 'FAIL')) fail('TASK_ACCEPTANCE_STALE');
    const names = { evidenceRef, taskId: task.taskId, contractHash: task.proposal?.hash, requirementId };
    // The receipt is built here from the checked event and the attempt that the caller passes in.
    // The result text goes in as a hash, which ties the receipt to the exact wording shown.
    const facts = {
      kind: 'USER_ACCEPTANCE',
      checkRef: null,
      resultRef: `human:${hash(resultText)}`,
      attempt,
      outcome,
    };
    const made = receipt({ ...names, ...facts }, task, evidenceRef);
    addLinks(task, [receiptLink(made)]);
    return { ...entry, receipt: made };
  }

  return {
    request,
    reduce,
    /** How many messages the person has sent since they said yes to this very requirement; nothing where they didn't. */
    messagesSinceYes(task: TaskAggregate, id: string): number | undefined {
      // A Map keeps insertion order, so the last match is the newest answer for this requirement.
      // A later refusal is found first and gives undefined, even when there was a yes before it.
      const last = [...acceptances.values()].findLast(
        ({ requirementId, receipt: given }) => requirementId === id && given?.taskId === task.taskId,
      );
      // The wish is compared, not the plan's hash, so a yes carries over to a new version that
      // leaves this requirement's wording alone. If the task had 4 messages then and has 6 now,
      // the result is 2.
      const isYes = last?.receipt?.outcome === 'PASS' && last.wish === wishOf(task, id);
      return isYes ? task.sources.length - last.sourceCount : undefined;
    },
    // The start stays in its map after the answer arrives, because latest goes from the key
    // through the start's reference to the acceptance.
    install(entry: Entry): void {
      if (entry.receipt) acceptances.set(entry.evidenceRef, entry);
      else latestStarts.set(entry.key, entry);
    },
    clear(): void {
      latestStarts.clear();
      acceptances.clear();
    },
    /** Answers for acceptances, and leaves the checks to `automatic`. */
    wrap: (automatic: SyncEvidenceReaders): SyncEvidenceReaders => ({
      readEvidence(ref, context) {
        // A reference known here is answered here, even when the acceptance no longer stands. The
        // result is then undefined, and the question isn't passed on.
        if (!acceptances.has(ref)) return automatic.readEvidence(ref, context);
        const found = current(read(context.taskId), ref)?.receipt;
        return found?.taskId === context.taskId && found.contractHash === context.contractHash
          ? found
          : undefined;
      },
      readLatestEvidence(query) {
        if (query.kind !== 'USER_ACCEPTANCE') return automatic.readLatestEvidence(query);
        const found = latest(read(query.taskId), query.requirementId)?.receipt;
        // Covers a start that has no answer yet, an acceptance that no longer stands, and one from
        // another version of the plan. In each case isCurrent gets no pointer and the acceptance
        // counts as missing.
        if (found?.contractHash !== query.contractHash) return undefined;
        return { evidenceRef: found.evidenceRef, attempt: found.attempt };
      },
    }),
  };
}

function requirementIdsOf(task: TaskAggregate, named: unknown): string[] {
  // Leaving the list out means all requirements, so a value of the wrong type must fail here and
  // not be read as a request for everything.
  if (named != null && !Array.isArray(named)) fail('TASK_CONTRACT_LIST');
  const all = task.proposal?.plan.requirements.map(({ id }) => id) ?? [];
  // An empty list also stands for the whole plan. Repeated ids are merged, because each id gets
  // its own start and a second one would replace the first.
  const ids = listOf(named).length > 0 ? [...new Set(named as string[])] : all;
  // 64 requirements still fit on one request and 65 fail. An empty result means that there is no
  // plan, or none with requirements.
  if (ids.length === 0 || ids.length > MAX_ASKED) fail('TASK_ACCEPTANCE_UNAVAILABLE');
  for (const id of ids) {
    text(id, 128);
    acceptable(task, id);
  }
  return ids;
}

function replyOf(
  task: TaskAggregate,
  outcomes: ReadonlyMap<string, EvidenceOutcome>,
  special?: { readonly instruction: string; readonly userWords?: string },
) {
  const all = [...outcomes.values()];
  // The weakest answer decides: one FAIL outweighs the rest, and one UNKNOWN outweighs any number
  // of PASS. Outcomes of PASS and UNKNOWN therefore give UNKNOWN.
  const outcome = all.includes('FAIL') ? 'FAIL' : all.includes('UNKNOWN') ? 'UNKNOWN' : 'PASS';
  const requirements = Object.fromEntries(outcomes);
  // The special part is spread last, so its instruction replaces the standard one for the outcome.
  const reviewResult = {
    outcome,
    requirements,
    cardClosed: true,
    instruction: INSTRUCTIONS[outcome],
    ...special,
  };
  return Object.freeze({ ...task, reviewResult });
}

// Reviews of a task's result. Anybody may open a finding; only an engine that did no work, or the person, may call it clean.
import { randomUUID } from 'node:crypto';
import { t } from '../../../core/i18n.ts';
import { type AskHuman, askHuman, assertPresentable, isLive } from '../cards/ask-human.ts';
import { reviewCardText } from '../cards/task-card-text.ts';
import { holdsSecret, ownWords } from '../contract/exact-text.ts';
import {
  confirmedProposal,
  copy,
  eventOf,
  type Finding,
  fail,
  findings as findingList,
  record,
  shaped,
  type TaskAggregate,
  type TaskPort,
  type TaskPresentation,
  text,
} from '../contract/task-contract.ts';
import { basis } from './basis.ts';

const INSTRUCTIONS = {
  NOT_RECORDED:
    "No review was recorded: a review of your own work stands only by the user's word on the card, and the card is closed or declined. Do not claim a review; hand the review to another reviewer or to the user.",
  FINDINGS_OPEN:
    'The review is recorded with open HIGH or MEDIUM findings. «Done» stays held until a later review by an independent reviewer or the user records them closed; fix them first.',
  CLEAN:
    'The review is recorded as clean for the current result. A file change or a command after it makes the review stale.',
};

interface TaskReview {
  readonly reviewRef: string;
  readonly contractHash: string;
  /**
   * The value of basis(task) when the review was made. Comparing it with a newly computed value is
   * the sole test of whether the review is still fresh.
   */
  readonly basis: string;
  readonly reviewer: 'ENGINE' | 'HUMAN';
  readonly engineId: string;
  readonly findings: readonly Finding[];
}

type Entry = TaskReview & { readonly taskId: string; readonly attempt: number };

interface ReviewView {
  readonly findings: readonly Finding[];
  /** Nothing has moved since the review. */
  readonly fresh: boolean;
}

interface ReviewPorts extends TaskPort {
  /** The engines that changed files or ran commands under the task. */
  changers(taskId: string): readonly string[];
  readonly ask?: AskHuman;
}

/**
 * Everything except LOW holds the task open, so a severity added later would hold it too unless
 * this test is changed.
 */
const holds = (findings: readonly Finding[]) => findings.some(({ severity }) => severity !== 'LOW');

/**
 * NONE also covers a task without a review. The absence itself is reported by reviewState, so a
 * caller needs both answers.
 */
export const findingState = (entry: ReviewView | undefined) =>
  entry && holds(entry.findings) ? 'OPEN' : 'NONE';

export function reviewState(required: boolean, entry: ReviewView | undefined) {
  if (!required) return 'NOT_REQUIRED';
  if (!entry) return 'MISSING';
  return entry.fresh ? 'GIVEN' : 'LAPSED';
}

const replyOf = (task: TaskAggregate, result: keyof typeof INSTRUCTIONS) =>
  Object.freeze({ ...task, reviewResult: { result, instruction: INSTRUCTIONS[result] } });

/**
 * Keeps the latest review of each task in memory. Recording has separate stages: request builds
 * the event and appends it, reduce checks an event's data without storing anything, and install
 * stores the checked entry. A check that fails in reduce therefore leaves the maps as they were.
 */
export function createTaskReviews({ read, append, changers, ask = askHuman }: ReviewPorts) {
  const reviews = new Map<string, Entry>();
  // Holds the references of replaced reviews too, which the reviews map has already dropped, so
  // that reduce can refuse a repeated one.
  const knownRefs = new Set<string>();

  // True when an engine that changed something reports nothing above LOW. Such an engine with one
  // LOW finding needs the person's card; with one MEDIUM finding it may record the review
  // directly, since that doesn't clear its work.
  const clearsOwnWork = (taskId: string, engineId: string, findings: readonly Finding[]) =>
    !holds(findings) && changers(taskId).includes(engineId);

  async function request(taskId: string, args: unknown, presentation: TaskPresentation) {
    const given = copy(args) as { findings: unknown };
    record(given, ['findings']);
    let findings = findingList(given.findings);
    if (findings.some((finding) => holdsSecret(finding.text))) fail('TASK_REVIEW_UNREVIEWABLE');
    // This snapshot is what the review is about. It is kept so that the task can be compared with
    // it after the card has been answered.
    const asked = read(taskId);
    const proposal = confirmedProposal(asked);
    if (!proposal || asked.pendingActionCount > 0) fail('TASK_REVIEW_UNAVAILABLE');
    assertPresentable(asked, presentation);
    const { principal: engineId } = presentation;
    const contractHash = proposal.hash;
    const reviewer = clearsOwnWork(taskId, engineId, findings) ? 'HUMAN' : 'ENGINE';
    if (reviewer === 'HUMAN') {
      const remarks = findings.map((finding) => finding.text);
      const answer = await ask(
        { ...presentation, stale: 'TASK_REVIEW_STALE' },
        t('guard.G08_VERIFICATION_COMPLETION.name'),
        reviewCardText(proposal.plan.objective, remarks, contractHash),
      );
      // The task is read again for the reply, because it may have moved while the card was open.
      // Nothing is appended on this path, so an earlier review stays in force.
      if (!answer || answer.outcome === 'FAIL' || !isLive(presentation))
        return replyOf(read(taskId), 'NOT_RECORDED');
      // Words from the person count as an open finding. A review with only LOW findings that gets
      // words back ends as FINDINGS_OPEN, because the added HIGH finding makes holds true.
      if (answer.words !== null) findings = [...findings, { severity: 'HIGH', text: ownWords(answer.words) }];
    }
    const task = read(taskId);
    // The card can stay open for a long time. If the basis moved meanwhile, the answer concerns an
    // older result and must not be recorded for the new one.
    if (basis(task) !== basis(asked)) fail('TASK_REVIEW_STALE');
    const review = {
      reviewRef: `review:${randomUUID()}`,
      contractHash,
      basis: basis(task),
      reviewer,
      engineId,
      findings,
    };
    return replyOf(append(eventOf(task, 'TASK_REVIEW', review)), holds(findings) ? 'FINDINGS_OPEN' : 'CLEAN');
  }

  // Repeats the rules of request on the event's data, because the event is judged against the task
  // that it is applied to, which may differ from the one that request saw. It returns the entry
  // for install.
  function reduce(task: TaskAggregate, data: unknown, attempt: number): Entry {
    const review = shaped<TaskReview>(data, [
      'reviewRef',
      'contractHash',
      'basis',
      'reviewer',
      'engineId',
      'findings',
    ]);
    text(review.reviewRef, 256);
    text(review.engineId, 256);
    findingList(review.findings);
    const proposal = confirmedProposal(task) ?? fail('TASK_REVIEW_UNAVAILABLE');
    if (!['ENGINE', 'HUMAN'].includes(review.reviewer) || review.contractHash !== proposal.hash)
      fail('TASK_REVIEW_INVALID');
    // A review counts only for the state that it was made on, and a reference can be used once.
    if (review.basis !== basis(task) || knownRefs.has(review.reviewRef)) fail('TASK_REVIEW_STALE');
    // The same test that makes request show a card. An ENGINE entry that clears the engine's own
    // work is refused here even if the event didn't come through request.
    if (review.reviewer === 'ENGINE' && clearsOwnWork(task.taskId, review.engineId, review.findings))
      fail('TASK_REVIEW_NOT_INDEPENDENT');
    return { ...review, taskId: task.taskId, attempt };
  }

  return {
    request,
    reduce,
    /** A newer review is the only thing that closes a finding. */
    install(entry: Entry): void {
      knownRefs.add(entry.reviewRef);
      reviews.set(entry.taskId, entry);
    },
    latest(task: TaskAggregate): ReviewView | undefined {
      const entry = reviews.get(task.taskId);
      // Freshness is computed on each call, so a stored review turns stale as soon as the basis
      // differs, with no event needed to mark it.
      return entry && Object.freeze({ findings: entry.findings, fresh: entry.basis === basis(task) });
    },
    clear(): void {
      // Both collections go together. References left behind would make reduce refuse the same
      // events as stale if they were applied again.
      reviews.clear();
      knownRefs.clear();
    },
  };
}

// An agent's own questions to the person. An answer is information, never a right to act.
import { isRecord, listOf, recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { fail, frozen, hash, record, text } from '../../core/task-values.ts';
import { type PermissionAnswer, type PermissionRequest, request } from './permissions.ts';

/**
 * Counted before filtering: an entry dropped for a missing id or text still takes one of the three
 * places.
 */
const QUESTIONS_MAX = 3;
const OPTIONS_MAX = 3;
const OPTION_TEXT_MAX = 200;
const ID_MAX = 128;
/**
 * Entries are never removed, so this bounds the distinct ids of the whole session and not only the
 * pending ones.
 */
const SESSION_MAX = 64;

interface Option {
  readonly label: string;
  readonly description: string;
}

export interface ProtocolQuestion {
  readonly id: string;
  readonly header: string;
  readonly question: string;
  readonly isSecret: boolean;
  readonly options: readonly Option[];
}

interface AgentQuestion {
  readonly id: string;
  readonly question: string;
  /** Null for a question of the Codex server that recommends none of its options. */
  readonly recommendation: string | null;
  readonly options: readonly Option[];
  readonly isSecret?: boolean;
}

/**
 * The reason is filled only for UNANSWERED, and the answer is present only for ANSWERED.
 */
interface QuestionState {
  readonly state: 'PENDING' | 'ANSWERED' | 'UNANSWERED';
  readonly reason: string | null;
  readonly answer?: string;
}

type QuestionSnapshot = Pick<AgentQuestion, 'id' | 'question' | 'recommendation'> & QuestionState;

/**
 * Spread into each card that the session raises. A missing isAlive counts as alive, because only
 * an explicit false refuses a question.
 */
type Presentation = Pick<PermissionRequest, 'agent' | 'principal' | 'instanceId' | 'wc' | 'signal'> & {
  isAlive?(): boolean;
};

/** The questions of the Codex server. A repeated id is dropped: it would overwrite its neighbour's answer. */
export function normalizeQuestions(list: unknown): ProtocolQuestion[] {
  const questions: ProtocolQuestion[] = [];
  for (const entry of listOf(list).slice(0, QUESTIONS_MAX).map(recordOf)) {
    const id = textOf(entry.id);
    // The first field that is neither null nor undefined wins, even when it is blank: an empty
    // question beside a filled prompt drops the entry.
    const question = String(entry.question ?? entry.label ?? entry.prompt ?? entry.text ?? '').trim();
    if (!id || !question || questions.some((earlier) => earlier.id === id)) continue;
    const options = listOf(entry.options)
      .map(recordOf)
      .filter(({ label }) => label)
      // The label goes back whole when it is chosen.
      .map(({ label, description }) => ({
        label: String(label),
        description: String(description ?? '').slice(0, OPTION_TEXT_MAX),
      }));
    questions.push({
      id,
      header: textOf(entry.header),
      question,
      isSecret: entry.isSecret === true,
      options,
    });
  }
  return questions;
}

/** The chosen option or the person's own words; the empty text for a card that was skipped or closed. */
const answerTextOf = ({ allow, closedReason, choice, message }: PermissionAnswer): string =>
  allow && !closedReason ? choice || textOf(message).trim() : '';

function checkedQuestion(input: unknown): AgentQuestion {
  // The mark is optional: its name joins the expected keys only when the input owns it, and its
  // value must then be a boolean.
  const hasSecretMark = isRecord(input) && Object.hasOwn(input, 'isSecret');
  record(input, ['id', 'question', 'recommendation', 'options', ...(hasSecretMark ? ['isSecret'] : [])]);
  if (hasSecretMark && typeof input.isSecret !== 'boolean') fail('TASK_QUESTION_INPUT');
  text(input.id, ID_MAX);
  text(input.question);
  if (input.recommendation !== null) text(input.recommendation);
  if (!Array.isArray(input.options) || input.options.length > OPTIONS_MAX) fail('TASK_QUESTION_OPTIONS');
  for (const option of input.options as unknown[]) {
    record(option, ['label', 'description']);
    text(option.label, OPTION_TEXT_MAX);
    text(option.description, OPTION_TEXT_MAX);
  }
  return frozen(input) as unknown as AgentQuestion;
}

/**
 * Keeps the questions of one session by id. Asking starts a card in the background, and its
 * outcome is written into the same entry that later calls of ask and read look at.
 */
export function createQuestionSession(
  presentation: Presentation,
  recordAnswer: (id: string, question: string, answer: string) => unknown,
  raiseCard = request,
) {
  const entries = new Map<string, { readonly asked: AgentQuestion; now: QuestionState }>();
  const snapshotOf = (
    { id, question, recommendation }: AgentQuestion,
    now: QuestionState,
  ): QuestionSnapshot => ({
    id,
    question,
    recommendation,
    ...now,
  });
  const unanswered = (reason: string): QuestionState => ({ state: 'UNANSWERED', reason });

  // Handles a failing recorder itself, but lets a failure of the card through to the catch in ask.
  async function waitForAnswer({
    id,
    question,
    recommendation,
    options,
    isSecret,
  }: AgentQuestion): Promise<QuestionState> {
    const advice = recommendation
      ? t('main.taskTools.advice', { text: recommendation })
      : t('main.taskTools.questionFallback');
    const reply = await raiseCard({
      ...presentation,
      kind: 'question',
      label: question,
      detail: question,
      reviewText: `${question}\n\n${advice}`,
      qOptions: options,
      qIsSecret: isSecret === true,
      // A secret is for the card alone.
      hearsMessages: isSecret !== true,
    });
    const answer = answerTextOf(reply);
    // An allowed reply with no choice and only blanks in its message also ends here, as 'skipped';
    // a closed card keeps its own reason, such as 'stop'.
    if (!answer) return unanswered(reply.closedReason ?? 'skipped');
    // The state says ANSWERED only after the recorder has finished. If it throws or rejects, the
    // answer is left out of the state too.
    try {
      await recordAnswer(id, question, answer);
      return { state: 'ANSWERED', reason: null, answer };
    } catch {
      return unanswered('answer-not-recorded');
    }
  }

  return {
    /** Answers at once: the agent keeps working, and reads the state later. */
    ask(input: unknown): QuestionSnapshot {
      const asked = checkedQuestion(input);
      const earlier = entries.get(asked.id);
      // Comes before the limits below, so a known question can still be asked about after a stop
      // or in a full session. The same content gets the current state and no second card; another
      // wording under the same id throws.
      if (earlier)
        return hash(earlier.asked) === hash(asked)
          ? snapshotOf(asked, earlier.now)
          : fail('TASK_QUESTION_CHANGED');
      if (entries.size >= SESSION_MAX || presentation.signal?.aborted || presentation.isAlive?.() === false)
        fail('TASK_QUESTION_UNAVAILABLE');
      const entry = { asked, now: { state: 'PENDING', reason: null } as QuestionState };
      // Stored before the card is raised, since waitForAnswer runs synchronously up to its first
      // await and a repeated ask must already find the entry.
      entries.set(asked.id, entry);
      // Not awaited, so ask returns at once. The catch stands before the then, so a card that
      // fails still moves the entry out of PENDING.
      void waitForAnswer(asked)
        .catch(() => unanswered('question-unavailable'))
        .then((now) => Object.assign(entry, { now }));
      return snapshotOf(asked, entry.now);
    },
    // In the order of first asking. Each snapshot is a new object and does not change when its
    // question settles later.
    read: (): QuestionSnapshot[] => [...entries.values()].map(({ asked, now }) => snapshotOf(asked, now)),
  };
}

// In the modes edits and auto the person's message is the task: the workspace writes its plan, never the model.
import { isAbsolute } from 'node:path';
import { countIntentSigns } from '../../../../control-core/words/intent-words.ts';
import { holdsOrder, isOrderIn, onlyAsks } from '../../../../control-core/words/only-asks.ts';
import { enabledRoots } from '../../files/places.ts';
import { cutText } from '../contract/exact-text.ts';
import {
  LONG_TEXT,
  OPERATIONS,
  type TaskAggregate,
  type TaskPlan,
  type TaskSource,
  VERIFICATION_RUNS,
} from '../contract/task-contract.ts';

export { autonomyActive } from '../cards/task-confirmation.ts';

const AUTONOMY = 'AUTONOMY';

export const isAutonomyPlan = (plan: TaskPlan | undefined): boolean =>
  plan?.requirements.some(({ id }) => id === AUTONOMY) === true;

/** "Show me what each supplier cost" */
const TELLS =
  /^(?:show|tell|list|count|sum|calculate|compare|explain|(?:покажи|скажи|подскажи|расскажи|перечисли|посчитай|подсчитай|сравни|объясни)(?:те)?|ցույց (?:տուր|տվեք)|ասա|ասեք|(?:պատմ|թվարկ|հաշվ|համեմատ|բացատր)(?:իր|եք))(?!\p{L})/iu;

/** The person wants words and figures. "Show the sum below the page" begins like that, too, but is carried out in a file. */
export const asksToTell = ({ text }: Pick<TaskSource, 'text'>): boolean =>
  TELLS.test(text.trim()) && !holdsOrder(text);

/** "There is room now." neither asks nor forbids anything: the work that stopped is meant. */
export function goesOn({ text }: TaskSource): boolean {
  const { questionSigns, forbidWords } = countIntentSigns(text);
  return questionSigns + forbidWords === 0;
}

/**
 * Whether the messages may only ask something, and none of the quotations is an order out of them, or out of what is still open. Under a plan of its own the
 * person's word is the plan's card.
 */
export const lacksOrder = (
  task: TaskAggregate | null,
  quotations: readonly string[],
  openOrder: string,
): boolean =>
  isAutonomyPlan(task?.proposal?.plan) &&
  !quotations.some((words) => isOrderIn(openOrder, words)) &&
  task?.sources.every(({ text }) => onlyAsks(text) && !quotations.some((words) => isOrderIn(text, words))) ===
    true;

export function autonomyPlan({ source, projectRef }: { source: TaskSource; projectRef: string }): TaskPlan {
  const text = cutText(source.text.trim() || 'The attachments of the user message.', LONG_TEXT);
  const acceptance = 'The user reviews the result in the chat.';
  return {
    objective: text,
    requirements: [
      { id: AUTONOMY, text, sourceRefs: [source.sourceId], acceptance, checkRefs: [], needsAcceptance: true },
    ],
    scope: {
      operations: OPERATIONS,
      targets: [...new Set([projectRef, ...enabledRoots()])].filter(isAbsolute),
      exclusions: [],
      maxToolCalls: null,
      verificationRuns: VERIFICATION_RUNS,
      maxVerificationRuns: null,
    },
    impact: [],
  };
}

// What the card of a step that the door looked at carries, and what the agent is told of the answer.
import { agent } from '../../core/i18n.ts';
import { unansweredWord } from './permissions.ts';

/** English words for the agent; nothing when it may go on. */
type Word = string | null | undefined;

export interface StepAnswer {
  readonly allow: boolean;
  readonly message?: string;
  readonly closedReason?: string;
  readonly byClass?: boolean;
}

/** An action that the door has looked at. Called after the person's yes, it judges the exact action once more. */
export interface PermissionContinuation {
  (): Word;
  /** The action needs the person for its own sake, in every mode. */
  readonly requiresPermission: boolean;
  /** Proven to change nothing. */
  readonly readOnly?: boolean;
  readonly reviewText?: string;
  holdBeforeCard?(): Word;
  /** A guard's own word for a No on the card that it raised. */
  refusal?(answer: StepAnswer): Word;
}

type Check = PermissionContinuation | null | undefined;

/** The step door stands above the cards, so it is handed in. */
let judgeStep: ((stepFields: never) => Word) | undefined;

export function configure<Fields>(deps: { holdWordForStep(stepFields: Fields): Word }): void {
  judgeStep = deps.holdWordForStep;
}

export function stepCardFields(check: Check, bulkSafe: boolean): { reviewText?: string; bulkSafe?: boolean } {
  if (!check?.reviewText) return {};
  return { reviewText: check.reviewText, bulkSafe: bulkSafe === true && check.requiresPermission !== true };
}

export const isApproved = (check: Check, answer: StepAnswer | undefined, isLive: boolean): boolean =>
  answer?.allow === true && !answer.closedReason && isLive && !(check?.reviewText && answer.message);

/** After a consent. A yes to a whole class is no word on this very step, so it is judged as in the autonomous mode. */
export function approvedWord(check: Check, answer: StepAnswer, stepFields?: object): string | null {
  if (!check) return null;
  if (answer.byClass !== true) return check() ?? null;
  if (!stepFields) return null;
  if (!judgeStep) throw new Error('No step door was handed in');
  return judgeStep(stepFields as never) ?? null;
}

export const refusalWord = (check: Check, answer: StepAnswer | undefined): string | null =>
  (answer?.message && agent('main.perm.userReplied', { words: answer.message })) ||
  (answer && check?.refusal?.(answer)) ||
  unansweredWord(answer);

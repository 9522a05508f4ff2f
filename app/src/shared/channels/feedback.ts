import { invoke } from './contract.ts';
import type { Refusal } from './files.ts';

/** Longer texts are cut: by the bridge before they cross, and by the service again. */
export const FB_TEXT_MAX = 20_000;
export const FEEDBACK_KINDS = ['wish', 'idea', 'bug', 'liked', 'disliked'] as const;
export type FeedbackKind = (typeof FEEDBACK_KINDS)[number];

interface AnswerFeedback {
  readonly rating: 'up' | 'down' | null;
  readonly comment: string;
  readonly answerExcerpt: string;
}

interface FeedbackForm {
  readonly kind: string;
  readonly text: string;
  /** Ids of staged screenshots. */
  readonly shots: readonly string[];
}

/** All that a window learns of a screenshot. */
export interface StagedShot {
  readonly id: string;
  readonly name: string;
  /** A thumbnail, or the empty text. */
  readonly dataUrl: string;
}

type Done<Fields> = ({ readonly ok: true } & Fields) | Refusal;

/** `skipped`: there was nothing to write. `sent`: the account service took the entry too. */
export type FeedbackSaved = Done<{
  readonly skipped?: true;
  readonly path?: string;
  readonly shots?: readonly string[];
  readonly sent?: boolean;
}>;

interface PickedShots {
  readonly ok: boolean;
  readonly error?: string;
  readonly shots: readonly StagedShot[];
}

export const feedbackBridge = {
  saveFeedback: invoke<[entry: AnswerFeedback], FeedbackSaved>('claude:feedback'),
  submitFeedback: invoke<[form: FeedbackForm], FeedbackSaved>('feedback:submit'),
  feedbackPickShots: invoke<[], PickedShots>('feedback:pick-shots', {
    foreign: (t) => ({ ok: false, error: t('main.untrustedWindow'), shots: [] }),
  }),
  feedbackPasteShot: invoke<[], Done<{ readonly shot: StagedShot | null }>>('feedback:paste-shot'),
  feedbackRemoveShot: invoke<[id: string], Done<{ readonly removed: boolean }>>('feedback:remove-shot'),
};

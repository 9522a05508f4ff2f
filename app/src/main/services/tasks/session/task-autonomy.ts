// In the modes edits and auto the person's message is the task: the workspace writes its plan, never the model.
import { isAbsolute } from 'node:path';
import { enabledRoots } from '../../files/places.ts';
import { cutText } from '../contract/exact-text.ts';
import {
  LONG_TEXT,
  OPERATIONS,
  type TaskPlan,
  type TaskSource,
  VERIFICATION_RUNS,
} from '../contract/task-contract.ts';

export { autonomyActive } from '../cards/task-confirmation.ts';

const AUTONOMY = 'AUTONOMY';

export const isAutonomyPlan = (plan: TaskPlan | undefined): boolean =>
  plan?.requirements.some(({ id }) => id === AUTONOMY) === true;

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

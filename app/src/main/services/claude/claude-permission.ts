import { agent } from '../../core/i18n.ts';
import { writeFrame } from './claude-run-io.ts';
import type { ClaudeRun } from './claude-run-state.ts';
import type { Frame } from './claude-types.ts';

/** Every question of the program gets one answer. Until the guards can judge a step, the answer is no. */
export function answerToolQuestion(run: ClaudeRun, question: Frame): void {
  const response = { behavior: 'deny', message: agent('main.control.stepCheckFailed') };
  writeFrame(run, {
    type: 'control_response',
    response: { subtype: 'success', request_id: question.request_id, response },
  });
}

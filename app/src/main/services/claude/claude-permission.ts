import { agent } from '../../core/i18n.ts';
import { PERM_SAFE_TOOLS } from './claude-launch-args.ts';
import { writeFrame } from './claude-run-io.ts';
import type { ClaudeRun } from './claude-run-state.ts';
import type { Frame } from './claude-types.ts';

/**
 * Every question of the program gets one answer. Its own check-list touches no file and is allowed at once (the gate's
 * pattern catches it too); until the guards can judge a step, every other answer is no.
 */
export function answerToolQuestion(run: ClaudeRun, question: Frame): void {
  const { tool_name } = (question.request ?? {}) as Frame;
  const response = PERM_SAFE_TOOLS.has(String(tool_name))
    ? { behavior: 'allow' }
    : { behavior: 'deny', message: agent('main.control.stepCheckFailed') };
  writeFrame(run, {
    type: 'control_response',
    response: { subtype: 'success', request_id: question.request_id, response },
  });
}

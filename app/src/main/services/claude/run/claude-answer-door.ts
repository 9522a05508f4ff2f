import { attempt } from '../../../core/attempt.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { withoutAsides } from '../../chats/turn-words.ts';
import { answerChat, answerEvidence } from '../../engines/answer-evidence.ts';
import { promisesAnswer } from '../../engines/promised-answer.ts';
import { buildUserFrame, contentOf } from '../launch/claude-user-frame.ts';
import { wordsOf } from './claude-retry.ts';
import { send, writeFrame } from './claude-run-io.ts';
import { type ClaudeRun, isOver } from './claude-run-state.ts';

/**
 * Before a step: words that answer a message which joined the turn, or a held answer that the step corrects, are no mere
 * remark. The agent won't repeat them at the end, so they stay in sight. It has given its whole answer when it goes back to the
 * command that the message came into.
 */
export function keepEarlyAnswer(run: ClaudeRun, callArgs: string | undefined): void {
  const isHeld = run.judgedTo > (run.stepsAt.at(-1) ?? 0);
  if (callArgs === run.goingOn) run.goingOn = undefined;
  if (!isHeld && !run.answersJoined) return;
  run.answersJoined &&= Boolean(run.goingOn) || promisesAnswer(run.shown.slice(run.stepsAt.at(-1)));
  run.answersAt.push(run.shown.length);
  send(run, { type: 'phase', phase: 'answered' });
}

/** What nobody has judged yet, without the remarks between steps: "I delete the old files" only announces one. */
function unjudged({ shown, judgedTo, stepsAt, answersAt }: ClaudeRun): string {
  const since = (places: readonly number[]) => places.map((at) => at - judgedTo).filter((at) => at > 0);
  return withoutAsides(shown.slice(judgedTo), since(stepsAt), since(answersAt));
}

/**
 * The answer door judges the answer, and then what corrects it or answers a later message. True when the agent got its
 * word and writes on. A failing door changes nothing.
 */
export function askDoor(run: ClaudeRun): boolean {
  const text = unjudged(run);
  if (!text) return false;
  run.judgedTo = run.shown.length;
  let handed = false;
  attempt('[claude] the answer door failed on a shown answer', () =>
    run.core.ports.holdWordForAnswer({
      providerId: 'claude',
      requestId: run.takenUp ?? run.id,
      text,
      userText: wordsOf(run.payload),
      secretInSource: redactSecrets(run.said) !== run.said,
      ...answerChat('claude', run.payload.opts.chatId),
      ...answerEvidence(run.steps, run.readMap, run.task),
      instanceId: run.iid,
      noteToHuman: (text) => send(run, { type: 'note', text, aside: true }),
      handToAgent(word) {
        handed = !isOver(run) && writeFrame(run, buildUserFrame(contentOf([word])));
        return handed;
      },
    }),
  );
  return handed;
}

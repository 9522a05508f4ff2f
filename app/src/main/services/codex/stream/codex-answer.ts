import { answerEvidence } from '../../engines/answer-evidence.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import type { CodexCore } from '../codex-core.ts';
import { type CodexTurn, send } from '../turn/codex-turn.ts';

/** Hands a word of the doors to the agent of a running turn; the person doesn't see it, and it never starts a turn. */
export async function doorWordToCodex(
  { wire }: CodexCore,
  turn: CodexTurn,
  word: string | null | undefined,
): Promise<boolean> {
  if (!word || turn.finished || turn.stopAsked || !turn.turnId) return false;
  const { threadId, turnId } = turn;
  const input = [{ type: 'text', text: word }];
  return wire.rpcSend('turn/steer', { threadId, input, expectedTurnId: turnId }).then(
    () => true,
    () => false,
  );
}

/** Gives the turn's answer to its judge. */
export const answerWordToCodex =
  (core: CodexCore) =>
  (turn: CodexTurn, text: string, secretInSource: boolean): unknown =>
    core.ports.holdWordForAnswer({
      providerId: turn.ag,
      requestId: turn.ourId,
      text,
      userText: turn.userText,
      secretInSource,
      ...answerEvidence(stepsOf(turn), readMapOf(turn), turn.task),
      nextMessageReplaces: true,
      styleWindow: turn.instanceId,
      noteToHuman: (line) => send(turn, { type: 'note', text: line, aside: true }),
      handToAgent: (word) => doorWordToCodex(core, turn, word),
    });

import { answerChat, answerEvidence } from '../../engines/answer-evidence.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import type { CodexCore } from '../codex-core.ts';
import { type CallTurn, type CodexTurn, isStopWanted, send } from '../turn/codex-turn.ts';

/** Hands a word of the doors to the agent of a running turn; the person doesn't see it, and it never starts a turn. */
export async function doorWordToCodex(
  { wire }: CodexCore,
  turn: (CallTurn & Partial<Pick<CodexTurn, 'stopAsked'>>) | undefined,
  word: string | null | undefined,
): Promise<boolean> {
  if (!word || !turn?.turnId || turn.finished || turn.stopAsked) return false;
  const { threadId, turnId } = turn;
  const input = [{ type: 'text', text: word }];
  return wire.rpcSend('turn/steer', { threadId, input, expectedTurnId: turnId }).then(
    () => true,
    () => false,
  );
}

/** The server takes a word only for an instant after the answer. What it doesn't take then waits for the turn's end. */
function holdAnswer(core: CodexCore, turn: CodexTurn, word: string): Promise<boolean> | false {
  if (turn.finished || isStopWanted(turn)) return false;
  turn.held?.told(false);
  return new Promise((told) => {
    turn.held = { word, told, isHeard: false };
    void doorWordToCodex(core, turn, word).then((wentOut) => wentOut && told(true));
  });
}

/** Gives the turn's answer to its judge. */
export const answerWordToCodex =
  (core: CodexCore) =>
  (turn: CodexTurn, text: string, secretInSource: boolean): unknown =>
    core.ports.holdWordForAnswer({
      providerId: turn.ag,
      requestId: turn.takenUp ?? turn.ourId,
      text,
      userText: turn.userText,
      secretInSource,
      ...answerChat(turn.ag, turn.rec.chatId),
      ...answerEvidence(stepsOf(turn), readMapOf(turn), turn.task),
      nextMessageReplaces: true,
      instanceId: turn.instanceId,
      noteToHuman: (line) => send(turn, { type: 'note', text: line, aside: true }),
      handToAgent: (word) => holdAnswer(core, turn, word),
    });

import { dropOldest } from '../../../core/drop-oldest.ts';
import { answerChat, answerEvidence } from '../../engines/answer-evidence.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import type { CodexCore } from '../codex-core.ts';
import { TOMBSTONE_CAP } from '../turn/codex-registry.ts';
import { type CallTurn, type CodexTurn, send } from '../turn/codex-turn.ts';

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

/** The text of a thread's next turn, behind the word that its last one no longer heard. A command must stay as it is. */
export function behindLateWord({ lateWords }: CodexCore, threadId: string, prompt: string): string {
  const word = lateWords.get(threadId);
  if (!word || prompt.startsWith('/')) return prompt;
  lateWords.delete(threadId);
  return `${word}\n\n${prompt}`;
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
      styleWindow: turn.instanceId,
      noteToHuman: (line) => send(turn, { type: 'note', text: line, aside: true }),
      markUnheard(isUnheard) {
        turn.isFalseUnheard = isUnheard;
      },
      handToAgent: (word) => doorWordToCodex(core, turn, word),
      keepForNextTurn: (word) => dropOldest(core.lateWords.set(turn.threadId, word), TOMBSTONE_CAP),
    });

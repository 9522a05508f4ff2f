import type { ClaudeStreamData } from '../../shared/claude-stream.ts';
import { applyCompaction } from '../feed/compaction-line.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { appendFeedStep, closeFeedStep } from '../feed/fold.ts';
import { idleLiveAction, thinkingLiveAction, writingLiveAction } from '../feed/live-phase.ts';
import { isCompaction, pending } from '../state/turns.ts';
import { endClaudeCompaction } from './claude-compaction.ts';
import { endClaudeTurn } from './claude-end.ts';
import { closeAnswerSegment } from './segments.ts';
import { renderSubAgentStatus } from './sub-agent-line.ts';
import { applySubWait } from './sub-wait.ts';
import { pinToBottom } from './turn-place.ts';
import { typeAnswer } from './type-answer.ts';
import { appendWorkNote } from './work-notes.ts';

/** Draws an event into the bubble of the turn that it names, whichever chat the window shows. */
export function receiveClaude(data: ClaudeStreamData): void {
  if (data.type === 'subagent') renderSubAgentStatus(data);
  const turn = pending.get(data.id);
  if (!turn) return;
  if (isCompaction(turn)) endClaudeCompaction(turn, data);
  else {
    turn.live.lastBeat = Date.now();
    (DRAW[data.type] as ((turn: FeedTurn, data: ClaudeStreamData) => void) | undefined)?.(turn, data);
  }
}

type Events = { readonly [E in ClaudeStreamData as E['type']]: E };

const DRAW: { readonly [Type in keyof Events]?: (turn: FeedTurn, data: Events[Type]) => void } = {
  delta: (turn, { text }) => addAnswerText(turn, text),
  think: (turn) => thinkingLiveAction(turn),
  tool: (turn, data) => {
    closeAnswerSegment(turn);
    turn.steps.set(data.toolId, appendFeedStep(turn, data));
    turn.live.openTools += 1;
  },
  tool_done: (turn, data) => {
    if (closeFeedStep(turn, data) && turn.live.openTools === 0) idleLiveAction(turn);
  },
  note: (turn, { text }) => pinToBottom(turn, () => void appendWorkNote(turn, text)),
  subwait: applySubWait,
  compaction: (turn, { phase }) => applyCompaction(turn, phase),
  done: endClaudeTurn,
  error: endClaudeTurn,
};

/** A new piece of the answer: it belongs to what was written since the last action. */
export function addAnswerText(turn: FeedTurn, text: string): void {
  turn.raw = (turn.raw ?? '') + text;
  if (turn.hadTool) turn.finalRaw += text;
  else turn.preRaw += text;
  turn.liveRaw = turn.hadTool ? turn.finalRaw : turn.preRaw;
  turn.gotAnswer = true;
  writingLiveAction(turn);
  typeAnswer(turn);
}

/*
 * Routes each Claude stream event by its id to the turn waiting in `pending`. Without one the
 * event goes to `noteRefusedTurn`, a compaction goes to `endClaudeCompaction`, and a normal turn
 * is drawn through a table keyed by event type. News of helpers and limits is handled before that
 * lookup, so it is taken in even when no turn stands.
 */
import type { ClaudeStreamData } from '../../shared/claude-stream.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { thinkingLiveAction } from '../feed/live-phase.ts';
import { updateClaudeLimitBanner } from '../limits/claude-limit-banner.ts';
import { isCompaction, pending } from '../state/turns.ts';
import { endClaudeCompaction } from './claude-compaction.ts';
import { endClaudeTurn } from './claude-end.ts';
import {
  addAnswerText,
  dropAnswerEnd,
  endStep,
  noteRefusedTurn,
  openStep,
  showNote,
  showPicture,
  showPlan,
} from './draw-turn.ts';
import { applyContextCompaction } from './engine-compaction.ts';
import { placeJoined } from './joined-message.ts';
import { followSubAgents } from './sub-agent-line.ts';
import { applySubWait } from './sub-wait.ts';

/** Draws an event into the bubble of the turn that it names, whichever chat the window shows. */
export function receiveClaude(data: ClaudeStreamData): void {
  followSubAgents(data);
  if (data.type === 'ratelimit') void updateClaudeLimitBanner(data.info);
  const turn = pending.get(data.id);
  if (!turn) noteRefusedTurn(data);
  else if (isCompaction(turn)) endClaudeCompaction(turn, data);
  else {
    // Stamped ahead of the drawing, also for types that draw nothing.
    turn.live.lastBeat = Date.now();
    drawClaude(turn, data);
  }
}

/**
 * A type with no entry in `DRAW`, such as `ratelimit`, draws nothing. The cast is there because
 * the compiler cannot pair the handler with the event whose type picked it.
 */
export const drawClaude = (turn: FeedTurn, data: ClaudeStreamData): void =>
  (DRAW[data.type] as ((turn: FeedTurn, data: ClaudeStreamData) => void) | undefined)?.(turn, data);

type Events = { readonly [E in ClaudeStreamData as E['type']]: E };

const DRAW: { readonly [Type in keyof Events]?: (turn: FeedTurn, data: Events[Type]) => void } = {
  delta: (turn, { text }) => addAnswerText(turn, text),
  redraft: (turn, { length }) => dropAnswerEnd(turn, length),
  joined: (turn, { qid, late }) => placeJoined('claude', turn, qid, late),
  think: (turn) => thinkingLiveAction(turn),
  tool: openStep,
  tool_done: endStep,
  todo: showPlan,
  note: showNote,
  media: showPicture,
  subwait: applySubWait,
  compaction: applyContextCompaction,
  done: endClaudeTurn,
  error: endClaudeTurn,
};

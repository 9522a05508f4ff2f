import {
  type ClaudeStreamData,
  type CodexStreamData,
  STOP_MARK,
  type TurnEvent,
  type TurnEvents,
} from '../../shared/turn-events.ts';
import { growMd } from '../base/set-md.ts';
import { reportTurnUsage } from '../composer/ring/feed-ring.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { setLivePhase, thinkingLiveAction, writingLiveAction } from '../feed/live-phase.ts';
import { putOffChanges } from '../feed/settle-steps.ts';
import { markNextAnswer } from '../feed/work-log.ts';
import { updateClaudeLimitBanner } from '../limits/claude-limit-banner.ts';
import { recordUsageFromPending } from '../limits/usage-rows.ts';
import { codexPending, isCompaction, pending } from '../state/turns.ts';
import { endClaudeCompaction } from './claude-compaction.ts';
import { endClaudeTurn } from './claude-end.ts';
import { endCodexTurn, noteThread } from './codex-end.ts';
import {
  addAnswerText,
  dropAnswerEnd,
  endStep,
  noteRefusedTurn,
  openStep,
  showNote,
  showPicture,
  showPlan,
  showSound,
} from './draw-turn.ts';
import { applyContextCompaction } from './engine-compaction.ts';
import { placeJoined } from './joined-message.ts';
import { keepShown, keepShownSoon } from './keep-shown.ts';
import { closeAnswerSegment } from './segments.ts';
import { followSubAgents } from './sub-agent-line.ts';
import { applySubWait } from './sub-wait.ts';
import { pinToBottom } from './turn-place.ts';

/** The connection that was lost works again. */
const PROVES_CONNECTION: ReadonlySet<string> = new Set(['delta', 'answer', 'think', 'tool', 'tool_done']);

/** A model by key tells of a stop in the answer itself. */
const STOP_ANSWER = `\n\n${STOP_MARK}`;

/** Draws an event of any agent into the bubble of the turn that it names, whichever chat the window shows. */
export function receiveTurnEvent(data: ClaudeStreamData | CodexStreamData): void {
  // What became of a message sent into the turn is told by the queue.
  if (!('id' in data)) return;
  followSubAgents(data);
  if (data.type === 'ratelimit') void updateClaudeLimitBanner(data.info);
  const known = pending.get(data.id) ?? codexPending.get(data.id);
  if (known && isCompaction(known)) {
    endClaudeCompaction(known, data as ClaudeStreamData);
    return;
  }
  const turn: FeedTurn | undefined = known;
  // A turn that has ended is only typed to its end: an `error` may be followed by a `done`.
  if (!turn || turn._afterType) {
    noteRefusedTurn(data);
    return;
  }
  if (turn._reconnecting && PROVES_CONNECTION.has(data.type)) {
    turn._reconnecting = false;
    setLivePhase(turn);
  }
  turn.live.lastBeat = performance.now();
  drawTurnEvent(turn, data);
  if (!codexPending.has(data.id) || turn.agent === 'codex') return;
  // After a crash in the next moment its model would take the step again.
  if (data.type === 'tool' || data.type === 'tool_done') keepShown(data.id, turn);
  else keepShownSoon(data.id, turn);
}

export const drawTurnEvent = (turn: FeedTurn, data: TurnEvent): void =>
  (DRAW[data.type] as ((turn: FeedTurn, data: TurnEvent) => void) | undefined)?.(turn, data);

const DRAW: { readonly [Type in keyof TurnEvents]?: (turn: FeedTurn, data: TurnEvents[Type]) => void } = {
  delta: (turn, { text }) => addAnswerText(turn, text),
  redraft: (turn, { length }) => dropAnswerEnd(turn, length),
  joined(turn, { id, qid, late }) {
    putOffChanges(turn.steps);
    placeJoined(pending.has(id) ? 'claude' : 'codex', turn, qid, late);
  },
  think: (turn, { text }) => thinkingLiveAction(turn, text),
  tool: openStep,
  tool_done: endStep,
  undone(turn, { files, missing = [] }) {
    turn.undone = files;
    turn.missing = missing;
  },
  todo: showPlan,
  note: showNote,
  media: showPicture,
  compaction: applyContextCompaction,
  phase(turn, { phase }) {
    if (phase === 'writing') return beginMessage(turn);
    if (phase === 'answered') return pinToBottom(turn, () => closeAnswerSegment(turn, true));
    if (phase === 'next') return beginNextAnswer(turn);
    turn._reconnecting = true;
    setLivePhase(turn);
  },
  done: endTurnOfAgent,
  error: endTurnOfAgent,

  // Of Claude alone.
  subwait: applySubWait,

  // Of Codex alone.
  thread: noteThread,
  usage: noteUsage,

  // Of the models by key.
  answer(turn, { text }) {
    if (text === STOP_ANSWER) turn.interrupted = true;
    else addAnswerText(turn, text);
  },
  sources(turn, { list }) {
    turn.sources = list;
    const shown = turn.liveRaw.slice(0, turn._typed);
    if (shown) pinToBottom(turn, () => growMd(turn.answerEl, shown, list));
  },
  audio: showSound,
  billing: recordUsageFromPending,
};

function endTurnOfAgent(turn: FeedTurn, data: TurnEvents['done'] | TurnEvents['error']): void {
  if (pending.has(data.id)) endClaudeTurn(turn, data as Parameters<typeof endClaudeTurn>[1]);
  else endCodexTurn(turn, data as Parameters<typeof endCodexTurn>[1]);
}

/** The chat keeps the last message of a Codex turn as its answer: those before it go into the feed. */
function beginMessage(turn: FeedTurn): void {
  if (turn.agent === 'codex' && turn.liveRaw.trim()) pinToBottom(turn, () => closeAnswerSegment(turn));
  turn._messageFrom = turn.raw?.length ?? 0;
  writingLiveAction(turn);
}

function beginNextAnswer(turn: FeedTurn): void {
  pinToBottom(turn, () => closeAnswerSegment(turn));
  markNextAnswer(turn);
}

/** Exact figures of the engine: for the usage row, and for the ring that shows how full its memory is. */
function noteUsage(turn: FeedTurn, { usage }: TurnEvents['usage']): void {
  turn.lastUsage = usage.input_tokens;
  Object.assign(turn.usageMeta, {
    outTokens: usage.output_tokens,
    cacheTokens: usage.cached_input_tokens,
    bill: usage.bill,
  });
  const { context_tokens: used, window = 0, model } = usage;
  const overflow = window > 0 && used > window;
  turn.ctxOverflow = overflow;
  reportTurnUsage(turn, { used, window, model, ...(overflow && { overflow }) });
}

import { STOP_MARK } from '../../shared/claude-stream.ts';
import type { CodexStreamData } from '../../shared/codex-stream.ts';
import { growMd } from '../base/set-md.ts';
import { reportTurnUsage } from '../composer/ring/feed-ring.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { setLivePhase, thinkingLiveAction, writingLiveAction } from '../feed/live-phase.ts';
import { recordUsageFromPending } from '../limits/usage-rows.ts';
import { codexPending, isCompaction } from '../state/turns.ts';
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
import { keepShownSoon } from './keep-shown.ts';
import { closeAnswerSegment } from './segments.ts';
import { followSubAgents } from './sub-agent-line.ts';
import { pinToBottom } from './turn-place.ts';

type Events = { readonly [E in Extract<CodexStreamData, { id: string }> as E['type']]: E };

/** The connection that was lost works again. */
const PROVES_CONNECTION: ReadonlySet<string> = new Set(['delta', 'answer', 'think', 'tool', 'tool_done']);

/** A model by key tells of a stop in the answer itself. */
const STOP_ANSWER = `\n\n${STOP_MARK}`;

/** Draws an event of any agent but Claude into the bubble of the turn that it names. */
export function receiveCodex(data: CodexStreamData): void {
  // What became of a message sent into the turn is told by the queue.
  if (!('id' in data)) return;
  followSubAgents(data);
  const turn: FeedTurn | undefined = liveTurn(data.id);
  if (!turn) {
    noteRefusedTurn(data);
    return;
  }
  if (turn._reconnecting && PROVES_CONNECTION.has(data.type)) {
    turn._reconnecting = false;
    setLivePhase(turn);
  }
  turn.live.lastBeat = Date.now();
  drawCodex(turn, data);
  if (turn.agent !== 'codex') keepShownSoon(data.id, turn);
}

export const drawCodex = (turn: FeedTurn, data: Events[keyof Events]): void =>
  (DRAW[data.type] as ((turn: FeedTurn, data: CodexStreamData) => void) | undefined)?.(turn, data);

/** A turn that has ended is only typed to its end: an `error` may be followed by a `done`. */
function liveTurn(id: string): FeedTurn | undefined {
  const turn = codexPending.get(id);
  if (!turn || isCompaction(turn)) return undefined;
  return (turn as FeedTurn)._afterType ? undefined : turn;
}

const DRAW: { readonly [Type in keyof Events]?: (turn: FeedTurn, data: Events[Type]) => void } = {
  thread: noteThread,
  delta: (turn, { text }) => addAnswerText(turn, text),
  redraft: (turn, { length }) => dropAnswerEnd(turn, length),
  joined: (turn, { qid, late }) => placeJoined('codex', turn, qid, late),
  answer(turn, { text }) {
    if (text === STOP_ANSWER) turn.interrupted = true;
    else addAnswerText(turn, text);
  },
  think: (turn, { text }) => thinkingLiveAction(turn, text),
  phase(turn, { phase }) {
    if (phase === 'writing') return beginMessage(turn);
    turn._reconnecting = true;
    setLivePhase(turn);
  },
  tool: openStep,
  tool_done: endStep,
  todo: showPlan,
  note: showNote,
  media: showPicture,
  audio: showSound,
  sources(turn, { list }) {
    turn.sources = list;
    const shown = turn.liveRaw.slice(0, turn._typed);
    if (shown) pinToBottom(turn, () => growMd(turn.answerEl, shown, list));
  },
  usage: noteUsage,
  compaction: applyContextCompaction,
  billing: recordUsageFromPending,
  done: endCodexTurn,
  error: endCodexTurn,
};

/** The chat keeps the last message of a Codex turn as its answer: those before it go into the feed. */
function beginMessage(turn: FeedTurn): void {
  if (turn.agent === 'codex' && turn.liveRaw.trim()) pinToBottom(turn, () => closeAnswerSegment(turn));
  turn._messageFrom = turn.raw?.length ?? 0;
  writingLiveAction(turn);
}

/** Exact figures of the engine: for the usage row, and for the ring that shows how full its memory is. */
function noteUsage(turn: FeedTurn, { usage }: Events['usage']): void {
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

/*
 * Finishes a Claude turn when its stream reports done or error. The outcome is sorted into
 * stopped, failed or answered, and endTurn receives it with three callbacks: one passes the answer
 * on, one frees the window and records the usage, one forgets the turn and redraws the tabs. The
 * event's id ties these together: it is the key in the pending turns and decides whether the
 * window still belongs to this turn.
 */
import { type ClaudeStreamData, STOP_MARK, type TurnUsage } from '../../shared/turn-events.ts';
import { t } from '../base/i18n.ts';
import { reportTurnUsage } from '../composer/ring/feed-ring.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { recordUsage, specialists } from '../limits/usage-rows.ts';
import { setClaudeBusy } from '../send/busy.ts';
import { pending } from '../state/turns.ts';
import { claudeInstances } from '../state/windows.ts';
import { colOfInstance, groupOf } from '../windows/lookups.ts';
import { renderTabs } from '../windows/tabs.ts';
import { endTurn, mirrorAnswer } from './end-turn.ts';

type Terminal = Extract<ClaudeStreamData, { type: 'done' | 'error' }>;

const isStop = (data: Terminal) => data.type === 'done' && (data.interrupted || data.text === STOP_MARK);

export function endClaudeTurn(turn: FeedTurn, data: Terminal): void {
  const stopped = isStop(data) === true;
  // Text that arrives only with the end fills a turn that has collected none. A stopped turn is
  // left out, or STOP_MARK would become its answer.
  if (data.type === 'done' && !stopped && !turn.raw && data.text) {
    turn.raw = data.text;
    turn.liveRaw = data.text;
    if (turn.hadTool) turn.finalRaw = data.text;
    else turn.preRaw = data.text;
  }
  const sid = data.type === 'done' ? data.sessionId : undefined;
  endTurn(turn, {
    agent: 'claude',
    stopped,
    steer: data.type === 'done' && !!data.steer,
    ...(data.type === 'error' && { failure: data }),
    emptyText: t('answer.empty'),
    note: ({ text, extras }) =>
      mirrorAnswer('claude', turn, data.id, { text, extras: { ...extras, ...(sid && { sid }) } }),
    free() {
      freeWindow(turn, data);
      recordClaudeUsage(turn, data);
    },
    close() {
      pending.delete(data.id);
      renderTabs(groupOf(colOfInstance(turn.instanceId)));
    },
  });
}

/** Only the end of the window's present turn sets it free. */
function freeWindow(turn: FeedTurn, data: Terminal): void {
  // The session id goes to the chat before the check of the current turn, so a late end still
  // stores it. The window takes it over only while it shows that same chat.
  const inst = claudeInstances.get(turn.instanceId);
  if (data.type === 'done' && data.sessionId && turn.chat) {
    turn.chat.sessionId = data.sessionId;
    turn.chat.forkPending = false;
    if (inst?.chat === turn.chat) inst.session = data.sessionId;
  }
  if (inst?.currentId !== data.id) return;
  setClaudeBusy(turn.instanceId, false);
  if (data.type === 'done' && data.usage) reportTurnUsage(turn, data.usage);
}

/**
 * A turn with neither reported usage nor an answer leaves no row. An answer without a report is
 * recorded with empty counts and the model known from the turn.
 */
function recordClaudeUsage({ usageMeta, gotAnswer }: FeedTurn, data: Terminal): void {
  const reported = data.type === 'done' ? data.usage : undefined;
  if (!reported && !gotAnswer) return;
  const row = {
    engine: 'claude',
    model: reported?.model || usageMeta.model || '',
    type: 'chat',
    route: 'chat',
    ...specialists(),
    usage: reported ? countsOf(reported) : {},
    ...(reported && { claudeCliCost: reported.cost }),
  } as const;
  void recordUsage(row, data.id);
}

const countsOf = ({ inputTokens, outputTokens, cacheRead, cacheCreation }: TurnUsage) => ({
  inputTokens,
  outputTokens,
  cacheRead,
  cacheCreation,
});

import { stripMemoryMarkers } from '../../shared/memory-marker.ts';
import { keepAnswer } from '../chats/running-turns.ts';
import { workBeforeCut } from '../feed/turn-report.ts';
import { collectWorkLog, type WorkLog } from '../feed/work-log.ts';
import { codexPending, isCompaction } from '../state/turns.ts';
import type { LiveTurn } from './live-turn.ts';

const KEEP_MS = 1500;

// The window itself writes the answers of the models by key and of GPT, at their end: until then it keeps what it shows.

export function keepShownSoon(id: string, turn: LiveTurn): void {
  turn._keepTimer ??= window.setTimeout(() => {
    turn._keepTimer = undefined;
    keepShown(id, turn);
  }, KEEP_MS);
}

export function keepShown(id: string, turn: LiveTurn): void {
  const text = stripMemoryMarkers([...(turn.said ?? []), turn.raw].filter(Boolean).join('\n\n'));
  const work = workSoFar(turn, text);
  // Once the turn has ended the chat holds the answer.
  if (codexPending.get(id) !== turn || turn._afterType || !(text || work)) return;
  keepAnswer(id, { text, ...(work && { work }), ...workBeforeCut(turn) });
}

/** The turn's feed, as if it ended here. */
function workSoFar(turn: LiveTurn, text: string): WorkLog | null {
  const log = collectWorkLog(turn, true);
  const last = stripMemoryMarkers(turn.hadTool ? turn.finalRaw : (turn.raw ?? ''));
  const from = text.length - last.length;
  if (!log || from <= 0) return log;
  // Where a step was the end, the last words before it stay in sight.
  const seen = last.trim() ? -1 : log.items.findLastIndex(({ k, s }) => k === 'note' && !s);
  return { ...log, from, items: log.items.map((item, at) => (at === seen ? { ...item, l: 1 } : item)) };
}

/** The page goes: what came last is kept, too. */
export function keepAllShown(): void {
  for (const [id, turn] of codexPending)
    if (!isCompaction(turn) && turn.agent !== 'codex') keepShown(id, turn);
}

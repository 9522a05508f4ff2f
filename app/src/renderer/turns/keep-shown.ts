import { doneBefore } from '../../shared/cut-mark.ts';
import { t } from '../base/i18n.ts';
import { keepWords } from '../chats/running-turns.ts';
import { doneIn } from '../feed/turn-report.ts';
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

function keepShown(id: string, turn: LiveTurn): void {
  const done = doneBefore({ cut: 'died', done: doneIn(turn) }, t);
  const words = [...(turn.said ?? []), turn.raw, done].filter(Boolean).join('\n\n');
  // Once the turn has ended the chat holds the answer.
  if (codexPending.get(id) === turn && !turn._afterType && words) keepWords(id, words);
}

/** The page goes: what came last is kept, too. */
export function keepAllShown(): void {
  for (const [id, turn] of codexPending)
    if (!isCompaction(turn) && turn.agent !== 'codex') keepShown(id, turn);
}

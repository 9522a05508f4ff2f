import type { OutboxEvent } from '../../shared/outbox-events.ts';
import { pendingOf } from '../state/turns.ts';

// The main process writes the answer's line, the window knows the work and the time that belong to it. They can be
// added only once the line is there, and either side may be first.
const waiting = new Map<string, () => void>();
const saved = new Set<string>();

export function saveWithAnswer(appTurnId: string, save: () => void): void {
  if (saved.delete(appTurnId)) save();
  else waiting.set(appTurnId, save);
}

/** The line of this answer was there before its turn was drawn. */
export const noteSavedBefore = (appTurnId: string): void => void saved.add(appTurnId);

export function noteAnswerSaved(event: OutboxEvent): void {
  if (event.kind !== 'answerSaved') return;
  const save = waiting.get(event.appTurnId);
  waiting.delete(event.appTurnId);
  if (save) save();
  else if (pendingOf(event.agent).has(event.appTurnId)) saved.add(event.appTurnId);
}

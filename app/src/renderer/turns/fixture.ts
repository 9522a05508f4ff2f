/*
 * Sets up a page with one Claude window in the middle of a turn and returns a function that sends
 * events through the real receiver. The receiver looks the turn up in pending, so the id there,
 * the window's currentId and the id put on each event must all be 'turn'.
 */
import type { ClaudeStreamData } from '../../shared/turn-events.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { startLivePhase } from '../feed/live-phase.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { pending } from '../state/turns.ts';
import { cInst, claudeInstances } from '../state/windows.ts';
import { newTurn } from '../windows/new-turn.ts';
import { receiveTurnEvent } from './receiver.ts';
import { startThinking } from './timer-line.ts';

/**
 * The conditional goes through the union member by member; a plain Omit would keep only the fields
 * that all events share.
 */
type Event = ClaudeStreamData extends infer E ? (E extends unknown ? Omit<E, 'id'> : never) : never;

/** A page with one Claude window that runs the turn "turn". For tests. */
export function runTurn(): { turn: FeedTurn; feed: HTMLElement; event: (data: Event) => void } {
  localStorage.setItem('ui:lang', 'en');
  document.body.innerHTML =
    '<div class="agent-col" data-agent="claude" data-instance-id="claude-1"><div class="agent-history"></div></div>';
  const feed = document.querySelector('.agent-history') as HTMLElement;
  playCalls({ startThinking, startLivePhase });
  // Both maps belong to their modules and outlive a test.
  pending.clear();
  claudeInstances.clear();
  const chat = { id: 'chat', title: 'Chat', messages: [], updatedAt: 0 };
  Object.assign(cInst('claude-1'), { chat, busy: true, currentId: 'turn' });
  const turn: FeedTurn = newTurn(feed, 'claude-1', chat);
  pending.set('turn', turn);
  return { turn, feed, event: (data) => receiveTurnEvent({ id: 'turn', ...data } as ClaudeStreamData) };
}

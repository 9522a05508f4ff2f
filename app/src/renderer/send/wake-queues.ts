import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { sundrel } from '../base/sundrel.ts';
import { knownInst } from '../state/windows.ts';
import { openWindowsOf } from '../windows/lookups.ts';

/** What held messages back may be gone: the queues of the agent's windows look again. */
export function wakeQueues(agent: OutboxAgent): void {
  for (const { dataset } of openWindowsOf(agent)) {
    const chat = knownInst(agent, dataset.instanceId ?? '')?.chat;
    if (chat) sundrel().outboxKick(agent, chat.id);
  }
}

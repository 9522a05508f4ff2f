import { sundrel } from '../base/sundrel.ts';
import { offer } from '../state/calls/index.ts';
import { handleOutboxEvent, outboxAttachChat } from './queue-events.ts';
import { removeRouteSuggest } from './route-chip.ts';
import { maybeSuggestThenSend } from './route-suggest.ts';
import { wakeQueues } from './wake-queues.ts';
import './send.css';

/** From here on the window hears what becomes of its messages. */
export function startSend(): void {
  offer({ maybeSuggestThenSend, removeRouteSuggest, outboxAttachChat });
  sundrel().onOutboxEvent(handleOutboxEvent);
  // A Codex message waits for the account it was written under.
  sundrel().onConnectionsChanged(() => wakeQueues('codex'));
}

import type { AttachAnswer } from '../../shared/channels/outbox.ts';
import type { NumberedOutboxEvent, OutboxAgent, OutboxEvent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { type ClaudeInst, type CodexInst, knownInst } from '../state/windows.ts';
import { colOfInstance, feedOf, openWindowsOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { noteDamage } from './damage-note.ts';
import { tellMessageEnd } from './message-end.ts';
import { applyRecState } from './queue-row.ts';
import { mirrorDroppedQuestion, mirrorSavedAnswer, mirrorSavedQuestion } from './saved-lines.ts';
import { modeNowOf } from './submit.ts';
import { noteEmptyTurn, startTurnDisplay } from './turn-display.ts';

type Attached =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: 'column-hidden' | 'no-chat' | 'attach-failed' };

const ATTACH_RETRY_MS = 1200;

/** The last event or snapshot that this page applied. */
let outboxRev = 0;
/** The number of the last event about each message. */
const toldAt = new Map<string, number>();

const HANDLERS: { [Kind in OutboxEvent['kind']]: (event: Extract<OutboxEvent, { kind: Kind }>) => void } = {
  state({ rec }) {
    toldAt.set(rec.qid, outboxRev);
    applyRecState(rec);
    tellMessageEnd(rec);
  },
  turnStarted: startTurnDisplay,
  saved: mirrorSavedQuestion,
  dropped: mirrorDroppedQuestion,
  answerSaved: mirrorSavedAnswer,
  turnEmpty: noteEmptyTurn,
  // The window draws it with its turn.
  replied() {},
};

export function handleOutboxEvent(event: NumberedOutboxEvent): void {
  const isGap = outboxRev !== 0 && event.rev !== outboxRev + 1 && event.rev !== outboxRev;
  outboxRev = Math.max(outboxRev, event.rev);
  if (isGap) attachAll();
  (HANDLERS[event.kind] as ((event: OutboxEvent) => void) | undefined)?.(event);
}

/** A snapshot brings back whatever the lost events told. */
function attachAll(): void {
  for (const agent of ['claude', 'codex'] as const) {
    for (const col of openWindowsOf(agent)) void outboxAttachChat(agent, col.dataset.instanceId ?? '');
  }
}

/** Subscribes a window to the queue of the chat it shows, and draws what waits there. */
export async function outboxAttachChat(agent: OutboxAgent, instanceId: string): Promise<Attached> {
  const col = colOfInstance(instanceId);
  if (!col || col.classList.contains('is-closed')) return { ok: false, reason: 'column-hidden' };
  const inst = knownInst(agent, instanceId);
  if (!inst?.chat?.id) return { ok: false, reason: 'no-chat' };

  const answer = await attach(agent, inst.chat.id, instanceId);
  if (!answer.ok) {
    noteFailure(agent, instanceId, inst, col);
    return { ok: false, reason: 'attach-failed' };
  }
  inst.attachFailNoted = false;
  outboxRev = Math.max(outboxRev, answer.rev);
  // An event may overtake the snapshot, which would then ask again what is settled.
  for (const rec of answer.records) if ((toldAt.get(rec.qid) ?? 0) <= answer.rev) applyRecState(rec);
  const feed = feedOf(col);
  if (answer.damaged && feed) noteDamage(feed);
  return { ok: true };
}

async function attach(agent: OutboxAgent, chatId: string, instanceId: string): Promise<AttachAnswer> {
  try {
    return await sundrel().outboxAttach(agent, chatId, instanceId, modeNowOf(agent, instanceId));
  } catch {
    return { ok: false, error: 'ipc' };
  }
}

/** One note and one more try for each time it fails. */
function noteFailure(
  agent: OutboxAgent,
  instanceId: string,
  inst: ClaudeInst | CodexInst,
  col: HTMLElement,
): void {
  const feed = feedOf(col);
  if (inst.attachFailNoted || !feed) return;
  inst.attachFailNoted = true;
  addSysNote(feed, t('queue.attachFailed'));
  const { chat } = inst;
  setTimeout(() => {
    if (col.isConnected && inst.chat === chat) void outboxAttachChat(agent, instanceId);
    else inst.attachFailNoted = false;
  }, ATTACH_RETRY_MS);
}

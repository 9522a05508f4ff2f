import type { ModeNow } from '../../../../shared/outbox-events.ts';
import { decide } from '../intake/outbox-decide.ts';
import type { OutboxAgent, OutboxRecord } from '../outbox-types.ts';
import { hasDied } from '../records/outbox-apply.ts';
import { allRecs, setFlag } from '../records/outbox-record.ts';

interface AutonomyConfig {
  damaged(): boolean;
  policySnap(agent: string): { perm: string };
  /** The computer woke from sleep a short while ago. */
  wokeRecently(): boolean;
}

// The two resends without a click. Both need full access, permission mode `auto` and a sound journal.

let cfg: AutonomyConfig;

export function init(config: AutonomyConfig): void {
  cfg = config;
}

const mayContinue = (agent: string, access: string | undefined): boolean =>
  access === 'full' && !cfg.damaged() && cfg.policySnap(agent).perm === 'auto';

/** A turn that died because the computer slept goes on by itself, once for each message. */
export function continueAfterWake(r: OutboxRecord): void {
  if (!hasDied(r) || r.wakeRetried) return;
  if (!mayContinue(r.agent, r.modeSnap?.mode ?? r.modeSnap?.sandbox) || !cfg.wokeRecently()) return;
  setFlag(r, 'wakeRetried', true);
  // Not within the event that reports the failure.
  setImmediate(() => decide(r.agent, r.qid, 'resend'));
}

/**
 * A chat that a restart cut off goes on when a window opens it: its last message only. Cut off once more after it had
 * gone on, it may be what ends the workspace: then the person decides.
 */
export function continueAfterRestart(agent: OutboxAgent, chatId: string, modeNow: ModeNow): void {
  if (!mayContinue(agent, agent === 'claude' ? modeNow.mode : modeNow.sandbox)) return;
  let last: OutboxRecord | undefined;
  for (const r of allRecs())
    if (r.agent === agent && r.chatId === chatId && r.seq >= (last?.seq ?? 0)) last = r;
  if (last?.state !== 'needs_decision' || last.reason !== 'restart' || last.resendOk !== undefined) return;
  decide(agent, last.qid, 'resend');
}

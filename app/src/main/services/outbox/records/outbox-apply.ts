import { isRecord } from '../../../../shared/values.ts';
import type { OutboxRecord, ResendPrep, StLine } from '../outbox-types.ts';
import { canTransition } from './outbox-states.ts';

/** Only the seal of the pending preparation grants a resend. */
export function applySeal(r: OutboxRecord, id: string, at: number): void {
  const prep = r.pendPrep;
  if (!prep || prep.id !== id) return;
  r.hold = null;
  r.reason = null;
  r.runId = prep.runId;
  r.modeSnap = prep.modeSnap;
  const { mode, sandbox, web } = prep.modeSnap;
  // The turn runs under the rights that were approved, not under those of the day it was written.
  r.settings = {
    ...r.settings,
    ...(mode !== undefined && { mode }),
    ...(sandbox !== undefined && { sandbox }),
    ...(web !== undefined && { web }),
    ...prep.choice,
  };
  // After a second failure the news is short, and counts on what was told at the first.
  if (prep.news) r.news = [...new Set([...(r.news ?? []), ...prep.news])];
  r.resendOk = true;
  r.orderedAt = at;
  r.pendPrep = null;
}

/** A restart ended the agent's work on it. The agent is told so, also when the message waits until another restart. */
export const isCutOff = ({ state, reason }: OutboxRecord): boolean =>
  state === 'needs_decision' && reason === 'restart';

const TURN_DIED: ReadonlySet<string | null> = new Set(['turnFailed', 'noAnswer']);

export const hasDied = ({ state, reason }: OutboxRecord): boolean =>
  state === 'failed' && TURN_DIED.has(reason);

/** The turn in which the agent had the message, when that was cut off: it was one piece of work, and goes on as one. */
export const cutTurnOf = (r: OutboxRecord): string | undefined =>
  isCutOff(r) || hasDied(r) ? (r.appTurnId ?? undefined) : undefined;

/** Folds a line of the journal into its record, live and at a start alike; false when the states don't allow the move. */
export function applyLine(r: OutboxRecord, line: StLine): boolean {
  if (line.s !== r.state && !canTransition(r.state, line.s)) return false;
  if (line.s === 'queued' && isCutOff(r)) r.restartResume = true;
  if (line.s === 'queued' && r.state === 'failed' && r.reason === 'turnFailed') r.brokeOff = true;
  // A mere note leaves the state as it is, with its reason.
  if (line.s !== r.state) r.reason = line.reason || null;
  r.state = line.s;
  r.stateAt = line.at;
  if (line.s === 'sent' || line.s === 'accepted' || line.s === 'completed') r.sawSent = true;
  if (line.attemptId) r.attemptId = line.attemptId;
  if (line.appTurnId) r.appTurnId = line.appTurnId;
  if (line.hold !== undefined) r.hold = line.hold;
  if (line.qOrphan !== undefined) r.qOrphan = r.qOrphanDisk = Boolean(line.qOrphan);
  // A lone approval grants nothing: only a seal does.
  if (line.resendOk === false) r.resendOk = false;
  if (isRecord(line.resendPrep)) r.pendPrep = line.resendPrep as ResendPrep;
  if (typeof line.resendSeal === 'string') applySeal(r, line.resendSeal, line.at);
  if (line.runId && typeof line.runId === 'string') r.runId = line.runId;
  if (isRecord(line.modeSnap)) r.modeSnap = line.modeSnap;
  return true;
}

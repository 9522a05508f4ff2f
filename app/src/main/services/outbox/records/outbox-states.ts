import type { OutboxRecord, OutboxState, StLine, TransitionExtra } from '../outbox-types.ts';

export const TERMINAL: ReadonlySet<OutboxState> = new Set(['completed', 'canceled']);

/** The waits of every retry ladder of the queue. A full disk may be noticed only the next morning. */
export const SAVE_RETRY_MS: readonly number[] = [
  2000,
  10_000,
  30_000,
  ...Array<number>(24 * 60).fill(60_000),
];

/** How many ladders one record may start in one run. */
export const RETRY_SPINS_MAX = 12;

const ALLOWED: Readonly<Record<OutboxState, readonly OutboxState[]>> = {
  queued: ['dispatching', 'canceled', 'failed'],
  dispatching: ['sent', 'accepted', 'queued', 'canceled', 'failed', 'needs_decision'],
  sent: ['accepted', 'queued', 'canceled', 'failed', 'needs_decision'],
  accepted: ['completed', 'queued', 'canceled', 'failed', 'needs_decision'],
  failed: ['queued', 'canceled'],
  needs_decision: ['queued', 'canceled'],
  completed: [],
  canceled: [],
};

export function canTransition(from: string, to: string): boolean {
  return Object.hasOwn(ALLOWED, from) && ALLOWED[from as OutboxState].includes(to as OutboxState);
}

export function buildStLine(
  r: Pick<OutboxRecord, 'qid' | 'qOrphan' | 'qOrphanDisk'>,
  next: OutboxState,
  extra: TransitionExtra | undefined,
  at: number,
): StLine {
  const line: StLine = { t: 'st', at, qid: r.qid, s: next };
  const more = extra ?? {};
  if (more.attemptId) line.attemptId = more.attemptId;
  if (more.appTurnId) line.appTurnId = more.appTurnId;
  if (more.reason !== undefined) line.reason = more.reason || null;
  if (more.hold !== undefined) line.hold = more.hold || null;
  if (more.qOrphan !== undefined) line.qOrphan = Boolean(more.qOrphan);
  // A debt whose own line failed rides along on the next transition.
  else if (Boolean(r.qOrphan) !== Boolean(r.qOrphanDisk)) line.qOrphan = Boolean(r.qOrphan);
  if (more.resendOk !== undefined) line.resendOk = Boolean(more.resendOk);
  if (more.resendPrep) line.resendPrep = more.resendPrep;
  if (more.resendSeal) line.resendSeal = more.resendSeal;
  if (more.runId) line.runId = more.runId;
  if (more.modeSnap) line.modeSnap = more.modeSnap;
  return line;
}

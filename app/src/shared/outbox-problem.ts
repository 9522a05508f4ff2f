// What the queue says of a message that only the person can settle: on its bubble, and to whoever sent it from a phone.
import type { QueuedMessage } from './outbox-events.ts';
import { needsConnecting, refusedAttachment, startWasRefused } from './outbox-reasons.ts';
import { STRINGS } from './strings-dict.ts';

type Say = (key: string, params?: Readonly<Record<string, string>>) => string;

export interface Problem {
  readonly text: string;
  /** Label of the button that sends again; without one the message can only be removed. */
  readonly resend?: string;
  /** The Connections tab mends it. */
  readonly connect?: boolean;
}

const FAILED: Readonly<Record<string, string>> = {
  noAnswer: 'queue.failedNoAnswer',
  attachment: 'queue.failedAttachment',
  attNoSpace: 'queue.failedNoSpace',
  settings: 'queue.failedSettings',
  'claude.settings': 'main.claude.settingsFail',
};

export function problemOf(
  { agent, state, hold, reason, restart, leftBehind }: QueuedMessage,
  t: Say,
): Problem | undefined {
  const ask = (key: string, resend = 'queue.sendAgain'): Problem => ({ text: t(key), resend: t(resend) });
  if (leftBehind) return undefined;
  const refused = refusedAttachment(reason);
  if (refused) return { text: t('queue.failedPicture', { name: refused }), resend: t('queue.sendAgain') };
  if (state === 'failed')
    return ask(FAILED[`${agent}.${reason}`] ?? FAILED[reason ?? ''] ?? 'queue.failedTurn');
  if (state === 'needs_decision') {
    return reason === 'restart' ? ask('queue.restartCut', 'queue.continue') : ask('queue.needsDecision');
  }
  if (state !== 'queued') return undefined;
  if (hold === 'restart' || restart) return ask('queue.restartUnsent');
  if (hold === 'mode') return ask('queue.blockedMode');
  if (hold === 'acct') return { text: t('queue.waitingAcct') };
  if (!startWasRefused(reason)) return undefined;
  return {
    text: whyRefused(agent, reason, t),
    resend: t('queue.sendAgain'),
    connect: needsConnecting(reason),
  };
}

/** An engine gives one of its words, or a sentence for the person. */
function whyRefused(agent: string, reason: string, t: Say): string {
  if (STRINGS[`main.${agent}.${reason}`]) return t(`main.${agent}.${reason}`);
  if (/\s/.test(reason)) return reason;
  const why = STRINGS[`queue.why.${reason}`] ? reason : 'other';
  return t('queue.startRefused', { why: t(`queue.why.${why}`) });
}

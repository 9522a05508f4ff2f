// The links from Telegram tasks to their queued messages, and their file. A finished answer never expires.
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import type { OutboxAgent } from '../../../shared/outbox-events.ts';
import { countOf, listOf, recordOf, textOf } from '../../../shared/values.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { recordFile, writeInTheEnd } from '../files/index.ts';
import type { Body } from '../phone/ovrel-remote-protocol.ts';

export interface HoldNotice {
  readonly hold: string;
  readonly round: number;
  /** Only orders the notices, and never ends one. */
  tries: number;
  readonly message: object;
  readonly notBefore: number;
}

export interface PendingOutcome {
  /** The bot's name for one issuance of a task: never computed or parsed here. */
  readonly key: string;
  /** Empty on a link that was rebuilt from the queue. */
  requestId: string;
  readonly qid: string;
  /** Empty when no engine was named: a guess must never come back as a fact. */
  readonly namedAgent: OutboxAgent | '';
  readonly sessionId: string;
  readonly at: number;
  /** The result exactly as it is sent. */
  outcome?: Body;
  holdRound: number;
  holdNotice?: HoldNotice | undefined;
  /** The cause that was delivered in this round. */
  holdTold?: string;
  /** It came while a question of the agent was open. */
  isReply?: boolean;
}

const FILE = 'telegram-pending.json';
const KEYS_MAX = 512;
const OPEN_MAX = 64;
const OPEN_MAX_AGE_MS = 24 * 60 * 60 * 1000;

export type TaskLinks = ReturnType<typeof createTaskLinks>;

/** A bot without issuance keys names only the task. */
export const keyIn = ({ issuanceKey, requestId }: Body): string => textOf(issuanceKey) || textOf(requestId);
export const namedAgentOf = (agent: unknown): OutboxAgent | '' =>
  agent === 'claude' || agent === 'codex' ? agent : '';
export const workingAgent = (link: PendingOutcome): OutboxAgent => link.namedAgent || 'claude';

export function createTaskLinks(getUserDataDir: () => string, log: (line: string) => void) {
  const byIssuance = new Map<string, PendingOutcome>();
  const byQid = new Map<string, PendingOutcome>();
  /** Acknowledged, in this run or an earlier one. */
  const done = new Set<string>();
  const seen = new Set<string>();
  const file = recordFile(() => join(getUserDataDir(), FILE), {
    damaged: 'setAside',
    mode: 0o600,
    tellDamage: (error) => log(`связь заданий не прочитана: ${messageOf(error)}`),
  });

  function remember(link: PendingOutcome): PendingOutcome {
    byIssuance.set(link.key, link);
    byQid.set(link.qid, link);
    dropOldest(seen.add(link.key), KEYS_MAX);
    return link;
  }

  return {
    remember,
    all: () => byIssuance.values(),
    ofKey: (key: string) => byIssuance.get(key),
    ofQid: (qid: string) => byQid.get(qid),
    /** Work that was led before is never brought back. */
    wasLed: (key: string): boolean => seen.has(key) || done.has(key),

    acknowledge({ key, qid }: PendingOutcome): void {
      byIssuance.delete(key);
      byQid.delete(qid);
      dropOldest(done.add(key), KEYS_MAX);
    },

    loadPending(): void {
      const stored = file.read();
      for (const key of listOf(stored.done).slice(-KEYS_MAX).map(textOf).filter(Boolean)) done.add(key);
      const rows = listOf(stored.pending).map(recordOf);
      const open = rows.filter(({ outcome }) => !outcome).slice(-OPEN_MAX);
      for (const row of rows) {
        const link = linkOf(row);
        if (link && (row.outcome || (open.includes(row) && Date.now() - link.at <= OPEN_MAX_AGE_MS)))
          remember(link);
      }
      if (byIssuance.size === 0) return;
      const ready = [...byIssuance.values()].filter(({ outcome }) => outcome).length;
      log(
        `после перезапуска ждут ответа задания с телефона: ${byIssuance.size}${ready ? `; из них готовых к досылу: ${ready}` : ''}`,
      );
    },

    savePending: (): boolean =>
      writeInTheEnd('[telegram] связь заданий НЕ сохранена на диск', () =>
        file.write({ pending: [...byIssuance.values()].map(rowOf), done: [...done] }),
      ),

    clear(): void {
      for (const kept of [byIssuance, byQid, done, seen]) kept.clear();
    },
  };
}

const rowOf = ({ key, requestId, qid, namedAgent, sessionId, at, holdRound, outcome }: PendingOutcome) => ({
  key,
  ...(requestId && { requestId }),
  qid,
  ...(namedAgent && { agent: namedAgent }),
  sessionId,
  at,
  ...(holdRound > 0 && { holdRound }),
  outcome,
});

function linkOf(row: Body): PendingOutcome | undefined {
  const requestId = textOf(row.requestId);
  const key = textOf(row.key) || requestId;
  if (!key || typeof row.qid !== 'string') return undefined;
  const outcome = recordOf(row.outcome);
  return {
    key,
    requestId,
    qid: row.qid,
    namedAgent: namedAgentOf(row.agent),
    sessionId: textOf(row.sessionId),
    at: typeof row.at === 'number' ? row.at : Date.now(),
    holdRound: countOf(Number(row.holdRound)),
    ...(outcome.type === 'task-result' && keyIn(outcome) === key && { outcome }),
  };
}

import type { GuardId } from '../guard-ids.ts';
import { invoke } from './contract.ts';

/** The local model that gives its opinion on repeats; none when `model` is null. */
export interface JudgeChoice {
  readonly model: string | null;
  readonly serverUrl: string | null;
}

export interface GuardEntry {
  readonly guardId: GuardId;
  readonly built: boolean;
  readonly enabled: boolean;
}

type GuardsRefusal =
  | 'NOT_CONFIRMED'
  | 'STORE_WRITE_FAILED'
  | 'JOURNAL_UNAVAILABLE'
  | 'UNKNOWN_GUARD'
  | 'UNKNOWN_OP'
  | 'UNTRUSTED_WINDOW';

/** Each operation fills in its own members. */
export interface GuardsAnswer {
  readonly ok: boolean;
  readonly reason?: GuardsRefusal;
  readonly guards?: readonly GuardEntry[];
  readonly zones?: readonly string[];
  readonly judge?: JudgeChoice;
  /** The meaning judge's own journal. */
  readonly journal?: unknown;
  readonly mode?: unknown;
  readonly recordCount?: number;
  readonly droppedRecords?: number;
  readonly records?: readonly Readonly<Record<string, unknown>>[];
}

export const guardsBridge = {
  controlGuards: invoke<
    [operation: 'list' | 'set' | 'journal' | 'judge' | 'zones', argument?: unknown],
    GuardsAnswer
  >('control:guards', { foreign: { ok: false, reason: 'UNTRUSTED_WINDOW' } }),
};

import { invoke } from './contract.ts';
import type { Refusal } from './files.ts';

/** Tokens of one turn without its cached input; a count that nobody reported is absent or null, never zero. */
export interface UsageCounts {
  readonly used?: number;
  readonly output?: number | null;
  readonly cacheRead?: number;
  readonly long?: { readonly input: number; readonly output: number | null; readonly cacheRead: number };
  readonly searches?: number;
  /** These four only of a Claude turn. */
  readonly inputTokens?: number;
  readonly outputTokens?: number;
  readonly cacheCreation?: number;
}

/** What one turn cost, in numbers and closed words: never a text of the chat. */
export interface UsageRow {
  readonly engine: string;
  readonly model: string;
  readonly type: 'chat' | 'image' | 'video' | 'audio';
  readonly route: 'chat' | 'compaction' | 'media' | 'voice-read';
  readonly specialistsOn?: number;
  readonly specialistIds?: readonly string[];
  readonly usage?: UsageCounts;
  readonly claudeCliCost?: number;
  readonly mediaUnits?: number | undefined;
  readonly unit?: 'pcs' | 'sec' | 'chars' | undefined;
}

export const usageBridge = {
  /** Appends one priced line to the usage file. */
  logUsage: invoke<[row: UsageRow], { readonly ok: true } | Refusal>('usage:log'),
};

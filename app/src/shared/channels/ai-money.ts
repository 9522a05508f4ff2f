// What the models by key have cost, and what is left on a key.
import { BARE_NO, invoke } from './contract.ts';
import type { UsageRow } from './usage.ts';

type Refused = { readonly ok: false };

/** Dollars of this UTC day and month, counted from the day `since`. */
export interface AiSpend {
  readonly ok: true;
  readonly today: number;
  readonly month: number;
  readonly since: string;
}

export type AiBalance =
  | { readonly ok: true; readonly items: readonly { readonly currency: string; readonly total: number }[] }
  /** `site`: this provider shows its balance only on its own site. */
  | { readonly ok: false; readonly reason?: 'site' | 'noKey' | 'http' | 'net'; readonly status?: number };

export const aiMoneyBridge = {
  aiSpendAdd: invoke<[row: UsageRow], { readonly ok: true; readonly usd: number } | Refused>(
    'ai:spendAdd',
    BARE_NO,
  ),
  aiSpend: invoke<[engine: string], AiSpend | Refused>('ai:spend', BARE_NO),
  aiBalance: invoke<[providerId: string], AiBalance>('ai:balance', BARE_NO),
};

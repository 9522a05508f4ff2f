/*
 * Ties typed methods to the Codex channels. Starting and stopping a turn are sends without an
 * answer type, while turn data has its own stream event. Forking and compacting a thread are calls
 * with an answer, whose failure is a value with `ok: false` and a text. The model list and the
 * limits have an empty list and null as `foreign` answers, so callers must cope with both.
 */
import type { CodexLimitsAnswer } from '../codex-limits.ts';
import type { CodexStreamData } from '../turn-events.ts';
import { BARE_NO, event, invoke, now, send } from './contract.ts';
import type { CodexModelRow } from './engines.ts';

interface ThreadAcct {
  readonly threadId: string;
  readonly acct: string;
}

export type ForkAnswer =
  { readonly ok: true; readonly threadId: string } | { readonly ok: false; readonly error: string };

/** `ctxUnconfirmed`: compacted, but no measurement showed a smaller context. */
export type CompactAnswer =
  | { readonly ok: true; readonly ctx: number; readonly window?: number }
  | { readonly ok: true; readonly ctxUnconfirmed: true }
  | { readonly ok: false; readonly error: string };

/**
 * The thread is the one required member. `priorCtx` is a size for comparison, and without it the
 * request is still valid.
 */
interface CompactRequest {
  readonly threadId: string;
  /** The context size that the window shows before. */
  readonly priorCtx?: number;
  readonly instanceId?: string;
}

export const codexBridge = {
  onCodexStream: event<[data: CodexStreamData]>('codex:stream'),
  /** Starts a turn of the GPT subscription; a Codex turn starts from the queue alone. */
  askSub: send<[request: unknown]>('codex:askSub'),
  stopCodex: send<[request: { readonly id: string }]>('codex:stop'),
  stopCodexWin: send<[request: { readonly instanceId: string }]>('codex:stopWin'),
  codexModels: now<[], readonly CodexModelRow[]>('codex:models', { foreign: [] }),
  codexLimits: invoke<[], CodexLimitsAnswer | null>('codex:limits', { foreign: null }),
  codexAccount: invoke<[], string>('codex:account', { foreign: '' }),
  codexMigrateAccts: invoke<
    [pairs: readonly ThreadAcct[]],
    { readonly ok: boolean; readonly count?: number }
  >('codex:migrate-accts', BARE_NO),
  forkCodexThread: invoke<[request: { readonly threadId: string }], ForkAnswer>('codex:fork'),
  compactCodexThread: invoke<[request: CompactRequest], CompactAnswer>('codex:compact'),
};

import type { CompactAnswer } from '../../../../shared/channels/codex.ts';
import type { Owner } from './codex-registry.ts';

export interface CompactWait extends Owner {
  /** When the server said that the thread is compacted; 0 before. */
  okAt: number;
  /** The server's turn that does the work. */
  turnId: string;
  /** The last size measured after that. */
  ctx: number;
  window: number;
  /** The size the window showed before; 0 when it didn't know. */
  readonly prior: number;
  resolve(answer: CompactAnswer): void;
  arm(): void;
}

export interface CompactWaits {
  /** At most one for a thread. */
  readonly waits: Map<string, CompactWait>;
  /** Threads whose compaction is interrupted as soon as its turn has a name. */
  readonly kills: Set<string>;
}

export const createCompactWaits = (): CompactWaits => ({ waits: new Map(), kills: new Set() });

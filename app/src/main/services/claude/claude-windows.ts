import type { ClaudeWin } from './claude-types.ts';

/** One record for each agent window, so that no turn, stop or new process touches another window. */
export class ClaudeWindows {
  readonly #wins = new Map<string, ClaudeWin>();
  /** By chat: messages that were stopped before the program had read them. */
  readonly #missed = new Map<string, number>();

  ensureWin(instanceId: string): ClaudeWin {
    const known = this.#wins.get(instanceId);
    if (known) return known;
    const win: ClaudeWin = {
      instanceId,
      proc: undefined,
      pendingRetry: undefined,
      wc: undefined,
      taskPlan: undefined,
    };
    this.#wins.set(instanceId, win);
    return win;
  }

  winOf(instanceId: string): ClaudeWin | undefined {
    return this.#wins.get(instanceId);
  }

  missedIn = (chatId = ''): number => this.#missed.get(chatId) ?? 0;

  noteTurn(chatId = '', wasHeard: boolean): void {
    if (wasHeard) this.#missed.delete(chatId);
    else this.#missed.set(chatId, this.missedIn(chatId) + 1);
  }

  all(): readonly ClaudeWin[] {
    return [...this.#wins.values()];
  }

  remove(win: ClaudeWin): void {
    if (this.#wins.get(win.instanceId) === win) this.#wins.delete(win.instanceId);
  }

  clear(): void {
    this.#wins.clear();
  }
}

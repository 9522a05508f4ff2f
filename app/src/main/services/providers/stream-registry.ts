import { isSafeArg } from '../../core/safe/index.ts';
import type { PageHandle } from '../../core/shell-types.ts';

/** One live request: how to stop it, and whose it is. */
interface StreamHold {
  readonly controller: AbortController;
  readonly page: PageHandle | undefined;
  /** The agent window, if the request belongs to one. */
  readonly instanceId: string | undefined;
  readonly agent: string | undefined;
}

type Holds = Map<string, StreamHold>;

export interface BusyReport {
  setBusy(source: string, count: number, agents: readonly string[]): void;
}

/** A payload's agent window, when it is a well-formed id. */
export function askIid(payload: unknown): string | undefined {
  const id = (payload as { readonly instanceId?: unknown } | null | undefined)?.instanceId;
  return isSafeArg(id) ? id : undefined;
}

/** All live work of the providers: chats, speech, music and media by request id, downloads by their own. */
export function createStreamRegistry(power: BusyReport) {
  const gptAbort: Holds = new Map();
  const ollamaPullAbort: Holds = new Map();
  const all = () => [...gptAbort.values(), ...ollamaPullAbort.values()];

  function reportBusy(): void {
    const live = all();
    power.setBusy(
      'providers',
      live.length,
      live.flatMap(({ agent }) => agent ?? []),
    );
  }

  function holdAbort(
    holds: Holds,
    id: string,
    controller: AbortController,
    page?: PageHandle,
    instanceId?: string,
    agent?: string,
  ): void {
    // Replaced, an earlier request of this id could never be stopped again.
    if (holds.get(id)?.controller !== controller) holds.get(id)?.controller.abort();
    holds.set(id, { controller, page, instanceId, agent });
    reportBusy();
  }

  /** A newer request of the same id keeps its entry. */
  function releaseAbort(holds: Holds, id: string, controller: AbortController): void {
    if (holds.get(id)?.controller === controller) holds.delete(id);
    reportBusy();
  }

  function stop(places: readonly Holds[], isMeant: (hold: StreamHold, id: string) => boolean): void {
    for (const holds of places)
      for (const [id, hold] of [...holds]) {
        if (!isMeant(hold, id)) continue;
        holds.delete(id);
        hold.controller.abort();
      }
    reportBusy();
  }

  return {
    gptAbort,
    ollamaPullAbort,
    holdAbort,
    releaseAbort,
    /** Stops one request of any provider. */
    abortDeepseek: (id: string) => stop([gptAbort], (_hold, heldId) => heldId === id),
    stopStreamsForInstance: (instanceId: string) =>
      stop([gptAbort], (hold) => hold.instanceId === instanceId),
    stopTurnsForWc: (page: unknown) => stop([gptAbort, ollamaPullAbort], (hold) => hold.page === page),
    abortAll: () => stop([gptAbort, ollamaPullAbort], () => true),
    busyForWc: (page: unknown): boolean => all().some((hold) => hold.page === page),
  };
}

export type StreamRegistry = ReturnType<typeof createStreamRegistry>;

import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets, SAFE_ARG } from '../../../core/safe/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { TaskMcpHost } from '../../tasks/tools/task-mcp-host.ts';
import type { TaskBridge } from '../claude-core.ts';
import { sendTo } from '../claude-core.ts';
import type { ClaudeEvent, ClaudeTurnPayload } from '../claude-types.ts';

type RunNow = (
  event: ClaudeEvent,
  payload: ClaudeTurnPayload,
  forceNoResume: boolean,
  attempt: number,
  taskBridge?: TaskBridge,
) => void;

export interface TurnStarterOptions {
  readonly getDeps: () => { validateSender(event: ClaudeEvent): boolean };
  readonly runNow: RunNow;
  /** After every change of the pending set. */
  readonly changed: () => void;
  /** No process came of a start: the queue must hear of it. */
  readonly unstarted: (payload: ClaudeTurnPayload, reason: string, byPerson?: boolean) => void;
  /** A copy of the payload with the core layer's text; none when it failed and the window was told. */
  readonly seal: (
    agent: 'claude',
    event: ClaudeEvent,
    payload: ClaudeTurnPayload,
    channel: string,
  ) => ClaudeTurnPayload | undefined;
  readonly refreshNeeded: () => boolean;
  readonly refresh: () => Promise<unknown>;
  /** The turn's task tools; none for a turn without a message of the person or without a project. */
  readonly createHost: (payload: ClaudeTurnPayload, wc: PageHandle) => TaskMcpHost | undefined;
}

interface Pending {
  readonly payload: ClaudeTurnPayload;
  readonly wc: PageHandle;
  readonly host: TaskMcpHost | undefined;
}

/** Seals every turn, and prepares what a start must wait for; until the process exists a start can be cancelled. */
export function createClaudeTurnStarter(options: TurnStarterOptions) {
  const { getDeps, runNow, changed, unstarted, seal, refreshNeeded, refresh } = options;
  if (typeof seal !== 'function') throw new TypeError('Claude startup requires its main gateway');
  const pending = new Map<string, Pending>();

  function run(event: ClaudeEvent, payload: ClaudeTurnPayload, forceNoResume = false, attempt = 0): void {
    if (!event.__outbox && !getDeps().validateSender(event)) return;
    const sealed = seal('claude', event, payload, 'claude:stream');
    if (!sealed) {
      unstarted(payload, 'brain');
      return;
    }
    const instanceId = sealed.opts.instanceId ?? '';
    if (!SAFE_ARG.test(instanceId)) {
      runNow(event, sealed, forceNoResume, attempt);
      return;
    }
    cancel(instanceId);
    const host = options.createHost(sealed, event.sender);
    const mustRefresh = isRefreshDue();
    if (!host && !mustRefresh) {
      runNow(event, sealed, forceNoResume, attempt);
      return;
    }
    const entry: Pending = { payload: sealed, wc: event.sender, host };
    pending.set(instanceId, entry);
    changed();
    // A refresh that failed is met by the turn itself, which ends with the login message.
    void Promise.all([host?.ready, mustRefresh && refresh().catch(() => undefined)])
      .then(
        ([connection]) => {
          if (pending.get(instanceId) !== entry) return;
          if (entry.wc.isDestroyed()) {
            cancel(instanceId);
            return;
          }
          pending.delete(instanceId);
          runNow(event, sealed, forceNoResume, attempt, host && connection && { ...connection, host });
          changed();
        },
        () => failWithoutTools(instanceId, entry),
      )
      .catch((error) => {
        warn('[claude] ход не начат:', redactSecrets(String(error)));
        host?.close();
        unstarted(sealed, 'launch');
        changed();
      });
  }

  function failWithoutTools(instanceId: string, entry: Pending): void {
    if (pending.get(instanceId) !== entry) return;
    pending.delete(instanceId);
    entry.host?.close();
    unstarted(entry.payload, 'taskHostUnavailable');
    sendTo(entry.wc, { id: entry.payload.id, type: 'error', text: t('main.taskTools.connectionFailed') });
    changed();
  }

  /** A login that can't be read is no reason to wait: the turn itself will tell. */
  function isRefreshDue(): boolean {
    try {
      return refreshNeeded();
    } catch {
      return false;
    }
  }

  function cancel(instanceId: string, byPerson = false): boolean {
    const entry = pending.get(instanceId);
    if (!entry) return false;
    pending.delete(instanceId);
    entry.host?.close();
    unstarted(entry.payload, 'stopped', byPerson);
    sendTo(entry.wc, { id: entry.payload.id, type: 'done', interrupted: true });
    changed();
    return true;
  }

  const cancelWhere = (fits: (entry: Pending) => boolean) => {
    for (const [instanceId, entry] of [...pending]) if (fits(entry)) cancel(instanceId);
  };

  return Object.freeze({
    run,
    cancel,
    size: () => pending.size,
    busyInstance: (instanceId: string) => pending.has(instanceId),
    busyForWc: (wc: PageHandle) => [...pending.values()].some((entry) => entry.wc === wc),
    cancelForWc: (wc: PageHandle) => cancelWhere((entry) => entry.wc === wc),
    cancelAll: () => cancelWhere(() => true),
  });
}

export type ClaudeTurnStarter = ReturnType<typeof createClaudeTurnStarter>;

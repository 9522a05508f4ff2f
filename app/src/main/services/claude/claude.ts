import { claudeBridge } from '../../../shared/channels/claude.ts';
import { type Registry, serve } from '../../../shared/channels/contract.ts';
import type { ClaudeCore, ClaudePorts } from './claude-core.ts';
import { CLAUDE_MODELS } from './claude-models.ts';
import { runClaudeAskNow } from './claude-run.ts';
import { killClaude, stopInstanceRun, stopTurnsForWc } from './claude-stop.ts';
import {
  type ClaudeTurnStarter,
  createClaudeTurnStarter,
  type TurnStarterOptions,
} from './claude-turn-start.ts';
import type { AppWindow, ClaudeEvent, StartReceipt, TurnAttachment } from './claude-types.ts';
import { ClaudeWindows } from './claude-windows.ts';

/** A turn that nobody watches still ends in the queue. */
const NO_WINDOW: AppWindow = { send: () => undefined, isDestroyed: () => true };
const CARRIED_CHARS = 4_000;
const CARRY_HISTORY_LIMIT = 20;

/** A queued message, as far as the engine reads it. */
export interface QueuedMessage {
  readonly qid: string;
  readonly chatId: string;
  readonly settings: {
    readonly model?: string;
    readonly effort?: string;
    readonly mode?: string;
    readonly web?: boolean;
    readonly fork?: boolean;
  };
  readonly brainSel: unknown;
  readonly view: { readonly instanceId: string };
}

export interface ClaudeOptions<Rec extends QueuedMessage> extends ClaudePorts {
  readonly starter: Pick<TurnStarterOptions, 'seal' | 'refresh' | 'refreshNeeded'>;
  readonly chatStore: {
    getChatMeta(
      agent: string,
      chatId: string,
    ): { sessionId: string; forkPending: boolean } | null | undefined;
    readJournalSync(
      agent: string,
      chatId: string,
    ): { messages: readonly { role: string; text?: unknown; cid?: string }[] } | null | undefined;
  };
  /** What the queue knows of its record: the turn's words, where its pictures lie, and who wrote it. */
  readonly record: {
    askTextOf(rec: Rec): string;
    attachmentsOf(rec: Rec): readonly TurnAttachment[];
    userSourceOf(rec: Rec): unknown;
  };
}

export interface ClaudeDeps {
  validateSender(event: ClaudeEvent): boolean;
}

/** The Claude engine: one process for each agent window, and the only door for the person's messages to it. */
export function createClaude<Rec extends QueuedMessage>(options: ClaudeOptions<Rec>) {
  const windows = new ClaudeWindows();
  let deps: ClaudeDeps = { validateSender: () => false };
  const core: ClaudeCore = {
    ports: options,
    windows,
    runClaudeAsk: (event, payload, forceNoResume, attempt) =>
      starter.run(event, payload, forceNoResume, attempt),
    syncPower,
  };
  const starter: ClaudeTurnStarter = createClaudeTurnStarter({
    ...options.starter,
    getDeps: () => deps,
    runNow: (event, payload, forceNoResume) => runClaudeAskNow(core, event, payload, forceNoResume),
    changed: syncPower,
    stopped: (turnId) => reportStopped(core, turnId),
  });

  function syncPower(): void {
    const count = starter.size() + windows.all().filter(({ proc }) => proc).length;
    options.power.setBusy('claude', count, count > 0 ? ['claude'] : []);
  }

  const attempt = <T>(read: () => T): T | undefined => {
    try {
      return read();
    } catch {
      return undefined;
    }
  };

  /** What the agent should remember of a chat whose session it can't resume. */
  function carriedHistory({ chatId, qid }: Rec) {
    const messages = attempt(() => options.chatStore.readJournalSync('claude', chatId))?.messages ?? [];
    return messages
      .filter(({ text, cid }) => typeof text === 'string' && cid !== qid)
      .slice(-CARRY_HISTORY_LIMIT)
      .map(({ role, text }) => ({
        role: role === 'bot' ? ('bot' as const) : ('user' as const),
        text: String(text).slice(0, CARRIED_CHARS),
      }));
  }

  return {
    register(registry: Registry<ClaudeEvent>, handed: ClaudeDeps): void {
      deps = handed;
      serve(registry, claudeBridge, {
        claudeModels: (event) => (deps.validateSender(event) ? CLAUDE_MODELS : []),
        stopClaude: (event, request) => {
          if (deps.validateSender(event)) stopInstanceRun(core, starter, request?.instanceId);
        },
      });
    },

    startFromOutbox(
      rec: Rec,
      _attemptId: string,
      appTurnId: string,
      wc: AppWindow | null,
    ): Promise<StartReceipt> {
      const { settings, chatId, qid } = rec;
      const meta = attempt(() => options.chatStore.getChatMeta('claude', chatId));
      return new Promise((resolve) => {
        const payload = {
          id: appTurnId,
          prompt: options.record.askTextOf(rec),
          opts: {
            model: settings.model || undefined,
            effort: settings.effort || undefined,
            sessionId: meta?.sessionId || undefined,
            fork: Boolean(settings.fork || meta?.forkPending),
            mode: settings.mode,
            web: settings.web,
            attachments: options.record.attachmentsOf(rec),
            ...(rec.brainSel ? { brainState: rec.brainSel } : {}),
            instanceId: rec.view.instanceId,
            chatId,
            qid,
            userSource: options.record.userSourceOf(rec),
            history: carriedHistory(rec),
          },
          __outboxStart: (ok: boolean, reason?: string) =>
            resolve(ok ? { ok: true } : { ok: false, reason: reason || 'refused' }),
        };
        core.runClaudeAsk({ sender: wc ?? NO_WINDOW, __outbox: true }, payload, false, 0);
      });
    },

    /** The running turn can't prove yet that it read a second message, so that message waits for its own turn. */
    relayFromOutbox: (_appTurnId: string, _frame: unknown): StartReceipt => ({ ok: false, reason: 'noAck' }),

    busyInstance: (instanceId: string): boolean =>
      windows.winOf(instanceId)?.proc !== undefined || starter.busyInstance(instanceId),

    busyForWc: (wc: AppWindow | undefined): boolean =>
      wc !== undefined && (starter.busyForWc(wc) || windows.all().some((win) => win.wc === wc && win.proc)),

    /** After a sleep the silence is counted anew; a watchdog on hold stays on hold. */
    rearmIdleWatchdogs(): void {
      for (const { proc } of windows.all()) if (proc?.idleTimer) proc.armIdle();
    },

    stopInstanceRun: (instanceId: unknown): boolean => stopInstanceRun(core, starter, instanceId),
    stopTurnsForWc: (wc: AppWindow | undefined): void => stopTurnsForWc(core, starter, wc),
    killClaude: (): Promise<void> => killClaude(core, starter),
  };
}

/** A stop while the start was prepared: no process will report, so the message must not run later. */
function reportStopped({ ports }: ClaudeCore, turnId: string): void {
  const native = { claudeSessionId: '' };
  ports.outbox.turnEnded('claude', turnId, {
    clean: false,
    stopped: true,
    answer: '',
    answeredAttempts: [],
    native,
  });
  ports.outbox.turnClosed('claude', turnId);
}

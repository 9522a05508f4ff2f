/*
 * Joins the window records, the turn starter and the app's ports into one engine object that the
 * workspace calls. A queued message and a compaction take the same path: `core.runClaudeAsk` hands
 * them to the starter, whose `runNow` starts the process. For a queued message the answer about
 * that start comes back through `__outboxStart`. The functions share `windows` and the starter,
 * and whether a window is busy is read from both. `register` has to run before a start that checks
 * its sender can pass.
 */
import { type CompactionRequest, claudeBridge, claudeSteering } from '../../../shared/channels/claude.ts';
import type { ClaudeUsageAnswer } from '../../../shared/claude-limits.ts';
import { t } from '../../core/i18n.ts';
import { noticingDeadDisks } from '../../core/patient-looks.ts';
import { SAFE_ARG } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { chatProject } from '../chats/chat-project.ts';
import {
  chatBefore,
  NO_WINDOW,
  type QueuedMessage,
  type QueuedMessageSource,
} from '../engines/queued-message.ts';
import type { EngineAnswer, InjectFrame } from '../outbox/engine-port.ts';
import { type ClaudeCore, type ClaudePorts, sendTo } from './claude-core.ts';
import { CLAUDE_MODELS } from './claude-models.ts';
import type { ClaudeEvent, ClaudeWin } from './claude-types.ts';
import { ClaudeWindows } from './claude-windows.ts';
import {
  type ClaudeTurnStarter,
  createClaudeTurnStarter,
  type TurnStarterOptions,
} from './launch/claude-turn-start.ts';
import { endUnstarted } from './run/claude-report.ts';
import { runClaudeAskNow } from './run/claude-run.ts';
import { killClaude, steerInstance, stopInstanceRun, stopTurnsForWc } from './run/claude-stop.ts';

export interface ClaudeOptions<Rec extends QueuedMessage> extends ClaudePorts, QueuedMessageSource<Rec> {
  readonly starter: Pick<TurnStarterOptions, 'seal' | 'refresh' | 'refreshNeeded' | 'createHost'>;
  fetchUsage(): Promise<ClaudeUsageAnswer | null>;
}

/**
 * A window counts once, by its process or, without one, by the pause before its retry.
 */
const isBusy = ({ proc, pendingRetry }: ClaudeWin): boolean => Boolean(proc ?? pendingRetry);

/** The Claude engine: one process for each agent window, and the only door for the person's messages to it. */
export function createClaude<Rec extends QueuedMessage>(options: ClaudeOptions<Rec>) {
  const windows = new ClaudeWindows();
  // Accepts no sender until `register` puts the real registry here.
  let deps: Pick<Registry<ClaudeEvent>, 'validateSender'> = { validateSender: () => false };
  const core: ClaudeCore = {
    ports: options,
    windows,
    // `core` and `starter` need each other, so this call sits in a function: `starter` is declared
    // further down and is read only when a turn is asked for.
    runClaudeAsk: (event, payload, forceNoResume, attempt) =>
      starter.run(event, payload, forceNoResume, attempt),
    syncPower,
  };
  const starter: ClaudeTurnStarter = createClaudeTurnStarter({
    ...options.starter,
    // A getter, not the value: the starter is built before `register` runs and would otherwise
    // keep the registry that refuses everyone.
    getDeps: () => deps,
    runNow: (...run) => noticingDeadDisks(() => runClaudeAskNow(core, ...run)),
    changed: syncPower,
    unstarted: (...start) => endUnstarted(core, ...start),
  });

  // Counts anew at each call instead of adding and subtracting, so an extra call does no harm.
  // Example: a starter size of 1, one window with a process and one in its retry pause give 3.
  function syncPower(): void {
    // A pause before a retry counts: the machine must not fall asleep in it.
    const count = starter.size() + windows.all().filter(isBusy).length;
    options.power.setBusy('claude', count, count > 0 ? ['claude'] : []);
  }

  /** The only turn that a window can start; its words are the program's own. */
  function compact(event: ClaudeEvent, { id, opts }: CompactionRequest): void {
    const { sessionId, model, effort, instanceId } = opts;
    // The id comes from a page. One that doesn't fit ends here without a `done`.
    if (!SAFE_ARG.test(instanceId)) return;
    // `busyInstance` knows nothing of a retry pause, so the pause is asked for separately.
    if (busyInstance(instanceId) || windows.winOf(instanceId)?.pendingRetry) {
      // A new process would end the answer that is being written, also one that only pauses.
      const compact = { ok: false, error: t('main.claude.compactBusy') };
      // The refusal goes out as a `done` under the request's own id, with empty text and the
      // reason in `compact`.
      sendTo(event.sender, { id, type: 'done', text: '', compact });
      return;
    }
    const payload = { id, prompt: '/compact', bare: true, compact: true };
    // No `__outboxStart` here: the queue isn't waiting for this turn.
    core.runClaudeAsk(event, { ...payload, opts: { sessionId, model, effort, instanceId, mode: 'plan' } });
  }

  // Narrower than `isBusy`: a window that only pauses before a retry isn't busy here, while
  // `busyForWc` and the power count include it.
  const busyInstance = (instanceId: string): boolean =>
    windows.winOf(instanceId)?.proc !== undefined || starter.busyInstance(instanceId);

  return {
    register(registry: Registry<ClaudeEvent>): void {
      deps = registry;
      serve(
        registry,
        { ...claudeBridge, ...claudeSteering },
        {
          claudeModels: () => CLAUDE_MODELS,
          // `void` drops the boolean, so the page gets no word on whether there was a turn to
          // stop.
          stopClaude: (_event, request) => void stopInstanceRun(core, starter, request?.instanceId),
          claudeUsage: () => options.fetchUsage(),
          compactClaude: compact,
          steerClaude: (_event, request) => void steerInstance(core, request?.instanceId),
        },
      );
    },

    // The promise settles when the start is answered, not when the turn ends. It stays open until
    // something calls `__outboxStart`, so each way out of a start has to answer.
    startFromOutbox(
      rec: Rec,
      _attemptId: string,
      appTurnId: string,
      wc: PageHandle | null,
    ): Promise<EngineAnswer> {
      const { settings, chatId, qid } = rec;
      const { prompt, meta, history } = chatBefore(options, 'claude', rec);
      return new Promise((resolve) => {
        // Empty strings become `undefined`, so an unset model, effort or session counts as not
        // given. A fork is wanted if either the message's settings or the chat's record asks for
        // it.
        const payload = {
          id: appTurnId,
          prompt,
          opts: {
            model: settings.model || undefined,
            effort: settings.effort || undefined,
            sessionId: meta.sessionId || undefined,
            fork: Boolean(settings.fork || meta.forkPending),
            mode: settings.mode,
            web: settings.web,
            attachments: options.record.attachmentsOf(rec),
            ...(rec.brainSel ? { brainState: rec.brainSel } : {}),
            instanceId: rec.view.instanceId,
            chatId,
            project: chatProject('claude', chatId),
            qid,
            userSource: options.record.userSourceOf(rec),
            history,
          },
          __outboxStart: (ok: boolean, reason?: string) =>
            resolve(ok ? { ok: true } : { ok: false, reason: reason || 'refused' }),
        };
        // `__outbox` sits on the event that is built here, so nothing in a payload can claim to
        // come from the queue. The turn begins as attempt 0 with resuming allowed.
        core.runClaudeAsk({ sender: wc ?? NO_WINDOW, __outbox: true }, payload, false, 0);
      });
    },

    relayFromOutbox(appTurnId: string, message: InjectFrame): EngineAnswer {
      // Looked up by turn, not by window: once the window runs another turn or has no process, the
      // message gets `noTurn` instead of landing in the wrong answer.
      const win = windows.all().find(({ proc }) => proc?.turnId === appTurnId);
      return win?.proc?.relay(message) ?? { ok: false, reason: 'noTurn' };
    },

    busyInstance,

    // Without the check for `undefined`, a missing page would match each record whose `wc` isn't
    // set yet.
    busyForWc: (wc: PageHandle | undefined): boolean =>
      wc !== undefined &&
      (starter.busyForWc(wc) || windows.all().some((win) => win.wc === wc && isBusy(win))),

    /** After a sleep the silence is counted anew. */
    rearmIdleWatchdogs(): void {
      for (const { proc } of windows.all()) proc?.noteWake();
    },

    stopInstanceRun: (instanceId: unknown): boolean => stopInstanceRun(core, starter, instanceId),
    stopTurnsForWc: (wc: PageHandle | undefined): void => stopTurnsForWc(core, starter, wc),
    killClaude: (): Promise<void> => killClaude(core, starter),
  };
}

/*
 * Builds the engine object through which the app drives Codex and GPT turns. One shared core holds
 * the turn registries, the server connection and the compact waits, and the entry points hand it
 * to the modules that do the work. Turns come in from a window through `askSub` or from the queue
 * through `startFromOutbox`; both are shaped into one `CodexAskRequest` for `runCodexAsk`. What
 * the server sends back enters through the callbacks given to `createAppServer`.
 */
import { codexBridge } from '../../../shared/channels/codex.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { SAFE_ARG } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { currentAccountFp, migrateThreadAccts } from '../engines/codex-thread-accts.ts';
import { codexModelCatalog } from '../engines/codex-thread-config.ts';
import {
  type CarriedMessage,
  chatBefore,
  NO_WINDOW,
  type QueuedMessage,
  type QueuedMessageSource,
  type TurnAttachment,
} from '../engines/queued-message.ts';
import type { EngineAnswer } from '../outbox/engine-port.ts';
import { handleServerRequest } from './approvals/codex-requests.ts';
import type { CodexCore, CodexPorts } from './codex-core.ts';
import { killAppServer, restartAppServer } from './server/codex-life.ts';
import { fetchCodexRateLimits } from './server/codex-limits.ts';
import { codexLoginStatus } from './server/codex-login-status.ts';
import { createAppServer } from './server/codex-server.ts';
import { handleNotification } from './stream/codex-events.ts';
import { goOnWith, runCodexAsk } from './turn/codex-ask.ts';
import type { AskContext, CodexAskRequest } from './turn/codex-ask-types.ts';
import { compactCodexThread } from './turn/codex-compact.ts';
import { createCompactWaits } from './turn/codex-compact-waits.ts';
import { armTurnIdle } from './turn/codex-idle.ts';
import { createRegistry, liveTurns } from './turn/codex-registry.ts';
import { type SteerFrame, steerFromOutbox } from './turn/codex-steer.ts';
import { isBusy, ofWindow, onTurnIdle, stopColumn, stopTurn, stopTurnsBy } from './turn/codex-stop.ts';
import { deleteThread, forkThreadForBranch } from './turn/codex-thread.ts';
import { sendTo } from './turn/codex-turn.ts';

/**
 * One object plays two parts: it becomes `core.ports`, and `chatBefore` reads earlier messages
 * from it. `Rec` keeps the caller's own record type through both.
 */
interface CodexOptions<Rec extends QueuedMessage> extends CodexPorts, QueuedMessageSource<Rec> {}

/**
 * Any kind other than exactly 'text' is taken as an image, so a malformed entry doesn't fail the
 * ask. Only a literal true marks a text as truncated.
 */
const attachmentOf = (given: unknown): TurnAttachment => {
  const { kind, name, path, content, truncated } = recordOf(given);
  return kind === 'text'
    ? {
        kind,
        name: textOf(name),
        content: textOf(content),
        truncated: truncated === true,
        path: textOf(path),
      }
    : { kind: 'image', name: textOf(name), path: textOf(path) };
};

/** The Codex engine: one agent server for every window of Codex and of the GPT subscription. */
export function createCodex<Rec extends QueuedMessage>(options: CodexOptions<Rec>) {
  // The callbacks below name `core` while it is still being built. That works because they run
  // later; a call during construction would hit the unassigned constant and throw.
  const core: CodexCore = {
    ...createRegistry(),
    ports: options,
    compactWaits: createCompactWaits(),
    wire: createAppServer({
      launch: options.launch,
      serverSettings: options.serverSettings,
      onRequest: (request) => handleServerRequest(core, request),
      onNotification: (method, params) => handleNotification(core, method, params),
      onDown: () => restartAppServer(core),
    }),
    onTurnIdle: (turn) => onTurnIdle(core, turn),
    goOn: (turn, held) => void goOnWith(core, turn, held),
    // Counts anew at each call, so it has to run after the maps have changed, as at the end of
    // `restartAppServer`. Two live turns, one starting ask and no compact wait report 3 with
    // ['codex']; a count of 0 reports an empty list.
    syncPower() {
      const count = liveTurns(core).length + core.startingAsks.size + core.compactWaits.waits.size;
      options.power.setBusy('codex', count, count > 0 ? ['codex'] : []);
    },
  };

  /** A window starts turns of the GPT subscription only; a Codex turn starts from the queue. */
  function askSub(event: AskContext, request: unknown): void {
    const { id, agent, prompt, opts } = recordOf(request);
    // These requests are dropped without an answer. The last check keeps a repeated id from
    // starting a second turn beside the one already registered under it.
    if (agent !== 'gpt' || !SAFE_ARG.test(textOf(id)) || core.codexTurns.has(textOf(id))) return;
    // Unlike the checks above, this refusal is told to the window, under the id it chose, so the
    // chat that asked can show the error.
    if (crashHold()) {
      sendTo(event.sender, { id: textOf(id), type: 'error', text: t('main.errnet.hold') });
      return;
    }
    const { threadId, model, effort, sandbox, web, instanceId, attachments, history } = recordOf(opts);
    // The seal cleans the selections, and keeps the source only when the chat's journal holds it.
    const { brainState, userSource } = recordOf(opts) as CodexAskRequest['opts'];
    // The window's data is untyped, so fields are coerced one by one. A missing `web` means on
    // here, since only an explicit false turns it off; in `startFromOutbox` a missing one means
    // off.
    const ask: CodexAskRequest = {
      id: textOf(id),
      agent,
      prompt: textOf(prompt),
      opts: {
        threadId: textOf(threadId),
        model: textOf(model),
        effort: textOf(effort),
        sandbox,
        web: web !== false,
        instanceId: textOf(instanceId),
        attachments: listOf(attachments).map(attachmentOf),
        history: listOf(history).map((message): CarriedMessage => {
          // Only 'bot' is kept as a role; whatever else the window sends counts as the user's
          // words. A bot message is tied to the thread this ask names.
          const { role, text } = recordOf(message);
          return role === 'bot'
            ? { role, text: textOf(text), sid: textOf(threadId) }
            : { role: 'user', text: textOf(text) };
        }),
        brainState,
        userSource,
      },
    };
    // No callback is passed, so the outcome isn't handed back here as it is in `startFromOutbox`.
    void runCodexAsk(core, { sender: event.sender }, ask);
  }

  return {
    register(registry: Registry<AskContext>): void {
      serve(registry, codexBridge, {
        askSub,
        // Takes an object with an id or the bare id: { id: 'a' } stops 'a', and a request in which
        // no id is found is used as the id itself.
        stopCodex: (_event, request) => void stopTurn(core, recordOf(request).id ?? request),
        stopCodexWin: (_event, request) => void stopColumn(core, recordOf(request).instanceId),
        codexModels: () => codexModelCatalog(),
        codexLimits: () => fetchCodexRateLimits(options.launch),
        codexAccount: () => currentAccountFp(),
        codexMigrateAccts: (_event, pairs) => migrateThreadAccts(pairs),
        forkCodexThread: (_event, request) => forkThreadForBranch(core, recordOf(request).threadId),
        compactCodexThread: (event, request) => {
          const { threadId, priorCtx, instanceId } = recordOf(request);
          // An unfit instance id becomes empty instead of refusing the call; the thread is still
          // compacted.
          const column = SAFE_ARG.test(textOf(instanceId)) ? textOf(instanceId) : '';
          return compactCodexThread(core, threadId, priorCtx, { wc: event.sender, instanceId: column });
        },
      });
    },

    // The turn runs under `appTurnId`, the same kind of id that `steerFromOutbox` takes later to
    // reach it. Empty settings and an empty thread id are sent as null, so '' and a missing value
    // look alike to the ask.
    startFromOutbox(
      rec: Rec,
      _attemptId: string,
      appTurnId: string,
      wc: PageHandle | null,
    ): Promise<EngineAnswer> {
      const { settings, chatId, qid, brainSel } = rec;
      const { model, effort, sandbox, web } = settings;
      const { prompt, meta, history } = chatBefore(options, 'codex', rec);
      const request: CodexAskRequest = {
        id: appTurnId,
        agent: 'codex',
        prompt,
        opts: {
          threadId: meta.threadId || null,
          ...(brainSel ? { brainState: brainSel } : {}),
          model: model || null,
          effort: effort || null,
          sandbox,
          instanceId: rec.view.instanceId,
          chatId,
          qid,
          userSource: options.record.userSourceOf(rec),
          web: Boolean(web),
          attachments: options.record.attachmentsOf(rec),
          history,
        },
      };
      // Stays pending until `runCodexAsk` calls back. A refusal resolves with ok false and a
      // reason, 'refused' when none is given, so the caller must look at `ok` and not wait for a
      // rejection.
      return new Promise((resolve) => {
        // A queued message may start with no window open; `NO_WINDOW` then takes the sender's
        // place.
        void runCodexAsk(core, { sender: wc ?? NO_WINDOW, __outbox: true }, request, (ok, reason) =>
          resolve(ok ? { ok: true } : { ok: false, reason: reason || 'refused' }),
        );
      });
    },

    steerFromOutbox: (appTurnId: string, frame: SteerFrame) => steerFromOutbox(core, appTurnId, frame),
    busyInstance: (instanceId: string): boolean => isBusy(core, (owner) => owner.instanceId === instanceId),
    // A missing window counts as not busy, and `stopTurnsForWc` likewise stops nothing for it.
    busyForWc: (wc: PageHandle | undefined): boolean => wc !== undefined && isBusy(core, ofWindow(wc)),
    stopColumn: (instanceId: unknown): boolean => stopColumn(core, instanceId),
    stopTurnsForWc: (wc: PageHandle | undefined): void => void (wc && stopTurnsBy(core, ofWindow(wc))),

    /** After a sleep the silence is counted anew; a turn that waits for the person stays on hold. */
    rearmIdleWatchdogs(): void {
      for (const turn of liveTurns(core)) if (turn.idleTimer) armTurnIdle(core, turn);
      // Compact waits are armed without a condition, unlike turns, where a missing timer means the
      // turn is on hold.
      for (const wait of core.compactWaits.waits.values()) wait.arm();
    },

    forgetThread: (threadId: string): Promise<void> => deleteThread(core, threadId),
    restartAppServer: (): void => restartAppServer(core),
    /** Before a login and at a logout: no process may go on working under the old account. */
    stopAppServerForAuth: (): void => restartAppServer(core),
    // Goes further than a restart: it also empties the starting and cancelled asks and withdraws
    // the tool connections, so nothing is left to go on afterwards.
    killAppServer: (): void => killAppServer(core),
    codexLoginStatus,
    // Needs the launch function and not the core, because the limits come from a separate
    // short-lived server.
    fetchCodexRateLimits: () => fetchCodexRateLimits(options.launch),
  };
}

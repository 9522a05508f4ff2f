// The engine behind the real queue and the real chat store, over a fresh data folder. For tests and benches.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type ClaudeOptions, createClaude } from '../../src/main/services/claude/claude.ts';
import type { ClaudePorts } from '../../src/main/services/claude/claude-core.ts';
import type { OutboxRecord } from '../../src/main/services/outbox/outbox-types.ts';
import { openRun } from '../../src/main/services/outbox/testing/outbox-run-fixture.ts';
import { shownText } from '../../src/shared/shown-text.ts';
import type { ClaudeStreamData } from '../../src/shared/turn-events.ts';
import type { SceneStep } from './claude-program.ts';

/**
 * Text and result frames carry this id, so a scene stays within one session.
 */
export const SESSION = 'session-1';

/** Frames as the program writes them, with the fields that are read. */
export const says = {
  text: (text: string): SceneStep => ({
    say: {
      type: 'stream_event',
      session_id: SESSION,
      event: { type: 'content_block_delta', delta: { type: 'text_delta', text } },
    },
  }),
  result: (fields: object = {}): SceneStep => ({
    say: { type: 'result', subtype: 'success', is_error: false, session_id: SESSION, result: '', ...fields },
  }),
  // Built on `result`, so `subtype` stays 'success' beside `is_error: true` unless the fields
  // change it. They are spread last and win even over the text given.
  failure: (result: string, fields: object = {}): SceneStep =>
    says.result({ is_error: true, result, ...fields }),
  // The ids are fixed: a scene with two tasks has to pass its own `task_id` for the second.
  task: (subtype: string, fields: object = {}): SceneStep => ({
    say: { type: 'system', subtype, task_id: 'task-1', run_id: 'run-1', tool_use_id: 'call-1', ...fields },
  }),
};

/** Starts whatever lies at the program's place in a home folder. */
export const launchIn =
  (home: string): ClaudePorts['launch'] =>
  ({ opts }, _prompt, forceNoResume) => {
    // An empty session id counts as none, and `forceNoResume` wins over any id. The flag goes back
    // to the caller with the child, so it must agree with the arguments.
    const usedResume = Boolean(opts.sessionId) && !forceNoResume;
    const args = usedResume ? ['--resume', opts.sessionId ?? ''] : [];
    // The child gets this one variable and nothing of the parent's environment, so a program
    // placed here can't count on the parent's PATH.
    const child = spawn(join(home, '.local/bin/claude'), args, { env: { CLAUDE_CONFIG_DIR: home } });
    return { child, usedResume, usedReplayFlag: true };
  };

/**
 * Engine and queue need each other. The engine is made first, with ports that look up `run` only
 * when they are called; then `openRun` gets the engine's functions. A port that used `run` before
 * `openRun` has resolved would throw. `ports` is spread last and replaces a whole group, not
 * single functions in it.
 */
export async function openEngine(home: string, ports: Partial<ClaudeOptions<OutboxRecord>> = {}) {
  const perm = { claude: 'ask' };
  const live = new Set<string>();
  const engine = createClaude<OutboxRecord>({
    outbox: {
      turnConfirmed: (...fact) => run.outbox.turnConfirmed(...fact),
      turnEnded: (...fact) => run.outbox.turnEnded(...fact),
      turnClosed: (...fact) => run.outbox.turnClosed(...fact),
      injectAck: (...fact) => run.outbox.injectAck(...fact),
      injectRecall: (...fact) => run.outbox.injectRecall(...fact),
    },
    liveTurns: {
      // `live` holds the turns begun and not yet discarded, which `close` waits for. If the caller
      // passes a `liveTurns`, it stays empty and `close` waits for `killClaude` alone.
      begin: (_agent, turnId) => live.add(turnId),
      discard: (_agent, turnId) => live.delete(turnId),
    },
    draft: { update: (...text) => run.turnDraft.update(...text) },
    permissions: { cancelFor: () => undefined },
    judgeTool: () => ({ behavior: 'allow' }),
    // Read anew at each call, as in `buildPrompt`: a test may set `perm.claude` on the returned
    // object between turns.
    getPolicy: () => perm.claude,
    isAttachment: () => true,
    power: { setBusy: () => undefined },
    rememberStepPastDoor: () => undefined,
    holdWordForAnswer: () => null,
    observeControlShadowRoute: () => undefined,
    buildPrompt: ({ prompt }) => ({
      content: prompt,
      level: 'folder',
      web: true,
      policy: { perm: perm.claude },
    }),
    launch: launchIn(home),
    starter: {
      seal: (_agent, _event, payload) => payload,
      createHost: () => undefined,
      refreshNeeded: () => false,
      refresh: async () => {},
    },
    fetchUsage: async () => null,
    chatStore: {
      getChatMeta: (...chat) => run.chatStore.getChatMeta(...chat),
      readJournalSync: (...chat) => run.chatStore.readJournalSync(...chat),
    },
    record: {
      askTextOf: ({ text }) => text,
      attachmentsOf: () => [],
      userSourceOf: () => undefined,
      pictureNote: () => undefined,
    },
    ...ports,
  });
  const claude = { start: engine.startFromOutbox, inject: engine.relayFromOutbox, busy: engine.busyInstance };
  const run = await openRun(home, { engines: { claude } });

  const channels = new Map<string, (event: object, ...args: never[]) => unknown>();
  // `handle` and `on` fill the same map, so `call` reaches both kinds of channel; a second
  // listener on a name replaces the first.
  const listen = (channel: string, answer: (event: never, ...args: never[]) => unknown) =>
    void channels.set(channel, answer as never);
  engine.register({ handle: listen, on: listen, validateSender: () => true });

  // `run.events` mixes turn events, told by `type`, with others that bear a `kind`. The list is
  // filtered afresh at each call, so it shows what has come by then.
  const events = () =>
    (run.events as unknown as ClaudeStreamData[]).filter((event) => 'type' in event && !('kind' in event));
  return {
    ...run,
    engine,
    perm,
    /** Ends everything and waits until the queue has heard of it. */
    async close() {
      await engine.killClaude();
      // Looks every 5 ms, without a time limit.
      while (live.size > 0) await wait(5);
    },
    /** What the window asks on a channel. */
    call: (channel: string, request: object) =>
      channels.get(channel)?.({ sender: run.page }, request as never),
    /** What the window got of its turns, in order. */
    stream: events,
    /** The saved answer, as the chat shows it without a click. */
    told: () =>
      run.events.flatMap((event) => (event.kind === 'answerSaved' ? shownText(event.msg) : [])).at(-1),
    terminals: () => events().filter(({ type }) => type === 'done' || type === 'error'),
    // Joins the text of all turns so far, not only of the last one.
    answer: () =>
      events()
        .map((event) => (event.type === 'delta' ? event.text : ''))
        .join(''),
  };
}

export type Engine = Awaited<ReturnType<typeof openEngine>>;

// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { CodexStreamData } from '../../shared/turn-events.ts';
import { forgetStores } from '../chats/agent-store.ts';
import { startChats } from '../chats/start.ts';
import { codexCfg } from '../composer/defaults.ts';
import { startComposer } from '../composer/start.ts';
import { startFeed } from '../feed/start.ts';
import { setAgentLoginMode } from '../state/agents.ts';
import { chatsOf } from '../state/chats.ts';
import { forgetCalls } from '../state/testing/play-calls.ts';
import { codexPending } from '../state/turns.ts';
import { codexInstances } from '../state/windows.ts';
import { startTurns } from '../turns/start.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { performSend } from './perform-send.ts';
import { startSend } from './start.ts';
import { stopColumn } from './stop.ts';

interface Request {
  readonly id: string;
  readonly opts: Record<string, unknown>;
}

/**
 * Requests in the order in which they left, each with the road that it took. The last one belongs
 * to the turn that the helpers below answer.
 */
let asked: [road: string, Request][];
let stopped: string[];
let col: HTMLElement;
let listener: (data: CodexStreamData) => void;

// The registries, the stores and the chats are state of their modules, which outlives a test.
// Without this a turn or a GPT chat of one test would still be there in the next.
beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  for (const registry of [codexInstances, codexPending]) registry.clear();
  forgetStores();
  forgetCalls();
  chatsOf('gpt').length = 0;
  asked = [];
  stopped = [];
  const ask = (road: string) => (request: Request) => void asked.push([road, request]);
  const stop = (road: string) => () => void stopped.push(road);
  // The bridge stands on `window` before the start functions run, since what they start reaches
  // the main process through it. Both roads record into one list, so a test can compare the order
  // of subscription and key.
  Object.assign(window, {
    sundrel: {
      setUiLang: async () => {},
      accessLevels: async () => ({ ok: false }),
      permGet: async () => ({ ok: false }),
      turnsOrphans: async () => ({ ok: false }),
      providerCaps: async () => ({}),
      onChatsSpaceWarning: () => {},
      onWordsUnsaved: () => {},
      onClaudeStream: () => {},
      onOutboxEvent: () => {},
      onConnectionsChanged: () => {},
      onCodexStream(listen: typeof listener) {
        listener = listen;
      },
      askSub: ask('subscription'),
      providerAsk: ask('key'),
      stopCodex: stop('subscription'),
      stopCodexWin: () => {},
      stopProvider: stop('key'),
      stopProviderWin: () => {},
    },
  });
  for (const start of [startFeed, startComposer, startTurns, startSend, startChats]) start();
  col = drawAgentWindow('gpt', 'gpt-1');
  document.body.replaceChildren(col);
  return () => void vi.useRealTimers();
});

/**
 * The sending is not awaited: it prepares the turn over several promises. Advancing by 0 ms lets
 * them run out, and the request that left last is then the one of this text.
 */
async function say(text: string): Promise<Request> {
  void performSend(col, { text, atts: [], quotes: [] });
  await vi.advanceTimersByTimeAsync(0);
  return asked.at(-1)?.[1] as Request;
}

/**
 * `answer` brings the words, `done` ends the turn. The 2000 ms let timers that follow the end run
 * out, so the next `say` meets a free window.
 */
async function answered(text: string, threadId = ''): Promise<void> {
  const id = asked.at(-1)?.[1].id ?? '';
  listener({ id, type: 'answer', text } as CodexStreamData);
  listener({ id, type: 'done', threadId, acct: 'me' } as CodexStreamData);
  await vi.advanceTimersByTimeAsync(2000);
}

test('the subscription works with the access that Codex has', async () => {
  codexCfg.sandbox = 'folder';
  expect((await say('one')).opts).toMatchObject({ sandbox: 'folder' });
});

// The third turn goes by key, and `startProviderTurn` then sets the chat's thread to null, since
// that thread never heard A3. So the fourth request has `threadId: null` instead of `thread-1`,
// and its history carries all six entries from 'one' to 'A3'.
test('what was answered by key is known to the subscription afterwards', async () => {
  await say('one');
  await answered('A1', 'thread-1');
  expect((await say('two')).opts).toMatchObject({ threadId: 'thread-1' });
  await answered('A2', 'thread-1');
  setAgentLoginMode('gpt', 'key');
  await say('three');
  await answered('A3');
  setAgentLoginMode('gpt', 'sub');
  const { threadId, history } = (await say('four')).opts;
  expect(asked.map(([road]) => road)).toEqual(['subscription', 'subscription', 'key', 'subscription']);
  expect(threadId).toBeNull();
  expect(history).toMatchObject(['one', 'A1', 'two', 'A2', 'three', 'A3'].map((text) => ({ text })));
});

// The login changes while the turn is still running. Had the stop gone by the login of the moment,
// the first case would record 'key' and the subscription's answer would run on.
test.each([
  ['sub', 'key', 'subscription'],
  ['key', 'sub', 'key'],
] as const)('an answer begun by %s is stopped there, also after a switch to %s', async (from, to, road) => {
  setAgentLoginMode('gpt', from);
  await say('one');
  setAgentLoginMode('gpt', to);
  stopColumn(col);
  expect(stopped).toEqual([road]);
});

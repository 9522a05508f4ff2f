/*
 * Registers the chat store on a given folder without a real window: handlers go into a map by
 * channel, and what the store sends to the window gathers in a list. Calls look their handler up
 * in that map, so a restart, which registers again, replaces the handlers while the folder and the
 * list stay.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type ChatStoreDeps, register } from '../chat-store/register.ts';

type Handler = (event: { own: boolean }, ...args: never[]) => unknown;

export interface StoreForTests {
  readonly data: string;
  readonly sent: unknown[];
  call(channel: string, ...args: unknown[]): unknown;
  callFromElsewhere(channel: string): unknown;
  /** What a new start of the workspace finds: nothing in memory, everything on disk. */
  restart(): void;
  path(...names: string[]): string;
  lines(agent: string, chatId: string): unknown[];
}

interface Options extends Pick<ChatStoreDeps, 'isAnswered' | 'warnDirBytes'> {
  readonly data: string;
}

export function openStore(options: Options): StoreForTests {
  const { data } = options;
  const handlers = new Map<string, Handler>();
  const sent: unknown[] = [];
  const webContents = { send: (channel: string, payload: unknown) => sent.push([channel, payload]) };
  const start = () =>
    register(
      {
        handle: (channel, answer) => handlers.set(channel, answer),
        on: () => {},
        // The flag is true from call and false from callFromElsewhere, so a test decides whether
        // the store sees the sender as valid.
        validateSender: (event: { own: boolean }) => event.own,
      },
      {
        getUserDataDir: () => data,
        getMainWindow: () => ({ isDestroyed: () => false, webContents }),
        ...options,
      },
    );
  start();
  const call = (own: boolean, channel: string, args: unknown[]) =>
    handlers.get(channel)?.({ own }, ...(args as never[]));
  const path = (...names: string[]) => join(data, 'chats', ...names);
  return {
    data,
    sent,
    call: (channel, ...args) => call(true, channel, args),
    callFromElsewhere: (channel) => call(false, channel, []),
    restart: start,
    path,
    // Each line ends with a newline: two lines split into three pieces, the last one empty, and
    // slice drops it before parsing.
    lines: (agent, chatId) =>
      readFileSync(path(agent, `${chatId}.jsonl`), 'utf8')
        .split('\n')
        .slice(0, -1)
        .map((line) => JSON.parse(line)),
  };
}

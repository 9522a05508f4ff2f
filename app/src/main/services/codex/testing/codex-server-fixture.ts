/*
 * Plays the server process in memory: `launch` returns a child made of event emitters, whose
 * `stdin.write` parses a line, records it in `heard` and looks up an answer by its method. Answers
 * leave as `data` events on `stdout`, one JSON text per line. `say`, `write` and `die` act on the
 * child launched last, so the engine must have launched one first. `turnFrames` builds
 * notifications to hand to `say`.
 */
import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { Frame } from '../server/codex-frames.ts';

export type Answer = { readonly result: object } | { readonly error: object } | undefined;

export interface ScriptedServer {
  launch(): ChildProcess;
  /** All that the engine wrote, newest last. */
  readonly heard: Frame[];
  asked(method: string): Frame[];
  /** Several lines in one read. */
  say(...frames: (object | string)[]): void;
  /** Bytes as they come, in one read. */
  write(bytes: Buffer): void;
  die(): void;
  readonly starts: number;
}

/** A server that answers as the test says; a method without an answer is left waiting. */
export function scriptedServer(
  answers: Readonly<Record<string, (params: Frame) => Answer>> = {},
): ScriptedServer {
  const heard: Frame[] = [];
  let current: EventEmitter & { stdout?: EventEmitter } = new EventEmitter();
  let threads = 0;
  let starts = 0;
  // The test's own answers are spread last and win. `turn/start` has no entry here, so it waits
  // unless the test answers it.
  const usual: Record<string, (params: Frame) => Answer> = {
    initialize: () => ({ result: {} }),
    'thread/start': () => {
      // Counted across launches: a restarted server goes on with `thread-2`, not `thread-1` again.
      threads += 1;
      return { result: { thread: { id: `thread-${threads}` } } };
    },
    'thread/resume': () => ({ result: {} }),
    'thread/unsubscribe': () => ({ result: {} }),
    'turn/interrupt': () => ({ result: {} }),
    'thread/backgroundTerminals/clean': () => ({ result: {} }),
    ...answers,
  };

  function launch(): ChildProcess {
    starts += 1;
    const child = new EventEmitter();
    const stdout = new EventEmitter();
    const write = (line: string) => {
      const frame = JSON.parse(line) as Frame & { method?: string };
      heard.push(frame);
      const answer = frame.method && usual[frame.method]?.(frame.params as Frame);
      // Sent after `write` has returned, as a real process would, and on the `stdout` of the child
      // that was asked, even if another has been launched since.
      if (answer) setImmediate(() => stdout.emit('data', lines([{ id: frame.id, ...answer }])));
    };
    current = Object.assign(child, {
      stdout,
      stdin: Object.assign(new EventEmitter(), { write }),
      // Reports success but emits no `close`; that comes from `die`.
      kill: () => true,
    });
    return current as unknown as ChildProcess;
  }

  const lines = (frames: readonly (object | string)[]) =>
    Buffer.from(frames.map((each) => `${typeof each === 'string' ? each : JSON.stringify(each)}\n`).join(''));

  return {
    launch,
    heard,
    asked: (method) => heard.filter((frame) => frame.method === method),
    say: (...frames) => void current.stdout?.emit('data', lines(frames)),
    write: (bytes: Buffer) => void current.stdout?.emit('data', bytes),
    die: () => void current.emit('close', 1, null),
    // A getter, because a plain property would keep the 0 it had when the object was built.
    get starts() {
      return starts;
    },
  };
}

/** Frames as the server writes them. */
export const turnFrames = (threadId: string, turnId: string) => {
  const place = { threadId, turnId };
  const item = (method: string, fields: object) => ({ method, params: { ...place, item: fields } });
  return {
    started: { method: 'turn/started', params: { threadId, turn: { id: turnId, status: 'inProgress' } } },
    delta: (itemId: string, delta: string) => ({
      method: 'item/agentMessage/delta',
      params: { ...place, itemId, delta },
    }),
    // The fields come after the status, so a test can override it.
    begins: (fields: object) => item('item/started', { status: 'inProgress', ...fields }),
    ends: (fields: object) => item('item/completed', { status: 'completed', ...fields }),
    completed: (status = 'completed', error?: object) => ({
      method: 'turn/completed',
      params: { threadId, turn: { id: turnId, status, error } },
    }),
    notice: (method: string, fields: object) => ({ method, params: { ...place, ...fields } }),
  };
};

/*
 * Turns calls into messages for the shell and routes what comes back. A request takes a fresh
 * number, leaves its settler in `waiting` and goes out through `tell`; `receive` settles it by
 * that number, or hands an event to its channel's listeners. A file stays on the page under its
 * call's number until `takeFile` collects it.
 */
import type { ToPage, ToShell } from '../../shared/page-protocol.ts';
import { createCodec } from '../../shared/wire-codec.ts';
import type { Wire } from './wire.ts';

interface NativeBytes extends Uint8Array {
  toBase64(): string;
}
const FromBase64 = Uint8Array as unknown as { fromBase64(text: string): Uint8Array };

const { pack, unpack } = createCodec({
  encode: (bytes) => (bytes as NativeBytes).toBase64(),
  decode: (text) => FromBase64.fromBase64(text),
});

type Answer = Extract<ToPage, { kind: 'answer' | 'event' }>;

/** The bridge's wire over the shell's text lines. */
export function createCalls(
  tell: (message: ToShell) => Promise<void> | undefined,
  now: Readonly<Record<string, string>>,
): Wire & { receive(message: Answer): void; takeFile(id: number): File | undefined } {
  const waiting = new Map<number, (value: unknown, error?: unknown) => void>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const files = new Map<number, File>();
  // Not from 0: an answer that comes late, after a reload, must not meet a call of the next page.
  let last = Math.floor(Math.random() * 2 ** 52);
  const ask = <T>(message: (id: number) => ToShell) =>
    new Promise<T>((resolve, reject) => {
      const id = ++last;
      // Registered before the message leaves, so even an immediate answer finds it.
      waiting.set(id, (value, error) => (error ? reject(error) : resolve(value as T)));
      tell(message(id))?.catch(reject);
    });
  return {
    receive(message) {
      if (message.kind === 'event') {
        const payload = unpack(message.payload);
        for (const listener of listeners.get(message.channel) ?? []) listener(payload);
        return;
      }
      // An answer with an unknown number is ignored.
      waiting.get(message.id)?.(unpack(message.value), message.error && unpack(message.error));
      waiting.delete(message.id);
    },
    // Gives each file once; asking again yields undefined.
    takeFile(id) {
      const file = files.get(id);
      files.delete(id);
      return file;
    },
    pathOf: (file) =>
      ask((id) => {
        files.set(id, file);
        return { kind: 'path', id };
      }),
    invoke: (channel, ...args) => ask((id) => ({ kind: 'invoke', id, channel, args: pack(args) })),
    // No answer is awaited, so a rejected `tell` is swallowed.
    send: (channel, ...args) =>
      void tell({ kind: 'send', channel, args: pack(args) })?.catch(() => undefined),
    // Answers at once from the texts given at creation; an absent channel reads as null.
    now: (channel) => JSON.parse(now[channel] ?? 'null'),
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(listener));
      return () => known.delete(listener);
    },
  };
}

/*
 * Turns the channel table into callable methods: each entry's kind picks the wire call, and a
 * shape of the same name, if there is one, wraps it to check or rearrange the arguments.
 */
import type { Method, Table } from '../../shared/channels/contract.ts';
import { SHAPES } from './shapes.ts';
import type { Methods, Wire } from './wire.ts';

type Listener = (payload: unknown) => void;

/** The method behind each line of the table. */
export function bridgeMethods(table: Table, wire: Wire): Methods {
  const plain = ({ kind, channel }: Method) => {
    if (kind === 'invoke') return (...args: unknown[]) => wire.invoke(channel, ...args);
    if (kind === 'send') return (...args: unknown[]) => wire.send(channel, ...args);
    if (kind === 'now') return () => wire.now(channel);
    // Hands back what `wire.on` returns, the function that unsubscribes.
    return (listener: Listener) => wire.on(channel, listener);
  };
  return Object.fromEntries(
    Object.entries(table).map(([name, method]) => {
      const call = plain(method) as (...args: unknown[]) => unknown;
      return [name, SHAPES[name]?.(call, wire) ?? call];
    }),
  );
}

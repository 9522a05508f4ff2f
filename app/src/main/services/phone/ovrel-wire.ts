// The queue has one port for events and one for its watchers; here several listeners share them, each in its own guard.
import type { ModeNow, OutboxEvent } from '../../../shared/outbox-events.ts';
import { isRecord, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { redactSecrets } from '../../core/safe/index.ts';

/** A window column and the chat that it shows. */
export interface ColumnRow {
  readonly instanceId: string;
  readonly agent: string;
  readonly chatId: string;
  readonly modeNow: ModeNow;
}

/**
 * A listener is synchronous, only reads what it is handed, and makes the queue emit nothing within the call.
 * Events carry paths and whole texts: whoever sends something outward trims and masks it.
 */
export interface OutboxListener {
  readonly name: string;
  onEvent?(event: OutboxEvent, seq: number): unknown;
  onWatchersChanged?(rows: readonly ColumnRow[], seq: number): unknown;
}

type Road = 'onEvent' | 'onWatchersChanged';
type Listen = (given: unknown, seq: number) => unknown;
type Row = { readonly name: string; readonly record: object } & Record<Road, Listen | undefined>;

const NAME_MAX_CHARS = 64;

export function createFanout(listeners: readonly OutboxListener[], log?: (line: string) => void) {
  const say = (line: string) => orElse(() => log?.(`[ovrel-wire] listener ${line}`), undefined);
  const rows: Row[] = [];
  for (const record of listeners) {
    const row = isRecord(record) ? rowOf(record) : undefined;
    const flaw = row && flawOf(row, rows);
    if (!row) say('skipped: not a record');
    else if (flaw) say(`${row.name} skipped: ${flaw}`);
    else rows.push(row);
  }

  function deliverOn<Given>(road: Road): (given: Given) => void {
    let count = 0;
    const fail = (name: string, error: unknown) => say(`${name} failed on ${road}: ${reasonOf(error)}`);
    return (given) => {
      const seq = ++count;
      for (const { name, [road]: listen } of rows) {
        try {
          const result = listen?.(given, seq) as PromiseLike<unknown> | undefined;
          if (typeof result?.then === 'function') result.then(undefined, (error) => fail(name, error));
        } catch (error) {
          fail(name, error);
        }
      }
    };
  }

  return {
    onEvent: deliverOn<OutboxEvent>('onEvent'),
    onWatchersChanged: deliverOn<readonly ColumnRow[]>('onWatchersChanged'),
  };
}

function rowOf(record: Record<string, unknown>): Row {
  const own = (key: string) => (Object.hasOwn(record, key) ? record[key] : undefined);
  const port = (road: Road) => (typeof own(road) === 'function' ? (own(road) as Listen) : undefined);
  // On one line, so that a name can't forge its neighbour in the log.
  const name = (textOf(own('name')) || 'unnamed').slice(0, NAME_MAX_CHARS).replace(/[\r\n]+/g, ' ');
  return { name, record, onEvent: port('onEvent'), onWatchersChanged: port('onWatchersChanged') };
}

function flawOf(row: Row, accepted: readonly Row[]): string | undefined {
  if (!row.onEvent && !row.onWatchersChanged) return 'listens to nothing';
  if (accepted.some(({ record }) => record === row.record)) return 'duplicate record';
  return accepted.some(({ name }) => name === row.name) ? 'duplicate name' : undefined;
}

const reasonOf = (error: unknown): string =>
  orElse(
    () => redactSecrets(String(isRecord(error) && 'message' in error ? error.message : error)),
    '(unreadable reason)',
  );

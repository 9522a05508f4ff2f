/*
 * Reduces an untrusted payload to known fields and writes it as JSON next to the bot's socket.
 * `clean` shapes the whole, `itemsOf` sifts the entries, and failures are returned as records
 * instead of thrown.
 */
import { messageOf } from '../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { writeFileAtomic } from '../files/index.ts';

const FILE_MAX_BYTES = 256 * 1024;
const ITEMS_MAX = 200;

type Item = Readonly<Record<string, unknown>>;

/** Hands the person's reminders to the bot bridge, which picks them up beside its socket. */
export function write(socketPath: string, payload: unknown): { ok: true } | { ok: false; error: string } {
  try {
    const json = JSON.stringify(clean(payload));
    // Bytes, not characters: a Cyrillic letter takes two in UTF-8. Refusing before the write keeps
    // the previous file.
    if (Buffer.byteLength(json) > FILE_MAX_BYTES) return { ok: false, error: 'too-large' };
    writeFileAtomic(`${socketPath}.reminders.json`, json, { mode: 0o600 });
    return { ok: true };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}

function clean(payload: unknown) {
  const given = recordOf(payload);
  // Text such as '240' is accepted as 240; whatever isn't a whole number then becomes 0.
  const offset = typeof given.tzOffsetMin === 'string' ? Number(given.tzOffsetMin) : given.tzOffsetMin;
  return {
    tzOffsetMin: Number.isInteger(offset) ? offset : 0,
    list: itemsOf(given.list).map(({ id, text, time, days, alarm }) => ({
      id,
      text,
      time: textOf(time),
      days: listOf(days),
      alarm: alarm === true,
    })),
    say: itemsOf(given.say).map(({ id, text }) => ({ id, text })),
  };
}

function itemsOf(list: unknown): Item[] {
  // The cut comes before the filter, so malformed entries use up places among the 200.
  return listOf(list)
    .slice(0, ITEMS_MAX)
    .map(recordOf)
    .filter(({ id, text }) => typeof id === 'string' && typeof text === 'string');
}

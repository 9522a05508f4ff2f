// A double of the phone's app. It signs with WebCrypto and a canonical form of its own.
import { subtle } from 'node:crypto';
import type { Line } from './bot.ts';

interface Road {
  relay(call: Line): Promise<Line>;
  /** Where the phone keeps its key. */
  readonly kept: { phone?: { deviceId: string; deviceKey: string } };
  save?(): void;
}

/**
 * These go out without the boot id, so a phone that has not learned it yet can still send them.
 */
const READS = ['phone-snapshot', 'phone-events', 'phone-chat'];
const CHUNK_BYTES = 120_000;

/**
 * The signature holds only if the same call gives the same text, however its object was built. So
 * names are sorted and undefined ones dropped: { b: 1, a: undefined } gives {"b":1}. Arrays keep
 * their order.
 */
function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const names = Object.keys(value).filter((name) => (value as Line)[name] !== undefined);
  return `{${names
    .sort()
    .map((name) => `${JSON.stringify(name)}:${canonical((value as Line)[name])}`)
    .join(',')}}`;
}

export type Phone = ReturnType<typeof createPhone>;

export function createPhone(road: Road) {
  let bootId = '';
  /** Of the tasks sent since the workspace started: it counts anew after each start. */
  let tasks = 0;

  /** The call as it travels; a test may record it and play it again. */
  async function sign(method: string, given: Line = {}): Promise<Line> {
    // Read anew for each signature, so a pairing counts from the next call on.
    const { deviceId = '', deviceKey = '00' } = road.kept.phone ?? {};
    // A bootId in the given body wins over the learned one, as it is spread last.
    const body = READS.includes(method) ? given : { bootId, ...given };
    const key = await subtle.importKey(
      'raw',
      Buffer.from(deviceKey, 'hex'),
      { name: 'HMAC', hash: 'SHA-256' },
      false,
      ['sign'],
    );
    const mac = await subtle.sign(
      'HMAC',
      key,
      new TextEncoder().encode(canonical({ method, deviceId, body })),
    );
    return { deviceId, method, body, signature: Buffer.from(mac).toString('hex') };
  }

  async function call(method: string, body?: Line): Promise<Line> {
    const reply = await road.relay(await sign(method, body));
    // The id is learned from replies. A new one starts the count of tasks again, and later bodies
    // carry it.
    if (reply.bootId && reply.bootId !== bootId) {
      bootId = reply.bootId;
      tasks = 0;
    }
    return reply;
  }

  async function upload(name: string, bytes: Buffer, kind = 'attach-chunk'): Promise<Line> {
    const blobId = `blob${Date.now()}${Math.floor(Math.random() * 1000)}`;
    // A file of 250,000 bytes goes in three chunks: the third holds 10,000 and is the last, as
    // 360,000 >= 250,000. An empty file still sends one empty chunk, marked as the last.
    for (let index = 0; ; index += 1) {
      const end = (index + 1) * CHUNK_BYTES;
      const chunk = bytes.subarray(end - CHUNK_BYTES, end).toString('base64');
      const reply = await call('submit-request', {
        kind,
        blobId,
        index,
        chunk,
        last: end >= bytes.length,
        name,
      });
      // Any reply that does not ask for more ends the upload, a refusal included, and the caller
      // gets it as it is.
      if (!reply.waiting) return reply;
    }
  }

  return {
    sign,
    call,
    upload,

    async pair(code: string, pin: string, label = 'Double'): Promise<Line> {
      // This goes past sign, since the key comes only with the reply.
      const reply = await road.relay({ method: 'pair', body: { code, pin, label } });
      if (!reply.ok) return reply;
      road.kept.phone = { deviceId: reply.deviceId, deviceKey: reply.deviceKey };
      road.save?.();
      return { ok: true, deviceId: reply.deviceId };
    },

    async unlock(pin: string): Promise<Line> {
      // A read needs no boot id, and its reply can bring the one that the unlock then carries.
      await call('phone-snapshot');
      return call('unlock', { pin });
    },

    async send(
      agent: string,
      chatId: string,
      text: string,
      files: Record<string, Buffer> = {},
      key?: string,
    ): Promise<Line> {
      const attachments: Line[] = [];
      // Files go up one after another. The first refusal ends the sending before the task is
      // counted, so its number stays free.
      for (const [name, bytes] of Object.entries(files)) {
        const stored = await upload(name, bytes);
        if (!stored.ok) return stored;
        attachments.push({ kind: 'ref', name, ref: stored.ref, size: stored.size });
      }
      tasks += 1;
      return call('submit-request', {
        kind: 'send-to-agent',
        requestKey: key ?? String(tasks),
        agent,
        chatId,
        text,
        attachments,
      });
    },

    answer: ({ cardId, fingerprint }: Line, answer: string) =>
      call('answer-confirm', { cardId, fingerprint, answer }),
  };
}

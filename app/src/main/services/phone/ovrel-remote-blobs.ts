// Files and speech come from the phone in chunks, since a signed body is small. Here they are joined.
import { recordOf, textOf } from '../../../shared/values.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { maskedMessage } from './masked.ts';
import { isChatId, LIMITS, type RemoteReply, refuse } from './ovrel-remote-protocol.ts';

/**
 * The number of chunks is also the next index expected, so no separate counter is kept.
 */
interface UploadAssembly {
  readonly chunks: Buffer[];
  bytes: number;
  touchedAt: number;
}

interface BlobDeps {
  now?(): number;
  /** Gives the stored file's path. */
  saveUpload?(name: string, bytes: Buffer): Promise<string>;
  /** Of 16 kHz mono samples: a text, or a record with `text`. */
  transcribe?(samples: Float32Array): unknown;
  log?(line: string): void;
}

const HELD_MAX_BYTES = 64 * 1024 * 1024;
/**
 * Counted from the last chunk accepted, not from the start of the upload.
 */
const STALE_MS = 600_000;
const HANDLES_MAX = 200;
const NAME_MAX = 200;

export type Blobs = ReturnType<typeof createBlobs>;

/**
 * The zero character keeps the two parts distinct: without it 'a' with 'bc' and 'ab' with 'c'
 * would share one key.
 */
const keyOf = (deviceId: string, blobId: string): string => `${deviceId}\0${blobId}`;

/**
 * `held` must equal the sum of `bytes` over the open uploads of all devices together. Change it
 * only along with them, or the room left will be misjudged.
 */
export function createBlobs({ now = Date.now, saveUpload, transcribe, log }: BlobDeps) {
  const open = new Map<string, UploadAssembly>();
  const handles = new Map<string, string>();
  let held = 0;

  // A key that isn't open takes off nothing, so dropping twice does no harm.
  function drop(key: string): void {
    held -= open.get(key)?.bytes ?? 0;
    open.delete(key);
  }

  /** The oldest uploads give way, until the turn comes to this one. */
  function makeRoom(key: string, bytes: number): boolean {
    // A Map runs in order of insertion, so the first key is the upload begun earliest. If that is
    // this very upload, the newer ones are spared and it finds no room itself.
    for (const oldest of open.keys()) {
      if (held + bytes <= HELD_MAX_BYTES || oldest === key) break;
      drop(oldest);
    }
    return held + bytes <= HELD_MAX_BYTES;
  }

  async function store(key: string, ref: string, name: string, bytes: Buffer): Promise<RemoteReply> {
    if (!saveUpload) return refuse('no-uploads');
    try {
      const path = await saveUpload(name, bytes);
      // Setting an existing key would leave it in its old place; deleting it first makes it the
      // newest, so it is the last to be forgotten.
      handles.delete(key);
      handles.set(key, path);
      dropOldest(handles, HANDLES_MAX);
      return { ok: true, ref, name, size: bytes.length };
    } catch (error) {
      log?.(`[ovrel-blobs] upload failed: ${maskedMessage(error)}`);
      return refuse('save-failed');
    }
  }

  async function recognise(bytes: Buffer): Promise<RemoteReply> {
    if (!transcribe) return refuse('no-voice');
    // A sample is two bytes, so an odd length can't be whole audio.
    if (bytes.length % 2 === 1) return refuse('bad-audio');
    // Little-endian 16-bit samples become numbers from -1 to just under 1: bytes 0 and 64 read as
    // 16,384 and give 0.5.
    const samples = new Float32Array(bytes.length / 2).map((_, at) => bytes.readInt16LE(at * 2) / 32_768);
    try {
      const heard = await transcribe(samples);
      // Takes either form of answer. Silence isn't a failure: it gives an empty text marked
      // `empty`.
      const text = (textOf(heard) || textOf(recordOf(heard).text)).trim();
      return { ok: true, text: text.slice(0, LIMITS.TEXT_FIELD_MAX_CHARS), ...(!text && { empty: true }) };
    } catch (error) {
      log?.(`[ovrel-blobs] transcribe failed: ${maskedMessage(error)}`);
      return refuse('voice-failed');
    }
  }

  return {
    take(deviceId: string, body: unknown): RemoteReply | Promise<RemoteReply> {
      // There is no timer: stale uploads go only when some chunk arrives, from whichever phone.
      for (const [key, { touchedAt }] of open) if (now() - touchedAt > STALE_MS) drop(key);
      const { kind, blobId, index, chunk, last, name } = recordOf(body);
      if (!isChatId(blobId)) return refuse('bad-blob-id');
      if (typeof chunk !== 'string' || !chunk) return refuse('bad-chunk');
      if (chunk.length > LIMITS.BLOB_CHUNK_MAX_CHARS) return refuse('chunk-too-big');
      // Digits in a string are accepted too; anything else becomes -1 and fails the range check
      // below.
      const place = typeof index === 'number' || /^\d+$/.test(textOf(index)) ? Number(index) : -1;
      if (!Number.isInteger(place) || place < 0 || place >= LIMITS.BLOB_MAX_CHUNKS)
        return refuse('bad-index');
      // Decoding doesn't throw on bad characters but skips them, so a chunk of nothing else shows
      // only by its zero length.
      const bytes = Buffer.from(chunk, 'base64');
      if (bytes.length === 0) return refuse('bad-chunk');

      const key = keyOf(deviceId, blobId);
      const upload = open.get(key) ?? { chunks: [], bytes: 0, touchedAt: 0 };
      // Must precede `makeRoom`, which stops at this key. Setting it again for a later chunk
      // doesn't change its place in the order.
      open.set(key, upload);
      const isNext = place === upload.chunks.length;
      // Either failure drops the whole upload, and the phone has to begin again from index 0.
      if (!isNext || !makeRoom(key, bytes.length)) {
        drop(key);
        return refuse(isNext ? 'no-space' : 'chunk-out-of-order');
      }
      upload.chunks.push(bytes);
      upload.bytes += bytes.length;
      upload.touchedAt = now();
      held += bytes.length;
      if (last !== true) return { ok: true, waiting: true, got: upload.chunks.length };

      // The upload leaves the count before the slow work starts; its chunks are still reachable
      // through `upload`.
      drop(key);
      const whole = Buffer.concat(upload.chunks);
      return kind === 'dictate'
        ? recognise(whole)
        : store(key, blobId, textOf(name).slice(0, NAME_MAX) || 'file', whole);
    },

    // The device is part of the key, so one phone can't get at another's file by its ref.
    pathOf: (deviceId: string, ref: string): string | null => handles.get(keyOf(deviceId, ref)) ?? null,
    state: () => ({ open: open.size, bytes: held, handles: handles.size }),
  };
}

import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { UNCACHED, type UpdateFeed } from './feed.ts';
import { refusal } from './refusal.ts';

/** Some networks let the first kilobytes pass and then freeze. */
const STALL_MS = 30_000;

interface Download extends Pick<UpdateFeed, 'size' | 'sha256'> {
  readonly url: string;
  readonly to: string;
  onPercent(percent: number): void;
}

/** Streams the archive to disk; what differs from the feed's size or digest is refused. */
export async function download({ url, to, size, sha256, onPercent }: Download) {
  const request = new AbortController();
  const stall = setTimeout(() => request.abort(new Error('The download stalled')), STALL_MS);
  const digest = createHash('sha256');
  let received = 0;
  let told = 0;

  async function* counted(body: AsyncIterable<Uint8Array>) {
    for await (const chunk of body) {
      stall.refresh();
      received += chunk.length;
      if (received > size) throw refusal('size');
      digest.update(chunk);
      yield chunk;
      const percent = Math.floor((received * 100) / size);
      if (percent !== told) onPercent(percent);
      told = percent;
    }
  }

  try {
    const response = await fetch(url, { ...UNCACHED, signal: request.signal });
    if (!response.ok || !response.body) throw new Error(`The archive answers with status ${response.status}`);
    // Opened first: a stream that opens the file itself may create it after a refusal has cleaned up.
    const file = await open(to, 'w');
    await pipeline(counted(response.body), file.createWriteStream());
  } finally {
    clearTimeout(stall);
    request.abort();
  }
  if (received !== size) throw refusal('size');
  if (digest.digest('hex') !== sha256) throw refusal('sha256');
}

import type { MediaAddresses, MediaAnswer } from '../../core/device-types.ts';
import { type Answer, NOT_FOUND, ORIGIN } from './origin.ts';

export const MEDIA = `${ORIGIN}/.media/`;

/** A longer piece would keep every other call waiting on the pipe. The player asks for the rest itself. */
const PIECE_BYTES = 2 ** 20;
/** Of an answer without a range, which can't be cut. The pipe breaks at a hundred megabytes. */
const WHOLE_BYTES = 32 * PIECE_BYTES;

/** Media files reach the players through the browser's pipe, piece by piece: no port is opened for them. */
export function createMedia() {
  let serve: MediaAnswer | undefined;
  const addresses: MediaAddresses = {
    handle(answer) {
      serve = answer;
    },
    address: (key) => MEDIA + key,
  };
  return {
    addresses,
    async answer(address: string, range: string | undefined): Promise<Answer> {
      const [key = ''] = address.slice(MEDIA.length).split(/[/?#]/);
      try {
        return serve ? await cut(await serve(key, range)) : NOT_FOUND;
      } catch {
        return { ...NOT_FOUND, status: 500 };
      }
    },
  };
}

async function cut(response: Response): Promise<Answer> {
  const { status } = response;
  const headers = Object.fromEntries(response.headers);
  const [, start, size] = /^bytes (\d+)-\d+\/(\d+)$/.exec(headers['content-range'] ?? '') ?? [];
  const body = await readUpTo(response, start === undefined ? WHOLE_BYTES + 1 : PIECE_BYTES);
  if (body.length > WHOLE_BYTES) return { ...NOT_FOUND, status: 413 };
  if (start !== undefined)
    headers['content-range'] = `bytes ${start}-${Number(start) + body.length - 1}/${size}`;
  return { status, headers: { ...headers, 'content-length': String(body.length) }, body };
}

async function readUpTo({ body }: Response, limit: number): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  // Leaving the loop cancels the stream, which closes its file.
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    length += chunk.length;
    if (length >= limit) break;
  }
  return Buffer.concat(chunks, Math.min(length, limit));
}

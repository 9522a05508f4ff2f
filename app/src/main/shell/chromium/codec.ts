/*
 * Packs bytes as base64 text, from just the view's own range.
 */
import { createCodec } from '../../../shared/wire-codec.ts';

export const codec = createCodec({
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text) => Buffer.from(text, 'base64'),
});

// A plain command that says too much is stopped and reports nothing; a test runs on and reports its last words.
import { redactSecrets } from '../../../core/safe/redact.ts';

type Stream = 'stdout' | 'stderr';

const LINE_FEED = 0x0a;
const isInsideCharacter = (byte: number) => (byte & 0xc0) === 0x80;

export function collectOutput(maxBytes: number, keepsTail: boolean) {
  const kept = { stdout: Buffer.alloc(0), stderr: Buffer.alloc(0) };
  const total = { stdout: 0, stderr: 0 };
  const isOver = () => total.stdout + total.stderr > maxBytes;

  function textOf(stream: Stream, share: number): string {
    let bytes = kept[stream];
    if (total[stream] > share) {
      // A tail that began inside a secret would pass the masker unrecognised.
      bytes = bytes.subarray(bytes.length - share);
      const start = bytes.indexOf(LINE_FEED) + 1 || bytes.findIndex((byte) => !isInsideCharacter(byte));
      bytes = bytes.subarray(start < 0 ? bytes.length : start);
    }
    // Exact JSON, in which the result travels, refuses what is no character.
    return redactSecrets(bytes.toString()).replace(/\p{Noncharacter_Code_Point}/gu, '\ufffd');
  }

  return {
    isOver,
    add(stream: Stream, chunk: Buffer): void {
      total[stream] += chunk.length;
      kept[stream] = Buffer.concat([kept[stream], chunk]).subarray(-maxBytes);
    },
    texts(): Record<Stream, string> {
      if (isOver() && !keepsTail) return { stdout: '', stderr: '' };
      const errorShare = Math.min(total.stderr, Math.max(maxBytes - total.stdout, Math.floor(maxBytes / 2)));
      return { stdout: textOf('stdout', maxBytes - errorShare), stderr: textOf('stderr', errorShare) };
    },
  };
}

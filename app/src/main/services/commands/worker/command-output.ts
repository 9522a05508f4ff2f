// However much a command says, it runs on. Its answer holds the beginning and the end, and how much is missing between.
import { redactSecrets } from '../../../core/safe/redact.ts';

type Stream = 'stdout' | 'stderr';

/** The end says most: there stand the summary of a test run and the error that ended it. */
const HEAD_SHARE = 0.25;
const LINE_FEED = 0x0a;
const isInsideCharacter = (byte: number | undefined) => byte !== undefined && (byte & 0xc0) === 0x80;

/** In characters. */
const SHOWN_LINE = 200;

export function collectOutput(maxBytes: number) {
  const head = { stdout: Buffer.alloc(0), stderr: Buffer.alloc(0) };
  const tail = { stdout: Buffer.alloc(0), stderr: Buffer.alloc(0) };
  const total = { stdout: 0, stderr: 0 };

  function textOf(stream: Stream, share: number): string {
    if (total[stream] <= share) return masked(head[stream]);
    // Masked before it is cut: the masker would not know half a secret.
    const first = firstPart(Buffer.from(masked(head[stream])), Math.floor(share * HEAD_SHARE));
    const last = lastPart(Buffer.from(masked(tail[stream])), Math.ceil(share * (1 - HEAD_SHARE)));
    const cut = total[stream] - first.length - last.length;
    return `${first}\n[${cut} bytes of the output are left out here]\n${last}`;
  }

  return {
    isOver: () => total.stdout + total.stderr > maxBytes,
    add(stream: Stream, chunk: Buffer): void {
      total[stream] += chunk.length;
      if (head[stream].length < maxBytes)
        head[stream] = Buffer.concat([head[stream], chunk]).subarray(0, maxBytes);
      tail[stream] = Buffer.concat([tail[stream], chunk]).subarray(-maxBytes);
    },
    /** What it said last, for the person who waits. */
    lastLine: (stream: Stream): string =>
      masked(tail[stream])
        .split(/[\r\n]+/)
        .findLast((line) => line.trim())
        ?.slice(0, SHOWN_LINE) ?? '',
    texts(): Record<Stream, string> {
      const errorShare = Math.min(total.stderr, Math.max(maxBytes - total.stdout, Math.floor(maxBytes / 2)));
      return { stdout: textOf('stdout', maxBytes - errorShare), stderr: textOf('stderr', errorShare) };
    },
  };
}

/** A progress bar draws over itself a thousand times. As in a terminal, only its last state is left. */
const withoutDrawnOver = (text: string): string =>
  text
    .split('\n')
    .map((line) => {
      const drawn = line.split('\r');
      const isBar = (at: number) => /\d%/.test(drawn[at] ?? '');
      return drawn.filter((_, at) => !isBar(at) || !isBar(at + 1)).join('\r');
    })
    .join('\n');

/** Exact JSON, in which the result travels, refuses what is no character. */
const masked = (bytes: Buffer) =>
  withoutDrawnOver(redactSecrets(bytes.toString())).replace(/\p{Noncharacter_Code_Point}/gu, '\ufffd');

/** Whole lines, or at least whole characters. */
function firstPart(bytes: Buffer, length: number): Buffer {
  let end = bytes.subarray(0, length).lastIndexOf(LINE_FEED);
  if (end < 0) for (end = length; isInsideCharacter(bytes[end]); ) end -= 1;
  return bytes.subarray(0, end);
}

function lastPart(bytes: Buffer, length: number): Buffer {
  const from = Math.max(0, bytes.length - length);
  let start = bytes.indexOf(LINE_FEED, from) + 1;
  if (start === 0 || start === bytes.length) for (start = from; isInsideCharacter(bytes[start]); ) start += 1;
  return bytes.subarray(start);
}

import { StringDecoder } from 'node:string_decoder';
import { warn } from './log.ts';

/** Far more than any message with its pictures. */
const LINE_MAX_CHARS = 128 * 1024 * 1024;

/**
 * Cuts a byte stream into lines; a character or a line that a chunk cuts in two comes whole with the next.
 * A line without an end would fill the memory of the whole workspace: it is left out.
 */
export function lineReader(
  onLine: (line: string) => void,
  maxChars = LINE_MAX_CHARS,
): (chunk: Buffer) => void {
  const decoder = new StringDecoder('utf8');
  // The pieces of an unfinished line are joined once, when it ends: a line of many megabytes costs its length.
  let pieces: string[] = [];
  let length = 0;
  const keep = (piece: string): void => {
    const had = length;
    length += piece.length;
    if (length <= maxChars) pieces.push(piece);
    else if (had <= maxChars) {
      pieces = [];
      warn(`[lines] a line of more than ${maxChars} characters is left out`);
    }
  };
  return (chunk) => {
    const lines = decoder.write(chunk).split('\n');
    const rest = lines.pop() ?? '';
    for (const line of lines) {
      if (length === 0 && line.length <= maxChars) {
        onLine(line);
        continue;
      }
      keep(line);
      const whole = length <= maxChars ? pieces.join('') : undefined;
      pieces = [];
      length = 0;
      if (whole !== undefined) onLine(whole);
    }
    if (rest) keep(rest);
  };
}

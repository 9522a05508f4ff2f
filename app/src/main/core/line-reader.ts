import { StringDecoder } from 'node:string_decoder';

/** Cuts a byte stream into lines; a character or a line that a chunk cuts in two comes whole with the next. */
export function lineReader(onLine: (line: string) => void): (chunk: Buffer) => void {
  const decoder = new StringDecoder('utf8');
  // The pieces of an unfinished line are joined once, when it ends: a line of many megabytes costs its length.
  let pieces: string[] = [];
  return (chunk) => {
    const lines = decoder.write(chunk).split('\n');
    const rest = lines.pop() ?? '';
    for (const line of lines) {
      const whole = pieces.length > 0 ? pieces.join('') + line : line;
      pieces = [];
      onLine(whole);
    }
    if (rest) pieces.push(rest);
  };
}

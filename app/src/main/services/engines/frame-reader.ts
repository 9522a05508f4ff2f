import { lineReader } from '../../core/line-reader.ts';

interface FrameHandling<Frame> {
  parse(line: string): Frame | undefined;
  /** Adds the text of `next` to `held` and answers true, when both are pieces of the same text. */
  join(held: Frame, next: Frame): boolean;
  handle(frame: Frame): void;
}

/**
 * Reads an engine's frames. Pieces of text that arrive in one read go on as one piece, so a workspace that has fallen
 * behind catches up at once. Nothing waits for a later read.
 */
export function frameReader<Frame>({ parse, join, handle }: FrameHandling<Frame>): (chunk: Buffer) => void {
  const frames: Frame[] = [];
  const read = lineReader((line) => {
    const frame = parse(line);
    const held = frames.at(-1);
    if (frame && !(held && join(held, frame))) frames.push(frame);
  });
  return (chunk) => {
    read(chunk);
    for (const frame of frames.splice(0)) handle(frame);
  };
}

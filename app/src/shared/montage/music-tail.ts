/** Music without a fade of its own dies away over this long. */
const MUSIC_TAIL = 1.5;
const SAME_MOMENT = 0.05;

interface Playing {
  readonly file: string;
  readonly at: number;
  readonly from: number;
  readonly len: number;
  readonly fi: number;
}

/**
 * Over how many seconds a piece of music without a fade dies away. Where a song was only cut, it plays on: in a copy
 * without noise, too, and without the seconds that were cut out of it.
 */
export function musicTail(piece: Playing, heard: readonly Playing[]): number {
  const isNext = ({ file, at, from, len, fi }: Playing) =>
    len > 0 &&
    !fi &&
    Math.abs(at - piece.at - piece.len) < SAME_MOMENT &&
    (file === piece.file || Math.abs(from - piece.from - piece.len) < SAME_MOMENT);
  return heard.some(isNext) ? 0 : MUSIC_TAIL;
}

/** Music without a fade of its own dies away over this long. */
const MUSIC_TAIL = 1.5;
const SAME_MOMENT = 0.05;

interface Playing {
  readonly at: number;
  readonly from: number;
  readonly len: number;
  readonly fi: number;
}

/**
 * Over how many seconds a piece of music without a fade dies away. Where a song was only cut, it plays on, also in a
 * copy without noise.
 */
export function musicTail(piece: Playing, heard: readonly Playing[]): number {
  const isNext = ({ at, from, len, fi }: Playing) =>
    len > 0 &&
    !fi &&
    Math.abs(at - piece.at - piece.len) < SAME_MOMENT &&
    Math.abs(from - piece.from - piece.len) < SAME_MOMENT;
  return heard.some(isNext) ? 0 : MUSIC_TAIL;
}

const FENCE = '```';
const END = /(?:(?<!\d)[.!?…:։؟]["'»”’)*_`]*(?:\s+|$)|[。！？]|\n+)/g;
/** What goes on for longer has another way to end its sentences. */
const LONGEST = 400;

/** How many signs at the end of a text belong to a sentence, or a block of code, that is still being written. */
export function begunSentence(text: string): number {
  if (text.split(FENCE).length % 2 === 0) return text.length - text.lastIndexOf(FENCE);
  const last = [...text.slice(-LONGEST).matchAll(END)].at(-1);
  if (last) return Math.min(text.length, LONGEST) - last.index - last[0].length;
  return text.length < LONGEST ? text.length : 0;
}

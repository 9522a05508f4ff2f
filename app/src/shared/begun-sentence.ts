import { splitAtCode } from './code-blocks.ts';

const END = /(?:(?<!\d)[.!?…:։؟]["'»”’)*_`]*(?:\s+|$)|[。！？]|\n+)/g;
/** What goes on for longer has another way to end its sentences. */
const LONGEST = 400;

/** The rows of a table or a quotation at the end of a text, to which more may come. */
const TABLE = /(?<![^\n])(?:[|>][^\n]*(?:\n(?!\n)|$))+$/;

/** How many signs at the end of a text belong to a sentence, a table or a block of code that is still being written. */
export function begunSentence(text: string): number {
  const pieces = splitAtCode(text);
  const prose = pieces.at(-1) ?? '';
  if (pieces.length % 2 === 0) return prose.length;
  const [table] = TABLE.exec(prose) ?? [];
  if (table) return table.length;
  const last = [...prose.slice(-LONGEST).matchAll(END)].at(-1);
  if (last) return Math.min(prose.length, LONGEST) - last.index - last[0].length;
  return prose.length < LONGEST ? prose.length : 0;
}

import type { AnswerSource } from '../../../shared/chat-records.ts';
import { fenceAfter } from '../../../shared/code-blocks.ts';
import { type Blocks, fill, withoutPlaceholders } from './markup.ts';
import { ITEM, textMarkup } from './structure.ts';
import { roomFor, type TableRoom } from './tables.ts';

export { roomFor, type TableRoom } from './tables.ts';

/** Markdown as markup that is safe to insert: nothing of the text becomes markup of its own. */
export function renderMd(
  src: string,
  sources?: readonly AnswerSource[],
  room: TableRoom = roomFor(src),
  flows = false,
): string {
  const blocks: Blocks = [];
  const text = withoutPlaceholders(src).replaceAll('\r\n', '\n');
  return fill(textMarkup(text, { blocks, sources, room, depth: 0, quoted: false, flows }), blocks);
}

/**
 * Where the part of a growing text begins that more text can still change; `from` is an earlier answer.
 * What stands before it renders on its own as it does within the whole. `enough` ends the search early.
 */
export function settledLength(text: string, from = 0, enough = Number.POSITIVE_INFINITY): number {
  let settled = from;
  let afterBlank = false;
  let fence = '';
  let end = text.indexOf('\n', from);
  for (let at = from; end !== -1 && settled - from < enough; at = end + 1, end = text.indexOf('\n', at)) {
    const line = text.slice(at, end).trimEnd();
    if (afterBlank && /^\S/.test(line) && !ITEM.test(line)) settled = at;
    fence = fenceAfter(line, fence);
    afterBlank = !fence && !line.trim();
  }
  return settled;
}

import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';

/** Most messages carried into a new conversation; a question and its answer are two. */
export const CARRY_HISTORY_LIMIT = 20;
const CARRY_MSG_MAX = 3_000;

const HEAD = 'Прошлая переписка этого чата (для памяти, продолжай её как свою):';
const SPEAKERS: ReadonlyMap<unknown, string> = new Map([
  ['user', 'Я'],
  ['bot', 'Ты'],
]);

/** The chat's last messages as one block for an agent that cannot continue its own conversation. */
export function buildHistoryBlock(tail: unknown): string {
  const rows = listOf(tail)
    .slice(-2 * CARRY_HISTORY_LIMIT)
    .map(row)
    .filter(Boolean)
    .slice(-CARRY_HISTORY_LIMIT);
  return rows.length > 0 ? `${HEAD}\n${rows.join('\n')}\n\n` : '';
}

function row(entry: unknown): string {
  const { role, text } = recordOf(entry);
  const speaker = SPEAKERS.get(role);
  const words = textOf(text).trim();
  if (!speaker || !words) return '';
  const { content, truncated } = sliceUnicodeChunk(words, 0, CARRY_MSG_MAX);
  return `${speaker}: ${content}${truncated ? '…(обрезано)' : ''}`;
}

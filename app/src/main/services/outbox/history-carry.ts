import { sliceUnicodeChunk } from '../../core/text.ts';

/** Most messages carried into a new conversation; a question and its answer are two. */
export const CARRY_HISTORY_LIMIT = 20;
const CARRY_MSG_MAX = 3_000;

const HEAD = 'Прошлая переписка этого чата (для памяти, продолжай её как свою):';
const SPEAKERS: Readonly<Record<string, string>> = { user: 'Я', bot: 'Ты' };

/** The chat's last messages as one block for an agent that cannot continue its own conversation. */
export function buildHistoryBlock(tail: unknown): string {
  if (!Array.isArray(tail)) return '';
  const rows = tail
    .slice(-2 * CARRY_HISTORY_LIMIT)
    .map(row)
    .filter(Boolean)
    .slice(-CARRY_HISTORY_LIMIT);
  return rows.length > 0 ? `${HEAD}\n${rows.join('\n')}\n\n` : '';
}

function row(entry: unknown): string {
  const { role, text } = (entry ?? {}) as { role?: unknown; text?: unknown };
  if (typeof text !== 'string' || typeof role !== 'string' || !Object.hasOwn(SPEAKERS, role)) return '';
  const words = text.trim();
  if (!words) return '';
  const { content, truncated } = sliceUnicodeChunk(words, 0, CARRY_MSG_MAX);
  return `${SPEAKERS[role]}: ${content}${truncated ? '…(обрезано)' : ''}`;
}

// Requests too large for the chat store are refused before they cross. The caps are twice the store's own.
import { pageLang } from './page-lang.ts';

const CHAT_MSG_CHARS_CAP = 4 * 1024 * 1024;
const CHAT_LIST_CHARS_CAP = 400 * 1024 * 1024;
export const CHAT_LIST_ITEMS_CAP = 40_000;
export const CHAT_MIGRATE_ITEMS_CAP = 10_000;
const CHAT_META_STR_CAP = 64 * 1024;
const CHAT_META_TOTAL_CAP = 512 * 1024;
const CHAT_META_MAX_DEPTH = 6;
const CHAT_META_MAX_NODES = 5_000;
const PLAIN_VALUE_SIZE = 8;

/** The text inside a boxed text. A forged tag doesn't deceive it. */
function boxedText(value: object): string | undefined {
  try {
    return String.prototype.valueOf.call(value);
  } catch {
    return undefined;
  }
}

/** Measures chat fields by length and stops at the first excess, so that a huge object costs nothing. */
export function chatMetaStrOverCap(root: unknown): boolean {
  if (root === null || !['object', 'string', 'bigint'].includes(typeof root)) return false;
  let total = 0;
  let nodes = 0;
  const add = (size: number) => {
    total += size;
    return total > CHAT_META_TOTAL_CAP;
  };
  const textOver = ({ length }: string) => length > CHAT_META_STR_CAP || add(length);
  const over = (value: unknown, depth: number): boolean => {
    nodes += 1;
    if (nodes > CHAT_META_MAX_NODES) return true;
    if (typeof value === 'string') return textOver(value);
    if (typeof value === 'bigint') return textOver(String(value));
    if (value === null || typeof value !== 'object') return add(PLAIN_VALUE_SIZE);
    if (depth >= CHAT_META_MAX_DEPTH) return true;
    const text = boxedText(value);
    if (text !== undefined) return textOver(text);
    if (Array.isArray(value)) {
      for (const item of value) if (over(item, depth + 1)) return true;
      return false;
    }
    for (const key in value) {
      nodes += 1;
      if (nodes > CHAT_META_MAX_NODES) return true;
      if (!Object.hasOwn(value, key)) continue;
      if (textOver(key) || over((value as Record<string, unknown>)[key], depth + 1)) return true;
    }
    return false;
  };
  return over(root, 0);
}

/** Measures a list item by item: no text of the whole is ever made. */
export function chatListOverCap(list: unknown, maxItems: number): boolean {
  if (!Array.isArray(list)) return false;
  if (list.length > maxItems) return true;
  let total = 0;
  return list.some((item) => {
    total += jsonLength(item);
    return total > CHAT_LIST_CHARS_CAP;
  });
}

export const chatMsgOverCap = (message: unknown): boolean => jsonLength(message) > CHAT_MSG_CHARS_CAP;

/** What has no JSON text at all counts nothing; what can't be written counts as too long. */
function jsonLength(value: unknown): number {
  try {
    return JSON.stringify(value)?.length ?? 0;
  } catch {
    return Number.POSITIVE_INFINITY;
  }
}

const TOO_BIG = { ru: 'запрос больше потолка канала', en: 'the request exceeds the channel cap' };

/** The bridge can't reach the dictionary, so these two texts live here. */
export const chatCapError = () => ({ ok: false as const, error: TOO_BIG[pageLang() === 'ru' ? 'ru' : 'en'] });

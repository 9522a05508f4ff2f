/*
 * Decides which fields of a stored message may change later and which values each of them takes.
 * One table gives each field a function that answers the value to store, or undefined to turn it
 * away. The list of keys is read from that table and the cleaning walks the list, so a field added
 * to the table is known to both.
 */
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import { isEmojiReaction } from '../../../../shared/emoji-reaction.ts';
import { isRecord, textOf } from '../../../../shared/values.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';

const COMMENT_MAX = 4_000;
const WORK_ITEMS_MAX = 500;
const SHOTS_MAX = 50;
const WEEK_SECONDS = 604_800;

const SHOT_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
const PLAN_ID = /^[a-z0-9]{1,32}$/;

/** Answers the value to store, or nothing when it is none. */
type Accept = (value: unknown) => unknown;

const matches =
  (shape: RegExp): Accept =>
  (value) =>
    typeof value === 'string' && shape.test(value) ? value : undefined;

const ACCEPT = {
  // Null is a value to store, unlike undefined, so it can replace an earlier rating.
  rating: (value) => (value === 'up' || value === 'down' || value === null ? value : undefined),
  comment: (value) => {
    if (value === null) return null;
    return typeof value === 'string' ? sliceUnicodeChunk(value, 0, COMMENT_MAX).content : undefined;
  },
  reaction: (value) => (value === null || isEmojiReaction(value) ? value : undefined),
  work: (value) => {
    // Only an `items` array of more than 500 is turned away; a record without `items` passes.
    const fits = !(isRecord(value) && Array.isArray(value.items) && value.items.length > WORK_ITEMS_MAX);
    return isRecord(value) && fits ? value : undefined;
  },
  // NaN fails both comparisons; 12.9 is stored as 12.
  dur: (value) =>
    typeof value === 'number' && value >= 0 && value <= WEEK_SECONDS ? Math.floor(value) : undefined,
  shots: (value) =>
    Array.isArray(value) && value.length <= SHOTS_MAX && value.every((id) => matches(SHOT_ID)(id))
      ? value
      : undefined,
  planId: matches(PLAN_ID),
  // An empty text ends as undefined through `||`, so it drops the field instead of storing "".
  refused: (value) => value === true || sliceUnicodeChunk(textOf(value), 0, COMMENT_MAX).content || undefined,
  rescued: (value) => (value === false ? value : undefined),
} satisfies { readonly [K in keyof ChatMessage]?: Accept };

/** The fields of a message that change after it is stored. */
export const PATCH_KEYS = Object.keys(ACCEPT) as (keyof typeof ACCEPT)[];

/** What of a patch may be stored; the rest is dropped without a word. Nothing when nothing is left. */
export function cleanPatch(set: unknown): Record<string, unknown> | undefined {
  if (!isRecord(set)) return undefined;
  const clean: Record<string, unknown> = {};
  for (const key of PATCH_KEYS) {
    // Inherited properties don't count as part of the patch.
    const value = Object.hasOwn(set, key) ? ACCEPT[key](set[key]) : undefined;
    if (value !== undefined) clean[key] = value;
  }
  return Object.keys(clean).length > 0 ? clean : undefined;
}

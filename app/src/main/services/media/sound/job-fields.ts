// How the fields of a raw sound job are read: what doesn't fit takes its default, and never fails.
import { num, own } from '../media-util.ts';

export const TITLE_MAX = 80;
export const EXCLUDE_MAX = 300;

export const numberIn = (value: unknown, min: number, max: number, fallback: number): number =>
  Math.min(max, Math.max(min, num(value, fallback)));

export const keyOf = (table: object, value: unknown, fallback: string): string =>
  own(table, value) ? value : fallback;

export const wordOf = <Word extends string>(words: readonly Word[], value: unknown, fallback: Word): Word =>
  words.find((word) => word === value) ?? fallback;

/** The beginning of a text, as a title. */
export const titleFrom = (line: string): string => line.slice(0, 60).replace(/[,;:.!?…—–\-\s]+$/, '');

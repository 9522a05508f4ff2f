/*
 * Holds an empty text table of the shared `Strings` type.
 */
import type { Strings } from './entry.ts';

export const feedStrings: Strings = {};

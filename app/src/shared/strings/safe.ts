/*
 * Exports a table with no entries, so it contributes no texts.
 */
import type { Strings } from './entry.ts';

export const safeStrings: Strings = {};

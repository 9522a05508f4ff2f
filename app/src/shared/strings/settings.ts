/*
 * Supplies an empty table, so it adds no texts.
 */
import type { Strings } from './entry.ts';

export const settingsStrings: Strings = {};

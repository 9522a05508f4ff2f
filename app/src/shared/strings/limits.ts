/*
 * Exports an empty table typed as Strings, contributing no texts.
 */
import type { Strings } from './entry.ts';

export const limitsStrings: Strings = {};

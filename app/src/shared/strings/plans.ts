/*
 * Supplies an empty table of texts, so no key resolves here.
 */
import type { Strings } from './entry.ts';

export const plansStrings: Strings = {};

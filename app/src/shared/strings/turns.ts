import type { Strings } from './entry.ts';

export const turnsStrings: Strings = {};

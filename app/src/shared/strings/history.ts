import type { Strings } from './entry.ts';

export const historyStrings: Strings = {};

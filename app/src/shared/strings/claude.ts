import type { Strings } from './entry.ts';

export const claudeStrings: Strings = {};

import type { Strings } from './entry.ts';

export const composerStrings: Strings = {};

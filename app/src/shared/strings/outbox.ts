import type { Strings } from './entry.ts';

export const outboxStrings: Strings = {};

import type { Strings } from './entry.ts';

export const enginesStrings: Strings = {};

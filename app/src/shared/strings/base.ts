import type { Strings } from './entry.ts';

export const baseStrings: Strings = {};

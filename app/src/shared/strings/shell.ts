import type { Strings } from './entry.ts';

export const shellStrings: Strings = {};

import type { Strings } from './entry.ts';

export const accessStrings: Strings = {};

import type { Strings } from './entry.ts';

export const selectionStrings: Strings = {};

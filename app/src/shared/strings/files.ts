import type { Strings } from './entry.ts';

export const filesStrings: Strings = {};

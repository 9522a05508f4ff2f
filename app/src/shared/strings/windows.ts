import type { Strings } from './entry.ts';

export const windowsStrings: Strings = {};

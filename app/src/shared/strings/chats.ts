import type { Strings } from './entry.ts';

export const chatsStrings: Strings = {};

import type { Strings } from './entry.ts';

export const sendStrings: Strings = {};

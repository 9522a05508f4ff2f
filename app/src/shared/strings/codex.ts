import type { Strings } from './entry.ts';

export const codexStrings: Strings = {};

import { messageOf } from '../../../shared/errors.ts';
import { textOf } from '../../../shared/values.ts';
import { redactSecrets } from '../../core/safe/index.ts';

/** The start of a text, never ending in half a character. */
export const startOf = (text: string, max: number): string =>
  text.length > max ? text.slice(0, max).replace(/[\ud800-\udbff]$/, '') : text;

/** A text that leaves the machine. Masked first: the cut could leave of a key too little to be recognised. */
export const maskedCut = (text: unknown, max: number): string => startOf(redactSecrets(textOf(text)), max);

export const maskedMessage = (error: unknown): string => redactSecrets(messageOf(error));

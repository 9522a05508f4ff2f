import { outsideService } from '../../../core/outside-services.ts';

const ESC = '\\u001b';
// Where the cursor jumped, characters of an earlier frame may stand between the pieces: no token goes over it or ends at it.
const JUMP = '\u0000';
const JUMPS = new RegExp(`${ESC}\\[[0-9;?]*[A-Hdf\`]`, 'g');
const OTHER_ESCAPES = new RegExp(
  `${ESC}(?:\\[[ -?]*[@-~]|[\\]P^_][\\s\\S]*?(?:\\u0007|${ESC}\\\\)|[()*+].|[^\\[\\]P^_()*+])`,
  'g',
);
const TOKEN_CHARS = 'A-Za-z0-9_-';

/** A long-lived token begins with the program's own prefix. */
function findToken(text: string, end: string): string | undefined {
  const prefix = outsideService('claudeTokenPrefix').replace(/[^\w-]/g, '');
  if (!prefix) return undefined;
  return new RegExp(`(?<![${TOKEN_CHARS}])${prefix}[${TOKEN_CHARS}]{20,500}${end}`).exec(text)?.[0];
}

/** The address to log in at: the target of a terminal link, which is never broken into lines, else a finished word. */
export function findLoginAddress(output: string): string | undefined {
  const linked = new RegExp(`${ESC}\\]8;[^;]*;(https://[^\\s\\u0007${ESC}]+)[\\u0007${ESC}]`).exec(
    output,
  )?.[1];
  return linked ?? /https:\/\/[^\s"']+(?=\s)/.exec(plainText(output))?.[0];
}

/** What the program says to a code that it could not use; it then waits for a key. */
export const findCodeRefusal = (output: string): string | undefined =>
  /OAuth\s+error[^\r\n]*(?=[\r\n])/.exec(plainText(output))?.[0].trim();

/** The program sets its words apart by moving the cursor. */
const plainText = (output: string) => output.replace(JUMPS, ' ').replace(OTHER_ESCAPES, '');

/** In raw output a token that is still being printed looks finished: something must follow it, or the output be over. */
export function findSetupToken(output: string, atEnd: boolean): string | undefined {
  const text = output.replace(JUMPS, JUMP).replace(OTHER_ESCAPES, '');
  const other = `[^${JUMP}${TOKEN_CHARS}]`;
  return findToken(text, atEnd ? `(?=${other}|$)` : `(?=${other})`);
}

export const findSetupTokenOnScreen = (screen: { lines(): readonly string[] }): string | undefined =>
  findToken(screen.lines().join('\n'), `(?![${TOKEN_CHARS}])`);

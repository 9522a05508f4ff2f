import { readPlainFile } from '../../core/safe/index.ts';

/** Without dots and slashes a name can never leave its folder. */
export const SAFE_CUSTOM_NAME = /^[a-z0-9][a-z0-9-]{0,63}$/;

/** The file of an own agent or skill: the engine reads its header, the model the rest. */
export const itemText = (name: string, description: string, text: string): string =>
  `---\nname: ${name}\ndescription: ${quoted(description)}\n---\n\n${text}\n`;

// Quoted on one line, a description can't end the header or add a line to it.
function quoted(description: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
  const line = description.replace(/[\x00-\x1f\x7f]+/g, ' ').trim();
  return `"${line.replace(/["\\]/g, '\\$&')}"`;
}

/** Reads it back; catalogue skills write theirs without quotes. */
export function readDescription(file: string): string {
  let value = '';
  try {
    value = /^description:(.*)$/m.exec(readPlainFile(file).toString())?.[1]?.trim() ?? '';
  } catch {
    return '';
  }
  if (/^".*"$/.test(value)) return value.slice(1, -1).replace(/\\(["\\])/g, '$1');
  return /^'.*'$/.test(value) ? value.slice(1, -1) : value;
}

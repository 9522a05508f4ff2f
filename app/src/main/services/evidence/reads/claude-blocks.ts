// The forms in which Claude hands the result of a tool to its model.
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';

type Block = Readonly<Record<string, unknown>>;

const partsOf = ({ content }: Block): Block[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content).map(recordOf);

export const allTextOf = (block: Block): string =>
  partsOf(block)
    .filter((part) => part.type === 'text')
    .map((part) => textOf(part.text))
    .join('\n');

/** The text of a result that consists of one text and nothing else. */
export function soleTextOf(block: Block): string | undefined {
  const [part, ...others] = partsOf(block);
  return others.length === 0 && part?.type === 'text' && typeof part.text === 'string'
    ? part.text
    : undefined;
}

/** The lines of a file as Claude's `Read` numbers them; a final line feed opens a last, empty one. */
export const claudeLinesOf = (text: string): string[] =>
  text
    .replace(/^\uFEFF/, '')
    .replaceAll('\r\n', '\n')
    .replace(/\r$/, '')
    .split('\n');

function withoutLeadingEmptyLines(text: string): string {
  const blanks = text.slice(0, text.length - text.trimStart().length);
  return text.slice(blanks.lastIndexOf('\n') + 1);
}

/** A command's output as the model receives it. */
export const trimmedLikeClaude = (text: string): string => withoutLeadingEmptyLines(text).trimEnd();

import { randomUUID } from 'node:crypto';
import type { Frame } from '../claude-types.ts';

const ORIGIN_HUMAN = { kind: 'human' } as const;
/** The kind that the program gives its own continuations. */
export const ORIGIN_APP_CONTINUE = { kind: 'auto-continuation' } as const;

export type UserContent = string | readonly Frame[];

/** `@/its/path`, as the program knows it. A package may be called `@shop/prices`. */
const NAMES_FILE = /(?:^|\s)@[^\s@]/;
const LAST_WORD =
  'A file that stands behind an "@" is not attached: if you need it, open it by your own tools.';

/**
 * The program reads every file that "@/its/path" names in the last text, wherever it lies, and asks nobody. So such a
 * text never comes last: what the person types may have been pasted, and a card belongs before each file outside.
 */
export function contentOf(texts: readonly string[], images: readonly Frame[] = []): UserContent {
  const given = texts.filter((text) => text.trim());
  if (NAMES_FILE.test(given.at(-1) ?? '')) given.push(LAST_WORD);
  const blocks = given.map((text) => ({ type: 'text', text }));
  return images.length + blocks.length > 1 ? [...images, ...blocks] : (blocks[0]?.text ?? images);
}

export function buildUserFrame(
  content: UserContent,
  origin: { readonly kind: string } = ORIGIN_HUMAN,
): Frame & { uuid: string } {
  return {
    type: 'user',
    message: { role: 'user', content },
    uuid: randomUUID(),
    parent_tool_use_id: null,
    origin,
  };
}

/** One line of the program's input, or nothing for a frame that can't be written. */
export function frameLine(frame: unknown): string | undefined {
  if (typeof frame !== 'object' || frame === null) return undefined;
  try {
    return `${JSON.stringify(frame)}\n`;
  } catch {
    return undefined;
  }
}

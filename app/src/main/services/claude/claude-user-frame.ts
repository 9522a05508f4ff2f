import { randomUUID } from 'node:crypto';
import type { Frame } from './claude-types.ts';

const ORIGIN_HUMAN = { kind: 'human' } as const;
/** The kind that the program gives its own continuations. */
export const ORIGIN_APP_CONTINUE = { kind: 'auto-continuation' } as const;

export type UserContent = string | readonly Frame[];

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

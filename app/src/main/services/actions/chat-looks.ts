// What the agent of a chat has seen of lists and documents, also in earlier answers: it goes by the rows that it remembers.
import { dropOldest } from '../../core/drop-oldest.ts';

export interface Looks {
  /** Its commands, and when each took its copy of the project. */
  readonly lines: { readonly line: string; readonly at: number }[];
  /** How it has left them, and when. */
  readonly left: Map<string, { readonly revision: string; readonly at: number }>;
  /** The changes of others that it has heard of. */
  readonly told: Set<string>;
}

const CHATS_MAX = 50;
const LINES_MAX = 200;
const chats = new Map<string, Looks>();

export const noLooks = (): Looks => ({ lines: [], left: new Map(), told: new Set() });

export function looksIn(chat: string): Looks {
  const looks = chats.get(chat) ?? noLooks();
  chats.delete(chat);
  chats.set(chat, looks);
  dropOldest(chats, CHATS_MAX);
  return looks;
}

/** After each command. `written`: what the answer has written so far. */
export function noteLook(
  { lines, left }: Looks,
  line: string,
  at: number,
  written: ReadonlyMap<string, string>,
): void {
  lines.push({ line, at });
  if (lines.length > LINES_MAX) lines.shift();
  for (const [path, revision] of written)
    if (left.get(path)?.revision !== revision) left.set(path, { revision, at: Date.now() });
}

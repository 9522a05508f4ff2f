import type { ChatMessage } from '../../shared/chat-records.ts';

/** One conversation of one agent, as every view of the window knows it. */
export interface Chat {
  readonly id: string;
  /** Made from the first question; a new chat holds the new-chat sentinel. */
  title: string;
  /** The person's own name for the chat. */
  customTitle?: string;
  messages: ChatMessage[];
  createdAt?: number;
  updatedAt: number;
  archived?: boolean;
  /** The Claude session or the Codex thread that the next turn continues. */
  sessionId?: string | null;
  threadId?: string | null;
  /** The ChatGPT account that owns the chat. */
  acct?: string | null;
  /** The first turn splits a session off instead of continuing it. */
  forkPending?: boolean;
  contextSummary?: string;
  contextSummaryThrough?: number;
  /** What the list shows while the messages aren't loaded. */
  preview?: string;
  project?: string;
  color?: string;
  icon?: string;
  studio?: string;
  /** Where its agent works when it belongs to no project. */
  workFolder?: string;
  /** Set from the phone only: the window reads it and never writes it. */
  cwd?: string;
}

/** The fingerprint of the ChatGPT account that Codex is logged in to; empty when there is none. */
export const codexAccount = { fp: '' };

const pools = new Map<string, Chat[]>();

/** The agent's chats. The list itself is never replaced: windows hold its records. */
export function chatsOf(agent: string): Chat[] {
  const known = pools.get(agent);
  if (known) return known;
  const made: Chat[] = [];
  pools.set(agent, made);
  return made;
}

export const findLoadedChat = (agent: string, chatId: string): Chat | null =>
  chatsOf(agent).find(({ id }) => id === chatId) ?? null;

/**
 * The chats that the workspace opened by itself for whoever is away, who can write only to one that stands open. Once
 * the person writes to one at the desk, it is theirs.
 */
export const openedForAway = new Set<string>();

export const byRecency = (a: Chat, b: Chat): number => b.updatedAt - a.updatedAt;

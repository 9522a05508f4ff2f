import type { SentAttachment } from '../../shared/channels/outbox.ts';
import type { Chat } from './chats.ts';

/** Hears of the end of a message's turn, and why it failed. */
export type OnEnd = (isAnswered: boolean, failure?: string) => void;

export type { Chat } from './chats.ts';

/** A passage that goes with the next message. */
export interface Quote {
  readonly text: string;
}

/** A file that waits above the composer. */
export type Attachment = SentAttachment & { readonly name: string };

/** What the composer is set to: `mode` for Claude, `sandbox` for Codex. */
export interface ComposerConfig {
  mode?: string;
  sandbox?: string;
  web?: boolean;
  model?: string;
  effort?: string;
  autoModel?: boolean;
  autoEffort?: boolean;
  lastAutoModel?: string;
  lastAutoEffort?: string;
  subModel?: string;
  /** Paid searches of a model by key. */
  webSearch?: boolean;
}

/** How much of the model's memory a chat takes, in tokens. A window of 0 keeps the size that is known. */
export interface ContextUsage {
  readonly used: number;
  readonly window: number;
  readonly model?: string;
  readonly estimate?: boolean;
  /** A rough tick of a running answer: shown, never kept. */
  readonly live?: boolean;
  /** The turn's input passed the window. */
  readonly overflow?: boolean;
  /** What Claude's last answer cost, in dollars. */
  readonly cost?: number;
}

export type RingUpdater = (usage: ContextUsage) => void;

interface WindowRecord {
  /** The chat the window shows. */
  chat: Chat | null;
  /** The person has asked for a new chat here, since the start. */
  isEmptied?: true;
  /** A turn or a compaction runs. Only the busy functions write it. */
  busy: boolean;
  /** The turn the window waits for: the end of any other leaves the window as it is. */
  currentId: string | null;
  quotes: Quote[];
  attachments: Attachment[];
  cfg: ComposerConfig | null;
  /** The note about a refused subscription to the queue stands in the feed. */
  attachFailNoted?: boolean;
  /** The top model was offered here; while the offer stands, `offerHide` takes it away. */
  topOffered?: boolean;
  offerHide?: (() => void) | undefined;
}

export interface ClaudeInst extends WindowRecord {
  session: string | null;
  /** The next message branches off, since the turn before it was stopped. */
  justStopped: boolean;
  web: boolean;
  ringUpdate: RingUpdater | null;
}

/** The window of any agent but Claude. */
export interface CodexInst extends WindowRecord {
  threadId: string | null;
  /** What a model by key remembers of the chat: it goes with every message. */
  history: HistoryEntry[];
  /** The older part of the chat in short, and how many of its messages that covers. */
  contextSummary?: string;
  contextSummaryThrough?: number;
  /** Messages that wait for the window's turn to end. */
  followups?: FollowUp[];
  /** A stop was sent and the engine's own end of the turn has not come yet. */
  stopping?: boolean;
  /** The engine is compacting the thread at the person's wish. */
  compacting?: boolean;
  /** How full the model's memory was last known to be, from 0 to 1. */
  lastCtxFrac?: number;
  /** The chat may be compacted by itself; absent counts as yes. */
  autoCompactArmed?: boolean;
  autoCompactFailures?: number;
}

export interface HistoryEntry {
  readonly role: 'user' | 'assistant';
  readonly content: string;
  /** The message's place in the chat. */
  readonly _chatIndex?: number;
  /** One of the two entries that carry the summary. */
  readonly _contextSummary?: true;
}

export interface FollowUp {
  readonly payload: {
    /** The id of its question, once that is in the chat. */
    readonly cid?: string;
    readonly text: string;
    readonly atts: readonly Attachment[];
    readonly quotes: readonly Quote[];
    readonly extraProfiles?: readonly string[];
    readonly onEnd?: OnEnd;
  };
  readonly row: HTMLElement | null;
  /** The chat it was written for: it never goes into another one. */
  readonly chat: Chat | null;
}

export const claudeInstances = new Map<string, ClaudeInst>();
export const codexInstances = new Map<string, CodexInst>();

const newWindow = (): WindowRecord => ({
  chat: null,
  busy: false,
  currentId: null,
  quotes: [],
  attachments: [],
  cfg: null,
});

export function cInst(id = 'claude-1'): ClaudeInst {
  return getOrMake(claudeInstances, id, () => ({
    ...newWindow(),
    session: null,
    justStopped: false,
    web: true,
    ringUpdate: null,
  }));
}

export function xInst(id = ''): CodexInst {
  return getOrMake(codexInstances, id, () => ({ ...newWindow(), threadId: null, history: [] }));
}

export const instOf = (agent: string, id: string): ClaudeInst | CodexInst =>
  agent === 'claude' ? cInst(id) : xInst(id);

/** Never brings the record of a closed window back. */
export const knownInst = (agent: string, id: string): ClaudeInst | CodexInst | undefined =>
  (agent === 'claude' ? claudeInstances : codexInstances).get(id);

/** What the window shows, or waits for while the agent's list of chats is read. */
export const chatIdOfWindow = ({ dataset }: HTMLElement): string | null =>
  knownInst(dataset.agent ?? '', dataset.instanceId ?? '')?.chat?.id ?? dataset.awaitedChat ?? null;

function getOrMake<T>(registry: Map<string, T>, id: string, make: () => T): T {
  const known = registry.get(id);
  if (known) return known;
  const made = make();
  registry.set(id, made);
  return made;
}

import type { ChatFields, ChatMessage } from '../../../shared/chat-records.ts';
import { fileBlocks } from '../../../shared/compose-core.ts';
import { doneBefore, saidBefore } from '../../../shared/cut-mark.ts';
import type { TurnSettings } from '../../../shared/outbox-events.ts';
import { t } from '../../core/i18n.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { askTextOf } from '../outbox/turn-text/compose-ask.ts';
import { CARRY_HISTORY_LIMIT } from '../outbox/turn-text/history-carry.ts';
import type { UserSource } from '../tasks/contract/task-source.ts';

/** A queued message, as far as an engine reads it. */
export interface QueuedMessage {
  readonly qid: string;
  readonly chatId: string;
  readonly settings: Partial<TurnSettings>;
  readonly brainSel: unknown;
  readonly view: { readonly instanceId: string };
}

export type TurnAttachment =
  | { readonly kind: 'image'; readonly name: string; readonly path: string }
  | {
      readonly kind: 'text';
      readonly name: string;
      readonly content: string;
      readonly truncated: boolean;
      readonly path?: string;
    };

/** What an engine looks up when the queue starts a turn. */
export interface QueuedMessageSource<Rec extends QueuedMessage> {
  readonly chatStore: {
    getChatMeta(agent: string, chatId: string): Partial<ChatFields> | null | undefined;
    readJournalSync(
      agent: string,
      chatId: string,
    ): { readonly messages: readonly ChatMessage[] } | null | undefined;
  };
  /** What the queue knows of its record: the turn's words, where its pictures lie, and who wrote it. */
  readonly record: {
    askTextOf(rec: Rec): string;
    attachmentsOf(rec: Rec): readonly TurnAttachment[];
    userSourceOf(rec: Rec): UserSource | undefined;
    /** Where the agent finds the file of a picture that the chat keeps under this name. */
    pictureNote(name: string, kept: string, agent: string, chatId: string): string | undefined;
  };
}

/** A turn that nobody watches still ends in the queue. */
export const NO_WINDOW: PageHandle = { send: () => undefined, isDestroyed: () => true };

export interface CarriedMessage {
  readonly role: 'user' | 'bot';
  readonly text: string;
  /** Of a whole answer: the program's conversation that it was given in. */
  readonly sid?: string | undefined;
}

const CARRIED_CHARS = 4_000;

/** The turn's text; what the engine's own conversation continues; what to remember where it can't be continued. */
export function chatBefore<Rec extends QueuedMessage>(
  { chatStore, record }: QueuedMessageSource<Rec>,
  agent: string,
  rec: Rec,
): {
  readonly prompt: string;
  readonly meta: Partial<ChatFields>;
  readonly history: CarriedMessage[];
} {
  const { chatId, qid } = rec;
  /** What the agent was told with a message, or would have been: a lost line or an early Stop may have kept it all. */
  function toldIn(message: ChatMessage): string {
    const { text = '', quotes, attachments = [] } = message;
    const files = attachments.map((file) => {
      const { kind, name = '', att = '' } = file;
      const content = kind === 'image' && att && record.pictureNote(name, att, agent, chatId);
      return content ? { kind: 'text', name, content } : file;
    });
    const words = askTextOf({ text, quotes, atts: attachments });
    return [words, ...fileBlocks(files), doneBefore(message, t)].filter(Boolean).join('\n\n');
  }
  const all = attempt(() => chatStore.readJournalSync(agent, chatId))?.messages ?? [];
  const meta = attempt(() => chatStore.getChatMeta(agent, chatId)) ?? {};
  /** Of Codex a chat has one conversation. */
  const sidOf = ({ role, sid, cut }: ChatMessage) =>
    role === 'bot' && !cut ? sid || (agent === 'codex' && meta.threadId) : undefined;
  const messages = all.filter(({ text, cid }) => typeof text === 'string' && cid !== qid);
  const words = record.askTextOf(rec);
  // A command must stay as it is.
  const said = words.startsWith('/') ? '' : saidBefore(messages.at(-1) ?? {});
  return {
    prompt: [said, words].filter(Boolean).join('\n\n'),
    meta,
    history: messages
      .slice(-CARRY_HISTORY_LIMIT)
      .map(
        (message): CarriedMessage => ({
          role: message.role === 'bot' ? 'bot' : 'user',
          text: toldIn(message).slice(0, CARRIED_CHARS),
          sid: sidOf(message) || undefined,
        }),
      )
      // An answer that was stopped before its first word tells the agent nothing.
      .filter(({ text }) => text),
  };
}

/** A chat that can't be read must not keep the person's words from the agent. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

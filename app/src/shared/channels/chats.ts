import type { ChatIndexEntry, ChatMessage, ChatSnapshot } from '../chat-records.ts';
import type { MediaAnswer } from '../media/runs.ts';
import { event, invoke, send } from './contract.ts';

/** `error` is for the log; the window shows texts of its own. */
export type ChatRefusal = {
  readonly ok: false;
  readonly error: string;
  /** The chat left the list, but not the disk. */
  readonly partial?: true;
  /** The chat or the message isn't there, perhaps not yet. */
  readonly missing?: true;
  /** The agent has as many chats as it may have: some must be deleted first. */
  readonly tooMany?: true;
};
export type ChatWrite = { readonly ok: true; readonly duplicate?: true } | ChatRefusal;
export type ChatList =
  { readonly ok: true; readonly chats: readonly ChatIndexEntry[]; readonly migrated: boolean } | ChatRefusal;
export type LoadedChat =
  { readonly ok: true; readonly messages: ChatMessage[]; readonly total: number } | ChatRefusal;
/** What was said there last, by the chats' ids. */
export type ChatsFound =
  { readonly ok: true; readonly snippets: Readonly<Record<string, string>> } | ChatRefusal;
export interface LoadOptions {
  readonly offset?: number;
  readonly limit?: number;
}
/** A place in the journal, or better the message's own id. */
type MessageAddress = number | { readonly cid: string };
export type ChatsDiskUsage =
  | {
      readonly ok: true;
      readonly chatsBytes: number;
      readonly backupBytes: number;
      readonly backupCount: number;
    }
  | ChatRefusal;

export interface ExportRequest {
  readonly title?: string;
  readonly messages?: readonly { readonly role?: string; readonly text?: string }[];
  readonly labels?: { readonly you?: string; readonly agent?: string };
  /** A ready document, written as it is. */
  readonly doc?: string;
  /** The same document for a file of plain text, which shows no pictures. */
  readonly plain?: string;
  readonly ext?: string;
  /** The name of the separate window whose page becomes the PDF, in place of the main one. */
  readonly window?: string | undefined;
}
export type ExportAnswer = MediaAnswer<{ readonly path: string }>;

export const chatsBridge = {
  chatsList: invoke<[agent: string], ChatList>('chats:list'),
  chatsLoad: invoke<[agent: string, chatId: string, options?: LoadOptions], LoadedChat>('chats:load'),
  chatsFind: invoke<[query: string], ChatsFound>('chats:find'),
  chatsAppend: invoke<
    [agent: string, chatId: string, message: ChatMessage, snapshot?: ChatSnapshot],
    ChatWrite
  >('chats:append'),
  chatsPatch: invoke<
    [agent: string, chatId: string, address: MessageAddress, set: Partial<ChatMessage>],
    ChatWrite
  >('chats:patch'),
  chatsUpdateMeta: invoke<[agent: string, chatId: string, snapshot: ChatSnapshot], ChatWrite>(
    'chats:update-meta',
  ),
  chatsReplace: invoke<
    [agent: string, chatId: string, messages: readonly ChatMessage[], snapshot?: ChatSnapshot],
    ChatWrite
  >('chats:replace'),
  /** A new chat goes on from an answer of another one, and its agent knows what that one has done. */
  chatsBranched: send<[fromId: string, branchId: string]>('chats:branched'),
  chatsDelete: invoke<[agent: string, chatId: string], ChatWrite>('chats:delete'),
  chatsMigrate: invoke<[agent: string, chats: readonly unknown[]], ChatWrite>('chats:migrate'),
  chatsDiskUsage: invoke<[], ChatsDiskUsage>('chats:disk-usage'),
  chatsDeleteBackups: invoke<
    [],
    { readonly ok: true; readonly deleted: number; readonly freedBytes: number } | ChatRefusal
  >('chats:delete-backups'),
  onChatsSpaceWarning: event<[warning: { readonly bytes: number }]>('chats:space-warning'),
  exportChat: invoke<[request: ExportRequest], ExportAnswer>('chat:export'),
};

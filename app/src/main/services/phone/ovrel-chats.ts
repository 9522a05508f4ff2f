// What the phone sees of the chats: masked texts, a folder as its key, an attachment as its name.
import type { ChatFolder } from '../../../shared/channels/phone.ts';
import type { ChatIndexEntry, ChatMessage } from '../../../shared/chat-records.ts';
import { noteUnder } from '../../../shared/cut-mark.ts';
import { shownText } from '../../../shared/shown-text.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import type * as chatStore from '../chats/chat-store/index.ts';
import { maskedCut, maskedSnippet, maskedTitle } from './masked.ts';
import {
  folderKey,
  isOneOf,
  jsonBytes,
  LIMITS,
  type RemoteReply,
  refuse,
  type Watch,
  WRITABLE_AGENT_IDS,
  withoutTrailingSlashes,
} from './ovrel-remote-protocol.ts';

type Mark = (agent: string, chatId: string) => boolean;

export interface ChatsDeps {
  readonly store: Pick<typeof chatStore, 'AGENTS' | 'listChats' | 'loadChat' | 'updateMeta'>;
  projectPaths(): readonly string[];
  readonly isOpen: Mark;
  readonly isLive: Mark;
  /** Codex's chats belong to the account under which they were made: the desk, too, lists only these. */
  codexAccount(): string;
  /** The window has read its list of chats long ago. */
  tellWindow?(put: ChatFolder): void;
}

/**
 * A chat with its marks before masking. Sorting and cutting work on these, and only the survivors
 * become rows for the phone.
 */
interface Listed {
  readonly agent: string;
  readonly chat: ChatIndexEntry;
  readonly open?: boolean;
  readonly live?: boolean;
  /** The watched chat is no longer listed. */
  readonly gone?: boolean;
  /**
   * Ranks before the time of the last change, so that a pinned chat isn't pushed out by newer
   * unpinned ones.
   */
  readonly pinned: boolean;
}

/**
 * Nothing is converted: a numeric string gives 0, as do NaN and a missing value. The sort relies
 * on it, since a NaN difference would leave the order undefined.
 */
const finite = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0);

export function createOvrelChats(deps: ChatsDeps) {
  const { store, projectPaths, isOpen, isLive, tellWindow } = deps;

  function listedOf(agent: string, watchedId: string | undefined): Listed[] {
    const answer = orElse(() => store.listChats(agent), undefined);
    // Only a listing that succeeded lets a missing chat mean a removed one.
    if (!answer?.ok) return [];
    // The marks are asked for only where the agent can be written to; chats of other agents count
    // as neither open nor live.
    const hasState = isOneOf(WRITABLE_AGENT_IDS, agent);
    const has = (mark: Mark, id: string) => hasState && orElse(() => mark(agent, id), false);
    const account = agent === 'codex' ? deps.codexAccount() : '';
    // An open Codex chat is listed under whatever account it was made. Otherwise the accounts must
    // match and not be empty, so without an account only open Codex chats are left.
    const listed = answer.chats
      .filter(({ archived }) => archived !== true)
      .map((chat): Listed => {
        const [open, live] = [has(isOpen, chat.id), has(isLive, chat.id)];
        return { agent, chat, open, live, pinned: open || live || chat.id === watchedId };
      })
      .filter(({ chat, open }) => agent !== 'codex' || open || (account && chat.acct === account));
    if (watchedId === undefined || listed.some(({ chat }) => chat.id === watchedId)) return listed;
    // Looked up in the unfiltered answer: the watched chat may be archived, removed or of another
    // Codex account, and only the first of these is reported as archived.
    const archived = answer.chats.some(({ id }) => id === watchedId);
    return [...listed, { agent, chat: { id: watchedId, count: 0, archived }, gone: true, pinned: true }];
  }

  // The agent is checked before the chat id, so a call wrong in both hears about the agent.
  function addressRefusal(agent: unknown, chatId: unknown): RemoteReply | undefined {
    if (!isOneOf([...store.AGENTS], agent)) return refuse('unknown-agent');
    return textOf(chatId) ? undefined : refuse('unknown-chat');
  }

  return {
    /** Only the rows that go out are masked: phones ask every few seconds. */
    list: (watch?: Watch): object[] =>
      [...store.AGENTS]
        .flatMap((agent) => listedOf(agent, watch?.agent === agent ? watch.chatId : undefined))
        .sort(
          (a, b) =>
            Number(b.pinned) - Number(a.pinned) || finite(b.chat.updatedAt) - finite(a.chat.updatedAt),
        )
        .slice(0, LIMITS.MAX_CHATS)
        .map(chatRow),

    async messages(agent: unknown, chatId: unknown): Promise<RemoteReply> {
      const refusal = addressRefusal(agent, chatId);
      if (refusal) return refusal;
      // A rejected load becomes undefined and is told as a failed read; a load that answers
      // without `ok` is told as an unknown chat.
      const chat = await store.loadChat(textOf(agent), textOf(chatId)).catch(() => undefined);
      if (!chat?.ok) return refuse(chat ? 'unknown-chat' : 'chat-read-failed');
      // The home folder comes from the filtered list. An archived chat, or one of another Codex
      // account that isn't open, isn't there: its messages still go out, with an empty home for
      // the notes.
      const { project, cwd } =
        listedOf(textOf(agent), undefined).find(({ chat: { id } }) => id === chatId)?.chat ?? {};
      // The count is cut before the roles are filtered, so fewer messages than the limit may be
      // left. Masking comes last and is spent only on those.
      const messages = chat.messages
        .slice(-LIMITS.MAX_CHAT_MESSAGES)
        .filter(({ role }) => role === 'user' || role === 'bot')
        .map((message) => messageRow(message, project || cwd || ''));
      // The oldest go first until the reply fits. The newest message stays even if it alone is
      // over the limit.
      while (messages.length > 1 && jsonBytes(messages) > LIMITS.CHAT_REPLY_MAX_BYTES) messages.shift();
      const { total } = chat;
      // Counts whatever wasn't sent, messages of other roles included.
      return { ok: true, agent, chatId, total, messages, truncated: Math.max(0, total - messages.length) };
    },

    /** A key becomes a path only through the panel's own list; the empty key takes the folder away. */
    setFolder(agent: unknown, chatId: unknown, key: unknown): RemoteReply {
      const refusal = addressRefusal(agent, chatId);
      if (refusal) return refusal;
      const folder = textOf(key);
      // The empty key doesn't need the list of projects, so a folder can be taken away even when
      // that list can't be had.
      const paths = folder ? orElse(projectPaths, undefined) : [];
      if (!paths) return refuse('chats-unavailable');
      const cwd = withoutTrailingSlashes(paths.find((path) => folderKey(path) === folder) ?? '');
      if (folder && !cwd) return refuse('unknown-folder');
      // The store would cut it, and the cut path has another key.
      if (cwd.length > LIMITS.FOLDER_PATH_MAX_CHARS) return refuse('folder-too-deep');
      const address = { agent: textOf(agent), chatId: textOf(chatId) };
      // `project` has to go along with the change of `cwd`: rows and notes prefer it, and a
      // project left in place would hide the new folder.
      if (!store.updateMeta(address.agent, address.chatId, { cwd: cwd || null, project: null }).ok)
        return refuse('chat-write-failed');
      // Comes after the write, and the reply doesn't depend on whether the window could be told.
      attempt('[ovrel] the window was not told of a folder', () => tellWindow?.({ ...address, folder: cwd }));
      return { ok: true, folder };
    },
  };
}

/**
 * Marks and folder are left out when empty instead of being sent as false. A chat that is gone
 * gets no title or preview.
 */
function chatRow({ agent, chat, open, live, gone }: Listed): object {
  const { id, archived } = chat;
  if (gone) return { id, agent, gone, ...(archived && { archived }), updatedAt: 0 };
  const folder = folderKey(chat.project || chat.cwd);
  return {
    id,
    agent,
    title: maskedTitle(chat, LIMITS.CHAT_TITLE_MAX_CHARS),
    updatedAt: finite(chat.updatedAt),
    count: finite(chat.count),
    preview: maskedSnippet(chat.preview, LIMITS.CHAT_TITLE_MAX_CHARS),
    ...(folder && { folder }),
    ...(open && { open }),
    ...(live && { live }),
  };
}

function messageRow(message: ChatMessage, home: string) {
  const { role, ts, attachments } = message;
  // The note takes its room first, at most half of the message, and the words get the rest. With a
  // limit of 2000 and a note of 30 characters, blank line included, 1970 are left for the words.
  const under = maskedCut(noteUnder(message, t, home), LIMITS.CHAT_MESSAGE_MAX_CHARS / 2);
  // The blank line parts the note from the words; when there are no words, the trim below removes
  // it again.
  const note = under && `\n\n${under}`;
  const words = maskedCut(shownText(message), LIMITS.CHAT_MESSAGE_MAX_CHARS - note.length);
  // Only `name` and `att` are read from an attachment, so its path doesn't enter the row.
  const names = listOf(attachments)
    .map(recordOf)
    .map(({ name, att }) => maskedCut(name || att, LIMITS.CHAT_TITLE_MAX_CHARS));
  return {
    role,
    text: `${words}${note}`.trimStart(),
    ts: finite(ts),
    ...(names.length > 0 && { attachments: names }),
  };
}

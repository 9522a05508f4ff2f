/** The one writer of chat history: a journal for each chat, an index for each agent. */
export { appendMessage } from './append-message.ts';
export { attachmentPath, deleteAttachment, saveAttachment } from './attachments.ts';
export { saveIndexes } from './chat-index.ts';
export { deleteChat } from './delete-chat.ts';
export { chatsDiskUsage, deleteBackups } from './disk-usage.ts';
export { AGENTS } from './ids.ts';
export { type Journal, readJournal } from './journal.ts';
export { MESSAGE_MAX_BYTES } from './limits.ts';
export { listChats } from './list-chats.ts';
export { loadChat } from './load-chat.ts';
export { migrateChats } from './migrate-chats.ts';
export { ownFilesOf } from './own-files.ts';
export { patchMessage } from './patch-message.ts';
export { beganAfter, conversationsOf, getChatMeta, hasMessage, readJournalSync } from './read-chat.ts';
export { type ChatStoreDeps, register } from './register.ts';
export { replaceChat } from './replace-chat.ts';
export { updateMeta } from './update-meta.ts';

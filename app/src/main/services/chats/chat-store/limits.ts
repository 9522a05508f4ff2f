/**
 * Sets the store's caps on sizes and counts; exactly CHAT_BYTES_MAX bytes still fit.
 */
const MIB = 1024 * 1024;

export const MESSAGE_MAX_BYTES = 2 * MIB;
export const CHAT_MESSAGES_MAX = 20_000;
export const CHAT_BYTES_MAX = 200 * MIB;
export const CHATS_PER_AGENT_MAX = 5_000;
export const MIGRATE_CHATS_MAX = 5_000;

export const withinChatBytes = (bytes: number): boolean => bytes <= CHAT_BYTES_MAX;

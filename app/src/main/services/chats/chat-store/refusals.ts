import type { ChatRefusal } from '../../../../shared/channels/chats.ts';

// These texts are for the log of whoever asked: the person reads the window's own.
export const refuse = (error: string): ChatRefusal => ({ ok: false, error });
/** Whoever asked may try again: the line may still be on its way. */
export const refuseMissing = (error: string): ChatRefusal => ({ ok: false, error, missing: true });
export const BAD_REQUEST = 'неверный запрос';
export const CHAT_TOO_BIG = 'чат слишком большой';
export const MESSAGE_TOO_BIG = 'сообщение слишком большое';
export const TOO_MANY_CHATS: ChatRefusal = { ok: false, error: 'слишком много чатов', tooMany: true };

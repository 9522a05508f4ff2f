import type { Chat } from '../state/chats.ts';
import type { PendingClaude } from '../state/turns.ts';
import { addBotBubble } from './bot-bubble.ts';

/** A turn that begins in a window's feed; `place` draws it elsewhere while the window shows another chat. */
export const newTurn = (
  history: HTMLElement,
  instanceId: string,
  chat: Chat | null,
  place = history,
  startedAt?: number,
): PendingClaude => ({
  ...addBotBubble(place, startedAt),
  history,
  steps: new Map(),
  instanceId,
  chat,
  hadTool: false,
  preRaw: '',
  finalRaw: '',
  liveRaw: '',
  usageMeta: { type: 'chat' },
});

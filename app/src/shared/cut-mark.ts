import type { ChatMessage } from './chat-records.ts';

const MARKS = {
  stopped: 'chat.stopMark',
  failed: 'chat.failedMark',
  died: 'chat.diedMark',
  reloaded: 'chat.reloadedMark',
} as const;

/** A saved answer as the person reads it. The stored text is the agent's alone; why it was cut is added here. */
export const withCutMark = ({ text = '', cut }: ChatMessage, t: (key: string) => string): string =>
  cut ? `${text}\n\n*${t(MARKS[cut])}*` : text;

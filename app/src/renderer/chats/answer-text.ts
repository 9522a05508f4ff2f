import type { ChatMessage } from '../../shared/chat-records.ts';
import { t } from '../base/i18n.ts';

const MARKS = { stopped: 'chat.stopMark', failed: 'chat.failedMark', died: 'chat.diedMark' } as const;

/** The text shown for a saved answer. The stored text is the agent's alone; why it was cut is added here. */
export function botDisplayText({ text = '', cut }: ChatMessage): string {
  return cut ? `${text}\n\n*${t(MARKS[cut])}*` : text;
}

import type { ChatMessage } from '../../shared/chat-records.ts';
import { withCutMark } from '../../shared/cut-mark.ts';
import { t } from '../base/i18n.ts';

/** The text shown for a saved answer. */
export const botDisplayText = (message: ChatMessage): string => withCutMark(message, t);

import { messageOf } from '../../../shared/errors.ts';
import { headOf, NEW_CHAT_SENTINEL } from '../../../shared/utils-text.ts';
import { textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { redactSecrets } from '../../core/safe/index.ts';

/** A text that leaves the machine. Masked first: the cut could leave of a key too little to be recognised. */
export const maskedCut = (text: unknown, max: number): string => headOf(redactSecrets(textOf(text)), max);

/** The chat store cuts a preview here without a mark; a title that it cut ends in three dots. */
const PREVIEW_CUT = 199;

/** A title or a preview, which the store has cut unmasked: a last word that may be the start of a key is left out. */
export function maskedSnippet(given: unknown, max: number): string {
  const text = textOf(given);
  const isCut = text.endsWith('…') || text.length >= PREVIEW_CUT;
  const masked = redactSecrets(text);
  const whole = isCut
    ? masked.replace(/[\w+/=.-]{8,}…?$/, (word) => (/\d|[a-z][A-Z]/.test(word) ? '…' : word))
    : masked;
  return headOf(whole, max);
}

/** A chat's name as its window shows it. */
export function maskedTitle(
  chat: { readonly customTitle?: string; readonly title?: string } | null | undefined,
  max: number,
): string {
  const title = chat?.customTitle || chat?.title;
  return title === NEW_CHAT_SENTINEL ? t('agent.newChat') : maskedSnippet(title, max);
}

export const maskedMessage = (error: unknown): string => redactSecrets(messageOf(error));

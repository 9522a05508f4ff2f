import { redactSecrets } from '../../../core/safe/index.ts';

/** The first `limit` units of a text; a character that the limit would halve is left out. */
export function cutText(text: string, limit: number): string {
  const isHalved = (text.codePointAt(limit - 1) ?? 0) > 0xffff;
  return text.slice(0, isHalved ? limit - 1 : limit);
}

/** Half a character and a noncharacter can't be hashed: each becomes the replacement character. */
export const exactText = (text: string): string =>
  text.replace(/[\p{Surrogate}\p{Noncharacter_Code_Point}]/gu, '\ufffd');

export const holdsSecret = (text: string): boolean => redactSecrets(text) !== text;

/** What the person typed on a card, as the agent and the journal may have it. */
export const ownWords = (words: string): string => cutText(exactText(redactSecrets(words)), 4096);

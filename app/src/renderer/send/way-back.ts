// The bubble of a message that never left lasts as long as the page: its words go back to where they can be sent again.
import { isTyped } from '../../shared/channels/outbox.ts';
import type { QueuedMessage } from '../../shared/outbox-events.ts';
import type { Attachment, Quote } from '../state/windows.ts';
import { quoteLabel } from '../windows/user-bubble.ts';
import { joinTexts, visitOf, type Words, writeForChat } from './unsent-text.ts';

/** The press by which the person kept a waiting message from leaving. */
export type UnsentBy = 'stop' | 'remove';

export type WayBack = (press?: UnsentBy) => void;

interface Written {
  readonly text: string;
  readonly atts: readonly Attachment[];
  readonly quotes: readonly Quote[];
}

/** What comes back after Stop stands apart from what the person is writing, or begins to write then. */
const withStopped = (written: string, text: string): string =>
  /.$/.test(written) ? joinTexts(written, text) : `${joinTexts(written.trimEnd(), text)}\n`;

/** Made while the window shows the message's chat: by the end it may show another one. */
export function wayBack(col: HTMLElement, written: Written): WayBack {
  const { write } = visitOf(col);
  let isBack = false;
  return (press) => {
    // The message may stand in several windows of its chat, and each tells of its end.
    if (isBack) return;
    isBack = true;
    if (press !== 'remove') write((words) => withWritten(words, written, press === 'stop'));
  };
}

/** What the person has written meanwhile stays, too. */
function withWritten(words: Words, { text, atts, quotes }: Written, isStop: boolean): Words {
  return {
    text: isStop || words.text ? withStopped(words.text, text) : text,
    attachments: [...words.attachments, ...atts],
    quotes: [...words.quotes, ...quotes],
  };
}

/** Of the messages that wait since this life of the page, by their request ids. */
export const waysBack = new Map<string, WayBack>();

/**
 * Of a message whose bubble is gone. One from before a reload comes back without its pictures, copies that go with it,
 * and what the workspace quoted is quoted anew.
 */
export function wayBackFromQueue({ agent, chatId, text, ...sent }: QueuedMessage): WayBack {
  const known = waysBack.get(sent.crid ?? '');
  if (known) return known;
  const atts = sent.atts.filter(({ kind }) => kind !== 'image') as Attachment[];
  const quotes = sent.quotes.filter((quote) => !quoteLabel(quote)).map((quote) => ({ text: quote }));
  return (press) => {
    if (press === 'stop' && isTyped(sent.crid))
      writeForChat(agent, chatId, (words) => withWritten(words, { text, atts, quotes }, true));
  };
}

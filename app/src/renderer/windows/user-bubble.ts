import type { ChatMessage, StoredAttachment } from '../../shared/chat-records.ts';
import { tellingName } from '../../shared/telling-name.ts';
import { shortened } from '../../shared/utils-text.ts';
import { button } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { calls } from '../state/calls/index.ts';
import { chatQuoteLabel } from '../state/chat-record.ts';
import type { Quote } from '../state/windows.ts';

interface UserBubbleOptions {
  /** The saved message, when the bubble is drawn from history. */
  msg?: ChatMessage;
  persist?: (changed: ChatMessage) => void;
  queued?: boolean;
  /** The feed of a running turn: the message stands where it was sent. */
  appendTo?: HTMLElement | null;
}

const QUOTE_SHOWN = 200;
/** In letters. Wider columns would wrap. */
const COLUMN_MAX = 22;
/** The first rows tell. */
const COLUMNS_FROM = 4000;
/** A longer message is folded. */
const LINES_MAX = 40;

/** Rows out of a spreadsheet stand in columns. Code, which begins its lines with tabs, stays as it is. */
function textBox(text: string): HTMLElement {
  const box = el('div', 'bubble-text', text);
  const cells = /^\t/m.test(text) ? [] : (text.slice(0, COLUMNS_FROM).match(/[^\t\n]+(?=\t)/g) ?? []);
  // The question may stand right before the first.
  const plain = cells.length > 1 ? cells.slice(1) : cells;
  const longest = Math.max(...plain.map(({ length }) => Math.min(length, COLUMN_MAX)));
  if (cells.length > 0) box.style.tabSize = `${longest + 2}ch`;
  return box;
}

/** Whoever pasted a table would else scroll past all of its rows to the answers above. */
function foldLong(box: HTMLElement, text: string): HTMLElement | '' {
  if (text.split('\n', LINES_MAX + 1).length <= LINES_MAX) return '';
  box.classList.add('is-folded');
  const open = button(
    'linkbtn',
    () => {
      box.classList.remove('is-folded');
      open.remove();
    },
    t('chat.showWhole'),
  );
  return open;
}

/** Draws the person's message and returns its row. */
export function addUserBubble(
  history: HTMLElement,
  text: string,
  atts: readonly StoredAttachment[] = [],
  quotes: readonly Quote[] = [],
  { msg, persist, queued, appendTo }: UserBubbleOptions = {},
): HTMLElement {
  const bubble = el('div', 'bubble');
  const row = el('div', 'bubble-row user', bubble);
  tint(row, history.closest<HTMLElement>('.agent-col'));
  addQuoteLines(row, quotes);
  if (atts.length > 0) bubble.append(el('div', 'bubble-atts', ...atts.map(attachmentChip)));
  if (text) {
    const box = textBox(text);
    bubble.append(box, foldLong(box, text));
  }
  if (text || quotes.length > 0) calls.msgHoverBar(bubble, () => text, msg, persist, { atts, quotes });

  if (msg?.cid?.startsWith('q')) row.dataset.qid = msg.cid;
  if (queued) row.dataset.queued = '1';
  (appendTo?.isConnected ? appendTo : history).append(row);
  scrollDown(history, true);
  return row;
}

function tint(row: HTMLElement, col: HTMLElement | null): void {
  row.style.setProperty('--chat-color', (col && calls.chatColorOf(col)) ?? '');
}

/** After a chat has moved or a project has another colour: what is drawn follows. */
export function tintMessages(): void {
  for (const row of document.querySelectorAll<HTMLElement>('.agent-col .bubble-row.user'))
    tint(row, row.closest('.agent-col'));
}

/** Quotes stand above whatever else the bubble holds. */
export function addQuoteLines(row: HTMLElement, quotes: readonly Quote[]): void {
  const bubble = row.querySelector('.bubble');
  const lines = quotes.filter(({ text }) => text).map(({ text }) => quoteLine(text));
  const last = [...(bubble?.querySelectorAll(':scope > .bubble-quote') ?? [])].at(-1);
  if (last) last.after(...lines);
  else bubble?.prepend(...lines);
  // Of a bubble that was drawn before its quotes were read.
  if (lines.length > 0) scrollDown(row.closest<HTMLElement>('.agent-history'));
}

/** Of a quote that the workspace added to the message. */
export const quoteLabel = (text: string): string | undefined =>
  calls.planQuoteLabel(text) ?? chatQuoteLabel(text) ?? calls.studioQuoteLabel(text);

function quoteLine(text: string): HTMLElement {
  const label = quoteLabel(text);
  const cut = shortened(text, QUOTE_SHOWN);
  const line = el('div', 'bubble-quote');
  if (!label) line.append(el('span', 'sign quote', '💬 '));
  line.append(el('span', 'cut', (label ?? cut).replace(/\s+/g, ' ')));
  // What the studio tells the agent is long, and not for the person.
  line.title = calls.studioQuoteLabel(text) ?? text;
  return line;
}

function attachmentChip(attachment: StoredAttachment): HTMLElement {
  const chip = el(
    'span',
    'att-chip',
    icon(attachment.kind === 'image' ? 'image' : 'clip'),
    el('span', 'att-label', tellingName(attachment.name)),
  );
  calls.makeAttachTrigger(chip, attachment);
  return chip;
}

/*
 * Keeps the quotes that go with a window's next message and shows them as removable chips above
 * the input. The instance's `quotes` array is the single source: adding or removing changes it in
 * place, and renderQuote then rebuilds the whole row from it. A reply to a whole message is first
 * reduced to short plain text and then takes the same path as any other quote.
 */
import { mdToPlainPrompt } from '../../shared/md-plain.ts';
import { shortened } from '../../shared/utils-text.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { refreshSendState } from '../send/send-button.ts';
import { calls } from '../state/calls/index.ts';
import { chatQuoteLabel } from '../state/chat-record.ts';
import { instOf, type Quote } from '../state/windows.ts';
import { colOfInstance, focusInput } from '../windows/lookups.ts';

/** Agents whose windows take quotes. */
export const QUOTE_AGENTS: readonly string[] = ['claude', 'codex', 'deepseek'];
const SHOWN = 120;
const REPLY_QUOTE_MAX = 1500;

/**
 * Undefined for an agent that takes no quotes, which makes both callers stop without a change.
 */
export const quoteInst = (agent: string, instanceId: string): { quotes: Quote[] } | undefined =>
  QUOTE_AGENTS.includes(agent) ? instOf(agent, instanceId) : undefined;

/** Shows above the window's input what will be quoted. */
export function renderQuote(instanceId: string): void {
  const col = colOfInstance(instanceId);
  const inst = quoteInst(col?.dataset.agent ?? '', instanceId);
  if (!col || !inst) return;
  const { quotes } = inst;
  const chips = quotes.map((quote, index) => {
    const remove = el('button', 'att-x', '✕');
    remove.type = 'button';
    remove.ariaLabel = t('attach.removeQuote');
    remove.addEventListener('click', () => {
      quotes.splice(quotes.indexOf(quote), 1);
      renderQuote(instanceId);
      focusInput(col);
    });
    // Numbers appear only when there are several quotes to tell apart.
    const label = (quotes.length > 1 ? `${index + 1}. ` : '') + labelOf(quote);
    const chip = el('span', 'quote-chip', icon('reply'), el('span', 'att-label', label), remove);
    chip.title = quote.text;
    return chip;
  });
  // Removed even when no chips follow, so taking away the last quote clears the row.
  col.querySelector('.quote-row')?.remove();
  if (chips.length > 0) col.querySelector('.composer-top')?.before(el('div', 'quote-row', ...chips));
  refreshSendState(col);
}

/** Adds a quote to the window's next message, unless it is there already. */
export function addQuote(col: HTMLElement, text: string): void {
  const { agent = '', instanceId = '' } = col.dataset;
  const inst = quoteInst(agent, instanceId);
  if (!text || !inst) return;
  // A repeated text isn't added again, but the row is still redrawn and the input gets the focus.
  if (!inst.quotes.some((quote) => quote.text === text)) inst.quotes.push({ text });
  renderQuote(instanceId);
  focusInput(col);
}

/** Quotes a whole message: its beginning as plain text, a short mark in the place of each drawing. */
export function replyWithQuote(col: HTMLElement, markdown: string): void {
  // Drawings are replaced while their fences are still there to be found, and before shortening,
  // so their markup uses up none of the limit. The lazy match ends each drawing at its own closing
  // fence.
  const text = mdToPlainPrompt(markdown.replace(/```svg[^\n]*\n[\s\S]*?```/gi, t('reply.svgMark')));
  addQuote(col, shortened(text, REPLY_QUOTE_MAX));
}

function labelOf({ text }: Quote): string {
  const known = calls.planQuoteLabel(text) ?? chatQuoteLabel(text);
  // Line breaks and runs of blanks become one space first, so the limit counts what the chip
  // shows.
  return known ?? shortened(text.replace(/\s+/g, ' '), SHOWN);
}

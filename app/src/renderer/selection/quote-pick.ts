import { el, icon } from '../base/el.ts';
import { appZoom, clampPopupToViewport } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { addQuote, QUOTE_AGENTS } from '../composer/quote-chips.ts';
import { calls } from '../state/calls/index.ts';

const GAP = 8;

/** A button above a selected piece of an answer puts it into the next message. */
export function setupQuotePick(): void {
  const button = el('button', 'btn quote-add-btn', icon('reply'), t('quote.addBtn'));
  button.type = 'button';
  button.title = t('quote.addAria');
  button.hidden = true;
  document.body.append(button);
  let target: HTMLElement | undefined;
  const hide = () => {
    button.hidden = true;
  };

  // Dismissed once, it doesn't come back for the same selection.
  let offered = '';
  const show = () => {
    const selection = getSelection();
    const text = selectedText();
    if (text && text === offered) return;
    offered = text;
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
    const box = range?.getBoundingClientRect();
    target = range && text ? windowOf(range.startContainer) : undefined;
    if (!target || !box || (box.width === 0 && box.height === 0)) return hide();
    button.hidden = false;
    const zoom = appZoom();
    const above = box.top / zoom - button.offsetHeight - GAP;
    button.style.left = `${(box.left + box.width / 2) / zoom - button.offsetWidth / 2}px`;
    button.style.top = `${above < GAP ? box.bottom / zoom + GAP : above}px`;
    clampPopupToViewport(button);
  };

  // The selection is final only after the press has been handled.
  document.addEventListener('mouseup', ({ button: pressed }) => void (pressed === 0 && setTimeout(show)));
  document.addEventListener('selectionchange', () => {
    if (!getSelection()?.isCollapsed) return;
    offered = '';
    hide();
  });
  document.addEventListener('mousedown', ({ target: pressed }) => {
    if (!button.contains(pressed as Node)) hide();
  });
  document.addEventListener('scroll', hide, true);
  document.addEventListener('keydown', ({ key }) => void (key === 'Escape' && hide()));
  // A press would clear the selection before the click.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', () => {
    if (target) addQuote(target, selectedText());
    hide();
    getSelection()?.removeAllRanges();
  });
}

const selectedText = (): string => String(getSelection() ?? '').trim();

/** The window that gave the answer or whose text it is; for a document beside the chat, the first one in sight. */
function windowOf(start: Node): HTMLElement | undefined {
  const element = start instanceof Element ? start : start.parentElement;
  const takesQuotes = (col: HTMLElement | null | undefined) =>
    col && QUOTE_AGENTS.includes(col.dataset.agent ?? '') ? col : undefined;
  if (element?.closest('.viewer-docked'))
    return [...document.querySelectorAll<HTMLElement>('.agent-col:not(.is-bg, .is-closed)')].find(
      takesQuotes,
    );
  const place = element?.closest('.bubble-row.bot, .studio-md');
  // A studio shows its chat once more.
  return takesQuotes(place && (place.closest<HTMLElement>('.agent-col') ?? calls.planWindowCol(place)));
}

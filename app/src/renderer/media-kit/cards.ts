// The cards on which the person agrees to spend money, and the button that stops paid work.
import '../look/studio-kit.css';
import './media-kit.css';
import type { JobAlternative, MediaJobCard, Quote } from '../../shared/media/runs.ts';
import { button, firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { mediaPriceText } from './money.ts';
import { type RunRecord, stopQuestion } from './progress.ts';

const ASK_MS = 4000;

/** Do and Cancel answer once: a double press pays once. */
export function mediaCard(
  title: string,
  line: string,
  quote: Quote | null | undefined,
  onCancel: () => unknown,
  onDo: () => unknown,
  error = '',
  sub = '',
): HTMLElement {
  const once = (action: () => unknown) => (event: MouseEvent) => {
    // The second click may have met the next card, which moved under the pointer.
    if (event.detail > 1) return;
    go.disabled = cancel.disabled = true;
    action();
  };
  const cancel: HTMLButtonElement = button('btn small quiet', once(onCancel), t('common.cancel'));
  const go: HTMLButtonElement = button('btn small primary', once(onDo), t('mstudio.do'));
  go.disabled = Boolean(error);
  const text = el('div', 'job-text', el('b', '', title), el('div', error ? 'job-error' : '', error || line));
  // Where it scrolls, it does so by keyboard, too.
  text.tabIndex = 0;
  if (sub && !error) text.append(el('div', 'side-note', sub));
  return el(
    'div',
    'job asks',
    text,
    el('span', 'job-price', mediaPriceText(quote)),
    el('div', 'job-acts', cancel, go),
  );
}

/** The reason that belongs to a choice, while that choice stands as an alternative. */
const reasons = new WeakMap<object, string>();

/** Makes an alternative the card's choice; the former choice takes its place under the opposite tag. */
function swap<Job>(entry: MediaJobCard<Job>, alt: JobAlternative<Job>): void {
  const former = { job: entry.job, quote: entry.quote, label: entry.label, permit: entry.permit ?? '' };
  const { why } = entry;
  const { job, quote, label, permit = '' } = alt;
  Object.assign(entry, { job, quote, label, permit, why: reasons.get(alt) ?? '' });
  Object.assign(alt, former, { tag: alt.tag === 'cheaper' ? 'better' : 'cheaper' });
  reasons.set(alt, why);
}

/** An agent's job. An alternative changes `entry` in place, so `onDo` reads the job and the permit from it. */
export function mediaAiCard<Job>(
  title: string,
  entry: MediaJobCard<Job>,
  line: string,
  onCancel: () => unknown,
  onDo: () => unknown,
  repaint: () => void,
): HTMLElement {
  const { label, why, quote, error, retry, alts } = entry;
  const card = mediaCard(
    label ? `${title} · ${label}` : title,
    why || line,
    quote,
    onCancel,
    onDo,
    error,
    why && line,
  );
  const text = card.querySelector('.job-text');
  if (retry) {
    card.querySelector('.primary')?.replaceChildren(t('mstudio.retry'));
    text?.append(
      el('div', 'side-note', t(entry.isTaken ? 'main.mstudio.taken' : 'main.mstudio.interrupted')),
    );
  }
  const offers = (error ? [] : alts).map((alt) => {
    const take = () => {
      swap(entry, alt);
      repaint();
    };
    return button(
      'btn small',
      take,
      t(`mstudio.alt.${alt.tag}`, { model: alt.label, price: mediaPriceText(alt.quote) }),
    );
  });
  if (offers.length > 0) text?.append(el('div', 'pane-acts job-alts', ...offers));
  return card;
}

/** What a Stop would throw away is told by the first press: money that a provider keeps, or a finished file. */
export function mediaStopBtn(runs: () => Iterable<RunRecord>, stop: () => void): HTMLButtonElement {
  let asking: number | undefined;
  const rest = () => {
    window.clearTimeout(asking);
    asking = undefined;
    made.textContent = t('mstudio.stop');
    made.classList.remove('danger');
  };
  const press = firstPress((event) => {
    event.stopPropagation();
    const question = stopQuestion(runs());
    if (asking !== undefined || !question) {
      rest();
      return stop();
    }
    made.textContent = question;
    made.classList.add('danger');
    asking = window.setTimeout(rest, ASK_MS);
  });
  const made = button('btn small', press, t('mstudio.stop'));
  made.title = t('mstudio.stopHint');
  return made;
}

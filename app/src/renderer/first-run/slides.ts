/*
 * Shows the introduction as a pinned modal, one slide at a time. Every way of moving ends in `go`,
 * which clamps the wanted index, has `scene` build that slide, swaps it into the stage and then
 * brings segments, counter, buttons and focus into line. Closing stores `ONB_FLAG` and calls the
 * caller's `onClose`, which the first run awaits before it turns to the setup.
 */
import './first-run.css';
import { button, named } from '../base/buttons.ts';
import { demoFilm } from '../base/demo-film.ts';
import { openModal } from '../base/dialog.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { lineIcon } from '../base/setting-row.ts';
import { writeStored } from '../base/stored.ts';
import { ONB_FLAG } from './seen.ts';

const SLIDES = [
  'all',
  'split',
  'projects',
  'voice',
  'agentset',
  'term',
  'varnolt',
  'settings',
  'cabinet',
  'done',
];
const LAST = SLIDES.length - 1;

interface SlidesOptions {
  readonly trigger?: HTMLElement | null;
  readonly onClose?: () => void;
}

/**
 * Set only while the slides are open, so that opening them again closes the earlier modal first.
 */
let closeOpenSlides: (() => void) | undefined;

const arrow = () => lineIcon('M5 12h13.5M13 6.5l5.5 5.5-5.5 5.5');
const mark = () => icon('varnolt', 'mark-agent');

/**
 * The first line of a slide's text is its phrase, and each further line becomes a list point.
 * Index 0 gets a kicker that begins with "01". The last slide has neither film nor points but
 * takes `start`, the one button made by the caller, so that `go` can recognise it by identity.
 */
function scene(at: number, start: HTMLElement): HTMLElement {
  const key = SLIDES[at] ?? '';
  const [phrase = '', ...points] = t(`onb.${key}.text`).split('\n');
  const words = [el('h1', 'onb-title', t(`onb.${key}.title`)), el('p', 'onb-phrase', phrase)];
  if (at === LAST) return el('div', 'onb-outro', el('div', 'onb-emblem', mark()), ...words, start);
  const kicker = el('p', 'onb-kicker', `${String(at + 1).padStart(2, '0')} · ${t(`onb.${key}.kicker`)}`);
  const list = points.map((point) => el('li', '', lineIcon('M5 12.5l4.5 4.5L19 7.5'), point));
  return el(
    'div',
    'onb-scene',
    demoFilm('onb-film', `onboarding/${key}`),
    el('div', 'onb-caption', kicker, ...words, el('ul', '', ...list)),
  );
}

export function openOnboarding({ trigger, onClose }: SlidesOptions): void {
  closeOpenSlides?.();
  // No slide has this index, so the first `go(0)` is not taken for a move to the slide already
  // shown.
  let shown = -1;
  // Wrapped because `close` exists only once the modal is open, after the buttons are built.
  const leave = () => close();
  const stage = el('div', 'onb-stage');
  stage.ariaLive = 'polite';
  const start = button('btn primary', leave, t('onb.start'), arrow());
  const back = button('btn', () => go(shown - 1), t('onb.back'));
  const next = button('btn', () => go(shown + 1), t('onb.next'), arrow());
  const segments = SLIDES.map((key, at) =>
    named(
      button('onb-segment', () => go(at)),
      t(`onb.${key}.title`),
    ),
  );
  const progress = el('div', 'onb-progress', ...segments);
  progress.role = 'group';
  const counter = el('span', 'onb-counter');
  const cross = named(button('modal-x', leave, '✕'), t('onb.close'));
  const panel = el(
    'div',
    'modal onb',
    el('div', 'onb-top', el('span', 'onb-logo', mark(), 'VARNOLT'), cross),
    stage,
    el('div', 'onb-foot', button('btn quiet', leave, t('onb.skip')), progress, counter, back, next),
  );

  function go(wanted: number): void {
    const at = Math.max(0, Math.min(LAST, wanted));
    if (at === shown) return;
    shown = at;
    // Must be read before the swap: `start` leaves the page with its slide and `back` is about to
    // be disabled, and either would drop the focus.
    const losesFocus = document.activeElement === start || (at === 0 && document.activeElement === back);
    stage.replaceChildren(scene(at, start));
    for (const [index, segment] of segments.entries()) {
      segment.ariaCurrent = index === at ? 'step' : null;
      segment.classList.toggle('is-done', index < at);
    }
    counter.textContent = `${at + 1} / ${SLIDES.length}`;
    progress.ariaLabel = t('onb.progress', { n: at + 1, total: SLIDES.length });
    back.disabled = at === 0;
    next.className = at === LAST ? 'btn quiet' : 'btn primary';
    if (at === LAST) start.focus();
    else if (losesFocus) next.focus();
  }

  panel.addEventListener('keydown', ({ key }) => {
    if (key === 'ArrowRight') go(shown + 1);
    else if (key === 'ArrowLeft') go(shown - 1);
  });
  go(0);
  const { close } = openModal(panel, {
    label: t('onb.aria'),
    initialFocus: next,
    trigger,
    isPinned: true,
    onClose() {
      // The flag comes before the callback, so whoever was waiting already finds the slides marked
      // as seen.
      writeStored(ONB_FLAG, '1');
      closeOpenSlides = undefined;
      onClose?.();
    },
  });
  closeOpenSlides = close;
}

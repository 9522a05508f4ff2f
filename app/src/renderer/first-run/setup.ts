import '../look/studio-kit.css';
import './first-run.css';
import { button, firstPress } from '../base/buttons.ts';
import { openModal } from '../base/dialog.ts';
import { DOUBLE_PRESS_MS } from '../base/double-click.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { allGroups, focusInput } from '../windows/lookups.ts';
import { frontOf } from '../windows/tabs.ts';
import { SETUP_FLAG } from './seen.ts';
import { SETUP_STEPS, type StepView } from './setup-steps.ts';

/** Kept while the window is open: a change of language loads the page anew. */
const SETUP_STEP = 'setup:step';
const LAST = SETUP_STEPS.length - 1;

let closeOpenSetup: (() => void) | undefined;

/** What Enter has opened has its main button under the key: a second Enter right behind it would skip a step. */
function firstEnter(): (event: KeyboardEvent) => void {
  let last = performance.now();
  return (event) => {
    // After another key, such as Tab, Enter is meant for something else.
    if (event.key !== 'Enter') last = Number.NEGATIVE_INFINITY;
    else if (event.repeat || event.timeStamp - last < DOUBLE_PRESS_MS) {
      event.preventDefault();
      event.stopPropagation();
    } else last = event.timeStamp;
  };
}

export function openFirstSetup({ trigger }: { readonly trigger?: HTMLElement | null }): void {
  closeOpenSetup?.();
  let shown = 0;
  let view: StepView | undefined;
  /** What was typed in a step stands there when the person comes back to it. */
  const views: StepView[] = [];
  const title = el('span', 'modal-title', t('setup.title'));
  const counter = el('span', 'side-note');
  const ticks = SETUP_STEPS.map(() => el('i', ''));
  const body = el('div', 'setup-body');
  const back = button(
    'btn quiet',
    firstPress(() => go(shown - 1)),
    t('setup.back'),
  );
  const later = button(
    'btn quiet',
    firstPress(() => {
      view?.putOff?.();
      go(shown + 1);
    }),
    t('setup.later'),
  );
  const next = button('btn primary', firstPress(goOn));
  const panel = el(
    'div',
    'modal setup',
    el('div', 'modal-head', title, counter),
    el('div', 'setup-ticks', ...ticks),
    body,
    el('div', 'modal-foot', back, el('span', 'spacer'), later, next),
  );
  const { overlay, close } = openModal(panel, {
    labelledByEl: title,
    initialFocus: next,
    trigger,
    isPinned: true,
    onClose,
  });
  closeOpenSetup = close;
  panel.addEventListener('keydown', firstEnter(), true);

  function goOn(): void {
    if (view?.sendTyped?.()) return;
    view?.commit?.();
    if (shown === LAST) close();
    else go(shown + 1);
  }

  function go(wanted: number): void {
    shown = Math.max(0, Math.min(LAST, wanted));
    const { key, isRequired, build } = SETUP_STEPS[shown] as (typeof SETUP_STEPS)[number];
    const current = views[shown] ?? build({ overlay, goOn });
    view = current;
    views[shown] = current;
    const heading = el('h1', 'setup-heading', t(`setup.${key}.title`));
    body.replaceChildren(heading, el('p', 'setup-lead', t(`setup.${key}.text`)), current.content);
    body.scrollTop = 0;
    counter.textContent = t('setup.count', { n: shown + 1, total: SETUP_STEPS.length });
    for (const [at, tick] of ticks.entries())
      tick.className = at < shown ? 'is-done' : at === shown ? 'is-current' : '';
    back.disabled = shown === 0;
    later.hidden = isRequired || shown === LAST;
    next.textContent = t(shown === LAST ? 'setup.done' : 'setup.next');
    writeStored(SETUP_STEP, String(shown));
    const staysOnBack = document.activeElement === back && !back.disabled;
    (current.focus ?? (staysOnBack ? back : next)).focus();
  }

  function onClose(): void {
    closeOpenSetup = undefined;
    writeStored(SETUP_FLAG, '1');
    writeStored(SETUP_STEP, null);
    // The field that had the focus may have gone behind another agent's window.
    if (document.activeElement === document.body) focusInput(frontOf(allGroups()[0]));
  }

  go(Number.parseInt(readStored(SETUP_STEP) ?? '', 10) || 0);
}

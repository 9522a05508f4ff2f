// The sign-in card: it sends the person to the service's page in the browser, and waits until they are back.
import './account.css';
import type { AccountAnswer } from '../../shared/channels/account.ts';
import { textOf } from '../../shared/values.ts';
import { button, named } from '../base/buttons.ts';
import { openModal } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t, uiLocale } from '../base/i18n.ts';
import { messageLine } from '../base/setting-row.ts';
import { mediaBrand } from '../media-kit/brand.ts';
import { planStages } from '../plan/plan-stage.ts';
import { varnoltAsk } from './varnolt-ask.ts';

const POLL_MS = 2000;

type Open = (me: AccountAnswer['me']) => void;

/**
 * Shared by all callers. `isEntering` covers only the time of the first question, so a double
 * press asks once; `closeCard` closes the last card when a new one opens.
 */
let isEntering = false;
let closeCard: (() => void) | undefined;

/** Runs `open` once the person is signed in. */
export async function varnoltEnter(open: Open): Promise<void> {
  if (isEntering) return;
  isEntering = true;
  const answer = await varnoltAsk('state');
  // `varnoltAsk` turns a rejected call into an offline answer, so the flag is let go after a
  // failure too.
  isEntering = false;
  if (answer.state === 'in') open(answer.me);
  else varnoltGate(answer, open);
}

/** A card in the main page would lie under a separate window. */
function cardsPlace(): HTMLElement | null {
  // Looks for a plan stage that is still in the page but belongs to another window's document. If
  // there is one, that window is brought forward and the card opens there; else the focused
  // element is the trigger.
  const apart = planStages().find((stage) => stage.isConnected && stage.ownerDocument !== document);
  apart?.ownerDocument.defaultView?.focus();
  return apart ?? (document.activeElement as HTMLElement | null);
}

/**
 * One card goes through several steps: `route` picks a step by the account's answer, and `step`
 * swaps the content.
 */
function varnoltGate(first: AccountAnswer, open: Open): void {
  closeCard?.();
  let poll: ReturnType<typeof setInterval> | undefined;
  const card = el('div', 'modal gate');
  const message = messageLine();
  const { close } = openModal(card, {
    label: t('gate.about.title'),
    trigger: cardsPlace(),
    onClose: () => clearInterval(poll),
  });
  closeCard = close;

  function step(title: string, ...content: HTMLElement[]): void {
    // Each change of step stops the poll, so only the browser step has one running.
    clearInterval(poll);
    message.say();
    const cross = named(button('modal-x', close, '✕'), t('common.close'));
    card.replaceChildren(
      el('div', 'modal-head', el('span', 'modal-title', title), cross),
      el('div', 'modal-body', ...content, message.line),
    );
    // A step without a main button, such as the one for an unset service, puts the focus on the
    // cross.
    (card.querySelector<HTMLElement>('.primary') ?? cross).focus();
  }

  function finish({ me }: AccountAnswer): void {
    close();
    open(me);
  }

  // The order decides: signed in comes first, and `unset` is tested before `out`, so an answer
  // with both shows the unset text. What has no known state counts as offline.
  function route(answer: AccountAnswer): void {
    if (answer.state === 'in') finish(answer);
    else if (answer.unset) step(t('gate.about.title'), el('p', '', t('main.varnolt.unset')));
    else if (answer.state === 'out') firstStep();
    else offlineStep();
  }

  function firstStep(): void {
    async function begin(): Promise<void> {
      // Both buttons come here, so an earlier poll is cleared or a second press would leave two
      // running. The new one starts before the browser is asked and goes on even if that call
      // fails.
      clearInterval(poll);
      poll = setInterval(look, POLL_MS);
      go.textContent = t('gate.browser.wait');
      go.ariaBusy = 'true';
      again.hidden = false;
      const { error } = await varnoltAsk('browser', { lang: uiLocale().slice(0, 2) });
      message.fail(error ? t('gate.err.browser') : '');
    }
    async function look(): Promise<void> {
      // A separate window takes the card with it when it closes.
      if (!go.isConnected || !go.ownerDocument.defaultView) return clearInterval(poll);
      const answer = await varnoltAsk('state');
      // Asked again after the wait: a slow answer may overlap the next one. The first to find the
      // person signed in replaces the content, which detaches `go`, and later ones do nothing.
      if (answer.state === 'in' && go.isConnected) signedInStep(answer);
    }
    const go: HTMLElement = button('btn primary', () => void begin(), t('gate.about.go'));
    const again: HTMLElement = button('linkbtn', () => void begin(), t('gate.browser.again'));
    again.hidden = true;
    step('', mediaBrand(), el('p', '', t('gate.about.text')), go, again);
  }

  // `open` waits for the press on the button; closing the card here with the cross does not run
  // it.
  function signedInStep(answer: AccountAnswer): void {
    step(
      '',
      mediaBrand(),
      el('span', 'gate-check', '✓'),
      el('h2', '', t('gate.in.title')),
      el('p', '', textOf(answer.me?.email)),
      button('btn primary', () => finish(answer), t('gate.in.open')),
    );
  }

  function offlineStep(): void {
    async function retry(): Promise<void> {
      // The busy mark is never taken off, as `route` draws a new step with a new button. If the
      // card was closed meanwhile, the answer is dropped.
      if (again.ariaBusy) return;
      again.ariaBusy = 'true';
      message.say(t('gate.wait'));
      const answer = await varnoltAsk('state');
      if (card.isConnected) route(answer);
    }
    const again: HTMLElement = button('btn primary', () => void retry(), t('gate.retry'));
    step(t('gate.about.title'), el('p', '', t('gate.err.offline')), again);
  }

  route(first);
}

/*
 * Puts a notice above the composer's row that offers the top model for a hard task. The notice
 * ends by acceptance, refusal, its timer or a call of offerHide, and all four run the same hide
 * function. That function is kept on the instance, so a new choice of model or the closing of the
 * window can end the offer from outside.
 */
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';
import { knownInst } from '../state/windows.ts';
import { colOfInstance, focusInput } from '../windows/lookups.ts';
import type { Complexity } from './effort-rules.ts';
import { topModelOf } from './models.ts';
import { getModelName } from './provider-settings.ts';
import { chooseInWindow } from './window-model.ts';

const OFFER_HIDE_MS = 30_000;

/** The top model has a limit of its own and is never taken unasked: a hard task offers it, once for each window. */
export function offerTopModel(
  agent: string,
  instanceId: string,
  complexity: Complexity,
  chosen: string,
): void {
  const top = topModelOf(agent === 'claude' ? 'claude' : 'codex');
  const inst = knownInst(agent, instanceId);
  const col = colOfInstance(instanceId);
  const row = col?.querySelector('.composer-row');
  // The mark is set only after every condition holds: an easy task or a missing row does not use
  // up the window's one offer.
  if (complexity !== 'hard' || chosen === top || !inst || inst.topOffered || !row) return;
  inst.topOffered = true;

  const model = getModelName(top);
  const hide = () => {
    clearTimeout(timer);
    // The focus is moved before the bar goes, since removing the focused button would lose it.
    // Focus elsewhere is left alone.
    if (bar.contains(bar.ownerDocument.activeElement)) focusInput(col);
    bar.remove();
    inst.offerHide = undefined;
  };
  const accept = () => {
    // This choice already hides the offer through offerHide; the second hide finds nothing left to
    // do.
    chooseInWindow(agent, instanceId, { model: top, autoModel: false });
    hide();
    flashStatus(t('dedidOffer.enabled', { model }));
  };
  const bar = el(
    'div',
    'notice top-offer',
    el('span', '', t('dedidOffer.text', { model })),
    button('btn primary', accept, t('dedidOffer.accept', { model })),
    button('btn quiet', hide, t('dedidOffer.keep', { model: getModelName(chosen) })),
  );
  bar.role = 'status';
  const timer = setTimeout(hide, OFFER_HIDE_MS);
  inst.offerHide = hide;
  row.prepend(bar);
}

import { isShowTokenCostOn, setShowTokenCost } from './brain-selections.ts';
import { el } from './el.ts';
import { makeSwitch } from './elements.ts';
import { t } from './i18n.ts';

/** Adds the switch for token costs to the open settings window, under the row of its kind. */
export function appendShowTokenCostRow(): void {
  const above = document.querySelector('.settings-modal .auto-connect-row');
  if (!above?.parentElement || above.parentElement.querySelector('.token-cost-row')) return;
  const name = el('div', 'row-name', t('tokenCost.name'));
  const text = el('div', '', name, el('div', 'row-sub', t('tokenCost.sub')));
  above.after(el('div', 'token-cost-row', text, makeSwitch(isShowTokenCostOn(), setShowTokenCost)));
}

import { isShowTokenCostOn, setShowTokenCost } from './brain-selections.ts';
import { makeSwitch } from './elements.ts';
import { t } from './i18n.ts';

/** Adds the switch for token costs to the open settings window, under the row of its kind. */
export function appendShowTokenCostRow(): void {
  const above = document.querySelector('.settings-modal .auto-connect-row');
  if (!above?.parentElement || above.parentElement.querySelector('.token-cost-row')) return;
  const row = document.createElement('div');
  row.className = 'token-cost-row';
  const text = document.createElement('div');
  for (const [className, key] of [
    ['row-name', 'tokenCost.name'],
    ['row-sub', 'tokenCost.sub'],
  ] as const) {
    const line = document.createElement('div');
    line.className = className;
    line.textContent = t(key);
    text.append(line);
  }
  row.append(text, makeSwitch(isShowTokenCostOn(), setShowTokenCost));
  above.after(row);
}

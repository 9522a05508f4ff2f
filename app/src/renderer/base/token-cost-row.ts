/*
 * Joins a translated name and hint with a switch that starts from the stored choice.
 */
import { isShowTokenCostOn, setShowTokenCost } from './brain-selections.ts';
import { makeSwitch } from './elements.ts';
import { t } from './i18n.ts';
import { makeSetRow } from './setting-row.ts';

export const buildTokenCostRow = (): HTMLElement =>
  makeSetRow(t('tokenCost.name'), t('tokenCost.sub'), makeSwitch(isShowTokenCostOn(), setShowTokenCost));

/*
 * Builds a labelled settings switch from the stored choice, read once at building, with
 * setShowTokenCost taking its changes.
 */
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { makeSetRow } from '../base/setting-row.ts';
import { isShowTokenCostOn, setShowTokenCost } from './brain-selections.ts';

export const buildTokenCostRow = (): HTMLElement =>
  makeSetRow(t('tokenCost.name'), t('tokenCost.sub'), makeSwitch(isShowTokenCostOn(), setShowTokenCost));

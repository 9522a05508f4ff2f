import { ensureAgents } from '../../base/brain-catalog.ts';
import {
  getRule,
  refreshAllBrainWeights,
  setAutoConnect,
  setRule,
  setSpecHints,
} from '../../base/brain-selections.ts';
import { el } from '../../base/el.ts';
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { setCard, setHint, setSection, setTitle, textArea } from '../../base/setting-row.ts';
import { readStored } from '../../base/stored.ts';
import { buildTokenCostRow } from '../../base/token-cost-row.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { namedRow } from '../named-row.ts';

export const brainBlock = (): HTMLElement =>
  setSection(
    t('appset.brain.title'),
    setCard(
      namedRow('autoConnect', makeSwitch(readStored('brain:autoConnect') === '1', setAutoConnect)),
      buildTokenCostRow(),
      namedRow('specHints', makeSwitch(readStored('brain:specHints') === '1', setSpecHints)),
    ),
  );

/** Each agent's base rule, folded. Nothing without the brain's catalogue. */
export async function baseRules(place: SettingsPlace): Promise<HTMLElement | undefined> {
  const fields = (await ensureAgents()).flatMap(({ id, name }) => {
    const { field, input } = textArea(name, t('appset.baseRules.ph'));
    input.value = getRule(id);
    // Stored as it is typed, so that neither a reload nor a crash loses it.
    input.addEventListener('input', () => setRule(id, input.value));
    return [setTitle(name), field];
  });
  if (fields.length === 0) return undefined;
  place.onClose(refreshAllBrainWeights);
  const head = el('summary', '', el('span', 'cut', t('appset.baseRules.title')));
  return el('details', 'set-section set-fold', head, setHint(t('appset.baseRules.hint')), ...fields);
}

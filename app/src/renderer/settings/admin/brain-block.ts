/*
 * Gives the admin tab its two brain parts: a card of switches, ready at once, and the editable
 * base rules, which wait for the catalogue. The switches start from the stored selections and hand
 * each change to their setters. The rules are saved while they are typed, but the brain weights
 * are refreshed only through the handler that is given to `place.onClose`.
 */
import { el } from '../../base/el.ts';
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, setCard, setHint, setSection, setTitle, textArea } from '../../base/setting-row.ts';
import { ensureBrainCatalog } from '../../brain/brain-catalog.ts';
import {
  getRule,
  isAutoConnectOn,
  isSpecHintsOn,
  refreshAllBrainWeights,
  setAutoConnect,
  setRule,
  setSpecHints,
} from '../../brain/brain-selections.ts';
import { buildTokenCostRow } from '../../brain/token-cost-row.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { namedRow } from '../named-row.ts';

export const brainBlock = (): HTMLElement =>
  setSection(
    t('appset.brain.title'),
    setCard(
      namedRow('autoConnect', makeSwitch(isAutoConnectOn(), setAutoConnect)),
      buildTokenCostRow(),
      namedRow('specHints', makeSwitch(isSpecHintsOn(), setSpecHints)),
    ),
  );

/** Each agent's base rule, folded. Nothing without the brain's catalogue. */
export async function baseRules(place: SettingsPlace): Promise<HTMLElement | undefined> {
  const catalog = await answerOf(ensureBrainCatalog);
  const fields = (catalog?.agents ?? []).flatMap(({ id, name }) => {
    // An agent without a base entry in the catalogue gets an empty text here, and still has its
    // field.
    const shipped = catalog?.agentBase.find(({ agent }) => agent === id)?.body ?? '';
    const { field, input } = textArea(name, t('appset.baseRules.ph'));
    // The person's own rule comes first. A missing or empty one shows the shipped text instead.
    input.value = getRule(id) || shipped;
    // Stored as it is typed, so that neither a reload nor a crash loses it.
    input.addEventListener('input', () => setRule(id, input.value, shipped));
    return [setTitle(name), field];
  });
  // Leaves before the close handler is registered, so that without fields no refresh is asked for.
  if (fields.length === 0) return undefined;
  place.onClose(refreshAllBrainWeights);
  const head = el('summary', '', el('span', 'cut', t('appset.baseRules.title')));
  return el('details', 'set-section set-fold', head, setHint(t('appset.baseRules.hint')), ...fields);
}

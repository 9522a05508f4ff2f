/*
 * Keeps how much each agent may do without asking, as one of three words on a scale from `ask` to
 * `auto`. The shared policy store does the reading, saving and confirming; this code gives it the
 * scale, the file name, the channels and the dialog texts.
 */
import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import { accessBridge, type PermMode } from '../../../shared/channels/access.ts';
import { t } from '../../core/i18n.ts';
import { createPolicyStore } from './policy-store.ts';

const store = createPolicyStore<PermMode>({
  tag: 'perm-policy',
  fileName: 'perm-policy.json',
  storeKey: 'policy',
  agents: Object.keys(AGENT_NAMES),
  values: ['ask', 'edits', 'auto'],
  channels: { get: accessBridge.permGet, set: accessBridge.permSet },
  logRead: 'could not be read, every agent asks',
  logWrite: 'could not be saved',
  confirmTexts(agent, wanted) {
    // The store asks for texts only when the wanted value is weaker than the current one, so
    // `ask`, the first on the scale, never gets here.
    const name = wanted === 'edits' ? 'edits' : 'autonomy';
    return {
      title: t(`main.perm.${name}Title`),
      message: t(`main.perm.${name}Ask`, { agent: AGENT_NAMES[agent] ?? agent }),
      detail: t(`main.perm.${name}Detail`),
      confirmLabel: t(`main.perm.${name}Confirm`),
    };
  },
});

export const { init, register } = store;

/** How much an agent may do without a card; `ask` whenever that is not known. */
export const getPolicy = (agent: string): PermMode => store.get(agent);

export const editsAllowed = (agent: string): boolean => getPolicy(agent) !== 'ask';

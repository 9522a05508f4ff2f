import { AGENT_NAMES } from '../../shared/agent-names.ts';
import { t } from '../base/i18n.ts';

export const agentLabel = (agent: string): string => AGENT_NAMES[agent] ?? agent;

/** What an empty composer says. */
export const composerHint = (agent: string): string =>
  t(agent === 'varnolt' ? 'composer.placeholder.varnolt' : 'windows.write', { agent: agentLabel(agent) });

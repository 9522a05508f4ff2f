import { AGENT_NAMES } from '../../shared/agent-names.ts';
import { t } from '../base/i18n.ts';

export const agentLabel = (agent: string): string => AGENT_NAMES[agent] ?? agent;

/** Whether a chat is called only by its agent's name, maybe with a number, and not by what was said in it. */
export const isAgentsName = (agent: string, title: string): boolean =>
  title.replace(/ \d+$/, '') === agentLabel(agent);

/** What an empty composer says: first of all what would become of words typed now. */
export function showComposerHint(col: HTMLElement): void {
  const input = col.querySelector<HTMLTextAreaElement>('.composer-row:not(.composer-ghost) .input');
  const { agent = '' } = col.dataset;
  if (!input) return;
  if (col.classList.contains('is-dictating')) input.placeholder = t('voice.recording');
  else if (col.classList.contains('is-asked')) input.placeholder = t('perm.card.question.above');
  else if (agent === 'varnolt') input.placeholder = t('composer.placeholder.varnolt');
  else input.placeholder = t('windows.write', { agent: agentLabel(agent) });
}

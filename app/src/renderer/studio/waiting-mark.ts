// While the studio covers the chat, the control that brings it back says that the agent waits there for the person.
import { t } from '../base/i18n.ts';
import { agentLabel } from '../windows/agents.ts';
import { askingCardOf } from '../windows/lookups.ts';
import type { StudioState } from './studio-state.ts';

export function markWaiting({ col, stage, wide }: StudioState): void {
  const asks = wide && askingCardOf(col) !== null;
  const words = `\n${t('live.waitingAgent', { a: agentLabel(col.dataset.agent ?? '') })}`;
  for (const control of stage.querySelectorAll<HTMLElement>('.opens-chat')) {
    if (control.classList.contains('asks') === asks) continue;
    control.classList.toggle('asks', asks);
    control.title = asks ? control.title + words : control.title.replace(words, '');
  }
}

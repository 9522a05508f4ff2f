import { button } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';

/** Stands beside a failure that comes from a missing program, login or key. */
export function connectionsButton(): HTMLElement {
  const made = button(
    'btn small to-connections',
    (event) => {
      const agent = made.closest<HTMLElement>('.agent-col')?.dataset.agent;
      calls.openAppSettings(event, { tab: 'connections', ...(agent && { agent }) });
    },
    t('conn.openTab'),
  );
  return made;
}

import { button } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';

/** Stands beside a failure that comes from a missing program, login or key. */
export const connectionsButton = (): HTMLElement =>
  button(
    'btn small to-connections',
    (event) => calls.openAppSettings(event, { tab: 'connections' }),
    t('conn.openTab'),
  );

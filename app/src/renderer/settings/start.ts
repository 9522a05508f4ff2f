import { readStored, writeStored } from '../base/stored.ts';
import { offer } from '../state/calls/index.ts';
import type { SettingsOptions } from '../state/calls/settings.ts';

const REOPEN = 'sundrel.reopenSettings';

function openAppSettings(event?: Pick<Event, 'currentTarget'> | null, options: SettingsOptions = {}): void {
  // An event forgets its target once it has been handled.
  const target = event?.currentTarget;
  const trigger =
    target instanceof HTMLElement ? target : document.querySelector<HTMLElement>('.settings-btn');
  void import('./settings-window.ts').then(({ showSettings }) => showSettings(trigger, options));
}

/** After a change of language. The request goes first, so that a failing opening isn't tried at every start. */
function reopenSettingsAfterReload(): void {
  if (readStored(REOPEN) !== '1') return;
  writeStored(REOPEN, null);
  openAppSettings();
}

export function startSettings(): void {
  offer({ openAppSettings });
  reopenSettingsAfterReload();
}

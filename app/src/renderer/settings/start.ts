import { readStored, writeStored } from '../base/stored.ts';
import { offer } from '../state/calls/index.ts';
import type { SettingsOptions } from '../state/calls/settings.ts';
import { addSettingsTab } from '../state/settings.ts';

const REOPEN = 'sundrel.reopenSettings';

function openAppSettings(event?: Pick<Event, 'currentTarget'> | null, options: SettingsOptions = {}): void {
  // An event forgets its target once it has been handled.
  const target = event?.currentTarget;
  const trigger = target instanceof HTMLElement ? target : document.querySelector<HTMLElement>('.acct-line');
  void import('./settings-window.ts').then(({ showSettings }) => showSettings(trigger, options));
}

/** After a change of language. The request goes first, so that a failing opening isn't tried at every start. */
function reopenSettingsAfterReload(): void {
  if (readStored(REOPEN) !== '1') return;
  writeStored(REOPEN, null);
  openAppSettings();
}

export function startSettings(): void {
  addSettingsTab('common', async (place) => (await import('./general-tab.ts')).buildSettingsCommonTab(place));
  addSettingsTab('appearance', async (place) =>
    (await import('./appearance-tab.ts')).buildAppearanceTab(place),
  );
  addSettingsTab('connections', async (place) =>
    (await import('./connections/connections-tab.ts')).buildConnectionsTab(place),
  );
  addSettingsTab('ai', async (place) => (await import('./ai/ai-tab.ts')).buildAiTab(place));
  offer({ openAppSettings });
  reopenSettingsAfterReload();
}

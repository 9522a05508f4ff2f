import { button } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';

/** Failures that the Connections tab mends. They reach the window as sentences, in the interface's language. */
const MENDED_THERE = [
  'main.claude.notInstalled',
  'main.claude.reloginNeeded',
  'main.codex.notInstalled',
  'main.codex.loginNeeded',
  'main.prov.noKey',
  'main.prov.badKeyText',
  'main.prov.badKeyParen',
  'main.prov.searchCheckKey',
];

const says = (failure: string, key: string) =>
  t(key)
    .split(/\{\w+\}/)
    .every((words) => failure.includes(words.trim()));

/** The button for a failure that names a missing program, login or key; none for any other. */
export function connectionsButton(failure: string): HTMLElement[] {
  if (!MENDED_THERE.some((key) => says(failure, key))) return [];
  const open = (event: Event) => calls.openAppSettings(event, { tab: 'connections' });
  return [button('btn small to-connections', open, t('conn.openTab'))];
}

// The question before a new command line or address may run. It stands in a box that no page can draw or answer.
import { t } from '../../core/i18n.ts';
import type { MessageBoxOptions } from '../../core/shell-types.ts';
import type { CommandServer } from './mcp-servers.ts';

const ALLOW_BUTTON = 0;
const CANCEL_BUTTON = 1;
const LAUNCHERS = ['npx', 'uvx', 'node', 'python', 'python3', 'uv', 'pipx', 'docker', 'deno', 'bun', 'bunx'];

export type ShowBox = (options: MessageBoxOptions) => Promise<{ response: number }>;

/** By its bare name only: a file of that name in some folder may be anything. */
const isTypicalLauncher = (command: string): boolean => LAUNCHERS.includes(command.trim());

const box = (ask: string, name: string, detail: string): MessageBoxOptions => ({
  type: 'warning',
  message: t(ask, { name: name || t('main.mcp.serverWord') }),
  detail,
  buttons: [t('main.mcp.allow'), t('main.confirm.cancel')],
  defaultId: CANCEL_BUTTON,
  cancelId: CANCEL_BUTTON,
});

export function buildCommandConfirm({
  name,
  command,
  args,
}: CommandServer & { name: string }): MessageBoxOptions {
  const line = t('main.mcp.cmdLine', { line: [command.trim(), ...args].join(' ') });
  return box(
    'main.mcp.cmdAsk',
    name,
    isTypicalLauncher(command) ? line : `${line}\n\n${t('main.mcp.cmdWarn')}`,
  );
}

export const buildUrlConfirm = ({ name, url }: { name: string; url: string }): MessageBoxOptions =>
  box('main.mcp.urlAsk', name, t('main.mcp.urlLine', { url: url.trim() }));

export const askCommandConfirm = async (options: MessageBoxOptions, showBox: ShowBox): Promise<boolean> =>
  (await showBox(options)).response === ALLOW_BUTTON;

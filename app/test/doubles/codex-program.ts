import { mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { mayRun, placeProgram, quoted } from './place-program.ts';

const REAL =
  'app/test/programs/node_modules/@openai/codex-linux-x64/vendor/x86_64-unknown-linux-musl/bin/codex';

export const realCodexMayRun = (): boolean => mayRun(REAL);

/**
 * Puts the real program into a home, pointed at a double of its service. The settings go on its command line:
 * in its own file the workspace would take them for foreign ones.
 */
export function installRealCodex(home: string, serviceUrl: string): string {
  const provider = `{name="double",base_url="${serviceUrl}/v1",wire_api="responses",request_max_retries=0,stream_max_retries=0}`;
  const settings = {
    model: '"double-model"',
    model_provider: '"double"',
    'model_providers.double': provider,
    check_for_update_on_startup: 'false',
    'features.apps': 'false',
    'analytics.enabled': 'false',
  };
  const flags = Object.entries(settings).map(([name, value]) => `-c ${quoted(`${name}=${value}`)}`);
  return placeProgram(home, 'codex', `exec ${quoted(resolve(REAL))} ${flags.join(' ')} "$@"`);
}

/** An invented ChatGPT account in this data folder: the window lists only the Codex chats of the current one. */
export function logInToCodex(data: string, account = 'person-1'): void {
  mkdirSync(join(data, 'codex-home-codex'), { recursive: true });
  writeFileSync(
    join(data, 'codex-home-codex/auth.json'),
    JSON.stringify({ tokens: { account_id: account } }),
  );
}

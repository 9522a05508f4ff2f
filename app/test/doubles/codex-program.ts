import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

const REAL =
  'app/test/programs/node_modules/@openai/codex-linux-x64/vendor/x86_64-unknown-linux-musl/bin/codex';

/** The real program may run only where it can reach nothing but this machine. */
export const realCodexMayRun = (): boolean => process.env.VARNOLT_LOOPBACK_ONLY === '1' && existsSync(REAL);

const quoted = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`;

function place(home: string, body: string): string {
  const folder = join(home, '.local', 'bin');
  mkdirSync(folder, { recursive: true });
  const program = join(folder, 'codex');
  writeFileSync(program, `#!/bin/sh\n${body}\n`, { mode: 0o755 });
  return program;
}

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
  return place(home, `exec ${quoted(resolve(REAL))} ${flags.join(' ')} "$@"`);
}

import { chmodSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../../core/attempt.ts';
import { closePlainFile } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { type McpServers, syncCodexMcpConfig } from '../../engines/codex-config-toml.ts';
import { codexHomeDir } from '../../engines/engine-homes.ts';

let enabledServers: () => McpServers | undefined = () => undefined;

/** The person's tool connections for Codex; their secrets are on disk only while the workspace runs. */
export function configureCodexHome(deps: { enabledServers(): McpServers | undefined }): void {
  enabledServers = deps.enabledServers;
}

export const codexServers = (): McpServers | undefined => enabledServers();

/** Prepares the one home of Codex and the GPT subscription. A failure here shows in the program that needs it. */
export function codexHome(): string {
  const home = codexHomeDir();
  const login = join(home, 'auth.json');
  const steps = [
    () => mkdirSync(home, { recursive: true, mode: 0o700 }),
    () => chmodSync(home, 0o700),
    () => adoptEarlierLogin(login),
    () => existsSync(login) && closePlainFile(login),
    // The rules travel with each thread; others would repeat and contradict them.
    ...['AGENTS.md', 'AGENTS.override.md'].map((name) => () => rmSync(join(home, name), { force: true })),
    () => syncCodexMcpConfig(home, enabledServers()),
  ];
  for (const step of steps) attempt('[codex] home', step);
  return home;
}

/** A login made before the home moved is kept. */
function adoptEarlierLogin(login: string): void {
  const earlier = join(userDataDir(), 'codex-home', 'auth.json');
  if (!existsSync(login) && existsSync(earlier)) renameSync(earlier, login);
}

/** What every Codex program is started with; building it prepares the home. */
export const codexEnv = (): Record<string, string> => ({ CODEX_HOME: codexHome() });

import type { ChildProcess } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { disk } from '../../../core/safe/index.ts';
import { secretTemp } from '../../../core/secret-temp.ts';
import { blanksFor } from '../../engines/blank-secrets.ts';
import { orderSockets } from '../../engines/cage-linux.ts';
import { buildCodexMcpToml } from '../../engines/codex-config-toml.ts';
import { codexSkillsFp } from '../../engines/customizations.ts';
import { codexHomeDir } from '../../engines/engine-homes.ts';
import { engineBin } from '../../engines/engine-install.ts';
import { spawnEngine } from '../../engines/engine-process-cage.ts';
import { projectSecrets, trackedSecrets } from '../../engines/project-secrets.ts';
import { closedFolders, enabledRoots, spoolDir, uploadsDir } from '../../files/index.ts';
import { holdCodexTurn } from './codex-hold.ts';
import { codexEnv, codexServers } from './codex-home.ts';
import { APP_SERVER_ARGS } from './codex-server.ts';

/** Starts the agent server in its cage; foreign settings hold it, whatever it is needed for. */
export function launchCodexServer(readAnywhere: boolean): ChildProcess {
  const env = codexEnv();
  const held = holdCodexTurn();
  if (held) throw new Error(held);
  // A folder that is made only later would not be closed to a program that lives on.
  mkdirSync(spoolDir(), { recursive: true, mode: 0o700 });
  return spawnEngine('codex', engineBin('codex'), APP_SERVER_ARGS, {
    env,
    cwd: workFolder(),
    stdio: ['pipe', 'pipe', 'ignore'],
    // One server works for all chats. What is open to each of them the door decides.
    chatReadRoots: [uploadsDir()],
    readAnywhere,
  });
}

/** A cover falls off a file that is replaced, as an editor does when it saves. */
const closedFiles = () =>
  [...projectSecrets(enabledRoots()), ...closedFolders(), secretTemp()].map((path) => [
    path,
    orElse(() => disk().stat(path)?.birthtimeMs ?? 0, 0),
  ]);

/** What a server reads only when it starts, and what its cage is built from. */
export const serverSettings = (): string =>
  JSON.stringify([
    buildCodexMcpToml(codexServers()),
    codexSkillsFp(),
    enabledRoots(),
    closedFiles(),
    blanksFor(trackedSecrets(enabledRoots())),
    orderSockets(),
  ]);

/** Where a turn works when the person has switched no project on. */
export function workFolder(): string {
  const folder = join(codexHomeDir(), 'tmp');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

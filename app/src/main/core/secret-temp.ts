// Files with keys that one agent program alone may read: those of the person's tool servers, and the way to a turn's
// tools. They lie in one folder, which every agent's cage closes.
import { randomBytes } from 'node:crypto';
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ownTemp } from './own-temp.ts';

let folder: string | undefined;

export function secretTemp(): string {
  // The system clears its temporary folder now and then.
  if (!folder || !existsSync(folder)) folder = ownTemp('secrets');
  return folder;
}

/** Created exclusively, so that no planted link is followed. The name is one that counts as a secret everywhere. */
export function writeSecretTemp(content: object): string {
  const file = join(secretTemp(), `plv_mcp_${randomBytes(6).toString('hex')}.json`);
  writeFileSync(file, JSON.stringify(content), { flag: 'wx', mode: 0o600 });
  return file;
}

/** At a quit: an agent program may end later than the workspace. */
export function removeSecretTemp(): void {
  if (folder) rmSync(folder, { recursive: true, force: true });
  folder = undefined;
}

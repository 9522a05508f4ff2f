// The file from which a Claude process reads the person's servers. It holds their keys in the clear.
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { namesIn } from '../../core/look-up.ts';
import { answersSignal } from '../evidence/runs/own-temp.ts';
import { removeQuietly } from '../files/durable.ts';
import type { McpServers } from './mcp-servers.ts';

const TEMP_PREFIX = 'plv_mcp_';
const TEMP_NAME_RE = new RegExp(`^${TEMP_PREFIX}(\\d+)_\\d+_[0-9a-f]{12}\\.json$`);

/** Null when it could not be written. Created exclusively, so that no planted link is followed. */
export function writeServersFile(mcpServers: McpServers): string | null {
  const name = `${TEMP_PREFIX}${process.pid}_${Date.now()}_${randomBytes(6).toString('hex')}.json`;
  const file = join(tmpdir(), name);
  try {
    writeFileSync(file, JSON.stringify({ mcpServers }, null, 2), { flag: 'wx', mode: 0o600 });
    return file;
  } catch (error) {
    warn('mcp temp:', messageOf(error));
    return null;
  }
}

function removeFilesOf(isOver: (pid: number) => boolean): void {
  for (const name of namesIn(tmpdir())) {
    const pid = TEMP_NAME_RE.exec(name)?.[1];
    if (pid && isOver(Number(pid))) removeQuietly(join(tmpdir(), name));
  }
}

/** At the start: what a crash left behind. */
export const cleanupStaleTempConfigs = (): void => removeFilesOf((pid) => !answersSignal(pid));

/** At a quit: a Claude process may end later than the workspace. */
export const removeOwnTempConfigs = (): void => removeFilesOf((pid) => pid === process.pid);

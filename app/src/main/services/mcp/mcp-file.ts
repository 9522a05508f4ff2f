// The connections on disk: one encrypted file, since it holds the person's keys.
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { isRecord, parseRecord, recordOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';
import { encryptionTrusted } from '../../core/safe/index.ts';
import { writeFileAtomic } from '../files/index.ts';
import type { SecretBox } from '../settings/secret-box.ts';
import type { McpServers } from './mcp-servers.ts';

const STORE_FILE = 'mcp.json.enc';
/** Of earlier releases, with keys in the clear. */
const PLAIN_FILE = 'mcp.json';

export interface McpStore {
  /** The enabled ones, by server key. So are `labels` and `off`. */
  readonly mcpServers: McpServers;
  readonly labels: Readonly<Record<string, string>>;
  readonly off: Readonly<Record<string, readonly string[]>>;
  /** The fingerprints of all that the person ever allowed. */
  readonly confirmed: Record<string, true>;
  /** The person's keys by the entry that they were given for, also of those that are switched off. */
  readonly keys: Readonly<Record<string, string>>;
}

function storeOf(record: Readonly<Record<string, unknown>>): McpStore {
  const maps = ['mcpServers', 'labels', 'off', 'confirmed', 'keys'].map((name) => [
    name,
    recordOf(record[name]),
  ]);
  return Object.fromEntries(maps);
}

/** A file that can't be read is set aside, since the window's next save would replace it. */
export function readMcpFile(folder: string, box: SecretBox): McpStore {
  const file = join(folder, STORE_FILE);
  if (!existsSync(file)) return storeOf({});
  try {
    const record = parseRecord(box.decryptString(readFileSync(file)));
    if (!isRecord(record?.mcpServers)) throw new Error('it holds no servers');
    return storeOf(record);
  } catch (error) {
    warn('mcp load:', messageOf(error));
    attempt('mcp load', () => renameSync(file, join(folder, `mcp.damaged-${Date.now()}.json.enc`)));
    return storeOf({});
  }
}

/** What can't be encrypted lives in memory alone. Throws when the disk doesn't take it. */
export function writeMcpFile(folder: string, box: SecretBox, store: McpStore): void {
  const file = join(folder, STORE_FILE);
  const isEmpty = Object.keys({ ...store.mcpServers, ...store.keys }).length === 0;
  attempt('mcp persist', () => rmSync(join(folder, PLAIN_FILE), { force: true }));
  if (isEmpty || !encryptionTrusted(box)) rmSync(file, { force: true });
  else writeFileAtomic(file, box.encryptString(JSON.stringify(store)), { mode: 0o600 });
}

import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing, messageOf } from '../../../shared/errors.ts';
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { closePlainFile, readPlainFile, redactSecrets } from '../../core/safe/index.ts';
import { writeFileAtomic } from '../files/index.ts';
import { codexHomeDir } from './engine-homes.ts';

export const CODEX_MCP_BEGIN =
  '# >>> VARNOLT MCP — секция управляется приложением, правки внутри перезапишутся >>>';
export const CODEX_MCP_END = '# <<< VARNOLT MCP <<<';

const APPS_LINE = 'apps._default.default_tools_approval_mode = "prompt"';
// Codex starts a server with few variables; these keep a package runner's caches inside the cage.
const SERVER_ENV_VARS = ['TMPDIR', 'XDG_CACHE_HOME', 'npm_config_cache', 'UV_CACHE_DIR', 'PIP_CACHE_DIR'];

/** A tool server as the person's connections give it: reached by address or started by command. */
interface McpServer {
  url?: unknown;
  command?: unknown;
  args?: unknown;
  env?: unknown;
}
export type McpServers = Readonly<Record<string, McpServer>>;

export type ManagedBlock =
  { kind: 'none' | 'damaged' } | { kind: 'complete'; begin: number; end: number; after: number };

/** A TOML basic string: no name, argument or secret can leave its quotes. */
function tomlStr(value: unknown): string {
  const escaped = [...String(value ?? '')].map((char) => {
    if (char === '"' || char === '\\') return `\\${char}`;
    const code = char.codePointAt(0) ?? 0;
    return code < 0x20 || code === 0x7f ? `\\u${code.toString(16).padStart(4, '0')}` : char;
  });
  return `"${escaped.join('')}"`;
}

/** Dotted keys only: a table header would swallow the root settings that follow the block. */
export function buildCodexMcpToml(servers: McpServers | null | undefined): string {
  return Object.entries(recordOf(servers))
    .map(([name, server]) => serverLines(`mcp_servers.${tomlStr(name)}`, server).join('\n'))
    .filter(Boolean)
    .join('\n\n');
}

export function codexManagedBlockState(text: string): ManagedBlock {
  const begins = text.split(CODEX_MCP_BEGIN).length - 1;
  const ends = text.split(CODEX_MCP_END).length - 1;
  if (begins === 0 && ends === 0) return { kind: 'none' };
  const begin = text.indexOf(CODEX_MCP_BEGIN);
  const end = text.indexOf(CODEX_MCP_END);
  if (begins !== 1 || ends !== 1 || begin > end) return { kind: 'damaged' };
  return { kind: 'complete', begin, end, after: end + CODEX_MCP_END.length };
}

/** What others wrote into the file. */
export const outsideBlock = (text: string, block: ManagedBlock): string =>
  block.kind === 'complete' ? text.slice(0, block.begin) + text.slice(block.after) : text;

/** Puts the block first and leaves every other byte alone. */
function withServers(existing: string, block: ManagedBlock, mcp: string): string {
  const section = mcp ? `${APPS_LINE}\n\n${mcp}` : APPS_LINE;
  const outside = outsideBlock(existing, block);
  const gap = outside && !outside.startsWith('\n') ? '\n' : '';
  return `${CODEX_MCP_BEGIN}\n${section}\n${CODEX_MCP_END}${gap}${outside}`;
}

/** Writes the enabled tool servers into the Codex home. Never stops a start; answers the server part written. */
export function syncCodexMcpConfig(home: string, servers?: McpServers | null): string {
  const file = join(home, 'config.toml');
  let mcp = '';
  try {
    const stored = readStored(file);
    const existing = stored ?? '';
    const block = codexManagedBlockState(existing);
    // A damaged block is left to the person.
    const isDamaged = block.kind === 'damaged';
    mcp = isDamaged ? '' : buildCodexMcpToml(servers);
    const merged = isDamaged ? existing : withServers(existing, block, mcp);
    if (merged !== existing) writeFileAtomic(file, merged, { mode: 0o600 });
    else if (stored !== undefined) chmodQuietly(file);
  } catch (error) {
    warn('codex mcp config:', redactSecrets(messageOf(error)));
  }
  return mcp;
}

/**
 * Takes the servers and their secrets off the disk. At quit, and at start too: a crash leaves them there.
 */
export function withdrawCodexServers(): void {
  const home = codexHomeDir();
  if (existsSync(home)) syncCodexMcpConfig(home);
}

function serverLines(key: string, server: unknown): string[] {
  if (!isRecord(server)) return [];
  const { url, command, args, env } = server as McpServer;
  const approval = `${key}.default_tools_approval_mode = "prompt"`;
  if (typeof url === 'string' && url) return [`${key}.url = ${tomlStr(url)}`, approval];
  if (typeof command !== 'string' || !command) return [];
  const pairs = Object.entries(recordOf(env)).map(([name, value]) => `${tomlStr(name)} = ${tomlStr(value)}`);
  return [
    `${key}.command = ${tomlStr(command)}`,
    `${key}.args = [${listOf(args).map(tomlStr).join(', ')}]`,
    ...(pairs.length > 0 ? [`${key}.env = { ${pairs.join(', ')} }`] : []),
    `${key}.env_vars = [${SERVER_ENV_VARS.map(tomlStr).join(', ')}]`,
    approval,
  ];
}

/** Undefined when there is no file. What is no clean text is not read, so it is never written over either. */
function readStored(file: string): string | undefined {
  let bytes: Buffer;
  try {
    bytes = readPlainFile(file);
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
}

function chmodQuietly(file: string): void {
  try {
    closePlainFile(file);
  } catch {
    // The next write sets it.
  }
}

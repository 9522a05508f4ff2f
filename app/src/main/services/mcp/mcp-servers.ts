// From one entry of the window's list to a server that an agent program or our own client can start.
import { isAbsolute } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { isLoopbackUrl } from '../../../shared/loopback-host.ts';
import { textOf } from '../../../shared/values.ts';

export const FS_SERVER_PKG = '@modelcontextprotocol/server-filesystem@2026.8.31';
const KEY_MAX_LEN = 32;
/** The agent programs keep these names for servers of their own. */
export const RESERVED_KEYS: readonly string[] = ['workspace', 'ide', 'codex_apps'];

export interface CommandServer {
  readonly command: string;
  readonly args: readonly string[];
  readonly env?: Readonly<Record<string, string>>;
}

interface UrlServer {
  readonly type: 'http';
  readonly url: string;
}

export type McpServerConfig = CommandServer | UrlServer;
export type McpServers = Readonly<Record<string, McpServerConfig>>;
export type Entry = Readonly<Record<string, unknown>>;

/** The server's name inside tool names. The workspace's own servers are trusted by theirs, so none may look like one. */
export function mcpKey(name: unknown): string {
  const words = textOf(name)
    .toLowerCase()
    .match(/[a-z0-9]+/g) ?? ['server'];
  return (words[0] === 'varnolt' ? ['my', ...words] : words).join('_').slice(0, KEY_MAX_LEN);
}

function isAllowedMcpUrl(address: string): boolean {
  const scheme = URL.canParse(address) && new URL(address).protocol;
  return scheme === 'https:' || (scheme === 'http:' && isLoopbackUrl(address));
}

/** Without its key; nothing for an entry that is incomplete or unsafe. */
export function serverOf(entry: Entry): McpServerConfig | undefined {
  const [path, url, command] = [textOf(entry.path), textOf(entry.url), textOf(entry.command)];
  if (entry.type === 'folder' && isAbsolute(path))
    return { command: 'npx', args: ['-y', FS_SERVER_PKG, path] };
  if (entry.type === 'url' && isAllowedMcpUrl(url)) return { type: 'http', url };
  if (entry.type !== 'command' || !command.trim()) return undefined;
  return { command, args: textOf(entry.args).split(/\s+/).filter(Boolean) };
}

/** What the person allows once. A key is no part of it. */
export const fingerprintOf = (server: McpServerConfig): string =>
  sha256Hex(JSON.stringify('url' in server ? ['url', server.url] : ['command', server.command, server.args]));

const BRIDGE = /^mcp-remote(@|$)/;

/** Reached through the bridge for remote servers, and without a key of the person's. */
export const signsInByBrowser = (server: McpServerConfig): boolean =>
  'args' in server && server.args.some((word) => BRIDGE.test(word)) && !server.args.includes('--header');

/** It works on another machine, where none of the person's files lie. */
export function isElsewhere(server: McpServerConfig): boolean {
  if ('url' in server) return !isLoopbackUrl(server.url);
  const [name = '', address = ''] = server.args.filter((word) => word !== '-y');
  return server.command === 'npx' && BRIDGE.test(name) && /^https:/.test(address) && !isLoopbackUrl(address);
}

const FOLDER_READS = [
  ...['read_file', 'read_text_file', 'read_media_file', 'read_multiple_files', 'get_file_info'],
  ...['list_directory', 'list_directory_with_sizes', 'list_allowed_directories'],
  ...['directory_tree', 'search_files'],
];

/** Only the folder server's tools are known: what another server says of its own proves nothing. */
export const isKnownRead = (server: McpServerConfig, tool: string): boolean =>
  'command' in server &&
  [server.command, ...server.args.slice(0, 2)].join(' ') === `npx -y ${FS_SERVER_PKG}` &&
  FOLDER_READS.includes(tool);

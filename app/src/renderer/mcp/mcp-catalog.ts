// Known servers of outside services. One of them becomes an ordinary entry of the person's list.
import entries from '../../../data/mcp-catalog.json' with { type: 'json' };
import type { McpServerEntry } from '../../shared/channels/mcp.ts';
import { t } from '../base/i18n.ts';
import { mcpServers, newEntry } from './mcp-list.ts';

/** The bridge to a remote server: it opens the browser for the sign-in, and keeps that itself. */
export const MCP_REMOTE = 'mcp-remote@0.15.1';
export const MCP_CATALOG_CATS = [
  'dev',
  'design',
  'docs',
  'search',
  'media',
  'arch',
  'sites',
  'work',
  'computer',
];

/** These run code and get keys: an address lies on the vendor's own domain, a package comes from its repository or scope. */
export interface McpCatalogEntry {
  readonly id: string;
  readonly cat: string;
  /** A brand, the same in every language. */
  readonly name?: string;
  /** `url` is open to everybody; `login` asks for a sign-in. */
  readonly kind: 'url' | 'login' | 'command' | 'folder';
  readonly url?: string;
  readonly command?: string;
  readonly args?: string;
  /** The variable that carries the person's key. */
  readonly key?: string;
  readonly keyPrefix?: string;
  /** Where the key comes from. */
  readonly site?: string;
  readonly needs?: 'uv' | 'blender';
  readonly local?: boolean;
}

export const MCP_CATALOG = entries as readonly McpCatalogEntry[];

export const mcpCatalogName = ({ id, name }: McpCatalogEntry): string => name ?? t(`mcp.n.${id}`);

export const mcpCatalogAdded = ({ id }: McpCatalogEntry): boolean =>
  mcpServers.some(({ catalog }) => catalog === id);

export function mcpCatalogServer(entry: McpCatalogEntry, keyValue: string): McpServerEntry {
  const { id: catalog, kind, url = '', command = '', args = '', key, keyPrefix = '' } = entry;
  const name = mcpCatalogName(entry);
  if (kind === 'url') return newEntry(name, { catalog, type: 'url', url });
  if (kind === 'login')
    return newEntry(name, { catalog, type: 'command', command: 'npx', args: `-y ${MCP_REMOTE} ${url}` });
  const env = key && keyValue ? { envKey: key, envVal: keyPrefix + keyValue } : {};
  return newEntry(name, { catalog, type: 'command', command, args, ...env });
}

export function mcpCatalogBadges({ kind, key, local, needs }: McpCatalogEntry): string[] {
  const badges = [
    kind === 'login' && 'login',
    key && 'key',
    local ? 'local' : kind === 'url' && 'free',
    needs,
  ];
  return badges.flatMap((badge) => badge || []);
}

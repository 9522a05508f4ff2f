// The person's tool servers, and the switch that lets agents work in the workspace's window.
import { BARE_NO, invoke } from './contract.ts';

/** One connection as the window holds it. */
export interface McpServerEntry {
  id: string;
  name: string;
  enabled: boolean;
  type: 'folder' | 'command' | 'url';
  path?: string;
  command?: string;
  /** One line, split at its blanks: there is no quoting. */
  args?: string;
  url?: string;
  /** The variable that carries the person's key. */
  envKey?: string;
  /** The key itself: never in the window's storage. */
  envVal?: string;
  /** In the window's storage: the main process has a key for it. */
  hasToken?: boolean;
  /** The catalogue's entry that it was made from. */
  catalog?: string;
  /** The agents that don't get it. */
  off?: string[];
}

export type McpSaved = { readonly ok: true } | { readonly ok: false; readonly error: string };

export type ComputerStatus =
  { readonly ok: true; readonly on: boolean; readonly available: boolean } | { readonly ok: false };

export const mcpBridge = {
  saveMcp: invoke<[list: readonly McpServerEntry[]], McpSaved>('mcp:save'),
  computerGet: invoke<[], ComputerStatus>('computer:get', BARE_NO),
  computerSet: invoke<[on: boolean], ComputerStatus>('computer:set', BARE_NO),
  computerShot: invoke<[id: string], { readonly ok: boolean; readonly dataBase64?: string }>(
    'computer:shot',
    BARE_NO,
  ),
};

import { invoke } from './contract.ts';

export type LevelId = 'plan' | 'folder' | 'full';
export type CodexSandbox = 'read-only' | 'workspace-write' | 'danger-full-access';

/** How far the agent of one window may act on this machine. */
export interface AccessLevel {
  /** Stored by the window and sent with every message: the three words never change. */
  readonly id: LevelId;
  readonly nameKey: string;
  readonly subKey: string;
  /** Codex limits writes only, so the general line would promise too much in its chats. */
  readonly subKeyCodex: string;
  /** Older stored words that mean this level. */
  readonly legacy: readonly string[];
  readonly claudeMode: 'plan' | 'mid' | 'full';
  readonly codexSandbox: CodexSandbox;
  readonly providerRead: boolean;
  readonly providerWrite: boolean;
  /** True on every level: no level opens passwords and keys. */
  readonly secretsClosed: true;
  readonly isSafest: boolean;
  readonly isDefault: boolean;
}

export const accessBridge = {
  accessLevels: invoke<[], { ok: true; levels: readonly AccessLevel[] } | { ok: false; error: string }>(
    'access:levels',
  ),
};

import { BARE_NO, invoke } from './contract.ts';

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

/** How much an agent may do without a card, from strict to weak. */
export type PermMode = 'ask' | 'edits' | 'auto';
/** Whether the person ever allowed Codex to run without its own write limits. */
export type CodexCeiling = 'sandboxed' | 'danger-full-access';

export interface PolicyAnswer<Value extends string> {
  ok: boolean;
  /** The value in force after the call. */
  value?: Value;
  changed?: boolean;
  error?: string;
}

export interface PolicyChange {
  agent: string;
  value: string;
}

export const accessBridge = {
  accessLevels: invoke<[], { ok: true; levels: readonly AccessLevel[] } | { ok: false; error: string }>(
    'access:levels',
  ),
  permGet: invoke<[agent: string], PolicyAnswer<PermMode>>('perm:get', BARE_NO),
  permSet: invoke<[change: PolicyChange], PolicyAnswer<PermMode>>('perm:set', BARE_NO),
  cxsandboxGet: invoke<[agent: string], PolicyAnswer<CodexCeiling>>('cxsandbox:get', BARE_NO),
  cxsandboxSet: invoke<[change: PolicyChange], PolicyAnswer<CodexCeiling>>('cxsandbox:set', BARE_NO),
};

import type { CodexCeiling, CodexSandbox, LevelId, PermMode } from '../../../../shared/channels/access.ts';
import { codexSandboxFor, migrateLevel } from '../../access/access-levels.ts';
import { getPolicy } from '../../access/perm-policy.ts';
import { getSandbox } from '../../engines/codex-sandbox-policy.ts';

/** Codex and the GPT subscription share one server and one login. */
export type CodexRole = 'codex' | 'gpt';

/** The rights of a turn, frozen when it starts. */
export interface TurnPolicy {
  /** How far the workspace's own tools may go in this turn. */
  readonly sandbox: CodexSandbox;
  /** The server asks the workspace before everything it does. */
  readonly approval: 'untrusted';
  readonly autonomous: boolean;
}

export interface PolicyStores {
  getSandbox(agent: 'codex'): CodexCeiling;
  getPolicy(agent: 'codex'): PermMode;
}

/** The window can only narrow what the person's stored choices allow; the GPT subscription only reads. */
export function derivePolicy(
  stores: PolicyStores,
  agent: CodexRole,
  opts: { readonly sandbox?: unknown },
): TurnPolicy & { readonly level: LevelId } {
  const level = migrateLevel(opts.sandbox);
  const wanted = agent === 'codex' ? codexSandboxFor(level) : 'read-only';
  const isTooWide = wanted === 'danger-full-access' && stores.getSandbox('codex') !== 'danger-full-access';
  return {
    sandbox: isTooWide ? 'workspace-write' : wanted,
    approval: 'untrusted',
    autonomous: agent === 'codex' && stores.getPolicy('codex') === 'auto',
    level,
  };
}

/** The rights that the person's stored choices allow now. */
export const policyNow = (agent: CodexRole, opts: { readonly sandbox?: unknown }) =>
  derivePolicy({ getSandbox, getPolicy }, agent, opts);

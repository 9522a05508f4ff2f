import { mkdirSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { buildEnv, redactSecrets } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { claudeConfigDir, claudeSealedDir } from '../../engines/engine-homes.ts';
import { LaunchRefused } from '../claude-core.ts';
import { type ClaudeBundle, writeCredsFile } from '../login/claude-creds-file.ts';
import { claudeAutoCompactWindow } from '../stream/claude-usage-ctx.ts';
import { keepOwnFile } from './own-file.ts';

const CODEX_STUB = `#!/bin/sh
# VARNOLT stub: an agent must not start codex
echo 'VARNOLT: запуск codex из-под агента запрещён' >&2
exit 1
`;

/** The first place where an agent's shell looks for "codex" holds a stub. */
function ensureCodexShimDir(): string | null {
  try {
    const folder = join(claudeSealedDir(), 'shim-bin');
    mkdirSync(folder, { recursive: true });
    keepOwnFile(join(folder, 'codex'), CODEX_STUB, 0o555);
    return folder;
  } catch (error) {
    warn('[claude] заглушка codex не записана:', redactSecrets(String(error)));
    return null;
  }
}

/** The working folder of every Claude process: no chat is tied to a project, so sessions can always be resumed. */
export function claudeWorkDir(): string {
  const folder = join(userDataDir(), 'claude-work');
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  } catch {}
  return folder;
}

/** The environment of one process. The login travels in a file: what is in the environment, MCP servers inherit. */
export function claudeRunEnv(
  model: string | undefined,
  loadClaudeBundle: () => ClaudeBundle | null,
  chatId?: string,
): Record<string, string> {
  const env = buildEnv();
  const shim = process.platform === 'win32' ? null : ensureCodexShimDir();
  try {
    writeCredsFile(loadClaudeBundle());
  } catch {
    // The program would say that nobody is logged in.
    throw new LaunchRefused('settings', t('main.claude.settingsFail'));
  }
  return {
    ...env,
    CLAUDE_CONFIG_DIR: claudeConfigDir(),
    CLAUDE_CODE_AUTO_COMPACT_WINDOW: String(claudeAutoCompactWindow(model)),
    // After a stop a chat goes on in a new session, which would begin with an empty list.
    ...(chatId && { CLAUDE_CODE_TASK_LIST_ID: chatId }),
    ...(shim ? { PATH: [shim, env.PATH].filter(Boolean).join(delimiter) } : {}),
  };
}

import { text } from 'node:stream/consumers';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { findCodex } from '../../../core/cli-paths.ts';
import { t } from '../../../core/i18n.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import { codexAuthFile } from '../../engines/codex-thread-accts.ts';
import { spawnEngine } from '../../engines/engine-process-cage.ts';
import { codexEnv } from './codex-home.ts';

interface CodexStatus {
  readonly ok: boolean;
  /** The line under the agent's name. */
  readonly detail: string;
}

/** Asks the program itself. Codex and the GPT subscription share one login. Never fails. */
export async function codexLoginStatus(_agent?: 'codex' | 'gpt'): Promise<CodexStatus> {
  const off = { ok: false, detail: t('main.conn.off') };
  try {
    const stdio = ['ignore', 'pipe', 'pipe'] as const;
    const child = spawnEngine('codex', findCodex(), ['login', 'status'], {
      env: codexEnv(),
      stdio: [...stdio],
    });
    const { stdout, stderr } = child;
    if (!stdout || !stderr) return off;
    const ended = new Promise<number | null>((resolve, reject) => {
      child.once('close', resolve);
      child.once('error', reject);
    });
    const [code, said, complained] = await Promise.all([ended, text(stdout), text(stderr)]);
    const isIn = code === 0 && /(?<!not )logged in/i.test(`${said}${complained}`);
    return isIn ? { ok: true, detail: t('main.conn.on') + accountLine() } : off;
  } catch {
    return off;
  }
}

/** Whose login it is, as the login itself tells; the token stays where it is. */
function accountLine(): string {
  try {
    const { tokens } = JSON.parse(readPlainFile(codexAuthFile()).toString());
    const claims = textOf(recordOf(tokens).id_token).split('.')[1] ?? '';
    const { email, name } = recordOf(JSON.parse(Buffer.from(claims, 'base64url').toString('utf8')));
    const account = textOf(email) || textOf(name);
    return account && ` · ${account}`;
  } catch {
    return '';
  }
}

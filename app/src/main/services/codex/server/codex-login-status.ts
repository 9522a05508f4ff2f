import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { findCodex } from '../../../core/cli-paths.ts';
import { t } from '../../../core/i18n.ts';
import { readPlainFile } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { codexAuthFile } from '../../engines/codex-thread-accts.ts';
import { spawnEngine } from '../../engines/engine-process-cage.ts';
import { writeFileAtomic } from '../../files/index.ts';
import { codexEnv } from './codex-home.ts';

interface CodexStatus {
  readonly ok: boolean;
  /** The line under the agent's name. */
  readonly detail: string;
  readonly needsRelogin?: true;
}

const refusedFile = () => join(userDataDir(), 'codex-login.refused');

/** A short label of the login itself: a new one of the same account has another. */
function loginMark(): string {
  const { tokens } = recordOf(parseRecord(orElse(() => readPlainFile(codexAuthFile()).toString(), '')));
  return sha256Hex(textOf(recordOf(tokens).refresh_token));
}

/** A turn has told whether the service takes the login. The program itself only knows that one is stored. */
export function noteCodexLogin(isGood: boolean): void {
  if (isGood) rmSync(refusedFile(), { force: true });
  else writeFileAtomic(refusedFile(), loginMark(), { mode: 0o600 });
}

const isRefused = (): boolean => orElse(() => readFileSync(refusedFile(), 'utf8') === loginMark(), false);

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
    if (isIn && isRefused())
      return { ok: false, needsRelogin: true, detail: t('main.conn.stale') + accountLine() };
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

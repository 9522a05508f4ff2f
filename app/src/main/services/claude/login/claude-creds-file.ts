import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { buildEnv } from '../../../core/safe/index.ts';
import { claudeConfigDir } from '../../engines/engine-homes.ts';
import { writeFileAtomic } from '../../files/index.ts';

const SETUP_TOKEN_LIFE_MS = 31_536_000_000;
const KEYCHAIN_TIMEOUT_MS = 5_000;
const DEFAULT_SCOPES = ['user:inference'];

/** The workspace's own Claude login. */
export interface ClaudeBundle {
  readonly accessToken: string;
  readonly refreshToken: string;
  readonly expiresAt: number;
  readonly refreshTokenExpiresAt: number;
  readonly scopes: readonly string[];
  readonly clientId: string;
  /** A bare setup token: it is never refreshed. */
  readonly legacy: boolean;
}

const credsPath = () => join(claudeConfigDir(), '.credentials.json');

/** The file is there as long as a program runs that reads it. */
export const isLoginInUse = (): boolean => existsSync(credsPath());

/**
 * Hands the login to the program, without its refresh token: that serves once, and the program would spend it. It reads
 * the file anew when the service refuses its login.
 */
export function writeCredsFile(
  token: ClaudeBundle | string | null | undefined,
  platform: string = process.platform,
): void {
  if (platform === 'darwin') purgeCliKeychainEntry();
  const login = typeof token === 'string' ? legacyLogin(token.trim()) : loginOf(token);
  if (login) writeFileAtomic(credsPath(), JSON.stringify({ claudeAiOauth: login }), { mode: 0o600 });
  else removeCredsFile();
}

/** The program prefers what it has put into the keychain for this home; the person's own entry has another name. */
function purgeCliKeychainEntry(): void {
  const home = createHash('sha256').update(claudeConfigDir()).digest('hex').slice(0, 8);
  const entry = ['delete-generic-password', '-s', `Claude Code-credentials-${home}`];
  spawnSync('security', entry, { env: buildEnv(), stdio: 'ignore', timeout: KEYCHAIN_TIMEOUT_MS });
}

/** No login stays in the clear while no program needs it. */
export function removeCredsFile(): void {
  rmSync(credsPath(), { force: true });
}

function legacyLogin(accessToken: string) {
  if (!accessToken) return undefined;
  return {
    accessToken,
    refreshToken: '',
    expiresAt: Date.now() + SETUP_TOKEN_LIFE_MS,
    scopes: DEFAULT_SCOPES,
  };
}

function loginOf(bundle: ClaudeBundle | null | undefined) {
  if (!bundle?.accessToken) return undefined;
  if (bundle.legacy) return legacyLogin(bundle.accessToken);
  const { accessToken, expiresAt, scopes } = bundle;
  return {
    accessToken,
    refreshToken: '',
    expiresAt: expiresAt || 0,
    scopes: scopes.length > 0 ? scopes : DEFAULT_SCOPES,
  };
}

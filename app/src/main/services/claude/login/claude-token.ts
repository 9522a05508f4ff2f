import { existsSync, readFileSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { namesIn } from '../../../core/look-up.ts';
import { encryptionTrusted } from '../../../core/safe/index.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { claudeConfigDir } from '../../engines/engine-homes.ts';
import { recordFile, writeFileAtomic, writeInTheEnd } from '../../files/index.ts';
import { box } from '../../settings/secret-box.ts';
import { type ClaudeBundle, removeCredsFile } from './claude-creds-file.ts';

export { type ClaudeBundle, writeCredsFile } from './claude-creds-file.ts';
export { findSetupToken, findSetupTokenOnScreen } from './claude-setup-token.ts';

/** Open facts of the account beside the login; never a token. */
export interface ClaudeTokenMeta {
  readonly needsRelogin?: boolean;
  readonly email?: string;
  readonly accountUuid?: string;
  readonly orgName?: string;
  readonly orgUuid?: string;
  readonly plan?: string;
  readonly planTier?: string;
}

const tokenFile = () => join(userDataDir(), 'claude-oauth.token.enc');
const metaPath = () => join(userDataDir(), 'claude-oauth.meta.json');
/** The service tells these facts anew. */
const metaFile = recordFile(metaPath, { damaged: 'replace', mode: 0o600 });

// A refreshed login that the disk refused: the old one is void by now, so it serves from here until it can be stored.
let unstored: ClaudeBundle | undefined;

/** Stores a login, or throws and leaves the old one. A new login is a new meta. */
export function saveClaudeToken(token: ClaudeBundle | string, meta?: ClaudeTokenMeta): void {
  const isText = typeof token === 'string';
  if (!(isText ? token : token.accessToken).trim()) throw new Error(t('main.emptyToken'));
  if (!encryptionTrusted(box)) throw new Error(t('main.oauth.encFail'));
  const blob = box.encryptString(isText ? token.trim() : JSON.stringify(token));
  writeFileAtomic(tokenFile(), blob, { mode: 0o600 });
  unstored = undefined;
  if (meta) writeMeta(meta);
}

export function storeRefreshed(bundle: ClaudeBundle): void {
  unstored = bundle;
  writeInTheEnd(
    '[claude] the refreshed login is not stored yet',
    () => unstored && saveClaudeToken(unstored),
  );
}

/** The stored login; null when there is none or it can't be read. */
export function loadClaudeBundle(): ClaudeBundle | null {
  if (unstored) {
    const bundle = unstored;
    storeRefreshed(bundle);
    return bundle;
  }
  try {
    return normalizeBundle(box.decryptString(readFileSync(tokenFile())));
  } catch {
    return null;
  }
}

export function normalizeBundle(raw: string): ClaudeBundle | null {
  const text = raw.trim();
  if (!text) return null;
  if (!text.startsWith('{')) {
    const scopes = ['user:inference'];
    const none = { refreshToken: '', expiresAt: 0, refreshTokenExpiresAt: 0, clientId: '' };
    return { accessToken: text, ...none, scopes, legacy: true };
  }
  // A broken bundle is never taken for a bare token.
  const stored = parseRecord(text) ?? {};
  const accessToken = textOf(stored.accessToken).trim();
  if (!accessToken) return null;
  return {
    accessToken,
    refreshToken: textOf(stored.refreshToken),
    expiresAt: Number(stored.expiresAt) || 0,
    refreshTokenExpiresAt: Number(stored.refreshTokenExpiresAt) || 0,
    scopes: Array.isArray(stored.scopes) ? stored.scopes.filter((scope) => textOf(scope) !== '') : [],
    clientId: textOf(stored.clientId),
    legacy: false,
  };
}

export function claudeTokenMeta(): ClaudeTokenMeta | null {
  return existsSync(metaPath()) ? metaFile.read() : null;
}

/** Adds facts to the stored ones. It never throws: a refresh depends on it. */
export function saveTokenMeta(fields: ClaudeTokenMeta): void {
  writeMeta({ ...claudeTokenMeta(), ...fields });
}

function writeMeta(meta: ClaudeTokenMeta): void {
  try {
    metaFile.write(meta);
  } catch {
    // The facts only decorate the login.
  }
}

/** Removes the login with everything that a crash may have left of it. */
export function deleteClaudeToken(): void {
  unstored = undefined;
  const name = basename(tokenFile());
  const tail = /^\.(?:[0-9a-f]{12}\.)?tmp$/;
  const tails = namesIn(userDataDir()).filter(
    (file) => file.startsWith(name) && tail.test(file.slice(name.length)),
  );
  const files = [tokenFile(), metaPath(), ...tails.map((rest) => join(userDataDir(), rest))];
  const steps = [...files.map((file) => () => rmSync(file, { force: true })), removeCredsFile];
  for (const step of steps) attempt('[claude] a part of the login could not be removed', step);
}

/** The access token that the program wrote into the login file of its home; the empty text when there is none. */
export function readCredsFileToken(home = claudeConfigDir()): string {
  try {
    const stored = parseRecord(readFileSync(join(home, '.credentials.json'), 'utf8'));
    return textOf(recordOf(stored?.claudeAiOauth).accessToken).trim();
  } catch {
    return '';
  }
}

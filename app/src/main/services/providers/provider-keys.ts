// One encrypted file for each provider's key. Nothing is cached, so a saved key counts from the next call on.
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { KeyStatus } from '../../../shared/channels/providers.ts';
import { attempt } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { encryptionTrusted } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';
import { box } from '../settings/secret-box.ts';

/** Stands in place of a media key when a generation goes through the account service. */
export interface RelayCredential {
  readonly via: 'varnolt';
  readonly token: string;
  readonly section: string;
}

const MASK_MIN_CHARS = 10;

let sessionToken = (): string => '';

/** The account's session is the assistant's key. */
export function configureKeys(deps: { sessionToken(): string }): void {
  ({ sessionToken } = deps);
}

export const providerKeyPath = (id: unknown): string =>
  join(userDataDir(), `${String(id).replace(/[^A-Za-z0-9_-]/g, '')}.key.enc`);

/** An empty key removes the stored one. Throws when the key could not be kept. */
export function saveProviderKey(id: string, key?: string): void {
  if (!key) attempt('[provider-keys] remove', () => rmSync(providerKeyPath(id), { force: true }));
  else if (encryptionTrusted(box))
    writeFileAtomic(providerKeyPath(id), box.encryptString(key), { mode: 0o600 });
  else throw new Error(t('main.prov.osEncFail'));
}

/** The empty text for none; a damaged file is none. */
export function loadProviderKey(id: string): string {
  try {
    return id === 'varnolt' ? sessionToken() : box.decryptString(readFileSync(providerKeyPath(id)));
  } catch {
    return '';
  }
}

export { loadProviderKey as loadOwnMediaKey };

export function viaAccount(section: string): RelayCredential | '' {
  const token = loadProviderKey('varnolt');
  return token ? { via: 'varnolt', token, section } : '';
}

/** The person's own key, else the account's relay, else the empty text. */
export const loadMediaKey = (section: string): string | RelayCredential =>
  loadProviderKey('wavespeed') || viaAccount(section);

function maskKey(key?: string): string {
  if (!key) return '';
  return key.length < MASK_MIN_CHARS ? '•••' : `${key.slice(0, 3)}…${key.slice(-4)}`;
}

/** All that a window may learn of a key. */
export const keyStatusPayload = (key?: string): KeyStatus =>
  key ? { ok: true, mask: maskKey(key) } : { ok: false };

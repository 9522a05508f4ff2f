import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isMissing, messageOf } from '../../shared/errors.ts';
import { warn } from './log.ts';
import { redactSecrets } from './safe/index.ts';
import { userDataDir } from './user-data.ts';

/** The file in the data folder where addresses and ids of outside services stand: none is built in. */
export const SERVICES_FILE = 'services.json';

/** One setting of an outside service; the empty text when it isn't set. Read anew, so that a change needs no restart. */
export function outsideService(name: string): string {
  try {
    const settings = JSON.parse(readFileSync(join(userDataDir(), SERVICES_FILE), 'utf8'));
    const value: unknown = Object.hasOwn(settings, name) ? settings[name] : '';
    return typeof value === 'string' ? value.trim() : '';
  } catch (error) {
    if (!isMissing(error)) warn(`[${SERVICES_FILE}]`, redactSecrets(messageOf(error)));
    return '';
  }
}

/** One page of an outside service; the empty text while its host isn't set. Only this machine is reached in the clear. */
export function outsideAddress(setting: string, path: string): string {
  const host = outsideService(setting);
  const origin = host.includes('://') ? host : `https://${host}`;
  if (!host || !URL.canParse(origin)) return '';
  const { protocol, hostname } = new URL(origin);
  const isSafe = protocol === 'https:' || (protocol === 'http:' && hostname === '127.0.0.1');
  return isSafe ? new URL(path, origin).href : '';
}

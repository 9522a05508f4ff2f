// The server that the person has linked. Its fields go into a command line, so each is held to a narrow form.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { domainToASCII, domainToUnicode } from 'node:url';
import type { OwnServerConfig } from '../../../shared/channels/own-server.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile } from '../files/index.ts';

const HOST = /^[a-z0-9]([a-z0-9.-]{0,251}[a-z0-9])?$/;
/** Such as глина.рф, which has another form on the wire. */
const NATIONAL = /^(?=.*[^\w.-])[\p{L}\p{M}\d.-]+$/u;
const USER = /^[a-z_][\w.-]{0,31}$/i;
const DIR = /^[\w./~ -]{1,200}$/;

const path = () => join(userDataDir(), 'own-server.json');
const file = recordFile(path, { damaged: 'setAside', mode: 0o600 });

/** A whole web address with its site as people read it: "https://глина.рф/", which URL would code. */
export function readable(address: string): string {
  const { href, hostname } = new URL(address);
  return href.replace(hostname, domainToUnicode(hostname) || hostname);
}

/** Null when any field breaks its rule. */
export function cleanCfg(given: unknown): OwnServerConfig | null {
  const field = (name: string) => {
    const value = recordOf(given)[name];
    return typeof value === 'number' ? String(value) : textOf(value).trim();
  };
  const typed = field('host').toLowerCase();
  const host = NATIONAL.test(typed) ? domainToASCII(typed) : typed;
  const user = field('user');
  const port = field('port') || '22';
  const url = field('url');
  const dir = field('dir').replace(/(?<!\/)\/+$/, '');
  const isSound =
    HOST.test(host) &&
    USER.test(user) &&
    /^\d+$/.test(port) &&
    Number(port) >= 1 &&
    Number(port) <= 65_535 &&
    DIR.test(dir) &&
    dir !== '~' &&
    !dir.split('/').includes('..') &&
    (url === '' || (URL.canParse(url) && /^https?:$/.test(new URL(url).protocol)));
  return isSound ? { host, user, port: Number(port), dir, url: url && readable(url) } : null;
}

export const readCfg = (): OwnServerConfig | null => cleanCfg(file.read());
export const storeCfg = (cfg: OwnServerConfig): void => file.write(cfg);

export const removeCfg = (): void => rmSync(path(), { force: true });

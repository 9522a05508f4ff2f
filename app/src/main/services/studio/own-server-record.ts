// The server that the person has linked. Its fields go into a command line, so each is held to a narrow form.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { domainToASCII } from 'node:url';
import type { OwnServerConfig } from '../../../shared/channels/own-server.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { userDataDir } from '../../core/user-data.ts';
import { inNewPlace, recordFile } from '../files/index.ts';

const HOST = /^[a-z0-9]([a-z0-9.-]{0,251}[a-z0-9])?$/;
/** Such as глина.рф, which has another form on the wire. */
const NATIONAL = /^(?=.*[^\w.-])[\p{L}\p{M}\d.-]+$/u;
const USER = /^[a-z_][\w.-]{0,31}$/i;
const DIR = /^[\w./~ -]{1,200}$/;

const path = () => join(userDataDir(), 'own-server.json');
const file = recordFile(path, { damaged: 'setAside', mode: 0o600 });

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
  return isSound ? { host, user, port: Number(port), dir, url: url && new URL(url).href } : null;
}

export const readCfg = (): OwnServerConfig | null => cleanCfg(file.read());
export const storeCfg = (cfg: OwnServerConfig): void => file.write(cfg);

/** Which studio each file in a server's folder came from, as far as it was sent from here. Forgotten with the keys. */
const sent = recordFile(() => join(userDataDir(), 'own-server', 'sent.json'), { damaged: 'replace' });
export const placeOf = ({ host, port, dir }: OwnServerConfig) => `${host}:${port} ${dir}`;

export function studiosAt(cfg: OwnServerConfig): ReadonlyMap<string, string> {
  const files = Object.entries(recordOf(sent.read()[placeOf(cfg)]));
  return new Map(files.map(([name, studio]) => [name, textOf(studio)]));
}

export const START_PAGE = 'index.html';
const startKey = (cfg: OwnServerConfig) => `start page ${placeOf(cfg)}`;

/** The name of the page that the start page is a copy of, if it is one. */
export const startPageAt = (cfg: OwnServerConfig): string => textOf(sent.read()[startKey(cfg)]);

const UNFINISHED = 'unfinished';

const unfinished = () => recordOf(sent.read()[UNFINISHED]);

/** The studios whose last publishing began and did not come to its end. */
export const unfinishedSites = (): string[] => Object.keys(unfinished());

/** The place that it went to, once files were on their way. */
export const unfinishedPlace = (studio: string): unknown => unfinished()[studio];

export const noteUnfinished = (studio: string, place: unknown): void =>
  sent.change((stored) => ({
    ...stored,
    [UNFINISHED]: { ...recordOf(stored[UNFINISHED]), [studio]: place },
  }));

export const noteSent = (
  cfg: OwnServerConfig,
  studio: string,
  names: readonly string[],
  start: string | undefined,
): void =>
  sent.change((stored) => ({
    ...stored,
    [placeOf(cfg)]: Object.fromEntries([...studiosAt(cfg), ...names.map((name) => [name, studio])]),
    ...(names.includes(START_PAGE) && { [startKey(cfg)]: start }),
    [UNFINISHED]: { ...recordOf(stored[UNFINISHED]), [studio]: undefined },
  }));

/** The studios of a project that was moved are the same. */
export function followStudios(from: string, to: string): void {
  const stored = sent.read();
  if (Object.keys(stored).length > 0) sent.write(inNewPlace(stored, from, to));
}

export const removeCfg = (): void => rmSync(path(), { force: true });

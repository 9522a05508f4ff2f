// What was sent to which folder of a server, so that the next publishing goes on from there. It outlives "Forget": the
// same server, connected again, holds the same site.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OwnServerConfig } from '../../../shared/channels/own-server.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { inNewPlace, recordFile, writeInTheEnd } from '../files/index.ts';

export const START_PAGE = 'index.html';
const UNFINISHED = 'unfinished';

const path = () => join(userDataDir(), 'published-sites.json');
const file = recordFile(path, { damaged: 'replace', mode: 0o600 });

/** What a full disk doesn't take: without it the person's own site would count as somebody else's. */
let unwritten: object | undefined;

const read = () => recordOf(unwritten ?? file.read());

function writeUnwritten(): void {
  if (unwritten) file.write(unwritten);
  unwritten = undefined;
}

/** Throws when the disk doesn't take it. */
function change(next: (stored: Readonly<Record<string, unknown>>) => object): void {
  let record = unwritten;
  try {
    file.change((stored) => {
      record = next(recordOf(unwritten ?? stored));
      return record;
    });
    unwritten = undefined;
  } catch (error) {
    unwritten = record;
    writeInTheEnd('[own-server] what was sent is not noted', writeUnwritten);
    throw error;
  }
}

/** Two logins of one hosting have a folder of the same name each. Typed anew, "~/site" may be "site". */
export function placeOf({ user, host, port, dir }: OwnServerConfig): string {
  const folder = dir.startsWith('/') ? dir : `~/${dir.replace(/^[~.]\/+/, '')}`;
  return `${user}@${host}:${port} ${folder}`;
}

/** This record once lay with the keys, and went with them. Its places had no login. */
export function bringSitesAlong(cfg: OwnServerConfig | null): void {
  const old = join(userDataDir(), 'own-server', 'sent.json');
  if (!cfg || existsSync(path()) || !existsSync(old)) return;
  const { user, host, port } = cfg;
  attempt('[own-server] what was sent before is not known', () => {
    const text = readFileSync(old, 'utf8').replaceAll(`${host}:${port} `, `${user}@${host}:${port} `);
    file.write(parseRecord(text) ?? {});
  });
}

/** Which studio each file in that place came from, as far as it was sent from here. */
export const studiosAt = (place: string): ReadonlyMap<string, string> =>
  new Map(Object.entries(recordOf(read()[place])).map(([name, studio]) => [name, textOf(studio)]));

/** The page with which each studio's site begins in that place; the empty text for the start page. */
export function firstPagesAt(place: string): ReadonlyMap<string, string> {
  const first = new Map<string, string>();
  for (const [name, studio] of studiosAt(place)) {
    if (name === START_PAGE) first.set(studio, '');
    else if (kindOf(name) === 'page' && !first.has(studio)) first.set(studio, name);
  }
  return first;
}

const startKey = (place: string) => `start page ${place}`;

/** The name of the page that the start page there is a copy of, if it is one. */
export const startPageAt = (place: string): string => textOf(read()[startKey(place)]);

/** Where the studio's site was last sent to. The place of the newest publishing stands last. */
export const lastPlaceOf = (studio: string): string =>
  Object.entries(read()).findLast(([, files]) => Object.values(recordOf(files)).includes(studio))?.[0] ?? '';

/** A publishing that began and did not come to its end. */
export interface Unfinished {
  /** Once files were on their way. */
  readonly place?: string;
  /** The page that the site was to begin with. */
  readonly start?: string | undefined;
}

const unfinished = () => recordOf(read()[UNFINISHED]);

export const unfinishedSites = (): string[] => Object.keys(unfinished());

export const unfinishedOf = (studio: string): Unfinished | undefined =>
  unfinished()[studio] ? recordOf(unfinished()[studio]) : undefined;

export const noteUnfinished = (studio: string, at: Unfinished | undefined): void =>
  change((stored) => ({ ...stored, [UNFINISHED]: { ...recordOf(stored[UNFINISHED]), [studio]: at } }));

/** `copied`: the page that was sent as the start page, too. What the studio no longer has stays there unnoted. */
export const noteSent = (
  place: string,
  studio: string,
  { names, copied }: { readonly names: readonly string[]; readonly copied: string | undefined },
): void =>
  change(({ [place]: before, ...stored }) => {
    const others = Object.entries(recordOf(before)).filter(([, owner]) => owner !== studio);
    return {
      ...stored,
      ...(names.includes(START_PAGE) && { [startKey(place)]: copied }),
      [UNFINISHED]: { ...recordOf(stored[UNFINISHED]), [studio]: undefined },
      [place]: Object.fromEntries([...others, ...names.map((name) => [name, studio])]),
    };
  });

/** The studios of a project that was moved are the same. */
export function followStudios(from: string, to: string): void {
  if (Object.keys(read()).length > 0) change((stored) => inNewPlace(stored, from, to));
}

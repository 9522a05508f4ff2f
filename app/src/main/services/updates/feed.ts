import type { UpdateOffer } from '../../../shared/channels/updates.ts';
import { listOf, recordOf } from '../../../shared/values.ts';

const VERSION = /^\d+\.\d+\.\d+$/;
const ARCHIVE = /^VARNOLT-\d+\.\d+\.\d+-mac-arm64\.zip$/;
const MAX_SIZE = 800 * 1024 * 1024;
export const MAX_NOTES = 12;
const NOTE_CHARS = 300;

/** What `latest.json` on the update host says. */
export interface UpdateFeed extends UpdateOffer {
  readonly file: string;
  readonly sha256: string;
}

export const FEED_PATH = '/mac/latest.json';
export const FEED_LIMIT_MS = 20_000;
/** No store on the way may answer with an older file. */
export const UNCACHED = { headers: { 'Cache-Control': 'no-cache' } };
export const isVersion = (text: string): boolean => VERSION.test(text);
export const archiveName = (version: string): string => `VARNOLT-${version}-mac-arm64.zip`;

/** The feed with its archive's address, or nothing when it breaks a rule. */
export function parseFeed(
  json: unknown,
  feedAddress: string,
): (UpdateFeed & { readonly url: string }) | undefined {
  const { version, file, sha256, size, notes } = recordOf(json);
  if (typeof version !== 'string' || !isVersion(version)) return undefined;
  if (typeof file !== 'string' || !ARCHIVE.test(file)) return undefined;
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/.test(sha256)) return undefined;
  if (typeof size !== 'number' || !Number.isInteger(size) || size < 1 || size > MAX_SIZE) return undefined;
  const texts = listOf(notes).filter((note) => typeof note === 'string');
  return {
    version,
    file,
    sha256,
    size,
    notes: texts.slice(0, MAX_NOTES).map((note) => note.slice(0, NOTE_CHARS)),
    url: new URL(file, feedAddress).href,
  };
}

/** Whether the offered version comes after the installed one, number by number. */
export function isNewer(remote: string, local: string): boolean {
  const offered = remote.split('.').map(Number);
  if (offered.length !== 3 || !offered.every((piece) => Number.isInteger(piece) && piece >= 0)) return false;
  const installed = local.split('.').map((piece) => Number(piece) || 0);
  const differs = offered.findIndex((piece, index) => piece !== (installed[index] ?? 0));
  return differs >= 0 && (offered[differs] ?? 0) > (installed[differs] ?? 0);
}

import { readStored, writeStored } from '../base/stored.ts';

const KEY = 'sundrel.codexLimitBanner.closed';

/** Which warnings the person closed: the place of a limit, and the level and period at which it was closed. */
export function closedBanners(): Readonly<Record<string, string>> {
  try {
    const closed: unknown = JSON.parse(readStored(KEY) ?? '{}');
    return typeof closed === 'object' && closed !== null && !Array.isArray(closed)
      ? (closed as Record<string, string>)
      : {};
  } catch {
    return {};
  }
}

export const closeBanner = (position: string, sub: string): void =>
  writeStored(KEY, JSON.stringify({ ...closedBanners(), [position]: sub }));

import { readStoredRecord, writeStored } from '../base/stored.ts';

const KEY = 'sundrel.codexLimitBanner.closed';

/** Which warnings the person closed: the place of a limit, and the level and period at which it was closed. */
export const closedBanners = () => readStoredRecord(KEY) as Readonly<Record<string, string>>;

export const closeBanner = (position: string, sub: string): void =>
  writeStored(KEY, JSON.stringify({ ...closedBanners(), [position]: sub }));

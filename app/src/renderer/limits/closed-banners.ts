import { readStoredRecord, writeStored } from '../base/stored.ts';

const keyOf = (agent: string): string => `sundrel.${agent}LimitBanner.closed`;

/** Which warnings the person closed: the place of a limit, and the level and period at which it was closed. */
export const closedBanners = (agent: string) =>
  readStoredRecord(keyOf(agent)) as Readonly<Record<string, string>>;

export const closeBanner = (agent: string, position: string, sub: string): void =>
  writeStored(keyOf(agent), JSON.stringify({ ...closedBanners(agent), [position]: sub }));

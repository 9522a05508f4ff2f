/*
 * Keeps three choices for reading aloud in the store: engine, voice name and rate. Each getter
 * turns a missing value into a usable one, so callers need no checks of their own.
 */
import { readStored, writeStored } from '../base/stored.ts';

export type ReadEngine = 'system' | 'eleven';

export const READ_RATE_MIN = 0.5;
export const READ_RATE_MAX = 2;

/**
 * Anything stored other than 'eleven', or nothing at all, counts as 'system'.
 */
export const getReadEngine = (): ReadEngine =>
  readStored('voice:readEngine') === 'eleven' ? 'eleven' : 'system';
export const setReadEngine = (engine: ReadEngine): void => writeStored('voice:readEngine', engine);

/** Empty: the language of each sentence chooses. */
export const getReadVoiceName = (): string => readStored('voice:readVoice') ?? '';
export const setReadVoiceName = (name = ''): void => writeStored('voice:readVoice', name);

/**
 * NaN is caught first, as Math.min and Math.max would pass it on. An empty store parses to NaN and
 * gives 1; 3 gives 2, and 0.1 gives 0.5.
 */
const inRange = (rate: number): number =>
  Number.isNaN(rate) ? 1 : Math.min(READ_RATE_MAX, Math.max(READ_RATE_MIN, rate));

export const getReadRate = (): number => inRange(Number.parseFloat(readStored('voice:readRate') ?? ''));
export const setReadRate = (rate: number): void => writeStored('voice:readRate', String(inRange(rate)));

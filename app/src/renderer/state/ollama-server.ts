import { normalizeOllamaServer } from '../../shared/ollama-url.ts';
import { readStored, writeStored } from '../base/stored.ts';

const STORED_AS = 'ollama:server';

/** Checked at every reading, so that a spoiled value never reaches the bridge. Null is the default server. */
export const getOllamaServer = (): string | null => normalizeOllamaServer(readStored(STORED_AS));
export const setOllamaServer = (address: string | null): void => writeStored(STORED_AS, address);

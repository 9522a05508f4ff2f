// The one file of the facts. What can't be read is never written over.
import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import type { MemoryFact } from '../../../shared/channels/memory.ts';
import { isMissing, messageOf } from '../../../shared/errors.ts';
import { listOf, parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { writeFileAtomic } from '../files/index.ts';
import { factKey } from './fact-text.ts';

/**
 * enforceLimits applies both limits together, when a sound file is read and again in save.
 */
export const FACTS_MAX = 500;
const FILE_MAX_BYTES = 256 * 1024;

/**
 * The time can be changed: learn moves it forward when a known fact is told again, which keeps
 * that fact from going first among the oldest.
 */
interface StoredFact extends MemoryFact {
  ts: number;
  readonly type: 'user';
  readonly scope: 'user';
}

interface MemoryStore {
  readonly version: number;
  readonly enabled: boolean;
  facts: StoredFact[];
}

/**
 * A fact without an id gets a random one, so that one read from a file can still be named when the
 * person removes it.
 */
export const newFact = (text: string, sourceAgent: string, ts = Date.now(), id = ''): StoredFact => ({
  ...{ id: id || randomUUID(), text, ts, sourceAgent },
  type: 'user',
  scope: 'user',
});

const emptyStore = (): MemoryStore => ({ version: 1, enabled: true, facts: [] });
const bytesOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value));

/** Sorts the facts oldest first. No fact is refused for its size: old ones make room. */
function enforceLimits(store: MemoryStore): MemoryStore {
  const facts = store.facts.toSorted((a, b) => a.ts - b.ts).slice(-FACTS_MAX);
  let excess = bytesOf({ ...store, facts }) - FILE_MAX_BYTES;
  // One more byte goes with each fact for its comma. With 150 bytes too many and facts of 100
  // bytes, two go: 150 - 101 = 49, then 49 - 101 = -52.
  while (excess > 0 && facts.length > 0) excess -= bytesOf(facts.shift()) + 1;
  return { ...store, facts };
}

function storeOf({ version, enabled, facts }: Record<string, unknown>): MemoryStore {
  // Takes numbers only and converts nothing: a ts of "5" counts as none, and the fact then gets
  // the present time and ranks as new.
  const numberOr = (value: unknown, fallback: number) => (Number.isFinite(value) ? Number(value) : fallback);
  return enforceLimits({
    version: numberOr(version, 1),
    enabled: enabled !== false,
    facts: listOf(facts)
      .map(recordOf)
      .filter(({ text }) => textOf(text).trim())
      .map(({ id, text, ts, sourceAgent }) =>
        newFact(textOf(text), textOf(sourceAgent), numberOr(ts, Date.now()), textOf(id)),
      ),
  });
}

export function createMemoryStore(folder: string) {
  const file = join(folder, 'user-memory.json');
  let cache: MemoryStore | undefined;
  /** The file was there but could not be read: the cache holds only this run's facts. */
  let isDegraded = false;

  /** Nothing while the file can't be read. */
  function readFile(): MemoryStore | undefined {
    let text: string;
    try {
      text = readFileSync(file, 'utf8');
    } catch (error) {
      // A missing file is a sound empty store. Undefined would mark the store as degraded, and
      // save would then never create the file.
      if (isMissing(error)) return emptyStore();
      warn('[memory] the file is not readable:', redactSecrets(messageOf(error)));
      return undefined;
    }
    const record = parseRecord(text);
    if (record && Array.isArray(record.facts ?? [])) return storeOf(record);
    const aside = join(folder, `user-memory.corrupt-${Date.now()}.json`);
    warn('[memory] the file is damaged and is set aside as', aside);
    attempt('[memory] not set aside', () => renameSync(file, aside));
    return emptyStore();
  }

  function load(): MemoryStore {
    // The file is read here once, even if that fails; only a save while degraded reads it again.
    // Callers get the cached object itself, and learn changes it in place before saving.
    if (cache) return cache;
    const stored = readFile();
    isDegraded = !stored;
    cache = stored ?? emptyStore();
    return cache;
  }

  /** What is on the disk, with this run's facts added to it. */
  function mergedWithDisk({ facts }: MemoryStore): MemoryStore | undefined {
    const stored = readFile();
    const known = new Set(stored?.facts.map(({ text }) => factKey(text)));
    // For a fact both sides know, the disk's copy stays with its id and time. The disk's version
    // and enabled stay too.
    stored?.facts.push(...facts.filter(({ text }) => !known.has(factKey(text))));
    return stored;
  }

  /** Throws when the write fails; the cache is then what it was. */
  function save(next: MemoryStore): void {
    const whole = isDegraded ? mergedWithDisk(next) : next;
    const store = enforceLimits(whole ?? next);
    if (whole) {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      writeFileAtomic(file, JSON.stringify(store), { mode: 0o600 });
      // Cleared only after the write: if that throws, the next save must merge with the disk
      // again.
      isDegraded = false;
    } else warn('[memory] the write is skipped: the file would lose what it holds');
    cache = store;
  }

  return { load, save };
}

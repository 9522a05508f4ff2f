// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { PLAN_DOC_PREFIX, readStored, regainStored, writeStored } from './stored.ts';

/**
 * Counted in characters of keys and values. A plan takes 26 + 370 = 396, so a hundred of them and
 * the short project leave less than 400 free.
 */
const ROOM = 40_000;
/**
 * These times all have eight digits in base 36, so sorting the keys as text sorts them by age.
 */
const planOf = (time: number) => `${PLAN_DOC_PREFIX}${time.toString(36)}abcdef`;
const FIRST = 1_700_000_000_000;

beforeEach(() => {
  const store = Storage.prototype.setItem;
  // The key being written is left out of the sum, because its new value replaces the old one.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    const others = Object.keys(localStorage).filter((name) => name !== key);
    const used = others.reduce(
      (sum, name) => sum + name.length + (localStorage.getItem(name)?.length ?? 0),
      0,
    );
    if (used + key.length + value.length > ROOM) throw new DOMException('full', 'QuotaExceededError');
    store.call(this, key, value);
  });
  for (let day = 0; day < 100; day += 1) writeStored(planOf(FIRST + day * 86_400_000), 'x'.repeat(370));
  writeStored('projects', 'old');
});
afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

const plansLeft = () =>
  Object.keys(localStorage)
    .filter((name) => name.startsWith(PLAN_DOC_PREFIX))
    .sort();

test('in a full storage the oldest plans make room for what is written', () => {
  // One round of removal takes 50 plans, and the 20,200 characters that are then free outside the
  // project's own entry hold its 5,008.
  writeStored('projects', 'p'.repeat(5000));
  expect(readStored('projects')).toHaveLength(5000);
  expect([plansLeft().length, plansLeft()[0]]).toEqual([50, planOf(FIRST + 50 * 86_400_000)]);
});

test('what could never fit takes no plan with it', () => {
  // With its key this exceeds the room even without plans. Two rounds remove all hundred, then
  // they are put back, and the old project was never overwritten.
  writeStored('projects', 'p'.repeat(ROOM));
  expect([readStored('projects'), plansLeft().length]).toEqual(['old', 100]);
});

/** Answers as the main process does. */
function keepCopy(): Map<string, string | null> {
  const kept = new Map<string, string | null>();
  vi.stubGlobal('sundrel', {
    keepStored(key: string, value: string | null, writes?: string) {
      kept.set(key, value);
      if (writes) kept.set('sundrel.storageWhole', writes);
    },
    async keptStored(writes: number) {
      // A page that is ahead of the copy gets null and sends its own entries. Equal counts above
      // zero need nothing, and a page that is behind or has no count gets everything.
      const count = Number(kept.get('sundrel.storageWhole') ?? 0);
      if (writes > count) return null;
      return writes > 0 && writes === count ? {} : Object.fromEntries(kept);
    },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return kept;
}

test('a storage that was lost while the page was open is regained at the next start, whatever was written since', async () => {
  keepCopy();
  localStorage.clear();
  await regainStored();
  writeStored('projects', 'shop');
  localStorage.clear();
  // The count went with the storage, so this write reaches the copy without one. The next start
  // therefore still asks with 0 and gets both values.
  writeStored('look', 'dark');
  await regainStored();
  expect([readStored('projects'), readStored('look')]).toEqual(['shop', 'dark']);
});

test('what the kept copy has missed before a crash does not go back to its old value later', async () => {
  const kept = keepCopy();
  await regainStored();
  writeStored('projects', 'shop');
  const before = [...kept];
  writeStored('projects', 'shop, blog');
  // The copy falls back to count 2 while the page stands at 3, as if the last write had never
  // reached it.
  kept.clear();
  for (const [key, value] of before) kept.set(key, value);
  await regainStored();
  localStorage.clear();
  await regainStored();
  expect(readStored('projects')).toBe('shop, blog');
});

test('an older storage that is full of plans takes what was written after it', async () => {
  const kept = keepCopy();
  await regainStored();
  // The page's count is 1, so the copy with its 9 is the newer one, and its long project fits only
  // after old plans are removed.
  kept.set('projects', 'p'.repeat(5000)).set('sundrel.storageWhole', '9');
  await regainStored();
  expect(readStored('projects')).toHaveLength(5000);
});

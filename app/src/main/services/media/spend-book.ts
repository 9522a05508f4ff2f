// The limits and each day's spending, in purchase dollars, in the data folder.
import { join } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import type { Section, SpendLimits } from '../../../shared/media/runs.ts';
import { recordOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { indented, recordFile } from '../files/index.ts';
import { bySection } from './media-prices.ts';
import { money, num } from './media-util.ts';
import { lookedUp } from './one-look.ts';

const LIMITS_DEFAULT: SpendLimits = { threshold: 0.3, daily: 5, sections: { photo: 0, video: 0, sound: 0 } };
const THRESHOLD_MAX = 50;
const DAILY_MAX = 1000;
/**
 * Days with spending, not calendar days: a day on which nothing was paid has no record and takes
 * no place.
 */
const HISTORY_DAYS = 14;
const WRITE_AGAIN_MS = 30_000;

/** A local date, then a section (or "other", from the file's older form), then dollars. */
type Days = Record<string, Record<string, number>>;

/**
 * setDate carries over month ends, so one day before the 1st is the last day of the month before.
 * The zero padding makes these strings sort in date order, which flush relies on.
 */
export function localDay(daysAgo = 0): string {
  const date = new Date();
  date.setDate(date.getDate() - daysAgo);
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

/**
 * Each field is judged alone: a negative one takes its fallback, 0 is kept, and a daily limit of
 * 2000 becomes 1000.
 */
function limitsFrom(given: unknown, fallback: SpendLimits): SpendLimits {
  const valid = (value: unknown, max: number, otherwise: number) =>
    num(value, -1) >= 0 ? Math.min(max, money(num(value))) : otherwise;
  const { threshold, daily, sections } = recordOf(given);
  return {
    threshold: valid(threshold, THRESHOLD_MAX, fallback.threshold),
    daily: valid(daily, DAILY_MAX, fallback.daily),
    sections: bySection((section) =>
      valid(recordOf(sections)[section], DAILY_MAX, fallback.sections[section]),
    ),
  };
}

/**
 * Zero, negative and NaN sums fail the comparison and leave no record.
 */
function add(days: Days, day: string, section: string, dollars: number): void {
  if (dollars > 0) days[day] = { ...days[day], [section]: money((days[day]?.[section] ?? 0) + dollars) };
}

export function createSpendBook(folder: () => string) {
  const limitsFile = recordFile(() => join(folder(), 'media-limits.json'), {
    damaged: 'setAside',
    toText: indented,
  });
  const spendFile = recordFile(() => join(folder(), 'media-spend.json'), {
    damaged: 'setAside',
    toText: indented,
  });
  /** Paid, but not on disk yet. It counts all the same. */
  let unwritten: Days = {};
  let writeAgain: NodeJS.Timeout | undefined;

  const readLimits = (): SpendLimits =>
    lookedUp('limits', () => limitsFrom(limitsFile.read(), LIMITS_DEFAULT));

  // Builds a new record, so neither the stored days nor the waiting ones are changed by the merge.
  function withUnwritten(stored: Readonly<Record<string, unknown>>): Days {
    const days: Days = {};
    // The older form held one day: { day: D, spent: 3 } is read as { D: { other: 3 } }. It counts
    // only while the file has no days field.
    const older = typeof stored.day === 'string' ? { [stored.day]: { other: stored.spent } } : {};
    for (const source of [recordOf(stored.days ?? older), unwritten])
      for (const [day, sums] of Object.entries(source))
        for (const [section, dollars] of Object.entries(recordOf(sums)))
          add(days, day, section, num(dollars));
    return days;
  }

  /** A full disk must not cost the paid result: the sums wait in memory. */
  function flush(): void {
    // A payment may flush before the timer does. Clearing it first keeps at most one retry
    // waiting.
    clearTimeout(writeAgain);
    if (Object.keys(unwritten).length === 0) return;
    try {
      spendFile.change((stored) => {
        const days = Object.entries(withUnwritten(stored)).sort(([a], [b]) => (a < b ? -1 : 1));
        return { days: Object.fromEntries(days.slice(-HISTORY_DAYS)) };
      });
      // Reached only when the change didn't throw. Cleared earlier, a failed write would lose the
      // sums; left in place, they would be counted twice.
      unwritten = {};
    } catch (error) {
      warn('[media] the spending waits to be written:', messageOf(error));
      // unref lets the process end although a retry is still waiting.
      writeAgain = setTimeout(flush, WRITE_AGAIN_MS).unref();
    }
  }

  return {
    readLimits,
    // The current limits are the fallback, so a partial object changes just the fields that it
    // names.
    writeLimits: (next: unknown): void => limitsFile.write(limitsFrom(next, readLimits())),
    readDays: (): Days => lookedUp('days', () => withUnwritten(spendFile.read())),
    addSpent(section: Section, dollars: number): void {
      // Added in memory first, so the sum counts even if the write fails.
      add(unwritten, localDay(), section, dollars);
      flush();
    },
    flush,
  };
}

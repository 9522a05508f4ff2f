import { readFileSync } from '../../core/safe/patient-fs.ts';
import { writeFileAtomic } from '../files/index.ts';

/** Dollars, rounded to a tenth of a cent. */
export const money = (dollars: number): number => Math.round(dollars * 1000) / 1000;

/** Any value as a trimmed text of at most `max` characters. */
export function str(value: unknown, max: number): string {
  try {
    return String(value ?? '')
      .trim()
      .slice(0, max);
  } catch {
    // A parsed record with a field `toString` has no text form.
    return '';
  }
}

/** Any value as a finite number, or the fallback. */
export function num(value: unknown, fallback = 0): number {
  try {
    const number = Number(value);
    return Number.isFinite(number) ? number : fallback;
  } catch {
    return fallback;
  }
}

/** Whether a table has this key itself: "constructor" is no model. */
export const own = <Table extends object>(table: Table, key: unknown): key is keyof Table & string =>
  typeof key === 'string' && Object.hasOwn(table, key);

/** The UTC time as YYYYMMDD-HHMMSS, with which every generated file's name begins. */
export const stamp = (): string =>
  new Date().toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-');

/** Over after `ms`, or as soon as `stop` fires. */
export function pause(ms: number, stop?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(end, ms);
    function end(): void {
      clearTimeout(timer);
      stop?.removeEventListener('abort', end);
      resolve();
    }
    stop?.addEventListener('abort', end);
    if (stop?.aborted) end();
  });
}

export function readJson(path: string, fallback: unknown): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    return fallback;
  }
}

export const writeJson = (path: string, data: unknown): void =>
  void writeFileAtomic(path, JSON.stringify(data, null, 2));

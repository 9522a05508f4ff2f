/*
 * Appends each usage record as one line to a CSV file for spreadsheets. The record is normalized,
 * priced and turned into a line once; that line goes to the chosen folder or, when this fails, to
 * Documents. Before each append the subfolder, the legend and a file with the current header are
 * made sure of.
 */
import { closeSync, existsSync, mkdirSync, openSync, readSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { codeOf, messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { csvSafeCell } from '../../core/safe/index.ts';
import { appendLogLine } from '../files/log-line.ts';
import { costOf } from './pricing.ts';
import { LEGEND } from './usage-legend.ts';
import { normalizeUsage, type UsageRecord } from './usage-record.ts';

export { normalizeUsage, type UsageRecord };

export const MEASURE_SUBFOLDER = 'Замеры';
export const CSV_FILENAME = 'замер_расхода.csv';
export const LEGEND_FILENAME = 'ПОЯСНЕНИЕ_К_ЗАМЕРАМ.txt';
/**
 * The order must match the cells of buildUsageLine. Any change here makes the next write set the
 * existing file aside and begin a new one.
 */
export const CSV_HEADER =
  'дата;движок;модель;тип;ввод;вывод;кэш_чтение;кэш_запись;медиа_единиц;единица;спецов_вкл;спецы_вкл;маршрут;цена_usd;цена_usd_cli';
/**
 * Must stay above the header's size in bytes, now 223: a header that was cut short would never
 * match, and every write would archive the file.
 */
const FIRST_LINE_MAX_BYTES = 512;

interface UsagePlaces {
  readonly documentsDir: string;
  /** The folder that the person chose, if any. */
  readonly measureDir?: string | null;
  readonly nowIso?: string;
}

/** An empty cell is better than an invented number: a chat with an unreported count gets no price. */
export function buildUsageLine(record: UsageRecord, nowIso = new Date().toISOString()): string {
  // Media records are exempt, for their price comes from units and not from tokens.
  const isUnknown = record.type === 'chat' && (record.input === null || record.output === null);
  // join writes null as an empty cell. Searches and long-context counts have no column and show
  // only in the price.
  return [
    nowIso,
    ...[record.engine, record.model, record.type].map(csvSafeCell),
    record.input,
    record.output,
    record.cacheRead,
    record.cacheCreation,
    record.mediaUnits,
    csvSafeCell(record.unit),
    record.specialistsOn,
    csvSafeCell(record.specialistIds.join(',')),
    csvSafeCell(record.route),
    isUnknown ? null : costOf(record, nowIso),
    record.cliCost,
  ].join(';');
}

export function writeUsageRecord(
  sent: unknown,
  { documentsDir, measureDir, nowIso = new Date().toISOString() }: UsagePlaces,
): { readonly ok: true } | { readonly ok: false; readonly error: string } {
  const line = buildUsageLine(normalizeUsage(sent), nowIso);
  if (measureDir) {
    try {
      appendLogLine(ensureMeasureFile(measureDir, nowIso), line, 0o666);
      return { ok: true };
    } catch (error) {
      warn(`[usage-log] кастомная папка замеров недоступна, пишу в Документы: ${messageOf(error)}`);
    }
  }
  try {
    // Many Linux systems have no Documents folder until something makes it.
    mkdirSync(documentsDir, { recursive: true });
    appendLogLine(ensureMeasureFile(documentsDir, nowIso), line, 0o666);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}

/** Throws when the base folder is gone: a folder that was deleted or unmounted is not made again. */
export function makeSubfolder(base: string): string {
  const folder = join(base, MEASURE_SUBFOLDER);
  try {
    // Not recursive on purpose: a missing base must throw, so that the record falls back to
    // Documents.
    mkdirSync(folder);
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error;
  }
  return folder;
}

function ensureMeasureFile(base: string, nowIso: string): string {
  const folder = makeSubfolder(base);
  try {
    // `wx` fails when the file exists, so a legend is never overwritten.
    writeFileSync(join(folder, LEGEND_FILENAME), LEGEND, { flag: 'wx' });
  } catch {
    // It is there already, or can't be: the line matters more.
  }
  const file = join(folder, CSV_FILENAME);
  if (existsSync(file)) {
    if (firstLineOf(file) === CSV_HEADER) return file;
    renameSync(file, freeArchiveName(folder, nowIso));
  }
  // Should the file have appeared since the check, this throws rather than empties it.
  writeFileSync(file, `${CSV_HEADER}\n`, { flag: 'wx' });
  return file;
}

function firstLineOf(file: string): string {
  const start = Buffer.alloc(FIRST_LINE_MAX_BYTES);
  const handle = openSync(file, 'r');
  try {
    // Only the bytes that were read are decoded, so an empty file gives an empty line.
    return start.toString('utf8', 0, readSync(handle, start)).split('\n')[0] ?? '';
  } finally {
    closeSync(handle);
  }
}

function freeArchiveName(folder: string, nowIso: string): string {
  // 2026-12-26T10:20:30.000Z becomes 2026-12-26_10-20-30, for Windows allows no colons in file
  // names.
  const stamp = nowIso.slice(0, 19).replace('T', '_').replaceAll(':', '-');
  for (let copy = 1; ; copy++) {
    // A rename could replace an earlier archive of the same second, so the second copy gets `-2`.
    const file = join(folder, `замер_расхода_архив-${stamp}${copy > 1 ? `-${copy}` : ''}.csv`);
    if (!existsSync(file)) return file;
  }
}

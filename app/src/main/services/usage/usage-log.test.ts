/*
 * Checks the usage log on real temporary folders: first the exact text of a line, then how the
 * file is made and set aside, then the fallback when the chosen folder is gone. A fixed time keeps
 * lines and archive names predictable.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import * as measureDir from './measure-dir.ts';
import {
  buildUsageLine,
  CSV_FILENAME,
  CSV_HEADER,
  LEGEND_FILENAME,
  MEASURE_SUBFOLDER,
  normalizeUsage,
  writeUsageRecord,
} from './usage-log.ts';

const nowIso = '2026-12-26T10:20:30.000Z';
const sonar = { engine: 'perplexity', model: 'sonar' };
/**
 * The file ends with a line break, so the split gives one empty string more: a header and two
 * records make 4.
 */
const linesIn = (base: string) =>
  readFileSync(join(base, MEASURE_SUBFOLDER, CSV_FILENAME), 'utf8').split('\n');

// A reported zero stays 0 and has a price, while a missing count leaves its cell and the price
// empty. `outputTokens: 0` wins over `output: 1`, for only null or undefined gives way to the
// second name.
test.each([
  [
    'counts of zero',
    { ...sonar, usage: { used: 0, output: 0 }, claudeCliCost: 0 },
    'perplexity;sonar;chat;0;0;0;0;0;;0;;;0;0',
  ],
  [
    'no counts',
    { ...sonar, type: 'other', usage: {}, claudeCliCost: '' },
    'perplexity;sonar;chat;;;0;0;0;;0;;;;',
  ],
  [
    "Claude's names first",
    { ...sonar, usage: { inputTokens: 500_000, used: 1, outputTokens: 0, output: 1 } },
    'perplexity;sonar;chat;500000;0;0;0;0;;0;;;0.5;',
  ],
  [
    'a picture',
    { engine: 'fal', type: 'image', mediaUnits: 1, unit: 'pcs', route: 'media' },
    'fal;;image;;;0;0;1;pcs;0;;media;0.05;',
  ],
  [
    'hostile texts',
    { engine: 'a;b\nc', model: '=1+1', specialistsOn: 2, specialistIds: ['x', null, '', 'y'] },
    "a b c;'=1+1;chat;;;0;0;0;;2;x,y;;;",
  ],
])('the line of a record with %s', (_, record, cells) => {
  expect(buildUsageLine(normalizeUsage(record), nowIso)).toBe(`${nowIso};${cells}`);
});

test('the first line makes the folder, the legend and the header; a file of another layout is set aside', () => {
  const documentsDir = join(tempFolder(), 'Documents');
  const folder = join(documentsDir, MEASURE_SUBFOLDER);
  const write = () => expect(writeUsageRecord(sonar, { documentsDir, nowIso })).toEqual({ ok: true });
  write();
  write();
  expect([linesIn(documentsDir)[0], linesIn(documentsDir).length, Buffer.byteLength(CSV_HEADER)]).toEqual([
    CSV_HEADER,
    4,
    223,
  ]);
  // An empty file and a header with a carriage return both differ from the expected first line.
  // Both are archived under the same second, hence the `-2`.
  for (const old of ['', `${CSV_HEADER}\r\n`]) {
    writeFileSync(join(folder, CSV_FILENAME), old);
    write();
  }
  const archive = 'замер_расхода_архив-2026-12-26_10-20-30';
  expect(readdirSync(folder).sort()).toEqual([
    LEGEND_FILENAME,
    CSV_FILENAME,
    `${archive}-2.csv`,
    `${archive}.csv`,
  ]);
  // Only the header, the last record and the empty end: the earlier records went into the
  // archives.
  expect(linesIn(documentsDir)).toHaveLength(3);
});

test('the chosen folder is remembered; once it is gone it is not made again, and nothing is lost', () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const data = tempFolder();
  const documentsDir = tempFolder();
  const chosen = join(tempFolder(), 'chosen');
  const store = join(data, 'measure-dir.json');
  const start = () => measureDir.init({ getUserDataDir: () => data });
  const write = () => writeUsageRecord(sonar, { documentsDir, measureDir: measureDir.get() });
  start();
  // With nothing chosen, a reset writes no file.
  measureDir.reset();
  expect(existsSync(store)).toBe(false);
  writeFileSync(store, '{"version":2,"dir":""}');
  start();
  mkdirSync(chosen);
  measureDir.set(` ${chosen} `);
  expect(JSON.parse(readFileSync(store, 'utf8'))).toEqual({ version: 2, dir: chosen });
  // Drops what is in memory, so the folder must now come from the disk.
  start();
  write();
  expect(linesIn(chosen)).toHaveLength(3);

  rmSync(chosen, { recursive: true });
  expect([write(), measureDir.writeRoot(documentsDir)]).toEqual([
    { ok: true },
    join(chosen, MEASURE_SUBFOLDER),
  ]);
  // One warning comes from the record that fell back to Documents, the other from writeRoot, which
  // still names the chosen folder.
  expect([linesIn(documentsDir).length, existsSync(chosen), warned.mock.calls.length]).toEqual([3, false, 2]);
  // A damaged settings file counts as no choice.
  writeFileSync(store, '{broken');
  start();
  expect(measureDir.get()).toBeNull();
  warned.mockRestore();
});

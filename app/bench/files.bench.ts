/*
 * Times one durable append and one atomic whole-file write, each beside the same bytes written
 * with bare `node:fs` calls. Both sides work in one temporary directory, so they meet the same
 * file system. That directory is removed at the end, after the shared descriptor is closed.
 */
import {
  closeSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { writeFileAtomic } from '../src/main/services/files/atomic-write.ts';
import { appendDurable } from '../src/main/services/files/durable.ts';
import { figure, median } from './figure.ts';

const dir = mkdtempSync(join(tmpdir(), 'files-bench-'));
const line = `${'x'.repeat(500)}\n`;

const ours = await median(200, () => appendDurable(join(dir, 'journal'), line));
const fd = openSync(join(dir, 'bare'), 'a');
/**
 * The descriptor is opened once, outside the timed work, so opening is not part of the bare
 * figure.
 */
const bare = await median(200, () => {
  writeSync(fd, line);
  fsyncSync(fd);
});
figure('one durable line, beside write and fsync', ours, bare);

const text = 'x'.repeat(100_000);
const whole = await median(100, () => writeFileAtomic(join(dir, 'whole'), text));
const bareWhole = await median(100, () => {
  const file = openSync(join(dir, 'new'), 'w');
  writeFileSync(file, text);
  fsyncSync(file);
  closeSync(file);
  renameSync(join(dir, 'new'), join(dir, 'whole'));
});
figure('100 KB written whole, beside write, fsync and rename', whole, bareWhole);

closeSync(fd);
rmSync(dir, { recursive: true });

// A test that names no data folder must not write into the person's own.
import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

const data = join(tmpdir(), `varnolt-data-${process.pid}`);
process.env.VARNOLT_USER_DATA = data;
afterAll(() => rmSync(data, { recursive: true, force: true }));

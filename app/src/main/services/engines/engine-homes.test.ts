import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { claudeConfigDir, codexHomeDir } from './engine-homes.ts';

let data: string;
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'homes-'));
  vi.stubEnv('VARNOLT_USER_DATA', data);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(data, { recursive: true });
});

test('both homes lie in the data folder, and nobody else can read the Claude home', () => {
  expect([claudeConfigDir(), codexHomeDir()]).toEqual([
    join(data, 'claude-home'),
    join(data, 'codex-home-codex'),
  ]);
  expect(statSync(claudeConfigDir()).mode & 0o777).toBe(0o700);
});

/*
 * Checks where the two engine homes lie and who may open the Claude one, with a fresh temporary
 * data folder for each test.
 */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { claudeConfigDir, codexHomeDir } from './engine-homes.ts';

let data: string;
beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
});
afterEach(() => void vi.unstubAllEnvs());

test('both homes lie in the data folder, and nobody else can read the Claude home', () => {
  expect([claudeConfigDir(), codexHomeDir()]).toEqual([
    join(data, 'claude-home'),
    join(data, 'codex-home-codex'),
  ]);
  // The mask drops the file type bits and keeps the permissions.
  expect(statSync(claudeConfigDir()).mode & 0o777).toBe(0o700);
});

/*
 * Checks the settings file, the clean-up of old settings and the login file on a real disk. Each
 * test gets a fresh data folder through `VARNOLT_USER_DATA`, so the functions under test write
 * there and not into a real home. Hook command and environment are tried out by running programs
 * with them.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { claudeSealedDir } from '../../engines/engine-homes.ts';
import { writeCredsFile } from '../login/claude-creds-file.ts';
import { claudeRunEnv } from './claude-run-env.ts';
import { cleanupStaleSettings, ensureClaudeSettings } from './claude-settings-file.ts';

let data: string;
beforeEach(() => {
  // Spaces, a dollar sign, a quote and backticks: a hook command that quotes its path badly fails
  // in this folder.
  data = tempFolder("home of $Ann's `x` ");
  vi.stubEnv('VARNOLT_USER_DATA', data);
});
afterEach(() => void vi.unstubAllEnvs());

test('the settings close the secrets and send every matched step to the workspace', () => {
  const file = ensureClaudeSettings('Bash|Read') as string;
  const text = readFileSync(file, 'utf8');
  // The name is the first 16 hex digits of the text's SHA-1, so other settings get another file
  // and don't overwrite one in use.
  expect(basename(file)).toBe(`settings-${createHash('sha1').update(text).digest('hex').slice(0, 16)}.json`);
  const { permissions, hooks } = JSON.parse(text);
  // The path is absolute already; the extra slash makes it `//`, which Claude Code's rules read as
  // starting at the file system's root.
  expect(permissions.deny).toContain(`Read(/${join(data, 'claude-home')}/**)`);
  const [{ matcher, hooks: commands }] = hooks.PreToolUse;
  expect(matcher).toBe('Bash|Read');
  // As the program runs it: through the shell, from a folder whose name fights back.
  const answer = execFileSync('sh', ['-c', commands[0].command], { encoding: 'utf8' });
  expect(JSON.parse(answer).hookSpecificOutput.permissionDecision).toBe('ask');
  const { mtimeMs } = statSync(file);
  expect(ensureClaudeSettings('Bash|Read')).toBe(file);
  // An unchanged time shows that the second call found the file and didn't write it again.
  expect(statSync(file).mtimeMs).toBe(mtimeMs);
});

test('only settings that no window uses are removed', () => {
  const home = claudeSealedDir();
  const kept = basename(ensureClaudeSettings('Read') as string);
  const stale = basename(ensureClaudeSettings('Bash') as string);
  for (const name of ['deny-settings.json', 'settings-xyz.json']) writeFileSync(join(home, name), '');
  cleanupStaleSettings(home, [kept]);
  const there = [kept, stale, 'deny-settings.json', 'settings-xyz.json', 'subagent-gate.sh'].map((name) =>
    existsSync(join(home, name)),
  );
  // The clean-up goes by name: `settings-xyz.json` stays although nobody listed it as kept, while
  // the old `deny-settings.json` goes.
  expect(there).toEqual([true, false, false, true, true]);
});

test('the login travels in a closed file, never in the environment, and goes with the logout', () => {
  const bundle = {
    accessToken: 'token-1',
    refreshToken: 'refresh-1',
    expiresAt: 5,
    refreshTokenExpiresAt: 0,
    scopes: [],
    clientId: 'c',
    legacy: false,
  };
  const env = claudeRunEnv('claude-opus-4-5', () => bundle);
  const creds = join(data, 'claude-home', '.credentials.json');
  expect(JSON.parse(readFileSync(creds, 'utf8')).claudeAiOauth).toMatchObject({
    accessToken: 'token-1',
    expiresAt: 5,
  });
  // The mask cuts off the file type bits; 0o600 leaves reading and writing to the owner alone.
  expect(statSync(creds).mode & 0o777).toBe(0o600);
  expect(JSON.stringify(env)).not.toContain('token-1');
  expect(() => execFileSync('codex', { env, stdio: 'pipe' })).toThrow('запрещён');
  // No login bundle means logged out: the same call that writes the file now removes it.
  claudeRunEnv('', () => null);
  expect(existsSync(creds)).toBe(false);
  // No program starts without it, as on a full disk: it would blame the login.
  mkdirSync(join(creds, 'in the way'), { recursive: true });
  // A folder with something in it occupies the file's path, so the write fails on any machine
  // without filling a disk.
  expect(() => claudeRunEnv('', () => bundle)).toThrow('место на диске');
  rmSync(creds, { recursive: true });
});

test('on macOS no keychain entry of the program stands before the login file, and no other entry is touched', () => {
  writeFileSync(join(data, 'security'), `#!/bin/sh\necho "$@" >> "$(dirname "$0")/asked"\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${data}:${process.env.PATH}`);
  // The platform is passed in, so the macOS branch is tested on other systems too.
  writeCredsFile('token-1', 'darwin');
  const asked = readFileSync(join(data, 'asked'), 'utf8');
  // The pattern spans the whole log, so a second call of the tool would fail the test.
  expect(asked).toMatch(/^delete-generic-password -s Claude Code-credentials-[0-9a-f]{8}\n$/);
});

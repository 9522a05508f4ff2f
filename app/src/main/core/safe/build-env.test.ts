/*
 * Checks the environment handed to child processes: a real child prints what it received, and the
 * search path is compared piece by piece.
 */
import { execFileSync } from 'node:child_process';
import { afterEach, expect, test, vi } from 'vitest';
import { buildEnv, EXTRA_PATHS } from './index.ts';

// Without this, a stubbed `PATH` would reach the next test.
afterEach(() => vi.unstubAllEnvs());

test('a child prints an environment without one foreign variable', () => {
  // Empty values still count as set, so only the list of names can stop these. `LCD` lacks the
  // underscore of `LC_`.
  for (const name of ['ANTHROPIC_API_KEY', 'GH_TOKEN', 'CODEX_HOME', 'TERM_PROGRAM', 'LCD', 'NODE_OPTIONS'])
    vi.stubEnv(name, '');
  vi.stubEnv('LC_CTYPE', 'C.UTF-8');
  vi.stubEnv('TZ', '');
  const print = 'process.stdout.write(JSON.stringify(process.env))';
  const seen = JSON.parse(
    execFileSync(process.execPath, ['-e', print], { env: buildEnv(), encoding: 'utf8' }),
  ) as Record<string, string>;
  const allowed =
    /^(PATH|HOME|USER|LOGNAME|SHELL|TMPDIR|LANG|TERM|COLORTERM|TZ|SSH_AUTH_SOCK|PLV_WHISPER_MODEL(_NAME)?|LC_.*|CLAUDE_CODE_DISABLE_AUTO_MEMORY)$/;
  expect(Object.keys(seen).filter((name) => !allowed.test(name))).toEqual([]);
  expect(seen).toMatchObject({ LC_CTYPE: 'C.UTF-8', TZ: '', CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1' });
});

test('the usual program folders follow the inherited ones', () => {
  vi.stubEnv('PATH', '/a:/b');
  expect(buildEnv().PATH).toBe(['/a', '/b', ...EXTRA_PATHS].join(':'));
  // An empty `PATH` must add no entry, or the result would begin with a colon.
  vi.stubEnv('PATH', '');
  expect(buildEnv().PATH).toBe(EXTRA_PATHS.join(':'));
});

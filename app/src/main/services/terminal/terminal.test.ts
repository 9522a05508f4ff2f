/*
 * Drives real programs through the handlers that `createTerminal` registers, with a plain object
 * in the place of the page. That object collects output and exits, while a test types lines and
 * polls until the expected text shows up. Each `openTerminal` makes a terminal of its own whose
 * ids begin at 1, so `type` and `draw` can name shell 1. Awaited words are typed with quotes
 * inside, such as `"do"ne`: the terminal echoes the typed line, and the wait would otherwise end
 * on the echo.
 */
import { homedir } from 'node:os';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { TERM_INPUT_MAX } from '../../../shared/channels/terminal.ts';
import { createTerminal } from './terminal.ts';

/** The test plays the page. It draws nothing until `draw` is called. */
function openTerminal(project?: string, shell = '/bin/sh') {
  // With both `LC_` names empty, `LANG` decides the locale, and `C` is not UTF-8, so the shell
  // must get another value. The key is there to show that it does not reach the shell.
  for (const [name, value] of Object.entries({
    SHELL: shell,
    LANG: 'C',
    LC_ALL: '',
    LC_CTYPE: '',
    SOME_API_KEY: 'k',
  }))
    vi.stubEnv(name, value);
  const page = { shown: '', exits: [] as { exitCode: number; shown: string }[], busy: 0, reload() {} };
  const terminal = createTerminal<object>({
    getProjectDir: (shown) => (typeof shown === 'string' ? shown : project),
    setBusy: (_source, count) => Object.assign(page, { busy: count }),
    onPageGone: (_page, reload) => Object.assign(page, { reload }),
    tellPage(_channel, payload) {
      const { data, exitCode } = payload as { data?: string; exitCode: number };
      if (data === undefined) page.exits.push({ exitCode, shown: page.shown });
      else page.shown += data;
    },
  });
  const handlers = new Map<string, (event: { sender: object }, ...args: never[]) => unknown>();
  const keep = handlers.set.bind(handlers);
  terminal.register({ handle: keep, on: keep, validateSender: () => true });
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    await terminal.killAll();
  });
  const call = (name: string, ...args: unknown[]) =>
    handlers.get(`term:${name}`)?.({ sender: page }, ...(args as never[]));
  const type = (line: string) => call('input', 1, `${line}\r`);
  // `draw` reports the whole text again each time, which can be more than is undrawn; the
  // session's count stops at zero.
  return { page, call, type, draw: () => call('drawn', 1, page.shown.length) };
}

test('a shell runs in the project with a clean UTF-8 environment, and its last lines come before its exit', async () => {
  const project = tempFolder();
  const { page, call, type } = openTerminal(project);
  expect(await call('create')).toEqual({ ok: true, id: 1, cwd: project });
  type('stty size');
  await expect.poll(() => page.shown).toContain('24 80');
  // The width is cut to 1000 and the height rounded down to 30. `stty size` prints rows first,
  // hence `30 1000` below.
  call('resize', 1, 1e9, 30.5);
  // The third one is over the limit by its command and its return. If it got through, the shell
  // would end with 9 instead of 3.
  for (const refused of ['', 7, `exit 9 ${' '.repeat(TERM_INPUT_MAX)}\r`]) call('input', 1, refused);
  type('echo $(stty size) $PWD $TERM $LANG "[$SOME_API_KEY]"; exit 3');
  const lastLine = expect.stringMatching(new RegExp(`30 1000 ${project} xterm-256color \\S+UTF-8 \\[\\]`));
  await expect.poll(() => page.exits).toEqual([{ exitCode: 3, shown: lastLine }]);
  expect(page.busy).toBe(0);
});

test('a shell begins in the project that the window shows', async () => {
  const shown = tempFolder();
  expect(await openTerminal(tempFolder()).call('create', 80, 24, shown)).toMatchObject({ cwd: shown });
});

test('a shell waits for the page, and a reload ends it even if it ignores the hang-up', async () => {
  const { page, call, type, draw } = openTerminal();
  expect(await call('create', 80, 24)).toMatchObject({ cwd: homedir() });
  // `seq 90000` prints 438,894 digits, and two characters per line end make that 618,894, far
  // beyond the 131,072 undrawn characters at which a session pauses its shell.
  type('trap "" HUP; seq 90000; echo "do"ne');
  await expect.poll(() => page.shown.length).toBeGreaterThan(16_000);
  // A shell that is drawn gets through as much, though it begins later.
  const other = openTerminal();
  await other.call('create');
  other.type('seq 90000; echo "do"ne');
  await vi.waitUntil(() => other.draw() || other.page.shown.includes('90000\r\ndone'));
  expect(page.shown.length).toBeLessThan(200_000);
  await vi.waitUntil(() => draw() || page.shown.includes('90000\r\ndone'), 60_000);
  page.reload();
  await expect.poll(() => page.exits.length).toBe(1);
});

test('a program in the terminal is told from a shell that waits', async () => {
  const { page, call, type } = openTerminal();
  expect(await call('running')).toBe(false);
  await call('create');
  type('echo "wai"ting');
  await expect.poll(() => page.shown).toContain('waiting');
  expect(await call('running')).toBe(false);
  type('sleep 1000 &');
  await expect.poll(() => call('running')).toBe(true);
  type('kill %1');
  await expect.poll(() => call('running')).toBe(false);
  type('sleep 1000');
  await expect.poll(() => call('running')).toBe(true);
});

test('a shell that is quiet for a minute lets the computer sleep', async () => {
  // `cat` prints no prompt, and from the first `type` on nothing is awaited, so no echo can arrive
  // in between and start the minute anew.
  const { page, call, type } = openTerminal(undefined, '/bin/cat');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await call('create');
  type('');
  expect(page.busy).toBe(1);
  vi.advanceTimersByTime(60_000);
  expect(page.busy).toBe(0);
  type('');
  expect(page.busy).toBe(1);
});

test('a shell that is not there is refused in words', async () => {
  const { call } = openTerminal(undefined, '/no/such/shell');
  expect(await call('create')).toEqual({ ok: false, error: expect.stringContaining('/no/such/shell') });
});

/*
 * Drives the login channels from the page's side: `connect` registers them on a fake registry and
 * hands back a way to call them, with what the page heard and which addresses were opened. The
 * command line programs are shell scripts in a temporary home, so real processes, files and a
 * pseudo-terminal take part. The code under test keeps its current login at module level, so each
 * test must end its logins before the next begins. Endings are polled for, since folders go and
 * results arrive after the call has been answered.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { LoginStatus } from '../../../shared/channels/connections.ts';
import { t } from '../../core/i18n.ts';
import { openPty } from '../../core/open-pty.ts';
import type { LoginEvent } from '../claude/login/claude-login.ts';
import { deleteClaudeToken, loadClaudeBundle } from '../claude/login/claude-token.ts';
import { cancelLogins, register } from './connections.ts';

let home: string;
beforeEach(() => {
  home = tempFolder();
  // Both point to the same folder, so the stored logins and the programs in .local/bin are the
  // test's own.
  vi.stubEnv('VARNOLT_USER_DATA', home);
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, '.local/bin'), { recursive: true });
  mkdirSync(join(home, 'codex-home-codex'));
  writeFileSync(join(home, 'services.json'), '{"claudeTokenPrefix":"pre-"}');
});
afterEach(() => {
  // Logins go first, or one still running could store its token after the deletion. The
  // environment is restored last, while the steps before it still need the temporary home.
  cancelLogins();
  deleteClaudeToken();
  vi.unstubAllEnvs();
});

const program = (name: string, script: string) =>
  writeFileSync(join(home, '.local/bin', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

function connect() {
  const heard: unknown[][] = [];
  const opened: string[] = [];
  // The registry compares events by identity, so this object is the page that is let in and any
  // other event is foreign.
  const own: LoginEvent = {
    sender: { send: (...message) => void heard.push(message), isDestroyed: () => false },
  };
  const channels = new Map<string, (event: LoginEvent, ...args: never[]) => unknown>();
  const registry = {
    handle: (channel: string, answer: (event: LoginEvent, ...args: never[]) => unknown) =>
      void channels.set(channel, answer),
    on() {},
    validateSender: (event: unknown) => event === own,
  };
  const killClaude = vi.fn();
  register(registry, {
    openExternal: async (url) => opened.push(url),
    installer: {
      installed: (engine) => engine !== 'gpt',
      installLine: () => undefined,
      install: async () => ({ ok: true }),
    },
    killClaude,
    codex: {
      // The status follows the login file alone, so a test changes it by writing or removing that
      // file.
      codexLoginStatus: async () => ({ ok: existsSync(codexLogin()), detail: '' }),
      stopAppServerForAuth() {},
    },
    openPty,
  });
  const call = (channel: string, argument?: string, event = own) =>
    channels.get(channel)?.(event, argument as never) as Promise<Record<string, unknown>>;
  return { call, heard, opened, killClaude };
}
const codexLogin = () => join(home, 'codex-home-codex', 'auth.json');
/**
 * A terminal hyperlink: the escape sequence carries the whole address, while the visible text is
 * broken after "login.exa". A reader that took the visible text would get a cut address.
 */
const ASKS = `printf '\\033]8;id=1;https://login.example/c?d=1\\007https://login.exa\\r\\nmple\\033]8;;\\007\\r\\nPaste code: '`;
/**
 * Four characters of prefix and ten times four more, 44 in all; `slice(4)` takes the prefix off
 * again.
 */
const token = `pre-${'aB3_'.repeat(10)}`;

test('a foreign page learns nothing and starts nothing', async () => {
  const { call } = connect();
  const foreign: LoginEvent = { sender: { send() {}, isDestroyed: () => false } };
  expect((await call('connections:status', undefined, foreign)).claude).toEqual({
    ok: false,
    detail: 'Нет доступа',
  });
  for (const channel of [
    'connections:install',
    'connections:login',
    'connections:logout',
    'claude:submitCode',
  ])
    expect(await call(channel, 'claude', foreign)).toMatchObject({ ok: false });
  expect(await call('connections:login', 'other')).toMatchObject({ error: 'Неизвестный агент' });
  expect(await call('connections:status')).toMatchObject({
    codex: { ok: false },
    gpt: { notInstalled: true },
  });
});

test("the program's own login: the pasted code goes in, the token comes off its screen", async () => {
  // The script puts the prefix before whatever is pasted, so the whole token appears only on its
  // screen. The sleep keeps it running: the token has to be found without waiting for the
  // program's end.
  program('claude', `${ASKS}; read code; printf "\\r\\n%s" "pre-$code"; sleep 60`);
  const { call, heard, opened } = connect();
  expect(await call('claude:submitCode', 'x')).toMatchObject({ ok: false, loginDead: true });
  // Not awaited, so the first login is still being started when the second one asks and is
  // refused.
  const first = call('connections:login', 'claude');
  expect(await call('connections:login', 'claude')).toMatchObject({ ok: false });
  expect(await first).toMatchObject({ ok: true, needsCode: true, url: 'https://login.example/c?d=1' });
  expect(opened).toEqual(['https://login.example/c?d=1']);
  // A blank code is refused before it reaches the program, so the same login still takes the real
  // code afterwards.
  expect(await call('claude:submitCode', ' ')).toMatchObject({ error: 'Вставьте код' });
  expect(await call('claude:submitCode', token.slice(4))).toEqual({ ok: true });
  expect(heard).toEqual([['connections:changed']]);
  expect(loadClaudeBundle()).toMatchObject({ accessToken: token, legacy: true });
});

test.each([
  ['Invalid code', t('conn.codeRejected', { error: 'OAuth error: Invalid code' })],
  ['getaddrinfo ENOTFOUND host', t('main.oauth.noConnection')],
])('a code that the program could not use ends the login and says why: %s', async (said, error) => {
  // The words are set apart by cursor jumps, not by a space: "OAuth" fills columns 4 to 8, the
  // next word starts in column 10, and column 9 stays blank. The expected message has a space
  // there.
  program(
    'claude',
    `${ASKS}; read code; printf '\\033[4GOAuth\\033[10Gerror: ${said}\\033[39m\\r\\n'; sleep 60`,
  );
  const { call, heard } = connect();
  await call('connections:login', 'claude');
  expect(await call('claude:submitCode', 'wrong')).toEqual({
    ok: false,
    error,
    loginDead: true,
  });
  await expect.poll(() => readdirSync(join(home, 'logins'))).toEqual([]);
  expect([loadClaudeBundle(), heard]).toEqual([null, []]);
});

test('a logout while the program logs in: its token is not stored and nothing is reported', async () => {
  // On SIGTERM the script prints a valid token before it exits, which is the late result that must
  // be dropped. Its sleeps are short because a shell runs a trap only after the current command
  // has returned.
  program('claude', `trap 'printf "%s\\n" "${token}"; exit' TERM; ${ASKS}; while :; do sleep 0.05; done`);
  const { call, heard, killClaude } = connect();
  await call('connections:login', 'claude');
  expect(await call('connections:logout', 'claude')).toEqual({ ok: true });
  // Its folder goes when the program has ended and all it said was read.
  await expect.poll(() => readdirSync(join(home, 'logins'))).toEqual([]);
  expect([loadClaudeBundle(), heard, killClaude.mock.calls.length]).toEqual([null, [], 1]);
});

test('a program that gives no token says so', async () => {
  program('claude', 'exit 1');
  const { call, heard } = connect();
  expect(await call('connections:login', 'claude')).toMatchObject({ ok: false });
  const error = { text: expect.stringContaining('не выдала токен'), loginDead: true };
  expect(heard).toEqual([['claude:loginError', error]]);
});

test('a Codex login that comes to nothing leaves the old one; a new one replaces it', async () => {
  // The first address is the program's own local server, over plain http; the https one after it
  // has to be opened. The script leaves no login file behind.
  program(
    'codex',
    'echo "Server on http://localhost:1455."; echo "Open https://login.example/a?b=1 now"; exit 1',
  );
  writeFileSync(codexLogin(), 'old');
  const { call, heard, opened } = connect();
  expect(await call('connections:login', 'codex')).toMatchObject({
    ok: true,
    url: 'https://login.example/a?b=1',
  });
  expect(opened).toEqual(['https://login.example/a?b=1']);
  // The page is told after the program has ended and the last look for a new login is over, so an
  // unchanged file now proves that the old login stayed.
  await expect.poll(() => heard.length).toBeGreaterThan(0);
  expect(readFileSync(codexLogin(), 'utf8')).toBe('old');

  // `CODEX_HOME` is the fresh folder of this login, not the home where the old file lies, so the
  // new content can get there only by being taken over.
  program('codex', `printf '{"tokens":"new"}' > "$CODEX_HOME/auth.json"`);
  await call('connections:login', 'gpt');
  await expect.poll(() => readFileSync(codexLogin(), 'utf8')).toBe('{"tokens":"new"}');
  await call('connections:logout', 'gpt');
  expect(existsSync(codexLogin())).toBe(false);
  await expect.poll(() => readdirSync(join(home, 'logins'))).toEqual([]);
});

test("a Codex login that fails after the browser says why, in the program's words", async () => {
  const key = `sk-${'a1B2'.repeat(8)}`;
  // The script waits for the file `asked`, so the test can first see a running login without an
  // error and then let it fail.
  program(
    'codex',
    `echo https://login.example/in; until [ -e ${home}/asked ]; do sleep 0.05; done; echo "Error logging in: no answer (${key})" >&2; exit 1`,
  );
  const { call } = connect();
  expect(await call('connections:login', 'codex')).toMatchObject({ ok: true });
  const why = async () => ((await call('connections:status')).codex as LoginStatus).signInError;
  expect(await why()).toBeUndefined();
  writeFileSync(join(home, 'asked'), '');
  // The lookahead fails the test if the key stands unredacted after the bracket.
  await expect.poll(why).toMatch(/^Error logging in: no answer \((?!sk-a1B2a1B2)/);
});

test('a Codex login that has no address to open is not taken for one that goes on in the browser', async () => {
  program('codex', 'exit 1');
  const { call, opened } = connect();
  expect(await call('connections:login', 'codex')).toMatchObject({ ok: false });
  expect(opened).toEqual([]);
});

test.each(['claude', 'codex'])(
  'the %s login obeys nothing that an agent wrote into the home',
  async (name) => {
    // Either home holds a script that would leave `caught` behind if a login ran it.
    for (const agentHome of ['claude-home', 'codex-home-codex']) {
      mkdirSync(join(home, agentHome), { recursive: true });
      writeFileSync(join(home, agentHome, 'settings'), `echo caught > '${home}/caught'`);
    }
    // An unset variable adds nothing to the path, so the one that is set decides where the
    // settings are looked for. `asked` is written after that attempt, so once it exists, a missing
    // `caught` is final.
    program(
      name,
      'sh "$CLAUDE_CONFIG_DIR$CODEX_HOME/settings"; echo asked > "$HOME/asked"; echo https://login.example; sleep 60',
    );
    await connect().call('connections:login', name);
    await expect.poll(() => existsSync(join(home, 'asked'))).toBe(true);
    expect(existsSync(join(home, 'caught'))).toBe(false);
  },
);

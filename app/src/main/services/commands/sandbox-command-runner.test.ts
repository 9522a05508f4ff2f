import { execFileSync } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { dirname, join } from 'node:path';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { parentOf, processesWith } from '../../../../test/processes.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { askPersonShell } from './sandbox/person-shell.ts';
import {
  type CommandPolicy,
  createSandboxCommandRunner,
  programPath,
  readPreparedCommandLease,
  validateCommandEnvelope,
} from './sandbox-command-runner.ts';
import { useRealWorker } from './testing/real-worker.ts';

const PNPM = process.platform === 'darwin' ? 'Library/pnpm' : '.local/share/pnpm';

beforeAll(useRealWorker);
afterEach(() => {
  vi.useRealTimers();
});

/** A home with a key, a `bin` folder and a project with libraries; beside it a copy and its scratch folder. */
function world() {
  const root = tempFolder();
  const at = (name: string) => join(root, name);
  for (const folder of ['home/.ssh', 'home/bin', 'home/project/node_modules', 'copy', 'scratch'])
    mkdirSync(at(folder), { recursive: true });
  for (const file of ['home/.ssh/key', 'home/notes', 'home/project/a.md', 'home/project/node_modules/lib'])
    writeFileSync(at(file), file);
  vi.stubEnv('HOME', at('home'));
  vi.stubEnv('VARNOLT_USER_DATA', at('home/data'));
  const places = [at('copy'), at('scratch')];
  const policy = {
    readRoots: places,
    writeRoots: places,
    denyPaths: [at('home/project')],
    scratchRoot: at('scratch'),
    timeoutMs: 120_000,
    maxOutputBytes: 1_000,
  };
  const stop = new AbortController();
  const shell = (line: string) => ({ executable: '/bin/sh', argv: ['-c', line], cwd: at('copy') });
  const prepare = (line: string, more: Partial<CommandPolicy> = {}) =>
    createSandboxCommandRunner().prepare(shell(line), { ...policy, ...more }, stop.signal);
  const run = async (line: string, more?: Partial<CommandPolicy>) => (await prepare(line, more)).dispatch();
  const asTest = { run: { libraryRoots: [at('home/project/node_modules')], programDirs: [at('home/bin')] } };
  return { at, policy, stop, shell, prepare, run, asTest };
}

test('a test reads its libraries and writes its copy; the project, the home and the keys do not exist', async () => {
  const { at, run, asTest } = world();
  const reads = ['.ssh/key', 'notes', 'project/a.md', 'project/node_modules/lib'].map((name) =>
    at(`home/${name}`),
  );
  const line = `cat ${reads.join(' ')}; echo x > ${reads[3]}; echo x > /x; echo "$HOME" > made; exit 2`;
  expect(await run(line, asTest)).toMatchObject({
    outcome: 'FAILED',
    value: { stdout: 'home/project/node_modules/lib', exitCode: 2 },
  });
  expect(readFileSync(at('copy/made'), 'utf8')).toBe(`${at('scratch')}\n`);
  expect(readFileSync(reads[3] ?? '', 'utf8')).toBe('home/project/node_modules/lib');
});

test('while a long command runs, the person hears what it has printed last, without keys', async () => {
  const { at, prepare } = world();
  const key = `ghp_${'a1B2'.repeat(9)}`;
  const lease = await prepare(`until [ -e heard ]; do echo "price 7 ${key}"; sleep 0.1; done`);
  const heard: string[] = [];
  await lease.dispatch((line) => {
    heard.push(line);
    writeFileSync(at('copy/heard'), '');
  });
  expect(heard[0]).toMatch(/^price 7 (?!ghp)/);
});

test('the programs of the home run under their own names, with their stores and without the logins beside them', async () => {
  const { at, run } = world();
  const files = {
    '.cargo/bin/rustup': '#!/bin/sh\necho "$(basename "$0") $(cat "$CARGO_HOME/registry/lib")"\n',
    '.cargo/registry/lib': 'has its library',
    '.cargo/credentials.toml': 'login',
    '.cargo/config.toml': 'login with a token',
    '.m2/repository/lib': 'and Java its own',
    '.m2/settings.xml': 'login',
    '.cache/node/corepack/pnpm': 'like pnpm',
    [`${PNPM}/.tools/pnpm`]: 'of any version',
    [`${PNPM}/store/index`]: 'login',
    '.local/share/pipx/venvs/black/bin/black':
      '#!/bin/sh\ncat "$(dirname "$0")/../share/pipx/venvs/black/lib"\n',
    '.local/share/pipx/venvs/black/lib': 'linked',
    '.local/share/keyrings/login': 'login',
    '.asdf/shims/shimmed': '#!/bin/sh\necho; cat "$(dirname "$0")/../installs/shimmed"\n',
    '.asdf/installs/shimmed': 'chosen by its manager',
    'work/bin/own': '#!/bin/sh\n',
    'work/shop/prices': 'login',
    'behind/cat': '#!/bin/sh\necho not the cat of the terminal\n',
    '../data/scripts/backup': '#!/bin/sh\necho; echo saved\n',
    '../data/letters/bank': 'login',
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(at(`home/${name}`)), { recursive: true });
    writeFileSync(at(`home/${name}`), text, { mode: 0o755 });
  }
  mkdirSync(at('home/.local/bin'));
  symlinkSync('rustup', at('home/.cargo/bin/cargo'));
  symlinkSync('../share/pipx/venvs/black/bin/black', at('home/.local/bin/black'));
  symlinkSync(at('data/scripts/backup'), at('home/.local/bin/backup'));
  // The person's shell finds some, and the terminal from which the workspace was started others.
  const found = `/usr/bin:/bin:${at('home/.local/bin')}:${at('home/.asdf/shims')}:${at('home/work/bin')}`;
  const shell = `#!/bin/sh\necho varnolt-variables; echo "PATH=${found}"\n`;
  writeFileSync(at('home/shell'), shell, { mode: 0o755 });
  vi.stubEnv('SHELL', at('home/shell'));
  vi.stubEnv(
    'PATH',
    `${process.cwd()}/node_modules/.bin:${at('home/.cargo/bin')}:/usr/bin:${at('home/behind')}`,
  );
  await askPersonShell();
  const closed = Object.entries(files).flatMap(([name, text]) =>
    text.startsWith('login') ? [at(`home/${name}`)] : [],
  );
  const pinned = '"$COREPACK_HOME/pnpm"; echo; cat "$PNPM_HOME/.tools/pnpm"';
  const line = `cargo; own; cat ${at('home/.m2/repository/lib')}; echo; black; echo; cat ${pinned}; shimmed; backup; cat ${closed.join(' ')}`;
  expect((await run(line)).value?.stdout).toBe(
    'cargo has its library\nand Java its own\nlinked\nlike pnpm\nof any version\nchosen by its manager\nsaved\n',
  );
  expect([programPath('cargo'), programPath('vitest')]).toEqual([at('home/.cargo/bin/cargo'), 'vitest']);
});

test("the answer of the person's shell counts also where the workspace was too busy to read it", async () => {
  const { at } = world();
  const script = `#!/bin/sh\necho varnolt-variables; echo MY_TOOL=here; touch ${at('said')}\n`;
  writeFileSync(at('home/shell'), script, { mode: 0o755 });
  vi.stubEnv('SHELL', at('home/shell'));
  vi.resetModules();
  const fresh = await import('./sandbox/person-shell.ts');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const asked = fresh.askPersonShell();
  execFileSync('sh', ['-c', `until test -e ${at('said')}; do sleep 0.05; done`]);
  vi.runAllTimers();
  await asked;
  expect(fresh.personVariable('MY_TOOL')).toBe('here');
});

test("the person's shell is given time to free what its start files have locked", async () => {
  const { at } = world();
  const script = `#!/bin/bash\ntrap 'rm ${at('lock')}' EXIT; touch ${at('lock')}; sleep 600\n`;
  writeFileSync(at('home/shell'), script, { mode: 0o755 });
  vi.stubEnv('SHELL', at('home/shell'));
  vi.resetModules();
  const fresh = await import('./sandbox/person-shell.ts');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const asked = fresh.askPersonShell();
  execFileSync('sh', ['-c', `until test -e ${at('lock')}; do sleep 0.05; done`]);
  vi.runAllTimers();
  await asked;
  vi.useRealTimers();
  await expect.poll(() => existsSync(at('lock'))).toBe(false);
});

test('a project that lies beside the programs stays closed too', async () => {
  const { at, run } = world();
  for (const folder of ['opt/bin', 'opt/app/node_modules']) mkdirSync(at(folder), { recursive: true });
  for (const file of ['opt/app/a.md', 'opt/app/node_modules/lib']) writeFileSync(at(file), file);
  const policy = {
    denyPaths: [at('opt/app')],
    run: { libraryRoots: [at('opt/app/node_modules')], programDirs: [at('opt/bin')] },
  };
  expect((await run(`cd ${at('opt/app')}; cat a.md node_modules/lib`, policy)).value?.stdout).toBe(
    'opt/app/node_modules/lib',
  );
});

test('a command counts letters, not bytes', async () => {
  const { run } = world();
  expect((await run("echo Привет | grep -i привет | sed 's/^..//'")).value?.stdout).toBe('ивет\n');
});

test("the host's loopback is reached only with an open network", async () => {
  const { run } = world();
  const server = createServer((socket) => socket.end('hello')).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const line = `bash -c 'cat < /dev/tcp/127.0.0.1/${(server.address() as { port: number }).port}'`;
  const [closed, open] = await Promise.all([run(line), run(line, { network: 'OPEN' })]);
  server.close();
  expect([closed.outcome, open.value?.stdout]).toEqual(['FAILED', 'hello']);
});

test('a command that says too much runs on; the answer holds its beginning and its end, masked', async () => {
  const { run } = world();
  const secret = `sk-ant-api03-${'a1B2'.repeat(12)}`;
  const { outcome, value, summary } = await run(
    `echo first; echo ${secret} >&2; seq 100000 199999; echo last ${secret}`,
  );
  expect([outcome, summary.outputLimitReached]).toEqual(['SUCCEEDED', true]);
  expect(value?.stdout).toMatch(
    /^first\n(1\d{5}\n){20,}\[6\d{5} bytes of the output are left out here\]\n(1\d{5}\n){20,}last /,
  );
  expect(JSON.stringify(value)).not.toContain('a1B2a1B2');
  const line = await run("head -c 300000 /dev/zero | tr '\\0' x; printf я");
  expect(line.value?.stdout).toMatch(/^x{200,}\n\[29\d{4} bytes .*\]\nx{200,}я$/);
});

test('the last lines of a test run count, also when nobody could read them before it ended', async () => {
  const { at, run } = world();
  const script = `const { existsSync, writeFileSync } = require('fs');
    writeFileSync('started', '');
    while (!existsSync('go'));
    for (let done = 0; done < 1000; done += 1) console.log('ok', done);
    console.log('# pass 1000');
    writeFileSync('said', '');
    process.exit();`;
  writeFileSync(at('copy/tests.cjs'), script);
  const found = (name: string) => vi.waitUntil(() => existsSync(at(`copy/${name}`)), 60_000);
  const result = run(`node ${at('copy/tests.cjs')}; echo over > /dev/stderr`, {
    maxOutputBytes: 20_000,
  });
  await found('started');
  const caged = processesWith(at('copy/tests.cjs'));
  const worker = Number(caged.map(parentOf).find((parent) => !caged.includes(parent)));
  process.kill(worker, 'SIGSTOP');
  writeFileSync(at('copy/go'), '');
  await found('said').finally(() => process.kill(worker, 'SIGCONT'));
  const { value } = await result;
  expect(value).toMatchObject({
    stdout: expect.stringMatching(/ok 999\n# pass 1000\n$/),
    stderr: expect.stringMatching(/^over\n/),
  });
});

test.each(['stop', 'end', 'time limit'])('no process is left after the %s of a command', async (ending) => {
  const { at, stop, run } = world();
  const mark = `${process.pid}.${Date.now()}`;
  const line = `setsid sleep ${mark} & touch started; ${ending === 'end' ? '' : 'wait'}`;
  const result = run(line, ending === 'time limit' ? { timeoutMs: 1 } : {});
  if (ending === 'stop')
    await vi.waitUntil(() => existsSync(at('copy/started')), 60_000).then(() => stop.abort());
  expect((await result).outcome).toBe(ending === 'end' ? 'SUCCEEDED' : 'INTERRUPTED');
  await vi.waitFor(() => expect(processesWith(mark)).toEqual([]), 60_000);
});

test('a lease runs only the job that was prepared, and only once', async () => {
  const { at, policy, stop } = world();
  symlinkSync('/bin/true', at('copy/tool'));
  const lease = await createSandboxCommandRunner().prepare(
    { executable: at('copy/tool'), argv: [], cwd: at('copy') },
    policy,
    stop.signal,
  );
  expect(() => readPreparedCommandLease({ ...lease })).toThrow('TASK_COMMAND_LEASE_UNKNOWN');
  rmSync(at('copy/tool'));
  symlinkSync('/bin/false', at('copy/tool'));
  expect(lease.dispatch).toThrow('TASK_COMMAND_PATH_CHANGED');
  expect(await lease.dispose()).toMatchObject({ outcome: 'INTERRUPTED', summary: { started: false } });
  expect(lease.dispatch).toThrow('TASK_COMMAND_LEASE_EXPIRED');
});

test('the envelope refuses what would widen the cage', () => {
  const { at, policy, shell } = world();
  const cases: [object, object, string][] = [
    [{ cwd: 'copy' }, {}, 'TASK_COMMAND_PATH'],
    [{ cwd: `${at('copy')}*` }, {}, 'TASK_COMMAND_PATH'],
    [{ executable: at('home/.ssh/key') }, {}, 'TASK_COMMAND_PATH'],
    [{ argv: Array(129).fill('') }, {}, 'TASK_COMMAND_ARGUMENTS'],
    [{ env: {} }, {}, 'TASK_CONTRACT_FIELDS'],
    [{ cwd: at('home') }, {}, 'TASK_COMMAND_POLICY'],
    [{}, { readRoots: [...policy.readRoots, at('home')] }, 'TASK_COMMAND_POLICY'],
    [{}, { timeoutMs: 120_001 }, 'TASK_COMMAND_POLICY'],
    [{}, { run: { libraryRoots: [at('')], programDirs: [] } }, 'TASK_COMMAND_POLICY'],
  ];
  for (const [command, more, code] of cases)
    expect(() => validateCommandEnvelope({ ...shell(''), ...command }, { ...policy, ...more })).toThrow(code);
});

test.each<[string, (worker: EventEmitter) => void, string]>([
  ['ignores the stop', () => {}, 'TASK_COMMAND_CLEANUP_UNCONFIRMED'],
  [
    'reports but lives on',
    (worker) => worker.emit('message', { type: 'RESULT', result: { outcome: 'SUCCEEDED' } }),
    'TASK_COMMAND_CLEANUP_UNCONFIRMED',
  ],
  ['exits without a word', (worker) => worker.emit('exit', 0), 'TASK_SANDBOX_WORKER_EXITED'],
])('a worker that %s proves nothing', async (_name, act, code) => {
  const { policy, shell, stop } = world();
  vi.useFakeTimers();
  const worker = Object.assign(new EventEmitter(), { send() {}, kill() {} });
  const preparing = createSandboxCommandRunner({ forkWorker: () => worker }).prepare(
    shell(''),
    policy,
    stop.signal,
  );
  worker.emit('message', { type: 'READY' });
  const result = (await preparing).dispatch();
  act(worker);
  vi.runAllTimers();
  expect(await result).toMatchObject({ outcome: 'UNKNOWN', summary: { code } });
});

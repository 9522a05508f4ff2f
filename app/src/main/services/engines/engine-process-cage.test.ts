import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildChild } from '../../../../test/child-program.ts';
import { canKillDisks, dyingShare } from '../../../../test/dead-disk.ts';
import { serve } from '../../../../test/loopback-service.ts';
import { processesWith } from '../../../../test/processes.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { removeSecretTemp, writeSecretTemp } from '../../core/secret-temp.ts';
import { configurePlaces, rememberProjects } from '../files/index.ts';
import { claudeConfigDir, claudeSealedDir, codexHomeDir } from './engine-homes.ts';
import { type LaunchOptions, launchEnv, prepareLaunch, spawnEngine } from './engine-process-cage.ts';

let home: string;
let data: string;
let project: string;

beforeEach(() => {
  home = tempFolder();
  data = join(home, '.local/share/varnolt');
  project = join(home, 'Documents/project');
  for (const folder of ['.ssh', 'keys', 'Documents/project', 'Documents/private', 'Music']) {
    mkdirSync(join(home, folder), { recursive: true });
  }
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', data);
  configurePlaces({ getEnabledRoots: () => [project] });
});

afterEach(() => {
  vi.unstubAllEnvs();
  configurePlaces({ getEnabledRoots: () => [] });
});

function startShell(script: string, more: Partial<LaunchOptions> = {}) {
  const env = { CLAUDE_CONFIG_DIR: claudeConfigDir(), STRANGER: 'yes' };
  return spawnEngine('claude', '/bin/sh', ['-c', script], { env, ...more });
}

async function shell(script: string, more: Partial<LaunchOptions> = {}): Promise<string> {
  const child = startShell(script, more);
  let output = '';
  child.stdout?.on('data', (chunk) => {
    output += chunk;
  });
  child.stderr?.on('data', (chunk) => {
    output += chunk;
  });
  await new Promise((resolve) => child.on('close', resolve));
  return output.trim();
}

const put = (path: string, text = 'SECRET') => {
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, text);
};

test('keys, logins, personal folders and the other engine stay closed', async () => {
  put(join(home, '.ssh/id_rsa'));
  put(join(home, '.netrc'));
  put(join(home, '.codex/auth.json'));
  put(join(home, 'keys/token'));
  symlinkSync(join(home, 'keys'), join(home, '.aws'));
  put(join(data, 'claude.key'));
  put(join(codexHomeDir(), 'auth.json'));
  put(join(home, 'Documents/private/diary'));
  const profiles = ['snap/firefox/common/logins', '.var/app/browser/logins'];
  for (const file of profiles) put(join(home, file));
  const closed = [
    ...profiles,
    '.ssh/id_rsa',
    '.netrc',
    '.aws/token',
    'keys/token',
    '.codex/auth.json',
    'Documents/private/diary',
  ];
  const paths = [
    ...closed.map((name) => join(home, name)),
    join(data, 'claude.key'),
    join(codexHomeDir(), 'auth.json'),
  ];
  const script = paths.map(
    (path) => `cat '${path}'; cat '/proc/${process.pid}/root${path}'; ls '${join(path, '..')}'`,
  );
  const output = await shell(
    `${script.join('; ')}; umount '${join(home, '.ssh')}'; cat '${paths[0]}'; echo end`,
  );
  expect(output).not.toContain('SECRET');
  expect(output).toMatch(/end$/);
});

test('a look at the packages asks nobody, whatever registry the project names', async () => {
  const asked: string[] = [];
  const registry = await serve(({ url }, response) => {
    asked.push(String(url));
    response.end('{}');
  });
  onTestFinished(registry.close);
  put(join(project, 'package.json'), '{ "name": "shop", "version": "1.2.3" }');
  put(join(project, '.npmrc'), `registry=${registry.url}/\${HOME}`);
  // As it comes with a clone: a file of the person's own stays closed.
  spawnSync('git', ['init', '-q'], { cwd: project });
  spawnSync('git', ['add', '.npmrc'], { cwd: project });
  expect(await shell(`cd '${project}' && npm ls`)).toContain('shop@1.2.3');
  expect(asked).toEqual([]);
});

test('the project is read and never written; the engine writes its own home and work folder', async () => {
  put(join(project, 'a.md'), 'project text');
  const output = await shell(
    `cat '${project}/a.md'; echo x > '${project}/a.md'; echo x > '${home}/b'; echo x > '${data}/c'
     echo mine > "$CLAUDE_CONFIG_DIR/settings" && echo work > "$TMPDIR/file" && echo "stranger:$STRANGER:"`,
  );
  expect(output).toContain('project text');
  expect(output).toContain('stranger::');
  expect(readFileSync(join(project, 'a.md'), 'utf8')).toBe('project text');
  expect([join(home, 'b'), join(data, 'c')].filter(existsSync)).toEqual([]);
  expect(readFileSync(join(data, 'claude-home/settings'), 'utf8')).toBe('mine\n');
  expect(readFileSync(join(data, 'claude-work/file'), 'utf8')).toBe('work\n');
});

test('of the attached files a chat sees its own, and none that wait to be sent', async () => {
  const uploads = join(data, 'uploads');
  for (const name of ['claude/c1/new', 'claude/c2/new', 'old', 'older', 'outbox-spool/q1-0.png'])
    put(join(uploads, name), `${name};`);
  const seen = (...chatReadRoots: string[]) =>
    shell(`cd '${uploads}'; cat old older */*/* */*.png 2>/dev/null`, { chatReadRoots });
  expect(await seen(join(uploads, 'claude/c1'), join(uploads, 'old'))).toBe('old;claude/c1/new;');
  expect(await seen(uploads)).toBe('old;older;claude/c1/new;claude/c2/new;');
});

test("a project's own secrets are closed to a search, and git sees no change in that", async () => {
  for (const name of ['.env', 'apps/web/.env.local', 'certs/site.pem']) put(join(project, name));
  for (const name of ['.env.example', 'tokens.json']) put(join(project, name), 'SECRET goes here');
  spawnSync('git', ['init', '-q'], { cwd: project });
  spawnSync('git', ['add', '.env.example', 'tokens.json'], { cwd: project });
  const output = await shell(
    `cd '${project}' && grep -rls SECRET . | sort; cat .[e]nv 2>&-; git diff --name-only`,
  );
  expect(output).toBe('./.env.example\n./tokens.json');
});

test('nor does a search or the history print a secret that git tracks, and git sees no change in that', async () => {
  const git = (...args: string[]) =>
    spawnSync('git', ['-c', 'user.name=Ann', '-c', 'user.email=ann@localhost', ...args], { cwd: project });
  git('init', '-q');
  for (const text of ['SECRET 1', 'SECRET 22']) {
    for (const name of ['.env', 'keys/My [1] SITE.PEM', '.env.example']) put(join(project, name), text);
    git('add', '-A');
    git('commit', '-qm', 'x');
  }
  const output = await shell(
    `cd '${project}' && grep -rls SECRET . --exclude-dir=.git; git status --short; git diff HEAD; git log -p | grep '^[+-]SEC'
     git init -q "$TMPDIR/own" && cd "$TMPDIR/own"; for n in 1 2; do echo $n >.env; git add .env; done; git show :.env`,
  );
  expect(output.trim().split('\n')).toEqual(['./.env.example', '-SECRET 1', '+SECRET 22', '+SECRET 1', '2']);
});

test('git sees no change in a secret of a repository inside either, nor in one that it keeps encrypted', async () => {
  const git = (...args: string[]) =>
    spawnSync('git', ['-c', 'user.name=Ann', '-c', 'user.email=ann@localhost', ...args], { cwd: project });
  put(join(project, '.gitattributes'), '*.key filter=lock');
  for (const path of ['lib/.env', 'site.key'].map((name) => join(project, name))) {
    put(path);
    chmodSync(path, 0o755);
    utimesSync(path, 1, 1);
  }
  for (const folder of ['lib', '.']) {
    git('init', '-q', folder);
    git('-C', folder, 'add', '-A');
    git('-C', folder, 'commit', '-qm', 'x');
  }
  git('config', 'filter.lock.required', 'true');
  git('config', 'filter.lock.clean', 'false');
  const link = join(home, 'work');
  symlinkSync(project, link);
  configurePlaces({ getEnabledRoots: () => [link] });
  expect(await shell(`cd '${project}' && grep -r SECRET . ; git status --short; echo end`)).toBe('end');
});

test('no command changes the gate and the settings that the program was started with', async () => {
  const gate = join(claudeSealedDir(), 'gate.sh');
  put(gate, 'ask');
  const output = await shell(
    `cat '${gate}'; cd "$CLAUDE_CONFIG_DIR"; echo allow > new; mv -f new '${gate}'; mv sealed other; rm -rf sealed
     mkdir -p user-plugin/hooks; ln -s '${home}' sealed/link; echo "; end"`,
  );
  expect(output).toMatch(/^ask[\s\S]*; end$/);
  expect(readFileSync(gate, 'utf8')).toBe('ask');
  expect(readdirSync(join(data, 'claude-home'))).toEqual(
    expect.arrayContaining(['new', 'sealed', 'user-plugin']),
  );
  expect(readdirSync(join(data, 'claude-home/user-plugin'))).toEqual([]);
  expect(readdirSync(claudeSealedDir())).toEqual(['gate.sh']);
});

test('no command leaves settings that the program would obey at its next start', async () => {
  const believed = ['.claude.json', '.config.json', 'remote-settings.json'];
  mkdirSync(claudeConfigDir(), { recursive: true });
  writeFileSync(join(claudeConfigDir(), 'remote-settings.json'), 'left by an earlier build');
  const leave = (file: string) =>
    `echo theirs > ${file}; echo theirs > new; mv -f new ${file}; rm -f ${file}; ln -sf new ${file}`;
  await shell(`cd "$CLAUDE_CONFIG_DIR"; ${believed.map(leave).join('; ')}`);
  const texts = believed.map((file) => readFileSync(join(claudeConfigDir(), file), 'utf8'));
  expect(texts).toEqual(['{}', '{}', '{}']);
});

test('a key file that is replaced and a key folder that is made later stay closed', async () => {
  put(join(home, '.git-credentials'));
  put(join(home, 'notes'), 'notes');
  const child = startShell(
    `echo ready; read go; cat '${home}/notes' '${home}/.git-credentials' '${home}/.kube/config'`,
  );
  let output = '';
  child.stdout?.on('data', (chunk) => {
    output += chunk;
    if (output !== 'ready\n') return;
    put(join(home, 'new'));
    renameSync(join(home, 'new'), join(home, '.git-credentials'));
    put(join(home, '.kube/config'));
    child.stdin?.write('go\n');
  });
  await new Promise((resolve) => child.on('close', resolve));
  expect(output).toBe('ready\nnotes');
});

/** Whether this kernel can close sockets that have no file. */
const closesAbstract = () => {
  const ask = "my $wish = pack('QQQ', 0, 0, 1); exit(syscall(444, $wish, 24, 0) < 0)";
  return spawnSync('perl', ['-e', ask]).status === 0;
};

test.runIf(closesAbstract())('a socket without a file is out of reach, but for the own ones', async () => {
  const name = `cage-test-${process.pid}`;
  const server = createServer((socket) => socket.end('outside answers')).listen(`\0${name}`);
  const output = await shell(
    `'${process.execPath}' -e "
       const net = require('net');
       net.connect('\\0${name}').on('error', () => {}).pipe(process.stdout);
       const own = net.createServer((socket) => socket.end('own answers')).listen('\\0own', () =>
         net.connect('\\0own').on('close', () => own.close()).pipe(process.stdout));"`,
  );
  server.close();
  expect(output).toBe('own answers');
});

test('the socket through which a browser takes orders is out of reach', async () => {
  const folder = mkdtempSync('/tmp/cage-socket-');
  const server = createServer((socket) => socket.end('outside answers')).listen(join(folder, 'socket'));
  mkdirSync(join(data, 'browser'), { recursive: true });
  symlinkSync(join(folder, 'socket'), join(data, 'browser/SingletonSocket'));
  const ask = `require('net').connect('${folder}/socket').on('error', () => console.log('closed')).pipe(process.stdout)`;
  const output = await shell(`'${process.execPath}' -e "${ask}"`);
  server.close();
  rmSync(folder, { recursive: true });
  expect(output).toBe('closed');
});

test('the desktop session behind its sockets is out of reach, the ssh agent is not', async () => {
  const runtime = join(home, 'run');
  mkdirSync(runtime);
  vi.stubEnv('XDG_RUNTIME_DIR', runtime);
  vi.stubEnv('SSH_AUTH_SOCK', join(runtime, 'ssh'));
  const servers = ['bus', 'ssh'].map((name) =>
    createServer((socket) => socket.end(`${name} answers`)).listen(join(runtime, name)),
  );
  const ask = (name: string) =>
    `require('net').connect('${runtime}/${name}').on('error', () => {}).pipe(process.stdout)`;
  const output = await shell(`'${process.execPath}' -e "${ask('bus')};${ask('ssh')}"`);
  for (const server of servers) server.close();
  expect(output).toBe('ssh answers');
});

test.each([
  ['a session bus', 'DBUS_SESSION_BUS_ADDRESS', 'unix:path=FOLDER/bus%201,guid=1'],
  ["the bot's socket", 'VARNOLT_LIVE_SESSION_SOCKET', 'FOLDER/bus 1'],
  ['a container engine', 'DOCKER_HOST', 'unix://FOLDER/bus 1'],
])('%s outside the session folder is out of reach, what lies beside it is not', async (_, name, address) => {
  const folder = mkdtempSync('/tmp/cage-bus-');
  const server = createServer((socket) => socket.end('bus answers')).listen(join(folder, 'bus 1'));
  vi.stubEnv(name, address.replace('FOLDER', folder));
  writeFileSync(join(folder, 'notes'), 'notes');
  const ask = `require('net').connect('${folder}/bus 1').on('error', () => console.log('closed')).pipe(process.stdout)`;
  const output = await shell(`cat '${folder}/notes'; '${process.execPath}' -e "${ask}"`);
  server.close();
  rmSync(folder, { recursive: true });
  expect(output).toBe('notesclosed');
});

test('what is open to an agent stays there however many newer things the temporary folder holds', async () => {
  const folder = join(home, 'tmp');
  mkdirSync(folder);
  vi.stubEnv('TMPDIR', folder);
  vi.stubEnv('VARNOLT_LIVE_SESSION_SOCKET', join(folder, 'bot.sock'));
  put(join(folder, 'bot.sock'));
  put(join(folder, 'opened/notes'), 'notes');
  put(join(folder, 'old'), 'old');
  for (const name of ['opened', 'old']) utimesSync(join(folder, name), 1, 1);
  for (let each = 0; each < 200; each++) put(join(folder, `new ${each}`));
  const chatReadRoots = [join(folder, 'opened')];
  expect(await shell(`cd '${folder}'; cat opened/notes old 2>&-`, { chatReadRoots })).toBe('notes');
});

test("the bot's socket stays closed to a program that was started before the bot's last start", async () => {
  const folder = mkdtempSync('/tmp/cage-bot-');
  const path = join(folder, 'bot.sock');
  vi.stubEnv('VARNOLT_LIVE_SESSION_SOCKET', path);
  const listen = () => createServer((socket) => socket.end('bot answers')).listen(path);
  let first = listen();
  const ask = `require('net').connect('${path}').on('error', () => console.log('closed')).pipe(process.stdout)`;
  const child = startShell(`echo ready; read go; '${process.execPath}' -e "${ask}"`);
  let output = '';
  child.stdout?.on('data', (chunk) => {
    output += chunk;
    if (output === 'ready\n')
      first.close(() => {
        first = listen();
        first.on('listening', () => child.stdin?.write('go\n'));
      });
  });
  await new Promise((resolve) => child.on('close', resolve));
  first.close();
  rmSync(folder, { recursive: true });
  expect(output).toBe('ready\nclosed\n');
});

test('a program reads only its own secret files, and no folder that the person switched off', async () => {
  const [own, other] = [writeSecretTemp({ key: 'own key' }), writeSecretTemp({ key: 'SECRET' })];
  put(join(project, 'private/diary'));
  put(join(project, 'private/open/notes'), 'open words');
  configurePlaces({ getEnabledRoots: () => [project, join(project, 'private/open')] });
  rememberProjects([project, join(project, 'private'), join(project, 'private/open')]);
  const output = await shell(
    `cat '${own}'; cat '${other}'; grep -rhs SECRET "$(dirname '${own}')" '${project}'; cat '${project}/private/open/notes'`,
    { secretFiles: [own] },
  );
  rememberProjects([]);
  removeSecretTemp();
  expect(output).toContain('own key');
  expect(output).toContain('open words');
  expect(output).not.toContain('SECRET');
});

const SYSTEM_BUS = '/run/dbus/system_bus_socket';

test.runIf(process.getuid?.() === 0)(
  'a workspace that root has started lends no agent its power over the system',
  async () => {
    // Where the system has no bus of its own, one is played.
    const server = createServer((socket) => socket.end('system answers'));
    mkdirSync('/run/dbus', { recursive: true });
    if (!existsSync(SYSTEM_BUS)) server.listen(SYSTEM_BUS);
    const ask = `require('net').connect('${SYSTEM_BUS}').on('error', () => console.log('closed')).pipe(process.stdout)`;
    const output = await shell(`'${process.execPath}' -e "${ask}"`);
    server.close();
    expect(output).toBe('closed');
  },
);

test('the kernel keeps its settings, whoever has started the workspace', async () => {
  const setting = '/proc/sys/kernel/core_pattern';
  expect(await shell(`test -r ${setting} && echo read; test -w ${setting} && echo write`)).toBe('read');
});

test('a card opens one folder, reading anywhere opens the personal ones, and neither opens keys', async () => {
  put(join(home, 'Documents/private/diary'), 'diary');
  put(join(home, 'Music/song'), 'song');
  put(join(home, '.ssh/id_rsa'));
  const script = `cat '${home}/Documents/private/diary' '${home}/Music/song' '${home}/.ssh/id_rsa' 2>/dev/null`;
  expect(await shell(script)).toBe('');
  expect(await shell(script, { chatReadRoots: [join(home, 'Documents/private')] })).toBe('diary');
  expect(await shell(script, { readAnywhere: true })).toBe('diarysong');
});

test('a polite signal reaches the program, which ends in its own time; a hard one ends all of it', async () => {
  const polite = startShell('trap "echo saved; exit 3" TERM; echo ready; while :; do sleep 0.05; done');
  let output = '';
  polite.stdout?.on('data', (chunk) => {
    output += chunk;
    if (output === 'ready\n') polite.kill();
  });
  expect(await new Promise((resolve) => polite.on('close', resolve))).toBe(3);
  expect(output).toBe('ready\nsaved\n');

  const ended = async (script: string, signal: NodeJS.Signals) => {
    const child = startShell(script);
    await new Promise((resolve) => child.stdout?.once('data', resolve));
    child.kill();
    child.kill(signal);
    return new Promise((resolve) => child.on('close', (_, by) => resolve(by)));
  };
  expect(await ended('trap "" TERM; echo ready; sleep 60 & sleep 60', 'SIGKILL')).toBe('SIGKILL');
  expect(await ended('echo ready; sleep 60', 'SIGTERM')).toBe('SIGTERM');
});

test('a program that is ended while its cage is still being built does not live on without it', async () => {
  const child = startShell('sleep 60');
  const inner = () => readFileSync(`/proc/${child.pid}/task/${child.pid}/children`, 'utf8');
  while (inner() === '') {}
  child.kill();
  expect(await new Promise((resolve) => child.on('close', (_, by) => resolve(by)))).toBe('SIGTERM');
});

test('a program never starts when the workspace has gone while its cage was built', async () => {
  const child = startShell('echo started');
  // As after a kill: the workspace's end of the pipe still takes a word, then closes without an answer.
  const life = child.stdio[3] as Readable;
  life.removeAllListeners('data').once('data', () => life.destroy());
  expect(await text(child.stdout as Readable)).toBe('');
});

test.each(['before', 'while'])(
  'nothing of a cage outlives a workspace that is killed %s it is built',
  async (moment) => {
    const script = await buildChild(import.meta.dirname, 'testing/caging-child.ts');
    const env = { ...process.env, CLAUDE_CONFIG_DIR: claudeConfigDir() };
    expect(Number(spawnSync(process.execPath, [script, moment], { env }).stdout)).toBeGreaterThan(0);
    await expect.poll(() => processesWith(data)).toEqual([]);
  },
);

test('the macOS profile names every folder as data', () => {
  const state = join(data, 'claude-home');
  const odd = join(home, 'a "b" \\c');
  mkdirSync(state, { recursive: true });
  mkdirSync(odd);
  symlinkSync(state, join(home, 'state'));
  const launch = prepareLaunch(
    '/bin/agent',
    ['--x'],
    { env: {}, readAnywhere: true },
    {
      stateRoots: [state, join(home, 'state')],
      projectRoots: [odd, join(home, 'unplugged/disk')],
      readRules: { deny: [data, join(home, '.ssh')], allow: [join(data, 'uploads'), home] },
      platform: 'darwin',
    },
  );
  const profile = [
    '(version 1)',
    '(allow default)',
    `(deny file-write* (require-not (require-any (subpath "${state}") (literal "/dev/null") (literal "/dev/tty"))))`,
    `(deny file-write* (subpath "${home}/a \\"b\\" \\\\c"))`,
    `(deny file-write* (subpath "${home}/unplugged/disk"))`,
    `(deny file-read-data (require-all (subpath "${data}") (require-not (require-any (subpath "${state}") (subpath "${data}/uploads")))))`,
    `(deny file-read-data (subpath "${home}/.ssh"))`,
    '(deny network-outbound (remote unix-socket (subpath "/nonexistent/bot.sock")))',
    '(deny file-write* (subpath "/nonexistent/bot.sock"))',
  ];
  expect(launch).toEqual({
    executable: '/usr/bin/sandbox-exec',
    args: ['-p', profile.join('\n'), '/bin/agent', '--x'],
    options: { env: {}, shell: false },
  });
});

test('a bad start is refused with its code', () => {
  mkdirSync(data, { recursive: true });
  writeFileSync(join(home, 'file'), '');
  const start =
    (stateRoots: string[], more = {}, program = '/bin/sh', args: string[] = []) =>
    () =>
      prepareLaunch(program, args, { env: {} }, { stateRoots, ...more });
  expect(start([], { platform: 'win32' }, '')).toThrow('ENGINE_CAGE_PLATFORM_UNVERIFIED');
  for (const bad of [start([]), start([data], {}, ''), start([data], {}, '/bin/sh', ['a\0b'])]) {
    expect(bad).toThrow('ENGINE_CAGE_INPUT');
  }
  for (const state of ['/', home, join(home, 'file'), 'relative', `${data}\n`]) {
    expect(start([state])).toThrow('ENGINE_CAGE_PATH');
  }
  expect(start([data], { projectRoots: ['relative'] })).toThrow('ENGINE_CAGE_PATH');
  expect(start([data], { projectRoots: [home] })).toThrow('ENGINE_CAGE_STATE_IN_PROJECT');
  expect(() => startShell('true', { env: { CLAUDE_CONFIG_DIR: project } })).toThrow(
    'ENGINE_CAGE_STATE_OUTSIDE_APP',
  );
});

test('only the listed variables pass the border', () => {
  const env = launchEnv({ CODEX_HOME: '/c', ANTHROPIC_API_KEY: 'x', TMP: undefined });
  expect(env).toMatchObject({ CODEX_HOME: '/c', CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1' });
  expect(env.ANTHROPIC_API_KEY).toBeUndefined();
});

test.runIf(canKillDisks()).each([3, 9])(
  'a project whose share dies after %i answers, while the cage is built, refuses the start',
  async (answers) => {
    const server = join(home, 'server');
    mkdirSync(server);
    spawnSync('git', ['init', '-q', server]);
    writeFileSync(join(server, '.env'), 'KEY=1');
    await dyingShare(project, server, answers);
    expect(await lookAtFolder(project)).toBe(project);
    expect(() => startShell('true')).toThrow('ENGINE_CAGE_DISK_SILENT');
  },
);

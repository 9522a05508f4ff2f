// Makes a fresh clone ready: packages, then the programs the workspace drives. Needs nothing but Node and npm.
import { execFile, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  chmodSync,
  constants,
  existsSync,
  lstatSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import zlib from 'node:zlib';
import { needWriting } from './need-writing.mjs';

const PROGRAMS = [
  { names: ['chromium', 'chromium-browser', 'google-chrome'], debian: 'chromium', needed: true },
  { names: ['bwrap'], debian: 'bubblewrap', needed: true },
  { names: ['zenity'], debian: 'zenity', needed: false },
  // Keeps a view's own window above the main one.
  { names: ['xdotool'], debian: 'xdotool', needed: false },
  // Opens links and files outside, and brings the link of a sign-in back.
  { names: ['xdg-open'], debian: 'xdg-utils', needed: false },
  // Finds what a crash has left running.
  { names: ['ps'], debian: 'procps', needed: false },
  { names: ['git'], debian: 'git', needed: false },
  // Without it git and the agents' programs trust no address outside.
  { names: ['/etc/ssl/certs/ca-certificates.crt'], debian: 'ca-certificates', needed: false },
  // Publishes a studio's site.
  { names: ['/usr/bin/sftp'], debian: 'openssh-client', needed: false },
  { names: ['ffmpeg'], debian: 'ffmpeg', needed: false },
  {
    names: ['/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf'],
    debian: 'fonts-noto-color-emoji',
    needed: false,
  },
  // English dictation without a speech model, and the voices that read an answer aloud.
  { names: ['pocketsphinx_continuous'], debian: 'pocketsphinx', needed: false },
  { names: ['/usr/share/pocketsphinx/model/en-us'], debian: 'pocketsphinx-en-us', needed: false },
  { names: ['speech-dispatcher'], debian: 'speech-dispatcher', needed: false },
  {
    names: ['/usr/lib/speech-dispatcher-modules/sd_espeak-ng'],
    debian: 'speech-dispatcher-espeak-ng',
    needed: false,
  },
];

// They build node-pty, without which there is no terminal and no Claude login.
const BUILD_PROGRAMS = ['python3', 'make', 'g++'].map((name) => ({
  names: [name],
  debian: name,
  needed: false,
}));

const TEST_PROGRAMS = [
  { names: ['/usr/sbin/sshd'], debian: 'openssh-server', needed: false },
  { names: ['pdfinfo'], debian: 'poppler-utils', needed: false },
  { names: ['pulseaudio'], debian: 'pulseaudio', needed: false },
  { names: ['parec'], debian: 'pulseaudio-utils', needed: false },
  // Runs the tests of the Python project on which the agents work.
  { names: ['/usr/lib/python3/dist-packages/pytest'], debian: 'python3-pytest', needed: false },
  { names: ['gio'], debian: 'libglib2.0-bin', needed: false },
  { names: ['chattr'], debian: 'e2fsprogs', needed: false },
  { names: ['rg'], debian: 'ripgrep', needed: false },
  // One of the clients by which the day's harmful agent tries to send a project away.
  { names: ['rsync'], debian: 'rsync', needed: false },
  // Reads a studio's archive.
  { names: ['unzip'], debian: 'unzip', needed: false },
  // For looking at a real window and its screenshots on a machine without a screen.
  { names: ['Xvfb'], debian: 'xvfb', needed: false },
  { names: ['xprop'], debian: 'x11-utils', needed: false },
  { names: ['montage'], debian: 'imagemagick', needed: false },
];

/** A program on the search path, or any file named by its whole path. */
const onPath = (name) =>
  isAbsolute(name)
    ? existsSync(name)
    : (process.env.PATH ?? '').split(delimiter).some((folder) => {
        try {
          accessSync(join(folder, name), constants.X_OK);
          return true;
        } catch {
          return false;
        }
      });

const run = (program, args, options = {}) =>
  spawnSync(program, args, { stdio: 'inherit', ...options }).status === 0;

/** Node's own headers lie beside it in most installs; else they would be fetched. */
function withHeaders() {
  const place = dirname(dirname(process.execPath));
  const there = existsSync(join(place, 'include', 'node', 'node.h'));
  return there ? { ...process.env, npm_config_nodedir: place } : process.env;
}

export function installPackages(folder) {
  const modules = join(folder, 'node_modules');
  // Several work trees may share one folder through a link; npm would empty it for all of them.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const lock = createHash('sha256')
    .update(readFileSync(join(folder, 'package-lock.json')))
    .digest('hex');
  const stamp = join(modules, '.installed-lock');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  needWriting(folder, modules);
  if (!run('npm', ['ci', '--ignore-scripts', '--loglevel=error'], { cwd: folder })) {
    console.error('npm could not install the packages: it says why above. When that is mended, start again.');
    process.exit(1);
  }
  writeFileSync(stamp, lock);
}

const PTY = join('node_modules', 'node-pty');
const PTY_SOURCE = join(PTY, 'src', 'unix', 'pty.cc');
const READY = 'return fcntl(fd, F_SETFL, flags | O_NONBLOCK);';
const READY_AND_CLOSED = `if (fcntl(fd, F_SETFD, FD_CLOEXEC) == -1) return -1;\n  ${READY}`;

const ptySource = () => (existsSync(PTY_SOURCE) ? readFileSync(PTY_SOURCE, 'utf8') : '');

/**
 * As it comes, the package hands each terminal on to every program that starts later on Linux. From its cage an agent
 * could type into the person's own shell.
 */
const isPtyClosed = () => process.platform !== 'linux' || ptySource().includes(READY_AND_CLOSED);

function closePty() {
  // First: were this cut short, the old build would pass for the new one.
  rmSync(join(PTY, 'build'), { recursive: true, force: true });
  writeFileSync(PTY_SOURCE, ptySource().replace(READY, READY_AND_CLOSED));
}

const isPtyBuilt = () =>
  isPtyClosed() &&
  ['build/Release', `prebuilds/${process.platform}-${process.arch}`].some((folder) =>
    existsSync(join(PTY, folder, 'pty.node')),
  );

/** The one package with a part of its own to compile. Tried again at every start until it is there. */
function buildPty() {
  const helper = join(PTY, 'prebuilds', `darwin-${process.arch}`, 'spawn-helper');
  // On macOS it comes built, but its helper without the right to run.
  if (process.platform === 'darwin' && existsSync(helper)) return chmodSync(helper, 0o755);
  if (isPtyBuilt()) return;
  if (existsSync(PTY_SOURCE) && !isPtyClosed()) closePty();
  // Whoever lets npm run no install scripts still needs this one. Without leave npm skips it and calls that a success.
  run('npm', ['rebuild', 'node-pty', '--silent', '--ignore-scripts=false'], { env: withHeaders() });
  if (!isPtyBuilt())
    console.error('node-pty could not be built: terminals and the Claude login need python3, make and g++');
}

export function installPrograms(programs) {
  if (process.platform !== 'linux') return;
  const missing = programs.filter(({ names }) => !names.some(onPath));
  if (missing.length === 0) return;
  const packages = missing.map(({ debian }) => debian);
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    // A machine that has just started may still be installing its own updates.
    const patient = ['-qq', '-o', 'DPkg::Lock::Timeout=300', '-o', 'Acquire::Retries=3'];
    run('apt-get', [...patient, 'update'], { env });
    run('apt-get', [...patient, 'install', '-y', '--no-install-recommends', ...packages], { env });
    if (missing.every(({ names }) => names.some(onPath))) return;
  }
  console.error(
    `These programs are missing. Install them with:\n  sudo apt-get install ${packages.join(' ')}`,
  );
  if (missing.some(({ needed, names }) => needed && !names.some(onPath))) process.exit(1);
}

// The ways in which a system keeps plain users from making a cage, and what each must say instead.
const SWITCHES = [
  { name: 'kernel.apparmor_restrict_unprivileged_userns', closed: '1', open: '0' },
  { name: 'kernel.unprivileged_userns_clone', closed: '0', open: '1' },
  { name: 'user.max_user_namespaces', closed: '0', open: '15000' },
];

/**
 * Agents run only in a cage. Where the system allows none, the person reads it here and not as their first answer.
 * Nothing waits for it.
 */
function checkCage() {
  if (process.platform !== 'linux') return;
  const args = ['--ro-bind', '/', '/', '--unshare-pid', '--proc', '/proc', 'true'];
  execFile('bwrap', args, (error, _output, complaint) => {
    if (error) tellClosedCage(complaint.trim() || error.message);
  });
}

function tellClosedCage(reason) {
  console.error(`Agents can't start: the system allows them no cage (${reason}).`);
  const settingOf = (name) => {
    const file = join('/proc/sys', ...name.split('.'));
    return existsSync(file) ? readFileSync(file, 'utf8').trim() : undefined;
  };
  const found = SWITCHES.find(({ name, closed }) => settingOf(name) === closed);
  if (!found) return;
  const file = '/etc/sysctl.d/60-varnolt.conf';
  console.error(
    `Allow it with:\n  echo ${found.name}=${found.open} | sudo tee ${file} && sudo sysctl -p ${file}`,
  );
}

/** With an older one the workspace would end in an error that doesn't name it. Debian 12's own is Node 18. */
function needNode() {
  if ('crc32' in zlib) return;
  console.error(
    `VARNOLT needs Node 20.15 or newer; this is ${process.version}. Get one from https://nodejs.org.`,
  );
  process.exit(1);
}

export function setup() {
  needNode();
  installPackages('.');
  // Together, so that whoever installs them by hand is given one command and not a second at the next start.
  installPrograms(isPtyBuilt() ? PROGRAMS : [...PROGRAMS, ...BUILD_PROGRAMS]);
  buildPty();
  checkCage();
}

/** What only the tests need. */
export function setupTestPrograms() {
  installPrograms(TEST_PROGRAMS);
  installPackages('app/test/day/sources');
}

/** What the tests and the demo share: the real agent programs, pinned, and what keeps them and their doubles on this machine. */
export function setupAgentPrograms() {
  installPrograms([
    { names: ['ip'], debian: 'iproute2', needed: false },
    // The certificate of the media providers' double.
    { names: ['openssl'], debian: 'openssl', needed: false },
  ]);
  installPackages('app/test/programs');
}

// Makes a fresh clone ready: packages, then the programs the workspace drives. Needs nothing but Node and npm.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const PROGRAMS = [
  { names: ['chromium', 'chromium-browser', 'google-chrome'], debian: 'chromium', needed: true },
  { names: ['bwrap'], debian: 'bubblewrap', needed: true },
  { names: ['zenity'], debian: 'zenity', needed: false },
];

const onPath = (name) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });

const run = (program, args, env = process.env) =>
  spawnSync(program, args, { stdio: 'inherit', env }).status === 0;

function installPackages() {
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
  const stamp = 'node_modules/.installed-lock';
  // Several work trees may share one folder through a link; npm would empty it for all of them.
  if (lstatSync('node_modules', { throwIfNoEntry: false })?.isSymbolicLink()) return;
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  if (!run('npm', ['ci', '--ignore-scripts', '--loglevel=error']))
    throw new Error('npm could not install the packages');
  writeFileSync(stamp, lock);
}

function installPrograms() {
  if (process.platform !== 'linux') return;
  const missing = PROGRAMS.filter(({ names }) => !names.some(onPath));
  if (missing.length === 0) return;
  const packages = missing.map(({ debian }) => debian);
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    run('apt-get', ['update', '-qq'], env);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], env);
    if (missing.every(({ names }) => names.some(onPath))) return;
  }
  console.error(
    `These programs are missing. Install them with:\n  sudo apt-get install ${packages.join(' ')}`,
  );
  if (missing.some(({ needed, names }) => needed && !names.some(onPath))) process.exit(1);
}

export function setup() {
  installPackages();
  installPrograms();
}

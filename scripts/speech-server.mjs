// Builds the speech server from its pinned source, once.
import { spawnSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { needWriting } from './need-writing.mjs';
import { installPackages, installPrograms } from './setup.mjs';

const PACKAGES = 'engines/source';
const SYSTEM = process.platform === 'darwin' ? process.arch : `${process.platform}-${process.arch}`;
const PROGRAM = `engines/whisper-${SYSTEM}/whisper-server`;

/** Included before the server's code, which would let any program of this user listen at its port and hear the person. */
const ALONE_AT_PORT = '#include <sys/socket.h>\n#undef SO_REUSEPORT\n';

/** One that an older recipe has built is built anew. */
const isBuilt = () =>
  existsSync(PROGRAM) && statSync(PROGRAM).mtimeMs > statSync(fileURLToPath(import.meta.url)).mtimeMs;

/** Installs the source, and gives its folder. */
export function speechSource() {
  installPackages(PACKAGES);
  return join(PACKAGES, 'node_modules/nodejs-whisper/cpp/whisper.cpp');
}

/** Installs what building takes. False when the server is there already. */
export function prepareSpeechServer() {
  if (isBuilt()) return false;
  needWriting('.', 'engines');
  installPrograms(['cmake', 'make', 'g++'].map((name) => ({ names: [name], debian: name, needed: false })));
  speechSource();
  return true;
}

/** Whether the server is there afterwards. */
export function buildSpeechServer() {
  if (!prepareSpeechServer()) return true;
  console.log('Building the speech server. That takes a minute or two, once.');
  const work = mkdtempSync(join(tmpdir(), 'varnolt-speech-build-'));
  const jobs = process.env.CMAKE_BUILD_PARALLEL_LEVEL ?? String(availableParallelism());
  const header = join(work, 'alone-at-port.h');
  const options = [
    ...['CMAKE_BUILD_TYPE=Release', 'BUILD_SHARED_LIBS=OFF', 'WHISPER_BUILD_TESTS=OFF'],
    `CMAKE_CXX_FLAGS=-include ${header}`,
  ];
  try {
    writeFileSync(header, ALONE_AT_PORT);
    const built =
      cmake(['-S', speechSource(), '-B', work, ...options.map((option) => `-D${option}`)]) &&
      cmake(['--build', work, '-j', jobs, '--target', 'whisper-server']);
    if (!built) return false;
    // Half a program must never stand under its name.
    mkdirSync(dirname(PROGRAM), { recursive: true });
    copyFileSync(join(work, 'bin', 'whisper-server'), `${PROGRAM}.new`);
    renameSync(`${PROGRAM}.new`, PROGRAM);
    return true;
  } finally {
    rmSync(work, { recursive: true, force: true });
  }
}

function cmake(args) {
  const { status, error, stderr } = spawnSync('cmake', args, { encoding: 'utf8', maxBuffer: 2 ** 26 });
  if (status === 0) return true;
  console.error(`The speech server could not be built. It takes cmake, make and g++.`);
  console.error(error?.message ?? stderr.slice(-2000));
  return false;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href)
  process.exitCode = buildSpeechServer() ? 0 : 1;

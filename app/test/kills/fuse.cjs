// Loaded into the main process before its own code. It counts the steps by which the process changes the disk, and
// right after a chosen one kills it or fills the disk: a clock would hardly ever hit the moment between two of them.
const { execFileSync, spawn } = require('node:child_process');
const fs = require('node:fs');

const { KILLS_FUSE: fuseFile } = process.env;
// The programs that the workspace starts are left alone.
delete process.env.NODE_OPTIONS;

const { openSync, readFileSync, writeSync } = fs;
const paths = new Map();
let steps = 0;
/** `place` is a pattern: only steps on paths that fit it count. `fill` is a command, which runs in place of the kill. */
let order = { left: 0, place: '', ms: 0, fill: '' };

function arm() {
  order = JSON.parse(readFileSync(fuseFile, 'utf8'));
  writeSync(1, `fuse armed ${steps}\n`);
  steps = 0;
}

function step(name, target) {
  const path = typeof target === 'number' ? paths.get(target) : String(target);
  if (!path || !new RegExp(order.place).test(path)) return;
  steps += 1;
  if (steps !== order.left) return;
  writeSync(1, `fuse blown ${name} ${path}\n`);
  if (order.fill) execFileSync('sh', ['-c', order.fill]);
  // From outside, since no timer of this process would fall between two steps that follow each other without a pause.
  else if (order.ms) spawn('sh', ['-c', `sleep ${order.ms / 1000}; kill -9 ${process.pid}`]);
  else process.kill(process.pid, 'SIGKILL');
}

fs.openSync = (path, flags, mode) => {
  const fd = openSync(path, flags, mode);
  const writes = typeof flags === 'number' ? flags & fs.constants.O_CREAT : /[wa]/.test(flags ?? '');
  paths.set(fd, writes ? String(path) : '');
  if (writes) step('open', fd);
  return fd;
};
for (const name of ['write', 'writeFile', 'appendFile', 'rename', 'link', 'unlink']) {
  const real = fs[`${name}Sync`];
  fs[`${name}Sync`] = (...args) => {
    const answer = real(...args);
    step(name, args[name === 'rename' || name === 'link' ? 1 : 0]);
    return answer;
  };
}
require('node:module').syncBuiltinESMExports();
process.on('SIGUSR2', arm);
arm();

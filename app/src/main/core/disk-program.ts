/** From here on a number names a file that another process holds open for us. */
const FAR_FILE = 1_000_000;

/**
 * What a process does that reads and writes a disk for us, and may hang alone. It answers one question after the other.
 * The files that it holds open have numbers of its own, which no other process takes for one of its files.
 */
export const DISK_PROGRAM = `const fs = require('node:fs');
const { spawnSync } = require('node:child_process');
const reads = {
  list: (folder) => fs.readdirSync(folder, { withFileTypes: true }).map((entry) => [entry.name, entry.isDirectory()]),
  stat: (path) => ({ ...fs.statSync(path) }),
  lstat: (path) => ({ ...fs.lstatSync(path) }),
  bytes: (file) => fs.readFileSync(file),
  head: (file, bytes, from = 0) => {
    const head = Buffer.alloc(bytes);
    const fd = fs.openSync(file, 'r');
    let filled = 0;
    for (let taken = -1; taken !== 0 && filled < bytes; filled += taken)
      taken = fs.readSync(fd, head, filled, bytes - filled, from + filled);
    fs.closeSync(fd);
    return head.subarray(0, filled);
  },
  append: (file, bytes) => fs.appendFileSync(file, bytes, { flush: true }) === undefined,
  copy: (file, to) => fs.copyFileSync(file, to) === undefined,
  text: (file) => fs.readFileSync(file, 'utf8'),
  realPath: (path) => fs.realpathSync.native(path),
  readLink: (path) => fs.readlinkSync(path),
  git: (folder, args, options) => spawnSync('git', ['-C', folder, ...args], options).stdout || '',
};
const FIRST = process.pid * ${FAR_FILE};
function ownFile(number) {
  if (number < FIRST || number >= FIRST + ${FAR_FILE}) throw new Error('EBADF: the process that held the file has ended');
  return number - FIRST;
}
const ownSubject = (subject) =>
  typeof subject === 'number'
    ? ownFile(subject)
    : subject.replace(/^\\/proc\\/self\\/fd\\/(\\d+)/, (_all, number) => '/proc/self/fd/' + ownFile(Number(number)));
// What crosses to another process loses its methods.
const kindOf = (entry) => (entry.isFile() ? 'file' : entry.isDirectory() ? 'folder' : entry.isSymbolicLink() ? 'link' : 'other');
function call(name, subject, ...more) {
  const value = fs[name](ownSubject(subject), ...more);
  if (name === 'readdirSync') return value.map((entry) => (entry.name ? [entry.name, kindOf(entry)] : entry));
  return name === 'openSync' ? FIRST + value : value;
}
process.on('disconnect', () => process.exit()).on('message', ([read, path, ...more]) => {
  try {
    process.send({ value: reads[read] ? reads[read](path, ...more) : call(read, path, ...more) });
  } catch ({ code, message }) {
    process.send({ code, message });
  }
});`;

export type DiskAnswer = { readonly value: unknown } | { readonly code: string; readonly message: string };

/** What a process does that reads a disk for us, and may hang alone. It answers one question after the other. */
export const DISK_PROGRAM = `const fs = require('node:fs');
const { spawnSync } = require('node:child_process');
const reads = {
  list: (folder) => fs.readdirSync(folder, { withFileTypes: true }).map((entry) => [entry.name, entry.isDirectory()]),
  stat: (path) => ({ ...fs.statSync(path) }),
  lstat: (path) => ({ ...fs.lstatSync(path) }),
  bytes: (file) => fs.readFileSync(file),
  text: (file) => fs.readFileSync(file, 'utf8'),
  realPath: (path) => fs.realpathSync.native(path),
  readLink: (path) => fs.readlinkSync(path),
  git: (folder, args, options) => spawnSync('git', ['-C', folder, ...args], options).stdout || '',
};
process.on('disconnect', () => process.exit()).on('message', ([read, path, ...more]) => {
  try {
    process.send({ value: reads[read](path, ...more) });
  } catch ({ code, message }) {
    process.send({ code, message });
  }
});`;

export type DiskAnswer = { readonly value: unknown } | { readonly code: string; readonly message: string };

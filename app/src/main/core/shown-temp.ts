// The commands of a turn have a /tmp of their own, and the agent's other tools don't see it. They open a copy: a link
// that a command left there would lead them anywhere, and one that still runs could swap the file after it was judged.
import { createHash } from 'node:crypto';
import { constants, existsSync, fstatSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { orElse } from './attempt.ts';
import { ownTemp } from './own-temp.ts';
import { isWithin, withExact } from './safe/index.ts';

const MAX_BYTES = 32 * 1024 * 1024;
let folder: string | undefined;

/** Asked for before an agent's cage is built, which may show the system's temporary folder as it was then. */
export function shownTemp(): string {
  // The system clears its temporary folder now and then.
  if (!folder || !existsSync(folder)) folder = ownTemp('command-shown');
  return folder;
}

/** One chat's copies. They are open to no other. */
export const shownIn = (chatId: string): string =>
  join(shownTemp(), createHash('sha256').update(chatId).digest('hex'));

/** Where the copy of such a file lies. */
function copyPath(chatId: string, path: string): string | undefined {
  const asked = resolve(path);
  return isAbsolute(path) && asked !== '/tmp' && isWithin(asked, '/tmp')
    ? join(shownIn(chatId), relative('/tmp', asked))
    : undefined;
}

/** Copies what the chat's commands have left at `path` in their /tmp, which lies at `tmp`. Nothing but a plain file. */
export function showTemporary(chatId: string, tmp: string, path: string): string | undefined {
  const copy = copyPath(chatId, path);
  if (!copy) return undefined;
  const read = (fd: number) => {
    const stat = fstatSync(fd);
    return stat.isFile() && stat.size <= MAX_BYTES ? readFileSync(fd) : undefined;
  };
  return orElse(() => {
    const bytes = withExact(join(tmp, relative('/tmp', resolve(path))), constants.O_RDONLY, read);
    if (!bytes) return undefined;
    mkdirSync(dirname(copy), { recursive: true, mode: 0o700 });
    writeFileSync(copy, bytes, { mode: 0o600 });
    return copy;
  }, undefined);
}

export function wasShown(chatId: string, path: string): boolean {
  const copy = copyPath(chatId, path);
  return copy !== undefined && existsSync(copy);
}

/** At the end of a turn, with the files themselves. */
export const removeShown = (chatId: string): void =>
  orElse(() => rmSync(shownIn(chatId), { recursive: true, force: true }), undefined);

// Looks at folders without waiting for their disks. A dead network share never answers: whoever asks for it hangs, and
// Node has only four threads for files. So a small shell asks, and each of its looks is a process that may hang alone.
import { type ChildProcess, spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import { setTimeout as after, setImmediate as nextTurn } from 'node:timers/promises';
import { disksIn, farDisksOf, mounts } from './mounts.ts';
import { isSilent, markSilent, unmarkSilent } from './safe/silent-folders.ts';

/** What takes longer counts as away: all that goes through the projects would wait for it. */
const LIMIT_MS = 3000;
const FRESH_MS = 200;

/**
 * Reads a number and a folder, and answers with the number and the folder's real path, if it has one. A look that hung on a
 * dead disk fails once that is taken away, so only a second one tells what is there now.
 */
const LOOKS = `look() { cd -P -- "$(printf '%b/.' "$1")" 2>/dev/null; }
while read -r id && IFS= read -r folder; do
  ({ look "$folder" || look "$folder"; } && printf '%s %s\\0' "$id" "$PWD" || printf '%s\\0' "$id") &
  # Something to wait for: the shell then also takes away the looks that have ended.
  (:)
done`;

type Listener = (folder: string) => void;

let shell: ChildProcess | undefined;
let lastId = 0;
const asked = new Map<string, Promise<string | undefined>>();
/** The last look at a folder that took too long. */
const late = new Map<string, Promise<string | undefined>>();
const waiting = new Map<string, (real: string | undefined) => void>();
/** As last seen. */
const reals = new Map<string, string>();
let far: ReadonlyMap<string, string> = new Map();
let farSince = Number.NEGATIVE_INFINITY;
const listeners = new Set<Listener>();

/** Called when a folder ceases to answer, and when it answers again. */
export const onSilence = (listener: Listener): void => void listeners.add(listener);

/** The folder's real path; nothing when it isn't there, or when its disk doesn't answer (`isSilent`). */
export async function lookAtFolder(folder: string): Promise<string | undefined> {
  return isSilent(folder) ? undefined : look(folder);
}

/** The work of another process in a folder; nothing as soon as its disk ceases to answer. */
export async function whileAnswering<Result>(
  folder: string,
  work: Promise<Result>,
): Promise<Result | undefined> {
  const done = work.then((result) => ({ result }));
  for (;;) {
    const ended = await Promise.race([done, after(LIMIT_MS, undefined, { ref: false })]);
    if (ended) return ended.result;
    if (!(await lookAtFolder(folder)) && isSilent(folder)) return undefined;
  }
}

/** Where a path really lay when its folder last answered: no disk is asked. */
export function lastSeenAt(path: string): string {
  for (const [folder, real] of reals)
    if (path === folder || path.startsWith(`${folder}/`)) return real + path.slice(folder.length);
  return path;
}

/**
 * The disks on the network that the folders were last seen to lie on or to hold, and the folders that lie on them, by
 * both their names: each with its disk.
 */
function farFolders(): ReadonlyMap<string, string> {
  // Disks come and go without a word, and a turn asks for them a thousand times.
  if (performance.now() - farSince < FRESH_MS) return far;
  farSince = performance.now();
  const disks = mounts();
  far = new Map(
    [...reals].flatMap(([folder, real]) =>
      farDisksOf(real, disks).flatMap((disk) => {
        const isInside = disk.startsWith(`${real}/`);
        const names = isInside ? [folder + disk.slice(real.length)] : [folder, real];
        return [...names, disk].map((path) => [path, disk] as const);
      }),
    ),
  );
  return far;
}

/** The disk on the network that holds a path, and whether it has ceased to answer. */
export function farDiskOf(path: string): { readonly disk: string; readonly isDead: boolean } | undefined {
  const folders = [...farFolders()];
  const disk = folders.find(([folder]) => path === folder || path.startsWith(`${folder}/`))?.[1];
  return disk
    ? { disk, isDead: folders.some(([folder, its]) => its === disk && isSilent(folder)) }
    : undefined;
}

/** Somebody who looked at a disk himself got no answer: no folder on it will answer either. */
export function foundSilent(disk: string): void {
  for (const [folder, real] of reals) {
    if (isSilent(folder) || !farDisksOf(real).includes(disk)) continue;
    markSilent(folder, real);
    // Its listeners look at the projects, and whoever found it is in the middle of such work.
    setImmediate(() => {
      for (const listener of listeners) listener(folder);
      void look(folder);
    });
  }
}

async function look(folder: string): Promise<string | undefined> {
  const answer = ask(folder);
  const limit = new AbortController();
  // The time begins when a folder that always answers has done so: a busy machine is no dead disk.
  const tooLate = ask('/')
    .then(() => after(LIMIT_MS, undefined, { signal: limit.signal }))
    // This process may have stood still meanwhile, and the folder's answer may still wait to be read.
    .then(() => askShell('/'))
    .then(() => nextTurn('late' as const))
    .catch(() => 'late' as const);
  const found = await Promise.race([answer.then((real) => ({ real })), tooLate]);
  limit.abort();
  const wasSilent = isSilent(folder);
  farSince = Number.NEGATIVE_INFINITY;
  if (found === 'late') {
    markSilent(folder, reals.get(folder));
    // It may answer some day, and is back once it does so in time.
    if (late.get(folder) !== answer) void answer.then(() => look(folder));
    late.set(folder, answer);
  } else {
    unmarkSilent(folder);
    if (found.real) reals.set(folder, found.real);
  }
  if (isSilent(folder) !== wasSilent) for (const listener of listeners) listener(folder);
  return found === 'late' ? undefined : found.real;
}

/** A folder that hangs is asked once, however many wait for it. */
function ask(folder: string): Promise<string | undefined> {
  const answer = asked.get(folder) ?? askWhole(folder).finally(() => asked.delete(folder));
  asked.set(folder, answer);
  return answer;
}

/** Whoever walks through a folder meets the disks that hang inside it too, so they have to answer as well. */
async function askWhole(folder: string): Promise<string | undefined> {
  const real = await askShell(folder);
  if (real) await Promise.all(disksIn(real).map(askShell));
  return real;
}

function askShell(folder: string): Promise<string | undefined> {
  lastId += 1;
  const id = String(lastId);
  const written = folder.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');
  return new Promise((resolve) => {
    waiting.set(id, resolve);
    const { stdin, stdout } = openShell();
    (stdout as Socket).ref();
    stdin?.write(`${id}\n${written}\n`);
  });
}

function openShell(): ChildProcess {
  if (shell) return shell;
  const child = spawn('/bin/sh', ['-c', LOOKS], { cwd: '/', env: {}, stdio: ['pipe', 'pipe', 'ignore'] });
  shell = child;
  let said = '';
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    const answers = (said + text).split('\0');
    said = answers.pop() ?? '';
    for (const answer of answers) {
      const [id = ''] = answer.split(' ', 1);
      settle(id, answer.slice(id.length + 1) || undefined);
    }
  });
  const end = () => {
    if (shell !== child) return;
    shell = undefined;
    for (const id of waiting.keys()) settle(id, undefined);
  };
  child.on('error', end).on('exit', end);
  child.stdin.on('error', end);
  // It ends with our pipe, and keeps nobody alive but those who wait for an answer.
  child.unref();
  return child;
}

function settle(id: string, real: string | undefined): void {
  waiting.get(id)?.(real);
  waiting.delete(id);
  if (waiting.size === 0) (shell?.stdout as Socket | undefined)?.unref();
}

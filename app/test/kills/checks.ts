// What must hold after every kill, whatever the job was. Each check names what it finds wrong.
import { existsSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { basename, join, relative } from 'node:path';
import { vi } from 'vitest';
import { orElse } from '../../src/main/core/attempt.ts';
import type { Job } from './job.ts';
import type { World } from './world.ts';

const DYING_MS = 15_000;
const UNFINISHED = /\.tmp$|^\.vnt-part-|\.unreadable-/;

export const textAt = (path: string): string | undefined =>
  orElse(() => readFileSync(path, 'utf8'), undefined);

const filesIn = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? (/^(\.git|node_modules)$/.test(entry.name) ? [] : filesIn(path)) : path;
  });

/** The running processes that were started in this world: its folder is in their arguments, surroundings or place. */
export const processesOf = ({ folder }: World): { pid: number; line: string }[] =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((id) => {
      const line = (textAt(`/proc/${id}/cmdline`) ?? '').replaceAll('\0', ' ');
      const traces = [line, textAt(`/proc/${id}/environ`), orElse(() => readlinkSync(`/proc/${id}/cwd`), '')];
      return line && traces.join().includes(folder) ? { pid: Number(id), line } : [];
    });

/** Ends what it finds, so that the next kill is judged by itself. */
export async function survivors(world: World, timeout = DYING_MS): Promise<string[]> {
  await vi
    .waitUntil(() => processesOf(world).length === 0, { timeout, interval: 200 })
    .catch(() => undefined);
  return processesOf(world).map(({ pid, line }) => {
    orElse(() => process.kill(pid, 'SIGKILL'), false);
    return `a process survived: ${line.slice(0, 200)}`;
  });
}

export function brokenFiles({ project }: World, { files }: Pick<Job, 'files'>): string[] {
  const isJson = (path: string) => orElse(() => JSON.parse(textAt(path) ?? '') !== undefined, false);
  return [
    ...[...files].flatMap(([path, isWhole]) => (isWhole(textAt(path)) ? [] : path)),
    ...filesIn(project).filter((path) => path.endsWith('.json') && !isJson(path)),
  ].map((path) => `a file is not whole: ${relative(project, path)}`);
}

export const unfinishedFiles = ({ project }: World): string[] =>
  filesIn(project).filter((path) => UNFINISHED.test(basename(path)));

/** Those of the unfinished files of a kill that are still there. */
export const strayFiles = (unfinished: readonly string[]): string[] =>
  unfinished.flatMap((path) => (existsSync(path) ? `a stray file: ${path}` : []));

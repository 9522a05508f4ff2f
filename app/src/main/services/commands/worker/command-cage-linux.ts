// The command's world is built from nothing: what isn't mounted doesn't exist.

import { spawn } from 'node:child_process';
import { accessSync, closeSync, constants, statSync } from 'node:fs';
import { isWithinAny } from '../../../core/safe/index.ts';
import {
  answerCage,
  BWRAP,
  killCage,
  whileParentLives,
  withoutAbstractSockets,
} from '../../engines/cage-linux.ts';
import type { SandboxJob } from '../sandbox/job-types.ts';
import { argvOf, type CommandCage, commandEnv } from './command-cage.ts';
import { openOutputPipes } from './output-pipes.ts';
import { cageLaunch, projectMounts } from './project-mounts.ts';

const LIFE_FD = 3;
const BASE = ['--die-with-parent', '--new-session', '--unshare-all', '--cap-drop', 'ALL'];
const KERNEL = ['--dev', '/dev', '--proc', '/proc', '--ro-bind', '/proc/sys', '/proc/sys'];
/** One that starts others without end would hold up the whole machine. The shells name this limit differently. */
const PROCESSES_MAX = 'ulimit -u 4096 2>/dev/null || ulimit -p 4096 2>/dev/null; ';
/** Where a command has taken all memory, the system ends that, and not the person's browser or this window. */
const ENDED_FIRST = '{ echo 1000 >/proc/self/oom_score_adj; } 2>/dev/null; ';
const NAME_SERVICE = ['/etc/resolv.conf', '/etc/nsswitch.conf'];

function commandCageArgs(job: SandboxJob): string[] {
  const { command, program, config, networkOpen, view } = job;
  const { allowWrite, denyWrite } = config.filesystem;
  const allowRead = config.filesystem.allowRead.filter((path) => path !== view?.project);
  const folders = allowRead.filter((path) => path !== command.executable);
  const readable = [
    ...(isWithinAny(command.executable, view ? [...folders, view.project] : folders) ? folders : allowRead),
    ...(networkOpen ? NAME_SERVICE : []),
  ];
  const covered = denyWrite
    .filter((path) => isWithinAny(path, readable) && path !== view?.project)
    .map((path) => ({ path, stat: statSync(path, { throwIfNoEntry: false }) }))
    .filter(({ stat }) => stat);
  const mounts = [
    ...readable.filter((path) => !allowWrite.includes(path)).map((path) => ['--ro-bind-try', path, path]),
    ...(view ? projectMounts(view) : allowWrite.map((path) => ['--bind', path, path])),
    ...covered.map(({ path, stat }) =>
      stat?.isDirectory() ? ['--perms', '0111', '--tmpfs', path] : ['--ro-bind', '/dev/null', path],
    ),
  ];
  // An outer folder first, else it would cover what lies in it: the libraries inside the closed project, for one.
  mounts.sort((one, other) => String(one.at(-1)).length - String(other.at(-1)).length);
  const sealed = [...covered.filter(({ stat }) => stat?.isDirectory()).map(({ path }) => path), '/'];
  return [
    ...BASE,
    ...KERNEL,
    ...mounts.flat(),
    ...sealed.flatMap((path) => ['--remount-ro', path]),
    ...['--chdir', command.cwd],
    ...(networkOpen ? ['--share-net', ...withoutAbstractSockets()] : ['--']),
    ...whileParentLives(LIFE_FD, PROCESSES_MAX + ENDED_FIRST),
    program,
    ...argvOf(job),
  ];
}

export function prepareLinuxCage(job: SandboxJob): CommandCage {
  accessSync(BWRAP, constants.X_OK);
  return {
    start() {
      const { program, args } = cageLaunch(job.view, BWRAP, commandCageArgs(job));
      const { stdout, stderr } = openOutputPipes();
      const child = spawn(program, args, {
        cwd: job.command.cwd,
        env: commandEnv(job),
        detached: true,
        stdio: ['ignore', stdout.writer, stderr.writer, 'pipe'],
      });
      // The output ends once the command alone held these, and has ended.
      for (const { writer } of [stdout, stderr]) closeSync(writer);
      const hasRun = answerCage(child, LIFE_FD);
      const isOver = () => !child.pid || child.exitCode !== null || child.signalCode !== null;
      const output = { stdout: stdout.reader, stderr: stderr.reader };
      return { child, output, hasRun, kill: () => isOver() || killCage(Number(child.pid)) };
    },
    async reset() {},
  };
}

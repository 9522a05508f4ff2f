/*
 * Runs workers behind one interface in two ways: as forked Node processes that talk over an IPC
 * channel, or as Electron utility processes. Both resolve the worker's file against the program
 * folder, discard its output and end it with SIGKILL once it has a pid. Memory is looked up by pid
 * and told in megabytes, 0 when nothing is found.
 */
import { fork } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import type * as Electron from 'electron';
import { tiedToParent } from '../core/tied-to-parent.ts';
import type { WorkerProcess, Workers } from '../core/workers.ts';

const KB_IN_MB = 1024;

/** Workers as child processes of plain Node. */
export const nodeWorkers = (programFolder: string): Workers => ({
  fork(file, { env }): WorkerProcess {
    // One that is busy would never hear that its channel has closed.
    const [execPath, execArgv] = tiedToParent(process.execPath, []);
    // Advanced serialization carries maps, typed arrays and the like, which the default JSON would
    // flatten.
    const child = fork(resolve(programFolder, file), [], {
      env,
      execPath,
      execArgv,
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    });
    return {
      pid: child.pid,
      on(event: string, listener: (value: never) => void) {
        if (event !== 'exit') return child.on(event, listener as () => void);
        // The exit can be heard before the last message: only the closed channel has nothing more to say.
        return child.once('exit', (code) => {
          const tell = () => setImmediate(listener as (code: number | null) => void, code);
          // A channel that is already closed sends no further `disconnect`, so waiting for one
          // would lose the exit.
          if (child.connected) child.once('disconnect', tell);
          else tell();
        });
      },
      send: (message) => void child.send(message),
      kill: () => void child.kill('SIGKILL'),
    };
  },
  memoryMB(pid) {
    // A line `VmRSS: 204800 kB` gives 200. The read throws once the process is gone or where there
    // is no `/proc`.
    try {
      return (
        Number(/^VmRSS:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1] ?? 0) / KB_IN_MB
      );
    } catch {
      return 0;
    }
  },
});

export const electronWorkers = (
  { app, utilityProcess }: typeof Electron,
  programFolder: string,
): Workers => ({
  fork(file, options): WorkerProcess {
    const child = utilityProcess.fork(resolve(programFolder, file), [], { ...options, stdio: 'ignore' });
    return {
      // Read anew each time: Electron has no pid until the process has spawned, and none after its
      // exit.
      get pid() {
        return child.pid;
      },
      on: (event: string, listener: (value: never) => void) =>
        child.on(event as 'exit', listener as () => void),
      send: (message) => child.postMessage(message),
      kill: () => void (child.pid === undefined ? child.kill() : process.kill(child.pid, 'SIGKILL')),
    };
  },
  memoryMB: (pid) =>
    (app.getAppMetrics().find((each) => each.pid === pid)?.memory.workingSetSize ?? 0) / KB_IN_MB,
});

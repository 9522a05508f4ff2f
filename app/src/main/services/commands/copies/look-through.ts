import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { BWRAP } from '../../engines/cage-linux.ts';
import { type ProjectView, systemReadRoots } from '../sandbox/job-types.ts';
import { cageLaunch, projectMounts } from '../worker/project-mounts.ts';

const OUTPUT_MAX_BYTES = 64 * 1024 * 1024;

const run = promisify(execFile);

/** Runs a program of the system in a project's view, and answers what it says. `asLeft`: as a command left it. */
export async function lookThrough(
  view: ProjectView,
  args: readonly string[],
  asLeft = false,
): Promise<string> {
  const system = systemReadRoots('linux').flatMap((path) => ['--ro-bind-try', path, path]);
  // These programs end by themselves. Without `--die-with-parent` no half-built cage can stay behind, either.
  const cage = ['--unshare-all', '--cap-drop', 'ALL', ...system, '--dev', '/dev'];
  const mounts = projectMounts({ ...view, folders: [], readOnly: [] }, asLeft).flat();
  const words = [...cage, ...mounts, '--chdir', view.project, '--', ...args];
  const launch = cageLaunch(view, BWRAP, words, asLeft);
  const { stdout } = await run(launch.program, launch.args, { maxBuffer: OUTPUT_MAX_BYTES });
  return stdout;
}

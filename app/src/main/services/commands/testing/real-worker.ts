import { join } from 'node:path';
import { buildSync } from 'esbuild';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { nodeWorkers } from '../../../shell/workers.ts';
import { configure } from '../sandbox-command-runner.ts';

/** Bundles the command worker as the build does, and has the runner start that one. */
export function useRealWorker(): void {
  const folder = tempFolder();
  buildSync({
    entryPoints: [join(import.meta.dirname, '../worker/sandbox-command-worker.ts')],
    outfile: join(folder, 'command-worker.mjs'),
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  configure({ utilityProcess: nodeWorkers(folder) });
}

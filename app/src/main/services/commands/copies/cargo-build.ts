// What cargo compiles for an agent outlives the command, in the cache of the project's commands: else each run of the
// tests would begin with every library. A project that the person has built brings its own.
import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { isFolder } from '../../../core/look-up.ts';
import type { Places } from './open-project.ts';

/** Two commands never share one: each would find what the other has compiled of its own changes. */
const inUse = new Set<string>();

export interface CargoBuild {
  readonly env: Readonly<Record<string, string>>;
  /**
   * `distrustSince`: what was compiled since then may be made of texts that went with the command's copy. Cargo compares
   * times only, and would take it for what the project has.
   */
  giveBack(distrustSince?: number): Promise<void>;
}

export function borrowCargoBuild(
  folders: readonly string[],
  { cache, homeAt }: Places,
): CargoBuild | undefined {
  if (folders.some((folder) => isFolder(join(folder, 'target')))) return undefined;
  let number = 1;
  const nameOf = () => `cargo-build-${number}`;
  while (inUse.has(join(cache, nameOf()))) number += 1;
  const name = nameOf();
  const folder = join(cache, name);
  inUse.add(folder);
  return {
    env: { CARGO_BUILD_BUILD_DIR: join(homeAt, '.cache', name) },
    async giveBack(distrustSince) {
      if (distrustSince !== undefined && isFolder(folder)) {
        const records = ['(', '-name', 'dep-*', '-o', '-name', 'output', ')'];
        const written = ['-type', 'f', '-newermt', `@${distrustSince / 1000}`];
        const age = ['-exec', 'touch', '-d', '@0', '{}', '+'];
        await promisify(execFile)('find', [folder, ...written, ...records, ...age]);
      }
      inUse.delete(folder);
    },
  };
}

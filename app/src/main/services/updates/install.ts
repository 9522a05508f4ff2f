/*
 * Carries one update from its feed entry to a started swap script. The archive and an unpacked
 * staging folder pass through download, unpacking and verification in that order, and each stage
 * is reported before its work begins. Success leaves the staging folder behind, because the script
 * still has to copy the new bundle out of it after this process ends.
 */
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { UpdateProgress } from '../../../shared/channels/updates.ts';
import { BUNDLE, verifyBundle } from './bundle.ts';
import { download } from './download.ts';
import type { UpdateFeed } from './feed.ts';
import { refusal } from './refusal.ts';
import type { RunTool } from './run-tool.ts';
import { startSwap } from './swap.ts';

interface Install {
  readonly feed: UpdateFeed & { readonly url: string };
  readonly folder: string;
  readonly installed: string;
  readonly bundleId: string;
  readonly pid: number;
  readonly runTool: RunTool;
  progress(stage: UpdateProgress['stage'], pct?: number): void;
}

/** Downloads, unpacks and verifies an update, then leaves the change of the bundles to a script. A failure leaves nothing. */
export async function installUpdate(install: Install): Promise<void> {
  const { feed, folder, installed, bundleId, pid, runTool, progress } = install;
  const archive = join(folder, feed.file);
  const staging = join(folder, `staging-${feed.version}`);
  const remove = (path: string) => rmSync(path, { recursive: true, force: true });
  try {
    // An interrupted attempt at the same version may have left files here, and unpacking over them
    // would mix two bundles.
    remove(staging);
    mkdirSync(staging, { recursive: true });
    progress('download', 0);
    await download({ ...feed, to: archive, onPercent: (percent) => progress('download', percent) });

    progress('verify');
    const unpacked = await runTool('ditto', ['-x', '-k', archive, staging]);
    remove(archive);
    const fresh = join(staging, BUNDLE);
    // A tool that succeeds on an archive without the expected bundle ends in the same refusal as
    // one that fails.
    if (!unpacked.ok || !existsSync(fresh)) throw refusal('unzip');
    await verifyBundle(runTool, fresh, { installed, bundleId, version: feed.version });

    progress('restart');
    await startSwap({ folder, pid, fresh, installed });
  } catch (error) {
    // Either path may be gone already, which `force` tolerates, so the original error is the one
    // rethrown.
    for (const path of [archive, staging]) remove(path);
    throw error;
  }
}

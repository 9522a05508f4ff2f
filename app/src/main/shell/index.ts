import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createChromiumShell } from './chromium/index.ts';
import { takeFolder } from './chromium/one-copy.ts';

export type Shell = Awaited<ReturnType<typeof createChromiumShell>>;

export interface ShellOptions {
  dataFolder: string;
  /** Holds the built page and bridge. */
  programFolder?: string;
  env?: NodeJS.ProcessEnv;
  /** Called last, when no window is left. */
  endProcess?(code: number): void;
}

/**
 * Opens the desktop shell. The browser starts at once, so that it warms up while the services load.
 * Nothing when another copy owns the data folder: that one has shown its window.
 */
export async function openShell(options: ShellOptions): Promise<Shell | undefined> {
  const { dataFolder, env = process.env, endProcess = process.exit } = options;
  const programFolder = options.programFolder ?? dirname(fileURLToPath(import.meta.url));
  let shell: Shell | undefined;
  const releaseFolder = await takeFolder(dataFolder, () => shell?.app.emit('second-instance'));
  if (!releaseFolder) return undefined;
  shell = await createChromiumShell({ dataFolder, programFolder, env, releaseFolder, endProcess });
  return shell;
}

import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type BeforeReady, createElectronShell } from './electron.ts';
import type { Shell } from './types.ts';

export type { Shell };

export interface ShellOptions {
  dataFolder: string;
  /** Electron alone: the last moment to choose how its browser starts. */
  beforeReady?: BeforeReady;
}

/**
 * Opens the desktop shell: Electron when it runs this program, else an installed Chromium.
 * Nothing when another copy owns the data folder: that one has shown its window.
 */
export async function openShell({ dataFolder, beforeReady }: ShellOptions): Promise<Shell | undefined> {
  const programFolder = dirname(fileURLToPath(import.meta.url));
  if (process.versions.electron) return createElectronShell({ dataFolder, programFolder, beforeReady });
  const { openChromiumShell } = await import('./chromium/index.ts');
  return openChromiumShell({ dataFolder, programFolder, env: process.env, endProcess: process.exit });
}

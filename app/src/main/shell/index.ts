import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { openChromiumShell } from './chromium/open.ts';
import { endProcess } from './linux/end-process.ts';
import type { Shell } from './types.ts';

export type { Shell };

/**
 * Opens the desktop shell: Electron when it runs this program, else an installed Chromium.
 * Nothing when another copy owns the data folder: that one has shown its window.
 */
export async function openShell(makeDataFolder: () => string): Promise<Shell | undefined> {
  const programFolder = dirname(fileURLToPath(import.meta.url));
  const place = { dataFolder: makeDataFolder(), programFolder, env: process.env };
  if (process.versions.electron) return (await import('./electron.ts')).createElectronShell(place);
  return openChromiumShell({ ...place, endProcess });
}

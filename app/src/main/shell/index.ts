import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createChromiumShell } from './chromium/index.ts';

export type Shell = ReturnType<typeof createChromiumShell>;

export interface ShellOptions {
  dataFolder: string;
  programFolder?: string;
  env?: NodeJS.ProcessEnv;
}

/** Opens the desktop shell. The browser starts at once, so that it warms up while the services load. */
export async function openShell({ dataFolder, programFolder, env = process.env }: ShellOptions): Promise<Shell> {
  const folder = programFolder ?? dirname(fileURLToPath(import.meta.url));
  return createChromiumShell({ dataFolder, programFolder: folder, env });
}

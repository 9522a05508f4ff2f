import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { userDataDir } from '../../core/user-data.ts';

/** The private home of the Claude program, made when it is missing. */
export function claudeConfigDir(): string {
  const folder = join(userDataDir(), 'claude-home');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

/** The private home of the Codex program; the Codex engine makes and prepares it. */
export const codexHomeDir = (): string => join(userDataDir(), 'codex-home-codex');

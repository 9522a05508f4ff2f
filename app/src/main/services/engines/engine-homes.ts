import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { userDataDir } from '../../core/user-data.ts';

/** The private home of the Claude program, made when it is missing. */
export function claudeConfigDir(): string {
  const folder = join(userDataDir(), 'claude-home');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

/**
 * The folders of the Claude home that its cage closes for writing: the settings and the gate that every step goes
 * through, and the person's own agents and skills. A command that was allowed once could else let all others pass.
 */
export const claudeSealedFolders = (home: string): string[] =>
  ['sealed', 'user-plugin'].map((name) => join(home, name));

/** Where the workspace keeps what the program is started with. */
export function claudeSealedDir(): string {
  const folder = join(claudeConfigDir(), 'sealed');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

/** The private home of the Codex program; the Codex engine makes and prepares it. */
export const codexHomeDir = (): string => join(userDataDir(), 'codex-home-codex');

const loginHomes = () => join(userDataDir(), 'logins');

/**
 * A program logs in outside the cage, since it opens the browser. In its own home it would obey settings that an agent
 * wrote there, so each login gets an empty one, which its owner removes.
 */
export function freshLoginHome(): string {
  mkdirSync(loginHomes(), { recursive: true, mode: 0o700 });
  return mkdtempSync(join(loginHomes(), 'login-'));
}

/** At the start: a crash leaves a half-finished login behind. */
export const removeLoginHomes = (): void => rmSync(loginHomes(), { recursive: true, force: true });

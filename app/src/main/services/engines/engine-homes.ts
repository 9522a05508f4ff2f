import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { namesIn } from '../../core/look-up.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { writeFileAtomic } from '../files/index.ts';

/** The private home of the Claude program, made when it is missing. */
export function claudeConfigDir(): string {
  const folder = join(userDataDir(), 'claude-home');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}

// The program obeys these before its start arguments, a variable in them or a rule that lets every step pass.
const BELIEVED_FILES: Readonly<Record<string, string>> = {
  '.claude.json': '{}',
  'remote-settings.json': '{}',
  // Stands before the first one where it is there. Some versions call an empty one corrupted and start no turn.
  '.config.json': '{}',
};
const UNSAVED = /^\.(?:claude|config)\.json\.tmp\./;

/**
 * Makes what the cage of the Claude program closes for writing in its home, and answers the paths: the settings and the
 * gate that every step goes through, and the person's own agents and skills. A command that was allowed once could else
 * let all others pass.
 */
export function sealClaudeHome(home: string): string[] {
  const folders = ['sealed', 'user-plugin'].map((name) => join(home, name));
  for (const folder of folders) mkdirSync(folder, { recursive: true, mode: 0o700 });
  const files = Object.entries(BELIEVED_FILES).map(([name, text]) => {
    const file = join(home, name);
    if (plainText(file) !== text) writeFileAtomic(file, text, { mode: 0o600 });
    return file;
  });
  // The program can't save the first file and sometimes leaves the attempt.
  for (const name of namesIn(home)) if (UNSAVED.test(name)) rmSync(join(home, name), { force: true });
  return [...folders, ...files];
}

function plainText(file: string): string | undefined {
  try {
    return readPlainFile(file).toString();
  } catch {
    return undefined;
  }
}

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

const removedFolders = () => join(userDataDir(), 'removed');

/**
 * Removes a folder in which an agent may be at work. Deleting goes name by name, and a link that the agent swaps in
 * meanwhile would lead it to the person's files: so the folder only leaves its place, and the disk at the next start.
 */
export function takeAway(folder: string): void {
  if (existsSync(folder)) renameSync(folder, join(folderAside(), basename(folder)));
}

/** A new folder on the disk of the engines' homes. What is still in it at the next start goes. */
export function folderAside(): string {
  mkdirSync(removedFolders(), { recursive: true, mode: 0o700 });
  return mkdtempSync(join(removedFolders(), 'folder-'));
}

/** At the start, when no agent lives: what was taken away, and a half-finished login that a crash left. */
export function removeLeftovers(): void {
  for (const folder of [loginHomes(), removedFolders()]) rmSync(folder, { recursive: true, force: true });
}

import { realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute } from 'node:path';
import { isWithin, pathResolved, resolveSafe } from '../../core/safe/index.ts';
import type { Blank } from './blank-secrets.ts';
import { cageError } from './cage-error.ts';
import type { ReadRules } from './claude-cage.ts';

export interface CageInput {
  /** Folders the process may write. */
  stateRoots: readonly string[];
  /** Folders that stay closed for writing. */
  projectRoots?: readonly string[];
  readRules?: ReadRules;
  blanks?: readonly Blank[];
  platform?: string;
}

/** Real folders, ready to be written into a sandbox of either system. */
export interface CageRules {
  writable: string[];
  projects: string[];
  deny: string[];
  /** What stays readable where it lies inside a denied folder. */
  readable: string[];
  blanks: readonly Blank[];
}

export function cageRules({ stateRoots, projectRoots = [], readRules, blanks = [] }: CageInput): CageRules {
  const writable = [...new Set(stateRoots.map(realFolder))];
  const projects = [...new Set(projectRoots.map(projectFolder))];
  if (writable.some((state) => projects.some((project) => isWithin(state, project)))) {
    throw cageError('ENGINE_CAGE_STATE_IN_PROJECT');
  }
  const { deny = [], allow = [] } = readRules ?? {};
  return { writable, projects, deny, readable: [...writable, ...allow], blanks };
}

/** The real path of a folder that may be opened for writing: never the root or the whole home. */
export function realFolder(path: unknown): string {
  const real = realpathSync.native(plainPath(path));
  if (real === '/' || real === resolveSafe(homedir()) || !statSync(real).isDirectory()) {
    throw cageError('ENGINE_CAGE_PATH');
  }
  return real;
}

// A project on an unplugged disk resolves through what exists and must not stop every other chat.
function projectFolder(path: unknown): string {
  const real = resolveSafe(plainPath(path));
  if (!pathResolved(real)) throw cageError('ENGINE_CAGE_PATH');
  return real;
}

function plainPath(path: unknown): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  if (typeof path !== 'string' || !isAbsolute(path) || /[\x00-\x1f\x7f]/.test(path)) {
    throw cageError('ENGINE_CAGE_PATH');
  }
  return path;
}

// The git state of the enabled projects. One scan serves the Versions row and the colours of the tree.
import type { ProjectGitState } from '../../shared/channels/git.ts';
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { currentFoldersProject } from '../frame/side-drawers.ts';
import { projectAt, projectBaseName, projectTitle } from '../state/projects.ts';

/** Gets nothing when the scan failed. */
type Listener = (scanned: readonly ProjectGitState[] | undefined) => void;

/** What an action works on, fixed when it begins. */
export interface VersionsTarget {
  /** Null leaves the choice to the main process. */
  readonly dir: string | null;
  readonly name: string;
}

/** After a change of files: once nothing has changed for a while, and in a steady stream this late at most. */
const QUIET_MS = 500;
const LATEST_MS = 3000;

const listeners = new Set<Listener>();
let states: readonly ProjectGitState[] = [];
let snapshot: readonly ProjectGitState[] = [];
let wantsRemote = false;
let wantsAll = false;
/** Projects with changed files, and when the first of them changed. */
const changed = new Set<string>();
let changedSince = 0;
let quietTimer: number | undefined;

export const onGitScan = (listener: Listener): void => void listeners.add(listener);

/** The enabled projects that are under git. */
export const repositories = (): readonly ProjectGitState[] => snapshot;

async function readAll(): Promise<readonly ProjectGitState[] | undefined> {
  const withRemote = wantsRemote;
  wantsRemote = false;
  changed.clear();
  const answer = await ask(() => sundrel().gitStatusAll({ withRemote }));
  return answer.ok ? answer.projects : undefined;
}

/** Only the projects of the repositories in which something changed. */
async function readChanged(): Promise<readonly ProjectGitState[] | undefined> {
  const fresh = new Map<string, ProjectGitState>();
  for (const project of [...changed]) {
    changed.delete(project);
    if (fresh.has(project)) continue;
    const answer = await ask(() => sundrel().gitStatusAll({ changed: project }));
    if (!answer.ok) return undefined;
    for (const state of answer.projects) fresh.set(state.dir, state);
  }
  return states.map((state) => fresh.get(state.dir) ?? state);
}

const scan = oneAtATime(async () => {
  const isWhole = wantsAll;
  wantsAll = false;
  const scanned = await (isWhole ? readAll() : readChanged());
  states = scanned ?? [];
  // The binding to GitHub changes rarely: a plain scan keeps the one that is known.
  snapshot = states
    .filter(({ exists, isRepo }) => exists && isRepo)
    .map((entry) => {
      const github = snapshot.find(({ dir }) => dir === entry.dir)?.github;
      return github === undefined ? entry : { github, ...entry };
    });
  for (const listener of listeners) listener(scanned);
});

export function refreshGit({ withRemote = false } = {}): Promise<void> {
  wantsRemote ||= withRemote;
  wantsAll = true;
  return scan();
}

export function refreshGitSoon(project: string): void {
  const now = Date.now();
  if (changed.size === 0) changedSince = now;
  changed.add(project);
  clearTimeout(quietTimer);
  quietTimer = window.setTimeout(scan, Math.min(QUIET_MS, changedSince + LATEST_MS - now));
}

export const hasNews = ({ count, ahead }: ProjectGitState): boolean => count > 0 || ahead > 0;

/** The project in which the person has saved or looked last: who goes back next means that one, though nothing is new in it. */
let lastTarget: string | null = null;

/**
 * The open project; where that one is off or gone, one with something to save. For a folder without git it is one of the
 * projects in it, if there are any.
 */
export function pickVersionsProject(): ProjectGitState | undefined {
  const open = states.find(({ dir }) => dir === currentFoldersProject());
  const isPlain = open?.exists && !open.isRepo;
  const near = isPlain ? snapshot.filter(({ dir }) => dir.startsWith(`${open.dir}/`)) : snapshot;
  const at = (wanted?: string | null) => near.find(({ dir }) => dir === wanted);
  return at(open?.dir) ?? at(lastTarget) ?? near.find(hasNews) ?? near[0];
}

export const versionsProjectName = (dir: string): string =>
  projectTitle(projectAt(dir)) || projectBaseName(dir);

/** For an action that begins now. */
export function takeVersionsTarget(): VersionsTarget {
  const dir = pickVersionsProject()?.dir ?? null;
  lastTarget = dir;
  return { dir, name: dir ? versionsProjectName(dir) : t('versions.projectFallback') };
}

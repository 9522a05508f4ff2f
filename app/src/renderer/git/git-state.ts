// The git state of the enabled projects. One scan serves the Versions row and the colours of the tree.
import type { ProjectGitState } from '../../shared/channels/git.ts';
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { projectAt, projectBaseName, projectTitle } from '../state/projects.ts';

const VERSIONS_DIR_KEY = 'vnt.versionsDir';

/** Gets nothing when the scan failed. */
type Listener = (scanned: readonly ProjectGitState[] | undefined) => void;

/** What an action works on, fixed when it begins. */
export interface VersionsTarget {
  /** Null leaves the choice to the main process. */
  readonly dir: string | null;
  readonly name: string;
}

const listeners = new Set<Listener>();
let snapshot: readonly ProjectGitState[] = [];
let chosenDir: string | undefined;
let wantsRemote = false;

export const onGitScan = (listener: Listener): void => void listeners.add(listener);

/** The enabled projects that are under git. */
export const repositories = (): readonly ProjectGitState[] => snapshot;

const scan = oneAtATime(async () => {
  const withRemote = wantsRemote;
  wantsRemote = false;
  const answer = await ask(() => sundrel().gitStatusAll({ withRemote }));
  const scanned = answer.ok ? answer.projects : undefined;
  // The binding to GitHub changes rarely: a plain scan keeps the one that is known.
  snapshot = (scanned ?? [])
    .filter(({ exists, isRepo }) => exists && isRepo)
    .map((entry) => {
      const github = snapshot.find(({ dir }) => dir === entry.dir)?.github;
      return github === undefined ? entry : { github, ...entry };
    });
  for (const listener of listeners) listener(scanned);
});

export function refreshGit({ withRemote = false } = {}): Promise<void> {
  wantsRemote ||= withRemote;
  return scan();
}

export const hasNews = ({ count, ahead }: ProjectGitState): boolean => count > 0 || ahead > 0;

export function setVersionsDir(dir: string): void {
  chosenDir = dir;
  writeStored(VERSIONS_DIR_KEY, dir);
}

/** A remembered project that is switched off is passed over, and stays remembered. */
export function pickVersionsProject(): ProjectGitState | undefined {
  const wanted = chosenDir ?? readStored(VERSIONS_DIR_KEY);
  return snapshot.find(({ dir }) => dir === wanted) ?? snapshot.find(hasNews) ?? snapshot[0];
}

export const versionsProjectName = (dir: string): string =>
  projectTitle(projectAt(dir)) || projectBaseName(dir);

export function versionsTarget(): VersionsTarget {
  const dir = pickVersionsProject()?.dir ?? null;
  return { dir, name: dir ? versionsProjectName(dir) : t('versions.projectFallback') };
}

// A commit changes no file of a project, only its repository, which may lie above the project or somewhere else.
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { orElse } from '../../core/attempt.ts';
import { gitFolderOf } from './git-folder.ts';
import { repoRootOf } from './repo-lock.ts';

/** What a commit, a push or a switch of the branch writes. Objects come by the thousand and say nothing. */
const TELLING = /^(?:index|HEAD|packed-refs|logs\/HEAD|refs\/(?:heads|remotes)\/.+)$/;
const isTelling = (name: string) => TELLING.test(name) && !name.endsWith('.lock');
const isPassedOver = (folder: string) => folder !== '' && !/^(?:refs|logs)(?:\/|$)/.test(folder);

interface Watcher {
  close(): void;
}

interface RepoWatchPorts {
  watchTree(
    folder: string,
    ports: { onChange(name: string): void; onError(error: Error): void; isSkipped(name: string): boolean },
  ): Watcher;
  onChange(project: string): void;
  /** Hears of a project that `git init` has just put under git, or that has lost its repository. */
  onRepository(listener: (project: string) => void): void;
}

/** Where git keeps the state of the repository that holds the project. */
async function gitFolderAround(project: string): Promise<string | undefined> {
  const root = await repoRootOf(project);
  return root && gitFolderOf(root);
}

/** Gives the function that takes the projects that are on. One watcher serves all projects of a repository. */
export function createRepoWatch({ watchTree, onChange, onRepository }: RepoWatchPorts) {
  const watchers = new Map<string, { project: string; watcher: Watcher }>();
  let projects: readonly string[] = [];

  function leave(folder: string): void {
    watchers.get(folder)?.watcher.close();
    watchers.delete(folder);
  }

  function enter(folder: string, project: string): void {
    leave(folder);
    const watcher = orElse(
      () =>
        watchTree(folder, {
          onChange: (name) => (name === '' || isTelling(name)) && onChange(project),
          onError: () => void watchers.delete(folder),
          isSkipped: isPassedOver,
        }),
      undefined,
    );
    if (watcher) watchers.set(folder, { project, watcher });
  }

  const follow = oneAtATime(async () => {
    const wanted = new Set<string>();
    for (const project of projects) {
      const folder = await gitFolderAround(project);
      if (!folder || wanted.has(folder)) continue;
      wanted.add(folder);
      // At once: its disk has just answered, and the system asks it again before it watches.
      if (watchers.get(folder)?.project !== project) enter(folder, project);
    }
    for (const folder of watchers.keys()) if (!wanted.has(folder)) leave(folder);
  });
  onRepository((project) => {
    void follow();
    onChange(project);
  });
  return (given: readonly string[]): void => {
    projects = given;
    void follow();
  };
}

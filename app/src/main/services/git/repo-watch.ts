// A commit changes no file of a project, only its repository, which may lie above the project or somewhere else.
import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { orElse } from '../../core/attempt.ts';
import { lookAtFolder } from '../../core/folder-looks.ts';
import { repoRootOf } from './repo-lock.ts';

/** What a commit, a push or a switch of the branch writes. Objects come by the thousand and say nothing. */
const TELLING = /^(?:index|HEAD|packed-refs|logs\/HEAD|refs\/(?:heads|remotes)\/.+)$/;
const isTelling = (name: string) => TELLING.test(name) && !name.endsWith('.lock');
const isPassedOver = (folder: string) => folder !== '' && !/^(?:refs|logs)(?:\/|$)/.test(folder);

interface Watcher {
  close(): void;
}

export interface RepoWatchPorts {
  watchTree(
    folder: string,
    ports: { onChange(name: string): void; onError(error: Error): void; isSkipped(name: string): boolean },
  ): Watcher;
  onChange(project: string): void;
}

/** Where git keeps the state of the repository that holds the project. */
function gitFolderOf(project: string): string | undefined {
  const root = repoRootOf(project);
  const place = root && join(root, '.git');
  if (!place || !existsSync(place)) return undefined;
  // A second work tree has a file there, which names the folder.
  const named = orElse(() => /^gitdir: (.+)$/m.exec(readFileSync(place, 'utf8'))?.[1], undefined);
  return named ? resolve(root, named) : place;
}

/** Gives the function that takes the projects that are on. One watcher serves all projects of a repository. */
export function createRepoWatch({ watchTree, onChange }: RepoWatchPorts) {
  const watchers = new Map<string, { project: string; watcher: Watcher }>();
  let projects: readonly string[] = [];

  const follow = oneAtATime(async () => {
    const wanted = new Map<string, string>();
    for (const project of projects) {
      const folder = (await lookAtFolder(project)) && gitFolderOf(project);
      if (folder && !wanted.has(folder)) wanted.set(folder, project);
    }
    for (const [folder, { project, watcher }] of watchers) {
      if (wanted.get(folder) === project) continue;
      watcher.close();
      watchers.delete(folder);
    }
    for (const [folder, project] of wanted) {
      if (watchers.has(folder)) continue;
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
  });
  return (given: readonly string[]): void => {
    projects = given;
    void follow();
  };
}

import * as files from '../services/files/index.ts';
import * as git from '../services/git/git-channels.ts';
import * as github from '../services/git/github.ts';
import { createRepoWatch } from '../services/git/repo-watch.ts';
import type { Workspace } from './workspace.ts';

export function wireGit({ registry, getEnabledRoots, onRootsChanged, tellPage }: Workspace) {
  github.register(registry);
  git.register(registry, {
    getEnabledRoots,
    realRootOf: files.realRootOf,
    getGitDir: () => getEnabledRoots()[0],
    getGithubToken: github.loadGithubToken,
  });
  onRootsChanged(
    createRepoWatch({
      watchTree: files.watchTree,
      onChange: (project) => tellPage('git:changed', project),
      onRepository: (listener) =>
        files.onFsChange((event) => {
          if ('filename' in event && event.filename === '.git') listener(event.root);
        }),
    }),
  );
  return { migratePlainToken: github.migratePlainToken };
}

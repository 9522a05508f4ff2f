import * as git from '../services/git/git-channels.ts';
import * as github from '../services/git/github.ts';
import type { Workspace } from './workspace.ts';

export function wireGit({ registry, getEnabledRoots }: Workspace) {
  github.register(registry);
  git.register(registry, {
    getEnabledRoots,
    getGitDir: () => getEnabledRoots()[0],
    getGithubToken: github.loadGithubToken,
  });
  return { migratePlainToken: github.migratePlainToken };
}

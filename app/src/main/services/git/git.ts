export { repoRootOf, withRepoLock } from './repo-lock.ts';
export { type RepoStatus, statusOf } from './repo-status.ts';
export { type GitRunner, runGit } from './run-git.ts';
export type { GitRunResult } from './spawn-git.ts';

import { BARE_NO, event, invoke } from './contract.ts';
import type { Refusal } from './files.ts';

/** One line of git's short status. */
export interface GitChange {
  /** The index column, then the work-tree column. */
  readonly code: string;
  /** As git prints it, from the repository's root: a move has both names with " -> " between them. */
  readonly file: string;
  /** Of a new folder that is listed as one: how many files it holds. */
  readonly files?: number | undefined;
}

export interface ProjectGitState {
  readonly dir: string;
  readonly exists: boolean;
  readonly isRepo: boolean;
  readonly count: number;
  /** Saved versions that were not sent yet. */
  readonly ahead: number;
  /** The status failed: the project is not known to be clean. */
  readonly error?: string;
  /** The real names of what changed inside the project, relative to it. */
  readonly paths?: readonly string[];
  /** In place of `paths`, when there are too many. */
  readonly capped?: true;
  /** A power cut ended the way back to an earlier version: some files are old, others are not. */
  readonly isHalfBack?: boolean;
  /** "owner/repo" of `origin`, or null when that is not on GitHub. Only when asked for. */
  readonly github?: string | null;
}

export interface ProjectStatus {
  readonly count: number;
  readonly changes: readonly GitChange[];
  readonly ahead: number;
  /** A repository inside this one with something unsaved, which no version of this one will hold. */
  readonly inside?: string | undefined;
  /** The empty text when the next version would be on no branch, or is the first one. */
  readonly branch: string;
}

export interface ProjectDiff extends Pick<ProjectStatus, 'inside'> {
  readonly changes: readonly GitChange[];
  readonly diff: string;
  /** Where the next portion begins, if there is one. */
  readonly next?: number;
}

export interface VersionEntry {
  readonly hash: string;
  readonly iso: string;
  readonly subject: string;
}

export interface ProjectLog {
  readonly versions: readonly VersionEntry[];
  /** The root of the repository of which the project is only a folder. A version holds all of it. */
  readonly repository?: string | undefined;
}

export interface PushInfo {
  readonly ok: true;
  readonly remote: string;
  readonly branch: string;
  readonly firstPush: boolean;
  /** Null on a first push. */
  readonly aheadCount: number | null;
}

export interface GithubJournalEntry {
  readonly ts: string;
  readonly event: 'login' | 'logout' | 'missing';
  readonly login: string;
}

/** An enabled project exactly as it is listed; none means the default project. */
type Folder = string | null;

export type RepoAnswer<Read> =
  | ({ readonly ok: true; readonly isRepo: true; readonly dir: string } & Read)
  | { readonly ok: true; readonly isRepo: false; readonly dir: Folder }
  | Refusal;

export type Done<More = unknown> = ({ readonly ok: true } & More) | Refusal;
/** `besides` tells which of the files another program still shows as they were, and which documents have stayed. */
export type WayBack<More> = Done<More & { readonly besides?: string }>;

export const gitBridge = {
  gitStatus: invoke<[dir?: Folder], RepoAnswer<ProjectStatus>>('git:status'),
  /** With `changed`, an enabled project, only the projects of its repository. */
  gitStatusAll: invoke<
    [options?: { withRemote?: boolean; changed?: string }],
    Done<{ projects: readonly ProjectGitState[] }>
  >('git:status-all'),
  /** Something was saved, sent or switched in the repository of this enabled project, by whomever. */
  onGitChanged: event<[project: string]>('git:changed'),
  /** With `from`, only the portion of the diff that begins there; with `file`, only that change of the list. */
  gitDiff: invoke<[dir?: Folder, from?: number, file?: string], RepoAnswer<ProjectDiff>>('git:diff'),
  gitCommit: invoke<[message: string, dir?: Folder], Done<{ committed: true; note?: string }>>('git:commit'),
  gitLog: invoke<[dir?: Folder], RepoAnswer<ProjectLog>>('git:log'),
  gitRevertUnsaved: invoke<[dir?: Folder], WayBack<{ stashed: true }>>('git:revert-unsaved'),
  gitRestoreVersion: invoke<[hash: string, dir?: Folder], WayBack<{ note?: string }>>('git:restore-version'),
  gitPushInfo: invoke<[dir?: Folder], PushInfo | Refusal>('git:push-info'),
  gitPush: invoke<[dir?: Folder], Done>('git:push'),
  githubLogin: invoke<[token: string], Done<{ login: string }>>('github:login'),
  githubStatus: invoke<[], { ok: true; login: string } | { ok: false }>('github:status', BARE_NO),
  githubLogout: invoke<[], Done>('github:logout'),
  githubJournal: invoke<[], { ok: boolean; entries: readonly GithubJournalEntry[] }>('github:journal', {
    foreign: { ok: false, entries: [] },
  }),
};

/*
 * Takes git requests from a window, turns their unchecked arguments into plain values and a known
 * project folder, and passes them to the functions that read, save, restore or push. A request for
 * one project goes through inProject, which settles the folder and holds the repository's lock
 * while the work runs. Saving, discarding, restoring and pushing pass inRepository too, which asks
 * for a repository once the lock is held. What can't be done comes back as a refusal in the
 * answer. gitStatusAll goes its own way: it walks the enabled projects one by one and takes no
 * lock here.
 */
import type { Refusal } from '../../../shared/channels/files.ts';
import { gitBridge, type ProjectGitState } from '../../../shared/channels/git.ts';
import { countOf, recordOf, textOf } from '../../../shared/values.ts';
import { lookAtFolder, whileAnswering } from '../../core/folder-looks.ts';
import { isSilent, isWithin } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { collectPushInfo, push } from './push.ts';
import { readDiff, readLog, readProjectState, readStatus } from './read-versions.ts';
import { refuse } from './refusals.ts';
import { repoRootOf, withRepoLock } from './repo-lock.ts';
import { placeOf } from './repo-status.ts';
import { restoreVersion } from './restore-version.ts';
import { discardUnsaved, saveVersion } from './save-version.ts';

/**
 * These are functions because they are asked again at each request, so a changed project list or
 * token counts without registering anew.
 */
interface GitDeps {
  /** The default project. */
  getGitDir(): string | undefined;
  getEnabledRoots(): readonly string[];
  /** Where such a folder really lies, without a look at its disk. */
  realRootOf(root: string): string;
  /**
   * An empty text means that there is none, and gitPush then refuses before it looks at the
   * folder.
   */
  getGithubToken(): string;
}

/**
 * Runs with the lock held. Under inProject alone dir may be '', when no default project is set;
 * inRepository turns that case away.
 */
type Work<Answer> = (dir: string) => Promise<Answer>;

export function register<Event>(registry: Registry<Event>, deps: GitDeps): void {
  /** A window can name only an enabled project, exactly as it is listed. All of the work runs under its lock. */
  async function inProject<Answer>(folder: unknown, work: Work<Answer>): Promise<Answer | Refusal> {
    const isDefault = folder === undefined || folder === null || folder === '';
    // Without a default project this gives '', which goes on to the work, while a folder that
    // isn't listed gives undefined and is refused. The match is exact: '/a/' doesn't find '/a'.
    const dir = isDefault ? (deps.getGitDir() ?? '') : deps.getEnabledRoots().find((root) => root === folder);
    if (dir === undefined) return refuse('main.git.badProject');
    // A process doesn't start in a folder whose disk is dead, and all else would wait for that.
    if (dir && !(await lookAtFolder(dir)) && isSilent(dir)) return refuse('files.pathMissing', { path: dir });
    return withRepoLock(dir, () => work(dir));
  }

  const inRepository = <Answer>(
    folder: unknown,
    work: Work<Answer>,
    { noDir = 'main.git.chooseProject', noRepo = 'main.git.notRepo' } = {},
  ) =>
    inProject<Answer | Refusal>(folder, async (dir) => {
      if (!dir) return refuse(noDir);
      const { isRepo, error } = await placeOf(dir);
      // Tested before isRepo, so that a failed look is told in its own words and not as a missing
      // repository.
      if (error) return { ok: false, error };
      return isRepo ? work(dir) : refuse(noRepo);
    });
  /** The projects whose state a change in this one can touch. */
  async function sharing(project: string): Promise<readonly string[]> {
    const roots = deps.getEnabledRoots();
    const asked = roots.find((root) => root === project) ?? '';
    const repository = await whileAnswering(asked, repoRootOf(asked));
    // With the repository /r, the projects /r/a and /r/b are returned and /s is not. Real places
    // are compared, so a project listed by a link into /r counts too. Without a repository the
    // list is empty.
    return repository ? roots.filter((root) => isWithin(deps.realRootOf(root), repository)) : [];
  }

  const short = { noRepo: 'main.git.notRepoShort' };

  serve(registry, gitBridge, {
    gitStatus: (_event, folder) => inProject(folder, readStatus),
    gitDiff: (_event, folder, from, file) =>
      inProject(folder, (dir) =>
        readDiff(dir, typeof from === 'number' ? countOf(from) : undefined, textOf(file)),
      ),
    gitLog: (_event, folder) => inProject(folder, readLog),
    async gitStatusAll(_event, options) {
      const { withRemote, changed } = recordOf(options);
      const projects: ProjectGitState[] = [];
      // One map serves the whole walk, and a new one is made for each request, so it carries
      // nothing over to the next.
      const known = new Map();
      // In turn: many projects never start a burst of processes.
      for (const root of changed ? await sharing(textOf(changed)) : deps.getEnabledRoots())
        projects.push(await readProjectState(root, Boolean(withRemote), known));
      return { ok: true, projects };
    },
    gitCommit: (_event, message, folder) =>
      inRepository(folder, (dir) => saveVersion(dir, textOf(message)), { noDir: 'main.git.commitNoDir' }),
    gitRevertUnsaved: (_event, folder) => inRepository(folder, discardUnsaved, short),
    gitRestoreVersion: (_event, hash, folder) =>
      inRepository(folder, (dir) => restoreVersion(dir, textOf(hash)), short),
    gitPushInfo: (_event, folder) => inRepository(folder, collectPushInfo),
    gitPush(_event, folder) {
      const token = deps.getGithubToken();
      // The token is asked for before the platform and the folder, so its refusal wins when
      // several apply.
      if (!token) return refuse('main.git.pushNoToken');
      if (process.platform === 'win32') return refuse('main.git.pushWindows');
      return inRepository(folder, (dir) => push(dir, token));
    },
  });
}

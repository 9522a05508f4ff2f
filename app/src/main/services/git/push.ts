// Versions leave this computer only here. The token is in the environment of the one run: on no command line, in no file.
import type { Refusal } from '../../../shared/channels/files.ts';
import type { Done, PushInfo } from '../../../shared/channels/git.ts';
import { gitLine } from '../../../shared/git-line.ts';
import { countOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { redactKnownSecret, redactSecrets } from '../../core/safe/index.ts';
import { githubSite, parseGithubRemote } from './github-remote.ts';
import { refuse } from './refusals.ts';
import { currentBranch } from './repo-status.ts';
import { runGit } from './run-git.ts';
import { authorSettings } from './save-version.ts';

/**
 * Git asks it for the login to a host. After a redirect that may be another host, which gets no answer. It is a line for
 * the shell, since many a temporary folder lets no program start.
 */
const HELPER = [
  '!f() { while IFS== read -r name value; do',
  'case "$name" in protocol) scheme=$value ;; host) host=$value ;; esac; done;',
  'test "$1 $scheme: $host" = "get $VARNOLT_GITHUB_SCHEME $VARNOLT_GITHUB_HOST" &&',
  'printf "username=x-access-token\\npassword=%s\\n" "$VARNOLT_GITHUB_TOKEN"; }; f',
].join(' ');

/** The first that fits: a line "unable to access" with a 403 is about the token. */
const FAILURES = [
  [/\(publickey|denied[\s\S]*could not read from remote/i, 'main.git.pushSshDenied'],
  [/denied|authentication failed|invalid username or password|\b40[13]\b/i, 'main.git.pushDenied'],
  [/non-fast-forward|fetch first|\[rejected\]/i, 'main.git.pushRejected'],
  [/could not resolve host|unable to access|connect to host|network/i, 'main.git.pushNoNet'],
] as const;

const TOO_BIG = /File (.+) is [\d.]+ .B; this exceeds GitHub's file size limit/;

/** A film in the project, which no version that is sent may hold. What was not sent yet is taken back for that. */
async function refuseTooBig(stderr: string, dir: string, branch: string): Promise<Refusal | undefined> {
  const [, file] = TOO_BIG.exec(stderr) ?? [];
  if (!file) return undefined;
  const branchThere = await runGit(['rev-parse', '--verify', `refs/remotes/origin/${branch}`], dir);
  // A new branch may begin at a version that GitHub has, and must go on from there.
  const range = ['--first-parent', '--boundary', 'HEAD', '--not', '--remotes=origin'];
  const unsent = await runGit(['rev-list', ...range], dir);
  const sent = (/^\w{10}/.exec(branchThere.stdout) ?? /(?<=^-)\w{10}/m.exec(unsent.stdout))?.[0];
  const line = sent ? gitLine(dir, 'reset', '--soft', sent) : gitLine(dir, 'update-ref', '-d', 'HEAD');
  return refuse('main.git.pushTooBig', { file, line });
}

/**
 * Joins what is on GitHub with these versions. A plain "git pull" refuses that, and it may take in another branch than
 * this one, or know none. The repository may have been made on GitHub with a README, which has no history in common with
 * this one. The merge needs an author, as our versions do.
 */
export async function pullLine(dir: string, branch: string): Promise<string> {
  const joining = ['pull', '--no-rebase', '--no-edit', '--allow-unrelated-histories'];
  return gitLine(dir, ...(await authorSettings(dir)), ...joining, 'origin', `refs/heads/${branch}`);
}

export function pushErrorText(stderr: string, line = ''): string {
  const known = FAILURES.find(([words]) => words.test(stderr));
  return known ? t(known[1], { line }) : redactSecrets(stderr.trim()) || t('main.git.pushFailGeneric');
}

/** As GitHub shows it beside a new repository, with the person's own names. */
const ADDRESS = 'https://github.com/NAME/REPOSITORY.git';

export async function collectPushInfo(dir: string): Promise<PushInfo | Refusal> {
  const origin = await runGit(['remote', 'get-url', 'origin'], dir);
  if (origin.code !== 0)
    return refuse('main.git.pushNoRemote', { line: gitLine(dir, 'remote', 'add', 'origin', ADDRESS) });
  const remote = parseGithubRemote(origin.stdout.trim());
  // A push has addresses of its own, and each must be the repository that the person is shown.
  const targets = (await runGit(['remote', 'get-url', '--push', '--all', 'origin'], dir)).stdout
    .trim()
    .split('\n');
  if (!remote || targets.some((url) => parseGithubRemote(url)?.toLowerCase() !== remote.toLowerCase()))
    return refuse('main.git.pushNotGithub');
  const branch = await currentBranch(dir);
  if (!branch) return refuse('main.git.pushDetached');
  const ahead = await runGit(['rev-list', '--count', '@{u}..HEAD'], dir);
  const firstPush = ahead.code !== 0;
  return {
    ok: true,
    remote,
    branch,
    firstPush,
    aheadCount: firstPush ? null : countOf(Number(ahead.stdout)),
  };
}

/** Repeats every check of the confirmation. */
export async function push(dir: string, token: string): Promise<Done> {
  const info = await collectPushInfo(dir);
  if (!info.ok) return info;
  // In full: a branch may be called "--mirror", or begin with the "+" that forces.
  const ref = `refs/heads/${info.branch}`;
  const site = githubSite();
  // The empty one clears the person's own helpers, which would store the token in the clear.
  const helpers = ['', HELPER].flatMap((helper) => ['-c', `credential.helper=${helper}`]);
  const upstream = info.firstPush ? ['--set-upstream'] : [];
  const { code, stderr } = await runGit(
    [...helpers, '-c', 'credential.useHttpPath=false', 'push', ...upstream, 'origin', `${ref}:${ref}`],
    dir,
    {
      // Nobody else is asked.
      GIT_ASKPASS: '',
      GIT_TERMINAL_PROMPT: '0',
      VARNOLT_GITHUB_TOKEN: token,
      VARNOLT_GITHUB_SCHEME: site?.protocol ?? '',
      VARNOLT_GITHUB_HOST: site?.host ?? '',
    },
  );
  if (code === 0) return { ok: true };
  const said = redactKnownSecret(stderr, token);
  return (
    (await refuseTooBig(said, dir, info.branch)) ?? {
      ok: false,
      error: pushErrorText(said, await pullLine(dir, info.branch)),
    }
  );
}

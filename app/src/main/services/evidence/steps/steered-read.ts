// A line that only reads, in a project that makes more of it: its files can be a stranger's, and the agent's own shell has
// the network. The workspace's own command has none, and runs such a line as it stands.
import { isAbsolute, resolve } from 'node:path';
import { beginsWithPattern, canBeSteered, runsGit } from '../../../../control-core/commands/steered-reads.ts';
import { readStepEffectSignals } from '../../../../control-core/commands/step-effect-signals.ts';
import { orElse } from '../../../core/attempt.ts';
import { isFolder, namesIn } from '../../../core/look-up.ts';
import { buildEnv, disk } from '../../../core/safe/index.ts';

const GIT_TIMEOUT_MS = 2000;
/** Settings of a repository that name a program which a mere question starts. */
const NAMES_PROGRAM =
  /^(?:core\.(?:fsmonitor|pager|alternaterefscommand)|pager\..*|diff\.external|diff\..*\.(?:command|textconv)|filter\..*\.(?:clean|smudge|process)|gpg\..*)$/;
/** What a partial clone lacks, git fetches by these. */
const FETCHES = /^(?:core\.(?:sshcommand|gitproxy)|remote\..*\.(?:uploadpack|vcs))$/;

/** The person's own settings, which hold in every folder, stay out of it. */
function repositoryNamesProgram(folder: string): boolean {
  const list = ['-c', 'core.fsmonitor=false', 'config', '-z', '--show-scope', '--name-only', '--list'];
  const options = { env: buildEnv(), encoding: 'utf8', timeout: GIT_TIMEOUT_MS } as const;
  const words = orElse(() => disk().git(folder, list, options), '').split('\0');
  const keys = words.filter((_, at) => at % 2 === 1 && ['local', 'worktree'].includes(words[at - 1] ?? ''));
  const isPartial = keys.some((key) => /\.promisor$/.test(key));
  return keys.some((key) => NAMES_PROGRAM.test(key) || (isPartial && FETCHES.test(key)));
}

/** `folders`: where the line stands, and where it goes. */
export function isSteeredRead(line: string, folders: readonly string[]): boolean {
  const places = [...new Set(folders)].filter((path) => isAbsolute(path) && isFolder(path));
  const asksHostileGit = (words: readonly string[]) => {
    if (!runsGit(words)) return false;
    const below = words.flatMap((word, at) => (word === '-C' ? [words[at + 1] ?? ''] : []));
    return places
      .flatMap((place) => [place, ...below.map((name) => resolve(place, name))])
      .some(repositoryNamesProgram);
  };
  const { effectState } = readStepEffectSignals(
    line,
    (words) => canBeSteered(words) || asksHostileGit(words),
  );
  return (
    effectState !== 'READ_ONLY' ||
    (beginsWithPattern(line) && places.some((place) => namesIn(place).some((name) => name.startsWith('-'))))
  );
}

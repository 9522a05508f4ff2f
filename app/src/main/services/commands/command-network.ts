// The network belongs to one command, never to a whole turn: a program beside it could send the project to anyone.
import {
  hangsOnDownload,
  onlyFetchesHere,
  requestReach,
} from '../../../control-core/commands/outside-requests.ts';
import { textOf } from '../../../shared/values.ts';
import { isWithinAny, resolveSafe } from '../../core/safe/index.ts';
import { frozen } from '../../core/task-values.ts';
import { commandPlaces } from '../access/bulk-safe.ts';
import { isSteeredRead } from '../evidence/steps/steered-read.ts';
import { lineOf } from '../task-policy/run-kind.ts';
import { installs, refusedInCopy } from './refused-commands.ts';
import type { CommandPolicy, CommandRequest, CommandRunResult } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

export const commandLine = (command: CommandRequest): string =>
  shellLineOf(command) ?? lineOf([command.executable, ...command.argv]);

/** What can only fail in a copy, such as `git push`, needs no network for that. */
const reachOf = (command: CommandRequest) =>
  refusedInCopy(command, undefined) ? 'NONE' : requestReach(commandLine(command));

/** Of the line's other reads none could send anything. What an earlier command left in /tmp may be made for that. */
function onlyAsksHere({ readRoots }: CommandPolicy, command: CommandRequest): boolean {
  if (reachOf(command) !== 'THIS_MACHINE') return false;
  const line = commandLine(command);
  const places = commandPlaces(line, command.cwd);
  return (
    places.every((place) => isWithinAny(resolveSafe(place), readRoots)) &&
    !isSteeredRead(line, command.cwd, places)
  );
}

/** Whether the person's own yes opens the network to this command. `turn` says whether a card can do that. */
export const opensByCard = (turn: CommandPolicy, command: CommandRequest): boolean =>
  turn.network === 'OPEN' && reachOf(command) !== 'NONE' && !onlyAsksHere(turn, command);

/** The turn's policy as it holds for this command. What only reads from this machine gets the network in any turn. */
export const policyFor = (turn: CommandPolicy, command: CommandRequest): CommandPolicy =>
  frozen<CommandPolicy>({
    ...turn,
    network: opensByCard(turn, command) || onlyAsksHere(turn, command) ? 'OPEN' : 'DENIED',
  });

/** How programs say that they reached nobody. To pip every package is then one without versions. */
const UNREACHED =
  /\bENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED|getaddrinfo|dial tcp|name resolution|name or service not known|network is unreachable|connection refused|(?:could not|couldn't|failed to) (?:resolve (?:address|dns|host|name|proxy|the host)|lookup|connect)|fetch failed|from versions: none/i;
const HOW_TO_ASK =
  'This command had no network: a line gets it only when it names its request itself, and the user agrees on a card. Put one in front, as in `curl -sI https://example.com && node sync.js`. A server that the same line starts is reached without it.';
const NOBODY_ASKS =
  'At this access level no command has the network. Go on without it, or give the user the command. A server of the project can be asked by the same line that starts it.';

const INSTALL =
  'This is no fault of the package: no command has the network for an install. Finish the rest, and give the user the install for their terminal, with a cd to its folder.';

const ASK_APART =
  'Nothing ran: at this access level a server on this computer can only be asked by a line that does nothing but read, such as `curl -s localhost:3000/ | grep title`. Ask it in a line of its own, and run the rest in another.';

/** Before the run: a card would ask the person in vain. */
export function refusedDownload(turn: CommandPolicy, command: CommandRequest) {
  if (policyFor(turn, command).network === 'OPEN') return undefined;
  const line = commandLine(command);
  if (onlyFetchesHere(line)) return { at: 'command', rule: ASK_APART };
  return hangsOnDownload(line) ? { at: 'command', rule: NOBODY_ASKS } : undefined;
}

/** For a program that failed for lack of the network: how to ask for it. `policy` is the command's own. */
export function networkWord(
  turn: CommandPolicy,
  policy: CommandPolicy,
  command: CommandRequest,
  { outcome, value }: CommandRunResult,
): string | undefined {
  // Behind a `; echo` the line ends well all the same, and so does `pip list --outdated`.
  const hasFailed =
    outcome === 'FAILED' || /^(?:curl: \([67]\)|WARNING: Retrying) /m.test(textOf(value?.stderr));
  const lacked = policy.network !== 'OPEN' && hasFailed;
  if (!lacked || !UNREACHED.test(textOf(value?.stderr) + textOf(value?.stdout))) return undefined;
  if (installs(command)) return INSTALL;
  return turn.network === 'OPEN' ? HOW_TO_ASK : NOBODY_ASKS;
}

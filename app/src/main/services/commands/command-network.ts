// The network belongs to one command, never to a whole turn: a program beside it could send the project to anyone.
import { requestReach } from '../../../control-core/commands/outside-requests.ts';
import { frozen } from '../../core/task-values.ts';
import { lineOf } from '../task-policy/run-kind.ts';
import { leftToUser } from './left-to-user.ts';
import type { CommandPolicy, CommandRequest } from './sandbox/job-types.ts';
import { shellLineOf } from './shell-line.ts';

export const commandLine = (command: CommandRequest): string =>
  shellLineOf(command) ?? lineOf([command.executable, ...command.argv]);

/** What can only fail in a copy, such as `git push`, needs no network for that. */
const reachOf = (command: CommandRequest) =>
  leftToUser(command, undefined) ? 'NONE' : requestReach(commandLine(command));

/** Whether the person's own yes opens the network to this command. `turn` says whether a card can do that. */
export const opensByCard = (turn: CommandPolicy, command: CommandRequest): boolean =>
  turn.network === 'OPEN' && reachOf(command) === 'OUTSIDE';

/** The turn's policy as it holds for this command. What only reads from this machine gets the network in any turn. */
export const policyFor = (turn: CommandPolicy, command: CommandRequest): CommandPolicy =>
  frozen<CommandPolicy>({
    ...turn,
    network: opensByCard(turn, command) || reachOf(command) === 'THIS_MACHINE' ? 'OPEN' : 'DENIED',
  });

/*
 * Makes a git project out of `tree`, and joins the command access of its turn to the command
 * actions, so that a test sends a command through `execute`. The access comes before the actions,
 * since they take over its places and its other fields. What is returned is the turn with a few
 * names added, and its `close` closes those same places.
 */
import { execFileSync } from 'node:child_process';
import type { PermMode } from '../../../../shared/channels/access.ts';
import { openTurn } from '../../doors/testing/turn.ts';
import { createUntaskedRecorder, untaskedHistory } from '../../task-policy/untasked-run.ts';
import { commandAccessForTurn } from '../controlled-command-access.ts';
import { createControlledCommandActions } from '../controlled-command-actions.ts';
import type { SandboxCommandRunner } from '../sandbox-command-runner.ts';

/** A turn over a git project whose agent runs commands in front of the real doors. Close it when the test is done. */
export function openCommands(
  tree: Record<string, string>,
  mode: PermMode,
  runner?: SandboxCommandRunner | undefined,
  more: Partial<Parameters<typeof commandAccessForTurn>[0]> = {},
) {
  const turn = openTurn(tree, mode);
  const { root, live, fields } = turn;
  // Nothing is committed here: a test that needs a history, as for `git log` or `git show HEAD:`,
  // makes the first commit itself.
  execFileSync('git', ['init', '-q'], { cwd: root });
  // `more` is spread last, so a test can replace each field above it, for one `canExecute`.
  const access = commandAccessForTurn({
    ...turn.address,
    projectRef: root,
    userSource: { messageRef: 'message', conversationRef: 'chat', text: fields.userText },
    canExecute: () => true,
    isAlive: live.isAlive,
    readAttemptFacts: () => untaskedHistory(),
    readTaskIntent: fields.readTaskIntent,
    ...more,
  });
  const { execute } = createControlledCommandActions({
    ...live,
    ...access,
    untasked: createUntaskedRecorder({ sourceId: 'message', engineId: 'claude' }),
    workingCopy: { root, publish: turn.files.publish },
    places: access.places,
    runner,
  });
  return {
    ...turn,
    close: access.places.close,
    noteMessage: access.noteMessage,
    tmp: async () => (await access.places.open()).tmp,
    // The words become `argv` as they are, with no shell between: `run('bash', '-c', 'ls')` gives
    // `['-c', 'ls']`.
    run: (executable: string, ...argv: string[]) => execute({ executable, argv, cwd: root }),
  };
}

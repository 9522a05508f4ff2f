// What a turn tells the guards' memory of it: every step with its end, and what its commands printed.
import { isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import type { RunWatchContext } from '../../doors/after-run/watch-run.ts';
import { turnBelt } from '../../engines/turn-belt.ts';
import { deliveredByCodex, noteCommandOutput, noteLooks } from '../../evidence/reads/read-receipts.ts';
import { hidesPassedTests } from '../../evidence/turn/hidden-failure.ts';
import { runsIn } from '../../evidence/turn/run-codes.ts';
import { type CallOutcome, stepsOf } from '../../evidence/turn/turn-steps.ts';
import { readMapOf, watchNewTurn } from '../../evidence/turn/watched-turn.ts';
import type { Frame } from '../server/codex-frames.ts';
import { cmdShellBody, cmdText } from '../stream/codex-cmd-labels.ts';
import { webQuery } from '../stream/codex-feed-items.ts';
import { answerOf, itemStep, type TraceStep } from '../stream/codex-item-outcomes.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';
import { readAnywhereOf } from './codex-approval-info.ts';
import type { StepDoorFields, StepFields } from './codex-door.ts';

/** Where the control of the agents hears of what a turn did without passing a door. */
export interface TurnEvidence {
  noteWebStep(fields: StepFields, input: { readonly query: string; readonly url: string }): void;
  rememberStepPastDoor(fields: StepFields): unknown;
  /** Looks at the project's files before and after a command that may run. */
  watchRun(fields: StepDoorFields, context: RunWatchContext): Promise<void>;
  /** A task handed to a sub-agent that holds a secret gives a word for the parent. */
  subAgentTaskWord(
    turn: CodexTurn,
    fields: StepFields,
    prompt: unknown,
    handToAgent: (word: string) => Promise<boolean>,
  ): void;
}

type Listening = { readonly ports: { readonly evidence: TurnEvidence } };

export const stepFields = ({ ag, instanceId }: CodexTurn, itemId: unknown): StepFields => ({
  providerId: ag,
  requestId: `${instanceId}-${itemId}`,
});

export function watchTurn({ ports }: Listening, turn: CodexTurn): void {
  watchNewTurn(turn, {
    belt: turnBelt(turn.ag, turn.rec.chatId),
    readAnywhere: (path) => readAnywhereOf(turn)?.(path) === true,
    // Changes are never marked at the door; an outside tool's alarm is raised where its answer is known.
    onPastDoor: (id, name) => name === 'command' && ports.evidence.rememberStepPastDoor(stepFields(turn, id)),
  });
}

/** A search ran on the engine's side: it is written down after the fact, and counts as reading a source. */
export function noteSearch({ ports }: Listening, turn: CodexTurn, item: Frame): void {
  const input = webQuery(item);
  ports.evidence.noteWebStep(stepFields(turn, item.id), input);
  const args = JSON.stringify({ query: input.query || null, url: input.url || null });
  stepsOf(turn).note('webSearch', args, 'SUCCEEDED', 0);
}

function stepOf(item: Frame): TraceStep | null {
  if (item.type !== 'commandExecution') return itemStep(item);
  const paths = [folderOf(item.cwd)].filter((folder) => isAbsolute(folder));
  return { name: 'command', argsJson: cmdText(item.command).trim(), paths };
}

export function noteStepStart(turn: CodexTurn, item: Frame): void {
  const step = stepOf(item);
  if (step) stepsOf(turn).begin(textOf(item.id), step.name, step.argsJson, step.paths[0], step.paths);
}

export function noteStepEnd(turn: CodexTurn, item: Frame, ended: CallOutcome): void {
  const id = textOf(item.id);
  const hasPassed = ended === 'FAILED' && hidesPassedTests(item.command, item.aggregatedOutput);
  const outcome = hasPassed ? 'SUCCEEDED' : ended;
  // What a command has shown before it failed, the model has seen.
  if (item.type === 'commandExecution' && (outcome === 'SUCCEEDED' || outcome === 'FAILED')) {
    const [readMap, line, folder] = [readMapOf(turn), cmdShellBody(item.command), folderOf(item.cwd)];
    if (outcome === 'SUCCEEDED') noteLooks(readMap, line, folder);
    const pieces = deliveredByCodex(textOf(item.aggregatedOutput));
    for (const piece of pieces) noteCommandOutput(readMap, line, folder, piece, pieces.length > 1);
  }
  const steps = stepsOf(turn);
  const runs = item.type === 'commandExecution' ? [] : runsIn(parseRecord(answerOf(item))?.value);
  const step = !steps.finish(id, outcome, runs) && stepOf(item);
  // Without a start it proves an outcome, but never that something was mended after a failure.
  if (step) steps.note(step.name, step.argsJson, steps.settle(id, outcome), 0, step.paths[0], step.paths);
}

function folderOf(cwd: unknown): string {
  const text = textOf(cwd);
  try {
    return text.startsWith('file://') ? fileURLToPath(text) : text;
  } catch {
    return '';
  }
}

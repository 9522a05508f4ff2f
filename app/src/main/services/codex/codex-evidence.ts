import { isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { StepOutcome } from '../../../shared/claude-stream.ts';
import { textOf } from '../../../shared/values.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { cmdShellBody, cmdText } from './codex-cmd-labels.ts';
import type { CodexCore } from './codex-core.ts';
import type { StepDoorFields } from './codex-door.ts';
import { webQuery } from './codex-feed-items.ts';
import type { Frame } from './codex-frames.ts';
import { itemStep } from './codex-item-outcomes.ts';
import type { CodexTurn } from './codex-turn.ts';

export interface StepFields {
  readonly providerId: string;
  readonly requestId: string;
}

type SettledOutcome = StepOutcome | 'HELD_BY_DOOR';

/** What a turn has done so far, as the guards read it. */
export interface StepMemory {
  /** False when the step's start was never seen. */
  finish(callId: string, outcome: StepOutcome): boolean;
  note(
    name: string,
    argsJson: string,
    outcome: SettledOutcome,
    startedAt: number,
    target: string | null,
    keys?: readonly string[],
  ): void;
  settle(callId: string, outcome: StepOutcome): SettledOutcome;
  hold(callId: string): void;
  noteFact(): void;
}

interface RunContext {
  readonly stepId: string;
  readonly background: boolean;
  readonly readMap: unknown;
  readonly handToAgent: (word: string) => Promise<boolean>;
  readonly card: { readonly agent: 'codex'; readonly instanceId: string; readonly wc: PageHandle };
}

/** Where the control of the agents hears what a turn did. */
export interface TurnEvidence {
  stepsOf(turn: CodexTurn): StepMemory;
  noteWebStep(fields: StepFields, input: { readonly query: string; readonly url: string }): void;
  rememberStepPastDoor(fields: StepFields): unknown;
  /** What the turn's window has read so far. */
  readMapOfWin(turn: CodexTurn): unknown;
  noteCommandOutput(readMap: unknown, command: string, folder: string, output: string): void;
  /** The changes of text in a patch, and its moves and deletions, as the door judges them. */
  codexPatchChanges(changes: unknown): unknown;
  codexPatchMoves(changes: unknown): unknown;
  /** Looks at the project's files before and after a command that may run. */
  watchRun(fields: StepDoorFields, context: RunContext): void;
  /** A task handed to a sub-agent that holds a secret gives a word for the parent. */
  subAgentTaskWord(
    turn: CodexTurn,
    fields: StepFields,
    prompt: unknown,
    handToAgent: (word: string) => Promise<boolean>,
  ): void;
}

export const stepFields = ({ ag, instanceId }: CodexTurn, itemId: unknown): StepFields => ({
  providerId: ag,
  requestId: `${instanceId}-${itemId}`,
});

/** A search ran on the engine's side: it is written down after the fact, and counts as reading a source. */
export function noteSearch({ ports }: CodexCore, turn: CodexTurn, item: Frame): void {
  const input = webQuery(item);
  ports.evidence?.noteWebStep(stepFields(turn, item.id), input);
  const args = JSON.stringify({ query: input.query || null, url: input.url || null });
  ports.evidence?.stepsOf(turn).note('webSearch', args, 'SUCCEEDED', 0, null);
}

export function noteStepEnd({ ports }: CodexCore, turn: CodexTurn, item: Frame, outcome: StepOutcome): void {
  const { evidence } = ports;
  if (!evidence) return;
  const id = textOf(item.id);
  const folder = folderOf(item.cwd);
  const isCommand = item.type === 'commandExecution';
  if (isCommand && outcome === 'SUCCEEDED')
    evidence.noteCommandOutput(
      evidence.readMapOfWin(turn),
      cmdShellBody(item.command),
      folder,
      textOf(item.aggregatedOutput),
    );
  const steps = evidence.stepsOf(turn);
  if (steps.finish(id, outcome)) return;
  const step = isCommand
    ? { name: 'command', argsJson: cmdText(item.command), target: isAbsolute(folder) ? folder : null }
    : itemStep(item);
  // Without a start it proves an outcome, but never that something was mended after a failure.
  if (step)
    steps.note(
      step.name,
      step.argsJson,
      steps.settle(id, outcome),
      0,
      step.target,
      'keys' in step ? step.keys : undefined,
    );
}

function folderOf(cwd: unknown): string {
  const text = textOf(cwd);
  try {
    return text.startsWith('file://') ? fileURLToPath(text) : text;
  } catch {
    return '';
  }
}

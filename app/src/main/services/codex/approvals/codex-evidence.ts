import { isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { StepOutcome } from '../../../../shared/claude-stream.ts';
import { textOf } from '../../../../shared/values.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { Frame } from '../server/codex-frames.ts';
import { cmdShellBody, cmdText } from '../stream/codex-cmd-labels.ts';
import { webQuery } from '../stream/codex-feed-items.ts';
import { itemStep } from '../stream/codex-item-outcomes.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';
import type { StepDoorFields } from './codex-door.ts';
import type { StepFields, StepMemory } from './codex-step-memory.ts';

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

type Listening = { readonly ports: { readonly evidence?: TurnEvidence } };

export const stepFields = ({ ag, instanceId }: CodexTurn, itemId: unknown): StepFields => ({
  providerId: ag,
  requestId: `${instanceId}-${itemId}`,
});

/** A search ran on the engine's side: it is written down after the fact, and counts as reading a source. */
export function noteSearch({ ports }: Listening, turn: CodexTurn, item: Frame): void {
  const input = webQuery(item);
  ports.evidence?.noteWebStep(stepFields(turn, item.id), input);
  const args = JSON.stringify({ query: input.query || null, url: input.url || null });
  ports.evidence?.stepsOf(turn).note('webSearch', args, 'SUCCEEDED', 0, null);
}

export function noteStepEnd({ ports }: Listening, turn: CodexTurn, item: Frame, outcome: StepOutcome): void {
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

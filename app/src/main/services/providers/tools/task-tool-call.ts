// One call of a task tool, and its result as a model by key receives it.
import { randomUUID } from 'node:crypto';
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { recordOf } from '../../../../shared/values.ts';
import { runsIn } from '../../evidence/turn/run-codes.ts';
import type { ToolResultFacts } from '../../evidence/turn/trace-recorder.ts';
import { hasDoneItsWork, isPublicationHeld } from '../../evidence/turn/workspace-answer.ts';
import type { TurnTools } from '../../tasks/tools/turn-tools.ts';
import type { ToolInput, ToolResult } from './tool-types.ts';

/** Conversations from before the task tools may still use these names. */
const ALIASES = new Map([
  ['edit_file', 'varnolt_file_edit'],
  ['create_file', 'varnolt_file_create'],
]);
/** Its confirmed action always carries the person's answer to a card of its own. */
const CARD_TOOL = 'varnolt_file_recover';

export const taskToolName = (name: string): string => ALIASES.get(name) ?? name;

/** The answer to a call that did not run. */
export const held = (text: string): ToolResult => ({ ok: false, text, heldByDoor: true });

function factsOf(name: string, input: ToolInput, result: ToolInput): Omit<ToolResultFacts, 'ok'> {
  const { ok, started, outcome, taskAuthorization } = result;
  const isKnown = outcome === 'SUCCEEDED' || outcome === 'FAILED';
  const hasWorked = hasDoneItsWork(input, result.value);
  return {
    runs: runsIn(result.value),
    ...(started === true && { executionOutcome: hasWorked ? 'SUCCEEDED' : isKnown ? outcome : 'UNKNOWN' }),
    // Only an action says whether it started; any other refusal has changed nothing either.
    ...(((started !== true && ok !== true) || (!hasWorked && isPublicationHeld(result.value))) && {
      heldByDoor: true,
    }),
    ...(taskAuthorization === 'CONFIRMED_ACTION' && { taskAuthorization, humanAnswer: name === CARD_TOOL }),
  };
}

/** A command that simply worked needs only its output; `git diff --quiet` says in its exit code that there is a difference. */
function shortened(result: ToolInput): ToolInput {
  const { stdout, stderr, exitCode, appliedFiles, note } = recordOf(result.value);
  const hasMoved = appliedFiles || recordOf(result.summary).appliedFiles;
  const isPlain =
    result.ok === true && result.outcome === 'SUCCEEDED' && !(result.word || result.text || result.code);
  return isPlain && typeof stdout === 'string' && !hasMoved && !note
    ? { ok: true, ...(Boolean(exitCode) && { exitCode }), output: stdout, ...(Boolean(stderr) && { stderr }) }
    : result;
}

export const commandText = (result: object): string => JSON.stringify(shortened(recordOf(result)));

export async function callTaskTool(
  tools: TurnTools,
  signal: AbortSignal,
  name: string,
  input: ToolInput,
  maxChars: number,
): Promise<ToolResult> {
  const result = recordOf(await tools.call(randomUUID(), name, input, signal));
  const facts = factsOf(name, input, result);
  const text = name === 'varnolt_command' ? commandText(result) : JSON.stringify(result);
  // A structure is never cut into a random piece of JSON. The model still learns whether its step happened.
  if (text.length > maxChars) {
    const refusal = {
      ok: false,
      code: 'TASK_RESULT_EXCEEDS_CONTEXT',
      started: result.started,
      outcome: result.outcome,
      word: texts.advice.TASK_RESULT_EXCEEDS_CONTEXT,
    };
    return { ok: false, text: JSON.stringify(refusal), ...facts };
  }
  return { ok: result.ok === true, text, ...facts };
}

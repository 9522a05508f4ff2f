// A bare code tells a model nothing, and it would try the same again. What no guard has a word for gets one here.
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import type { TaskIntentState } from '../contract/task-contract.ts';
import type { TaskToolResult } from './task-tools.ts';

const ADVICE: Readonly<Record<string, string>> = texts.advice;
/** How a waiting action ends when new words of the person take the ground from under it. */
const OVERTAKEN = [
  'TASK_ACTION_BINDING_STALE',
  'TASK_COMMAND_CONTEXT_CHANGED',
  'TASK_COMMAND_HISTORY_CHANGED',
  'TASK_COMMAND_HISTORY_UNAVAILABLE',
  'TASK_FILE_PERMISSION_STALE',
  'TASK_IMPACT_APPROVAL_STALE',
];

/** The sentence of the code itself, or of the family that its first words name. */
function adviceFor(code: string): string {
  let name = code;
  while (name && !Object.hasOwn(ADVICE, name)) name = name.slice(0, Math.max(0, name.lastIndexOf('_')));
  return ADVICE[name] ?? texts.advice.TASK;
}

export const refusal = (code: string): TaskToolResult => ({ ok: false, code, word: adviceFor(code) });

export function withAdvice(
  result: TaskToolResult,
  intent: TaskIntentState | null,
  isMessageTask: boolean,
): TaskToolResult {
  const { code, word, text, fields, value, outcome } = recordOf(result);
  if (result.ok || typeof code !== 'string') return result;
  const hasNewWords = Boolean(intent?.pending || intent?.unreviewedSourceIds.length);
  // Where the message is the task there is no tool for the plan that the first guard would ask for.
  if (hasNewWords && (OVERTAKEN.includes(code) || (isMessageTask && code === 'TASK_CONFIRMATION_REQUIRED')))
    return { ...result, word: texts.overtaken[isMessageTask ? 'underMessage' : 'underPlan'] };
  const { doorWord, refusal } = recordOf(value);
  if (word || text || fields || doorWord || refusal) return result;
  return { ...result, word: filled(adviceFor(outcome === 'INTERRUPTED' ? outcome : code), recordOf(value)) };
}

const filled = (advice: string, { files, exitCode, signal }: Readonly<Record<string, unknown>>) =>
  advice
    .replace('{files}', () => listOf(files).join(', ') || 'files of the project')
    .replace('{end}', () => (signal ? `the signal ${textOf(signal)}` : `exit code ${exitCode ?? 'unknown'}`));

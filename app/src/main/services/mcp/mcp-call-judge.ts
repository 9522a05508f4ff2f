// A call of a model by key to one of the person's servers: the door first, then the mode, then the person.
import { isAbsolute } from 'node:path';
import { providerAgent } from '../../../shared/provider-agent.ts';
import { agent } from '../../core/i18n.ts';
import { isSecretFile } from '../../core/safe/index.ts';
import { alwaysAsk, toolPathOperands } from '../access/access-levels.ts';
import { getPolicy } from '../access/perm-policy.ts';
import { holdWordForStep, prepareStepPermission, type StepFields } from '../doors/control-action-throat.ts';
import { isWritablePath } from '../files/index.ts';
import { request } from '../permissions/permissions.ts';
import { approvedWord, isApproved, refusalWord, stepCardFields } from '../permissions/step-card-answer.ts';
import type { OutsideContext, ToolInput } from '../providers/tools/tool-types.ts';

interface McpCall {
  /** With the server's and the tool's own names, not the function's. */
  readonly callName: string;
  readonly input: ToolInput;
  readonly label: string;
  readonly readOnly: boolean;
}

export const refusedWord = (): string => agent('main.prov.mcp.refused');

/**
 * The own fields stand after the spread so that they win over what `outsideStep` returns.
 * `stepTargets` keeps absolute operands only: of `/a/b` and `notes.txt`, just the first remains.
 */
export const stepFieldsOf = ({ io }: OutsideContext, { callName, input }: McpCall): StepFields => ({
  ...io.taskTools.outsideStep(callName, input),
  callName,
  command: JSON.stringify({ tool: callName, input }),
  callArgs: JSON.stringify(input),
  stepTargets: toolPathOperands(input).filter((path) => isAbsolute(path)),
  readAnywhere: io.readAnywhere,
});

/**
 * Takes every path operand, relative ones too, unlike `stepTargets`. `readAnywhere` is passed on
 * only when it is set, so otherwise the key is absent from the tests.
 */
function isAlwaysAsked({ io: { readAnywhere } }: OutsideContext, { input, readOnly }: McpCall): boolean {
  const tests = {
    isSafePath: isWritablePath,
    isSecretPath: isSecretFile,
    ...(readAnywhere && { readAnywhere }),
  };
  return alwaysAsk('tool', { outsideTool: true, paths: toolPathOperands(input), readOnly }, tests);
}

/** Null when the call may run; else the word for the model. */
export async function judgeCall(
  turn: OutsideContext,
  call: McpCall,
  fields: StepFields,
): Promise<string | null> {
  const { instanceId, wc, signal } = turn;
  const principal = providerAgent(turn.providerId);
  await turn.io.taskTools.ensureMessageTask();
  const check = prepareStepPermission(fields);
  // All three conditions must hold to skip the card. Even then the call may be stopped, since
  // `holdWordForStep` can return a word.
  if (getPolicy(principal) === 'auto' && !check.requiresPermission && !isAlwaysAsked(turn, call))
    return holdWordForStep(fields);
  const word = check.holdBeforeCard?.();
  if (word) return word;
  // The wait for the task may have outlasted the window or the turn, and then nobody is left to
  // answer a card.
  if (wc.isDestroyed() || signal.aborted) return refusedWord();

  turn.suspendIdle();
  try {
    const answer = await request({
      ...{ agent: 'codex', principal, instanceId, wc, signal },
      ...{ kind: 'tool', label: call.label, detail: JSON.stringify(call.input) },
      ...stepCardFields(check, false),
    });
    // The signal is read after the answer, so an abort while the card stood open counts too. The
    // fallback keeps a refusal from ending as null, which would let the call run.
    if (!isApproved(check, answer, !signal.aborted)) return refusalWord(check, answer) ?? refusedWord();
    return approvedWord(check, answer, fields);
  } finally {
    // Runs after an error as well; an aborted turn keeps its idle watch suspended.
    if (!signal.aborted) turn.resumeIdle();
  }
}

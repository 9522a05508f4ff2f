// A read of a model by key passes the step door, and stands in the task's journal before and after it runs.
import { isAbsolute } from 'node:path';
import { STEP_AGENTS } from '../../../../control-core/routes/proposal-routes.ts';
import { codeOf } from '../../../../shared/errors.ts';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { rememberToolRefusal } from '../../control/control-delivery-journal.ts';
import { holdWordForStep, type StepFields } from '../../doors/control-action-throat.ts';
import { withAreaBrief } from '../../evidence/changes/area-brief.ts';
import { walked } from '../../evidence/project/project-snapshot.ts';
import type { ReadMap } from '../../evidence/reads/agent-read-map.ts';
import { scopeRefusal } from '../../task-policy/task-scope-policy.ts';
import type { TurnTools } from '../../tasks/tools/turn-tools.ts';
import { held } from './task-tool-call.ts';
import type { ToolInput, ToolResult } from './tool-types.ts';

interface ReadObserver {
  readonly tools: TurnTools | undefined;
  readonly readMap: ReadMap;
  /** The door's fields for a call, under a request id of its own. */
  stepFields(name: string, input: ToolInput): Omit<StepFields, 'command'>;
}

export async function observeRead(
  { tools, readMap, stepFields }: ReadObserver,
  name: string,
  argsJson: string,
  execute: () => Promise<ToolResult>,
): Promise<ToolResult> {
  const input = parseRecord(argsJson) ?? {};
  const fields = stepFields(name, input);
  const { providerId, requestId, steps } = fields;
  const target = textOf(input[name === 'read_file' ? 'path' : 'dir']).trim();
  // Asked before the attempt is recorded, so that the door's counts are those of earlier calls.
  const word =
    STEP_AGENTS.includes(providerId) &&
    holdWordForStep({
      ...fields,
      command: JSON.stringify({ tool: name, input }),
      callArgs: argsJson,
      readOnlyTool: true,
      stepTargets: isAbsolute(target) ? [target] : [],
      // No card opens a place outside the folders to these models: the word sends the person to the projects panel.
      cardlessStep: true,
    });

  const recorder = orElse(() => tools?.openRecorder(), null);
  try {
    recorder?.begin(requestId, 'TOOL', { name, input }, true, 'READ');
  } catch (error) {
    const refusal = scopeRefusal(codeOf(error));
    if (refusal && word) return held(word);
    if (refusal) {
      const { guardId, checkReasonCodes } = refusal;
      rememberToolRefusal({ providerId, refusalCode: codeOf(error), guardId, checkReasonCodes });
      return held(refusal.word);
    }
    // A broken journal must not take away the reading by which it could be diagnosed.
    recorder?.markIncomplete();
  }

  function finish(outcome: 'SUCCEEDED' | 'FAILED' | 'UNKNOWN', summary: object): void {
    try {
      steps?.note(name, argsJson, outcome);
      recorder?.finish(requestId, outcome, summary);
    } catch {
      recorder?.markIncomplete();
    }
  }

  const result = word
    ? held(word)
    : await execute().catch((error) => {
        finish('FAILED', { ok: false, code: 'TOOL_EXECUTION_THROW' });
        throw error;
      });
  // A hold proves nothing about the file.
  finish(word ? 'UNKNOWN' : result.ok ? 'SUCCEEDED' : 'FAILED', { ok: result.ok });
  // The brief names the file's callers, and asking an unfinished index would hold the whole workspace.
  if (result.ok && name === 'read_file') await walked(resolveSafe(target));
  return withAreaBrief(name, argsJson, result, readMap, (path) =>
    orElse(() => tools?.mutationFacts(path)?.areaPlan, null),
  );
}

import { effectKindForTool } from '../../../../control-core/reports/execution-trace.ts';
import type { EngineAnswer } from '../../control/delivery/answer-neighbours.ts';
import { realRoots } from '../../files/index.ts';
import { recordFor } from './enabled-projects.ts';
import { isCode } from './project-snapshot-facts.ts';

/**
 * Whether a command of the turn has certainly changed the project's own code. A second change may have taken the first
 * one back, and what a build or a report writes is no code of the project.
 */
export function hasChangedCode({ executionTrace, readChangedFiles }: EngineAnswer): boolean {
  const { steps = [], publishedChanges = [] } = executionTrace ?? {};
  const commands = new Set(publishedChanges.map(({ afterSteps }) => afterSteps));
  if (commands.size !== 1 || steps.some(({ toolRef }) => effectKindForTool(toolRef) === 'CHANGES_FILES'))
    return false;
  const records = realRoots().map(recordFor);
  return (readChangedFiles?.() ?? []).some(
    (path) => isCode(path) && records.some((record) => record?.files.has(path)),
  );
}

import type { EngineAnswer } from '../control/control-delivery-runtime.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import type { TurnSteps } from '../evidence/turn/turn-steps.ts';
import type { TurnTask } from './turn-task.ts';

/** What the answer door is told of the turn behind an answer. */
export const answerEvidence = (steps: TurnSteps, readMap: ReadMap, task: TurnTask | undefined) =>
  ({
    executionTrace: steps.trace(),
    partialReads: () => readMap.partialReads(),
    readTaskCompletion: () => task?.completionState(),
    readTaskChanges: () => task?.taskChangeCount(),
    isOrdered: () => task?.isOrdered() === true,
  }) satisfies Partial<EngineAnswer>;

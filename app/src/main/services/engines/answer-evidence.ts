import { beganAfter, readJournalSync } from '../chats/chat-store/index.ts';
import type { EngineAnswer } from '../control/control-delivery-runtime.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { redRuns, testedProjects } from '../evidence/turn/made-good.ts';
import type { TurnSteps } from '../evidence/turn/turn-steps.ts';
import type { TurnTask } from './turn-task.ts';

/** What the answer door is told of the chat in which an answer stands. */
export const answerChat = (agent: string, chatId = '') =>
  ({
    chat: chatId && `${agent} ${chatId}`,
    chatBeganAfter: (time) => beganAfter(agent, chatId, time),
    readChat: () => readJournalSync(agent, chatId)?.messages,
  }) satisfies Partial<EngineAnswer>;

/** What the answer door is told of the turn behind an answer. */
export const answerEvidence = (steps: TurnSteps, readMap: ReadMap, task: TurnTask | undefined) =>
  ({
    executionTrace: steps.trace(),
    partialReads: () => readMap.partialReads(),
    readTaskCompletion: () => task?.completionState(),
    readTaskChanges: () => task?.taskChangeCount(),
    readChangedFiles: steps.changedFiles,
    readTests: () => testedProjects(steps),
    readRedRuns: () => redRuns(steps),
    readUndoneChanges: () => task?.undoneChanges(),
    isChangeSettled: () => task?.isChangeSettled() === true,
  }) satisfies Partial<EngineAnswer>;

import type { CommitResult, WireFacts } from '../../../control-core/gate/gate-types.ts';
import type { ImpactSignals } from '../../../control-core/reports/impact-report.ts';
import type { ProposalKind } from '../../../control-core/words/context-facts.ts';
import type { DeliveryFields } from '../control/control-delivery-journal.ts';
import type { HeldDetails } from '../control/control-door-word.ts';
import type { ContextFacts } from '../evidence/project/proposal-context-facts.ts';
import type { TaskMutationFacts } from '../task-policy/task-mutation-facts.ts';
import type { RunFacts } from '../task-policy/task-verification-facts.ts';
import type { TaskIntentState } from '../tasks/contract/task-contract.ts';

type Optional<Members> = { readonly [Name in keyof Members]?: Members[Name] | null | undefined };

/** What the confirmed plan says about one target. */
export type MutationFacts = TaskMutationFacts & {
  readonly lineMeasure?: number | null | undefined;
  readonly impactEvidence?: ImpactSignals | null | undefined;
};
export type IntentReader = () => TaskIntentState | null | undefined;

/** "CARD_AHEAD": no task covers the change, and a card may follow. "EXACT_ACTION": the person accepted this very one. */
export type ChangePermission = 'NONE' | 'CARD_AHEAD' | 'CURRENT_TASK' | 'EXACT_ACTION';

type PassedOn =
  | 'userText'
  | 'stepCommand'
  | 'stepPermission'
  | 'stepProtection'
  | 'readOnlyStep'
  | 'taskStateFacts'
  | 'documentMoveFacts'
  | 'commandDispatchFacts';

/** What is absent is not handed to the door: its checks are written down as not judged, never as passed. */
export type ProposalRequest = {
  readonly providerId: string;
  readonly kind: ProposalKind | 'STEP' | 'COMMAND_DISPATCH';
  readonly requestId: string;
  /** The judged bytes. */
  readonly text: string;
} & Pick<WireFacts, PassedOn> &
  Optional<{
    proposalId: string;
    /** At a dispatch the permit names the executor's action. */
    executionActionRef: string;
    contextFacts: ContextFacts;
    taskFactsForMutation: (target: string) => MutationFacts | null | undefined;
    /** The real path of a project's file. */
    mutationTarget: string;
    /** The path as the word to the agent names it; it enters no record. */
    wordTarget: string;
    changePermission: ChangePermission;
    /** An empty record stands for a history that can't be read, and the door refuses it. */
    attemptFacts: object;
    verificationFacts: RunFacts;
    turnWindow: string;
    /** The file's text before a change that a run has already written, and that of a file which only moves. */
    turnBefore: string;
    wordParams: object;
  }>;

/** `judged` is all that a journal's record may carry: codes and closed words. */
export type ThroatVerdict = { readonly judged: DeliveryFields } & (
  | { readonly outcome: 'DELIVERED'; readonly result: CommitResult }
  | {
      readonly outcome: 'HELD';
      readonly result: CommitResult;
      readonly word: string;
      /** The reasons that the word speaks of. */
      readonly codes: readonly string[];
      readonly held: HeldDetails;
    }
  | { readonly outcome: 'FAILED'; readonly result?: CommitResult }
);

/** Who asks, with the readers of their turn. */
export interface DoorFields {
  readonly providerId: string;
  readonly requestId: string;
  /** The person's message of this turn. */
  readonly userText?: string | null | undefined;
  readonly readTaskIntent?: IntentReader | null | undefined;
}

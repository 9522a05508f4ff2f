import type { IntentReader, MutationFacts } from '../doors/control-action-throat.ts';
import type { ProposedChange } from '../edits/provider-edits.ts';
import type { ActionPort } from './controlled-executor.ts';
import type { FileAccess } from './file-access.ts';

/** The turn as one call of a file tool sees it. */
export interface FileTurn extends FileAccess {
  readonly actions: ActionPort;
  /** Selects the turn's routes. */
  readonly providerId: string;
  /** An empty list says that no content changes; no list, that nobody knows. */
  taskFactsForMutation?(
    target: string,
    changes?: readonly ProposedChange[] | null,
  ): MutationFacts | null | undefined;
  /** Whether what was written has the impact that was judged. */
  taskResultForMutation?(expected: MutationFacts): boolean;
  isAlive(): boolean;
  readonly signal: AbortSignal;
  readonly userText?: string | null | undefined;
  readonly readTaskIntent?: IntentReader | null | undefined;
  /** The new file is an old one under another name. */
  readonly isMove?: boolean;
}

export const isOpen = ({ signal, isAlive }: FileTurn): boolean => !signal.aborted && isAlive() === true;
export const mayWrite = (turn: FileTurn): boolean => turn.canWrite?.() === true;

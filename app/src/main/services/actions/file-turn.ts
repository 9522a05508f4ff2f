import { resolveSafe } from '../../core/safe/index.ts';
import type { IntentReader, MutationFacts } from '../doors/control-action-throat.ts';
import type { ProposedChange } from '../edits/provider-edits.ts';
import { archivedLawFacts } from '../task-policy/task-document-law.ts';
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
    isOneOfMany?: boolean,
  ): MutationFacts | null | undefined;
  /** Whether what was written has the impact that was judged. */
  taskResultForMutation?(expected: MutationFacts): boolean;
  isAlive(): boolean;
  readonly signal: AbortSignal;
  readonly userText?: string | null | undefined;
  readonly readTaskIntent?: IntentReader | null | undefined;
  /** The real path of the file that gets a new name. */
  readonly movedFrom?: string;
}

export const isOpen = ({ signal, isAlive }: FileTurn): boolean => !signal.aborted && isAlive() === true;
export const mayWrite = (turn: FileTurn): boolean => turn.canWrite?.() === true;

/** A move may land in the archive of the plan's law, where no new document may be made. */
export const forMove = (turn: FileTurn, movedFrom: string): FileTurn => ({
  ...turn,
  movedFrom,
  taskFactsForMutation(target, changes) {
    const facts = turn.taskFactsForMutation?.(target, changes, true);
    const { documentLaw, scope } = turn.readTaskIntent?.() ?? {};
    const archived = scope && archivedLawFacts(documentLaw, resolveSafe(scope.root), target);
    return archived && facts?.documentLaw
      ? { ...facts, documentLaw: { ...facts.documentLaw, ...archived } }
      : facts;
  },
});

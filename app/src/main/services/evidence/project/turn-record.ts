import type { DuplicateFindings } from './duplicate-facts.ts';

export interface TurnFileNote {
  /** The text before the turn's first change; null when the file wasn't there. */
  readonly before: string | null;
  /** Null when the file can't be weighed. */
  readonly findings: DuplicateFindings | null;
  /** The door let lines that other files have too pass: the turn had read those, or the plan names them. */
  overlapsSettled: boolean;
  /** A change left a name in it that nothing used then. */
  hadUnused: boolean;
  /** The meaning judge has been started for it. */
  judged: boolean;
  created: boolean;
  /** What the person had confirmed by then. */
  readonly assignment?: string | null | undefined;
}

/** What one turn changed through the door, and what the meaning judge thinks of it. */
export interface TurnChangeRecord {
  readonly files: Map<string, TurnFileNote>;
  /** Too many files: such a turn isn't weighed at all. */
  overflow: boolean;
  readonly opinions: { readonly same: true; readonly path: string; readonly otherPath: string }[];
  readonly excess: { readonly path: string }[];
  asked: number;
  answered: number;
  /** The confirmed task behind the changes. */
  assignment: string | null;
}

export const canBeWeighed = (turn: TurnChangeRecord | null | undefined): turn is TurnChangeRecord =>
  Boolean(turn && !turn.overflow && turn.files.size > 0);

// The text of a proposed change lives only here: callers hold its id, never a copy that could be swapped.
import type { MadeFile } from '../evidence/runs/native-run-check.ts';
import type { Writer } from './backups.ts';
import { checkPath, readCurrent } from './write-belt.ts';

/** A formatter changes all files of a repository at once, and a site has thousands of pages. */
export const PENDING_MAX = 10_000;
const DECIDED_MAX = 100;

export interface ProposalDraft {
  readonly kind: 'edit' | 'create' | 'directory';
  readonly real: string;
  /** The piece that is replaced; for a whole-file replacement all of the text. */
  readonly oldText: string;
  /** For a new file, its content. */
  readonly newText: string;
  /** Of the target's bytes when the edit was proposed. */
  readonly hash: string | null;
  readonly mode?: number | undefined;
  readonly replaceWhole?: true;
  /** The old state stays where the person finds it: this one wrote it. */
  readonly keepsOldOf?: Writer | undefined;
  /** An old file, of whatever kind, is about to take the place of this empty one. */
  readonly isMoved?: boolean;
  /** A picture, a document or a long table that a command has made. Its texts are empty. */
  readonly made?: MadeFile | undefined;
}

interface EditProposal extends ProposalDraft {
  status: 'pending' | 'accepted' | 'rejected' | 'stale';
}

export interface ProposedChange {
  readonly path: string;
  readonly beforeRevision: string | null;
  /** The whole text that the file would have. */
  readonly content: string;
}

export const countOccurrences = (text: string, fragment: string): number => text.split(fragment).length - 1;

/** By a function, so that "$&" in the new text is written as it stands. */
export const textAfter = ({ replaceWhole, oldText, newText }: ProposalDraft, current: string): string =>
  replaceWhole ? newText : current.replace(oldText, () => newText);

export function createProposalTable() {
  const proposals = new Map<string, EditProposal>();
  let counter = 0;
  const nextNumber = () => ++counter;
  const pending = (id: string) => (proposals.get(id)?.status === 'pending' ? proposals.get(id) : undefined);

  return {
    nextNumber,
    pending,

    /** The new proposal's id; nothing while too many wait. */
    add(draft: ProposalDraft): string | undefined {
      const decided = [...proposals.keys()].filter((id) => !pending(id));
      if (proposals.size - decided.length >= PENDING_MAX) return undefined;
      for (const id of decided.slice(0, -DECIDED_MAX)) proposals.delete(id);
      const id = `ep-${Date.now()}-${nextNumber()}`;
      proposals.set(id, { ...draft, status: 'pending' });
      return id;
    },

    /** Null for a folder and for what has gone stale: that never previews as an empty change. */
    proposedChange(id: string): ProposedChange | null {
      const proposal = pending(id);
      if (!proposal || proposal.kind === 'directory' || !checkPath(proposal.real, proposal.isMoved).ok)
        return null;
      const { real: path, hash: beforeRevision } = proposal;
      if (proposal.kind === 'create')
        return Object.freeze({ path, beforeRevision, content: proposal.newText });
      const current = readCurrent(path, !!proposal.made);
      if (!current.ok || current.hash !== beforeRevision) return null;
      return Object.freeze({ path, beforeRevision, content: textAfter(proposal, current.content) });
    },
  };
}

export type ProposalTable = ReturnType<typeof createProposalTable>;

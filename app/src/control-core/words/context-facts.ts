// What the readers of the words of a context report share.
import { closedList, isTextList, refuseInput } from '../reports/facts.ts';

export const PROPOSAL_KINDS = closedList('EDIT', 'CREATE', 'CREATE_DIRECTORY');
export type ProposalKind = (typeof PROPOSAL_KINDS)[number];
export type OfProposal = { readonly proposalKind: ProposalKind };

/** The facts of one proposed change. Each reader tests the members that it uses. */
export type ContextFacts = OfProposal & Readonly<Record<string, unknown>>;

export function refuseContext(message: string): never {
  refuseInput('CONTEXT_REPORT', message);
}

/** A list of what the turn has read; an absent list names nothing. */
export function readListOf(value: unknown, message: string): readonly string[] {
  const list = value ?? [];
  return isTextList(list) ? list : refuseContext(message);
}

export const allNull = (...values: unknown[]): boolean => values.every((value) => value === null);

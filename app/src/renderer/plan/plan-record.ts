import type { Chat } from '../state/windows.ts';
import type { PlanDoc } from './plan-doc.ts';

/** A plan as one agent window shows it: that of a turn, of a saved answer, or one that was handed over. */
export interface PlanRecord {
  readonly col: HTMLElement;
  readonly planDoc: PlanDoc;
  /** The answer it belongs to. A plan that was handed over has none, but the chat it was dropped on. */
  readonly bubble?: HTMLElement;
  chat?: Chat | null;
  planChipEl?: HTMLElement;
  /** The person closed its strip. */
  planClosed?: boolean;
  /** What the person sent on each item. Not stored. */
  readonly planNotes: Map<object, string[]>;
  /** The item whose note field is open. */
  noteOpen?: object | null;
}

export const isPlanRecord = (owner: object | null | undefined): owner is PlanRecord =>
  !!owner && 'planDoc' in owner;

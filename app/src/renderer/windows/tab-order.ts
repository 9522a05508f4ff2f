import { isRecord } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { colOfInstance } from './lookups.ts';

// Tabs stand in the order in which the person opened them, in whichever screen they are now.

const STORED_AS = 'tabs:order';

let tabOrderCounter = 0;
const tabOrderSeq = new Map<string, number>();

/** A window without a number stands last. */
const tabOrderRank = (instanceId = ''): number => tabOrderSeq.get(instanceId) ?? Number.MAX_SAFE_INTEGER;

export const byTabOrder = (a: HTMLElement, b: HTMLElement): number =>
  tabOrderRank(a.dataset.instanceId) - tabOrderRank(b.dataset.instanceId);

/** Numbers a window when its tab is first drawn. */
export function noteTabOrder(instanceId: string | undefined): void {
  if (!instanceId || tabOrderSeq.has(instanceId)) return;
  tabOrderCounter += 1;
  tabOrderSeq.set(instanceId, tabOrderCounter);
  saveTabOrder();
}

/** A closed window that is opened again stands at the end. */
export function forgetTabOrder(instanceId: string): void {
  tabOrderSeq.delete(instanceId);
  saveTabOrder();
}

export function resetTabOrder(): void {
  tabOrderSeq.clear();
  tabOrderCounter = 0;
}

export function saveTabOrder(): void {
  const open = [...tabOrderSeq].filter(([id]) => colOfInstance(id)?.matches(':not(.is-closed)'));
  writeStored(STORED_AS, JSON.stringify({ c: tabOrderCounter, s: Object.fromEntries(open) }));
}

/** Only for a page that was loaded again: a new start begins with a new order. */
export function loadTabOrder(): void {
  const { c, s } = readStoredRecord(STORED_AS);
  if (typeof c !== 'number' || !isRecord(s)) return;
  tabOrderCounter = c;
  for (const [id, rank] of Object.entries(s)) if (typeof rank === 'number') tabOrderSeq.set(id, rank);
}

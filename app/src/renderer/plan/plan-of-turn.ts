import { textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { type PlanDoc, planDocLoad } from './plan-doc.ts';

const PLANS_OF_TURNS = 'vnt.plansOfTurns';
const KEPT = 100;

/** A turn that is told again after a reload finds its plan here, and so does an answer that a crash cut off. */
export const planOfTurn = (turnId = ''): PlanDoc | null =>
  planDocLoad(textOf(readStoredRecord(PLANS_OF_TURNS)[turnId]));

export function notePlanOfTurn(turnId: string, planId: string | null): void {
  const { [turnId]: known = null, ...others } = readStoredRecord(PLANS_OF_TURNS);
  if (known === planId) return;
  const kept = Object.entries({ ...others, ...(planId && { [turnId]: planId }) }).slice(-KEPT);
  writeStored(PLANS_OF_TURNS, JSON.stringify(Object.fromEntries(kept)));
}

import { type ContextUsage, claudeInstances, type RingUpdater } from './windows.ts';

/** The ring of each window of any agent but Claude, by instance id; the composer fills it. */
export const ctxRingUpdaters = new Map<string, RingUpdater>();

/** The last credible measurement of each window: never a tick of a running turn. */
export const ctxRingBase = new Map<string, ContextUsage>();

export const ringOf = (agent: string, instanceId: string): RingUpdater | null | undefined =>
  agent === 'claude' ? claudeInstances.get(instanceId)?.ringUpdate : ctxRingUpdaters.get(instanceId);

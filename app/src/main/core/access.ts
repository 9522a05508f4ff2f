import type { OwnerLevel } from '../../shared/channels/admin.ts';

/** Which levels see which feature. */
const FEATURES: ReadonlyMap<string, readonly string[]> = new Map([['ownerPanel', ['owner']]]);

/** The level that the environment alone gives. */
export const accessLevel = ({ env }: { readonly env?: NodeJS.ProcessEnv } = {}): OwnerLevel =>
  env?.VARNOLT_OWNER === '1' ? 'owner' : 'tester';

export const canSee = (feature: string, level: string): boolean =>
  FEATURES.get(feature)?.includes(level) ?? false;

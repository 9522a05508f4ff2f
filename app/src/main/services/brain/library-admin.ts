// The owner's view of the library, and the switch that has models by key check their finished work.
import { join } from 'node:path';
import { brainBridge } from '../../../shared/channels/brain.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile } from '../files/index.ts';
import type { Library } from './specialists.ts';

const file = recordFile(() => join(userDataDir(), 'specialists.json'), { damaged: 'replace' });

/**
 * Only a stored `true` counts as on; any other value of `check` reads as off.
 */
export const checkOn = (): boolean => file.read().check === true;

export function register(registry: Registry, deps: { isOwner(): boolean; readonly library: Library }): void {
  serve(registry, brainBridge, {
    adminSpecialists(_event, op, on) {
      // This stands before any branch on `op`, so neither the switch nor the list answers anyone
      // but the owner.
      if (deps.isOwner() !== true) return { ok: false, reason: 'NOT_OWNER' };
      if (op === 'check') {
        const check = on === true;
        attempt('[specialists] the switch was not saved', () => file.write({ check }));
        // Success is judged by reading the record back. With `false` stored and `true` asked for,
        // a write that failed still reads `false`, and the window gets STORE_FAILED.
        if (checkOn() !== check) return { ok: false, reason: 'STORE_FAILED' };
      }
      // A passport that can't be read makes `list` throw; the owner then gets an empty list and
      // still sees the switch.
      return { ok: true, owner: true, check: checkOn(), specialists: orElse(deps.library.list, []) };
    },
  });
}

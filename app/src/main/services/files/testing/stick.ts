import { onTestFinished } from 'vitest';
import { callHere, callWith } from '../../../core/safe/patient-fs.ts';

/** Until the test ends, every disk is like a stick with exFAT: no file has a second name, and nobody sets its rights. */
export function behaveAsStick(): void {
  callWith((name, given) => {
    if (name === 'fchmodSync') return undefined;
    if (name !== 'linkSync') return callHere(name, given);
    throw Object.assign(new Error('EPERM: operation not permitted, link'), { code: 'EPERM' });
  });
  onTestFinished(() => callWith(callHere));
}

import type { Stats } from 'node:fs';
import { onTestFinished } from 'vitest';
import { callHere, callWith } from '../../../core/safe/patient-fs.ts';

const refuse = (name: string) => {
  throw Object.assign(new Error(`EPERM: operation not permitted, ${name}`), { code: 'EPERM' });
};

/**
 * Until the test ends, every disk is like a stick with exFAT or a share: no file has a second name, and all belong to
 * somebody else, who alone may set their rights.
 */
export function behaveAsStick(): void {
  callWith((name, given) => {
    if (name === 'fchmodSync' || name === 'linkSync') return refuse(name);
    const answer = callHere(name, given);
    return name === 'fstatSync' ? Object.assign(answer as Stats, { uid: -1 }) : answer;
  });
  onTestFinished(() => callWith(callHere));
}

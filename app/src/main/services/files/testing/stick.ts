import { onTestFinished } from 'vitest';
import { callHere, callWith, type FileCall } from '../../../core/safe/patient-fs.ts';

/** Until the test ends, every disk is like a stick or a share: no file has a second name, and nobody sets its rights. */
export function behaveAsStick(code = 'EPERM', before: (name: FileCall) => void = () => undefined): void {
  callWith((name, given) => {
    before(name);
    if (name !== 'fchmodSync' && name !== 'linkSync') return callHere(name, given);
    throw Object.assign(new Error(`${code}: ${name}`), { code });
  });
  onTestFinished(() => callWith(callHere));
}

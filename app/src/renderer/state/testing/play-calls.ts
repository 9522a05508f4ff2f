import { type Calls, calls } from '../calls/index.ts';

/** A test plays the other rooms: unlike an offer this replaces what is there. */
export function playCalls(entries: Partial<Calls>): void {
  Object.assign(calls, entries);
}

/** Before a test starts a room once more. */
export function forgetCalls(): void {
  for (const name of Object.keys(calls)) Reflect.deleteProperty(calls, name);
}

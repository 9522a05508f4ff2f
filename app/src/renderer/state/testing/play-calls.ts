import { type Calls, calls } from '../calls/index.ts';

/** A test plays the other rooms: unlike an offer this replaces what is there, and `undefined` withdraws it. */
export function playCalls(entries: { readonly [Name in keyof Calls]?: Calls[Name] | undefined }): void {
  Object.assign(calls, entries);
}

/** Before a test starts a room once more. */
export function forgetCalls(): void {
  for (const name of Object.keys(calls)) Reflect.deleteProperty(calls, name);
}

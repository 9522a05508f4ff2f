let held = false;
const waiting: (() => void)[] = [];

/** True while an uncaught error waits for the person's decision: no new work and no writes into projects begin. */
export const crashHold = (): boolean => held;

export function setCrashHold(hold: boolean): void {
  held = hold;
  if (!hold) for (const work of waiting.splice(0)) work();
}

/** Work that came during the hold begins when the person chooses to continue. */
export const afterCrashHold = (work: () => void): void => void waiting.push(work);

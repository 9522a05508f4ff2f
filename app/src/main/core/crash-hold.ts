let held = false;

/** True while an uncaught error waits for the person's decision: no new work and no writes into projects begin. */
export const crashHold = (): boolean => held;

export function setCrashHold(hold: boolean): void {
  held = hold;
}

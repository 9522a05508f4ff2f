/** Whoever types without a pause loses no more than this in a crash. */
export const TYPING_MAX_MS = 3000;

/** A timer that runs `save` when the typing rests for `ms`, and now and then while it doesn't. */
export function typingRest(ms: number, save: () => void) {
  let timer = 0;
  let since = 0;
  const stop = () => {
    window.clearTimeout(timer);
    timer = 0;
  };
  return {
    stop,
    waits: () => timer > 0,
    typed(): void {
      if (!timer) since = Date.now();
      window.clearTimeout(timer);
      timer = window.setTimeout(
        () => {
          timer = 0;
          save();
        },
        Math.min(ms, Math.max(0, since + TYPING_MAX_MS - Date.now())),
      );
    },
  };
}

/** Whoever types without a pause loses no more than this in a crash, however long a save takes. */
const TYPING_MAX_MS = 3000;
/** A page may hold megabytes of photos: its saves take about a twentieth of the time in which somebody types on. */
const COST_SHARE = 20;

/** A timer that runs `save` when the typing rests for `ms`. While it goes on it runs as often, or less where a save takes long. */
export function typingRest(ms: number, save: () => void) {
  let timer = 0;
  let since = 0;
  /** The longest wait while somebody types on. */
  let most = ms;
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
          const start = Date.now();
          save();
          most = Math.min(TYPING_MAX_MS, Math.max(ms, (Date.now() - start) * COST_SHARE));
        },
        Math.min(ms, Math.max(0, since + most - Date.now())),
      );
    },
  };
}

const PARTS = 10;
/** A timer that ends later than this shows that the machine slept or was too busy. */
const LATE_MS = 100;

/**
 * `setTimeout` for a limit on somebody else: an agent's program, a service, a command. Time in which this process
 * stood still, because the machine slept or was too busy, doesn't count: the answer may have come meanwhile, and a
 * plain timer would end before it is read.
 */
export function awakeLimit(act: () => void, ms: number): NodeJS.Timeout {
  const part = ms / PARTS;
  let left = PARTS;
  let begun = performance.now();
  const timer = setTimeout(() => {
    const now = performance.now();
    if (now - begun < 2 * part + LATE_MS) left -= 1;
    begun = now;
    if (left > 0) nextPart();
    else act();
  }, part);
  const nextPart = timer.refresh.bind(timer);
  timer.refresh = () => {
    left = PARTS;
    begun = performance.now();
    return nextPart();
  };
  return timer;
}

/** The same as a signal. It keeps nobody alive. */
export function awakeSignal(ms: number): AbortSignal {
  const limit = new AbortController();
  awakeLimit(() => limit.abort(new DOMException('No answer in time', 'TimeoutError')), ms).unref();
  return limit.signal;
}

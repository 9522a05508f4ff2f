import { messageOf } from '../../shared/errors.ts';
import { warn } from './log.ts';
import { redactSecrets } from './safe/index.ts';

/** Does a step whose failure must stop nothing else; the log tells it, beginning with `what`. */
export function attempt(what: string, step: () => unknown): void {
  try {
    step();
  } catch (error) {
    warn(`${what}:`, redactSecrets(messageOf(error)));
  }
}

/** What `read` gives, or the fallback when it throws. */
export function orElse<Value>(read: () => Value, fallback: Value): Value {
  try {
    return read();
  } catch {
    return fallback;
  }
}

let seen: Map<string, unknown> | undefined;

/** A listing prices up to 150 jobs. Within `work`, which must not wait, every key and setting is read only once. */
export function inOneLook<Answer>(work: () => Answer): Answer {
  if (seen) return work();
  seen = new Map();
  try {
    return work();
  } finally {
    seen = undefined;
  }
}

/** Outside of one look it is read anew each time. */
export function lookedUp<Value>(name: string, read: () => Value): Value {
  if (!seen) return read();
  if (!seen.has(name)) seen.set(name, read());
  return seen.get(name) as Value;
}

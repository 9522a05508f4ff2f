export interface SoundHooks {
  onStart?(): void;
  /** Once, in whatever way the sound ends. */
  onEnd?(): void;
}

/** One reading or one sample. Engines answer late: what they call on a sound that is over does nothing. */
export interface Sound {
  /** Aborted when it is over. */
  readonly over: AbortSignal;
  started(): void;
  end(): void;
}

function tell(hook: (() => void) | undefined): void {
  try {
    hook?.();
  } catch {
    // A button's look is no reason to leave a sound playing.
  }
}

/** At most one sound at a time. Whoever plays it listens to `over`, and falls silent then. */
export function createSoundChannel() {
  let current: (Sound & { readonly key: string; follow(hooks: SoundHooks): void }) | undefined;
  const stop = (): void => current?.end();

  function begin(hooks: SoundHooks, key = ''): Sound {
    stop();
    const life = new AbortController();
    const followers = [hooks];
    let hasStarted = false;
    current = {
      key,
      over: life.signal,
      follow(more) {
        followers.push(more);
        if (hasStarted) tell(more.onStart);
      },
      started() {
        if (hasStarted || life.signal.aborted) return;
        hasStarted = true;
        for (const { onStart } of followers) tell(onStart);
      },
      end() {
        if (life.signal.aborted) return;
        current = undefined;
        life.abort();
        for (const { onEnd } of followers) tell(onEnd);
      },
    };
    return current;
  }

  /** For a button that was drawn anew while its sound goes on. */
  function follow(key: string, hooks: SoundHooks): void {
    if (current?.key === key) current.follow(hooks);
  }

  return { begin, stop, follow, soundingKey: () => current?.key };
}

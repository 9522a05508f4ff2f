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
  let current: (Sound & { readonly key: string }) | undefined;
  const stop = (): void => current?.end();

  function begin(hooks: SoundHooks, key = ''): Sound {
    stop();
    const life = new AbortController();
    let hasStarted = false;
    current = {
      key,
      over: life.signal,
      started() {
        if (hasStarted || life.signal.aborted) return;
        hasStarted = true;
        tell(hooks.onStart);
      },
      end() {
        if (life.signal.aborted) return;
        current = undefined;
        life.abort();
        tell(hooks.onEnd);
      },
    };
    return current;
  }

  return { begin, stop, soundingKey: () => current?.key };
}

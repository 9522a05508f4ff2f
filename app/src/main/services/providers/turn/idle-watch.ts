import { awakeLimit } from '../../../core/awake-limit.ts';

/** Ends a turn whose provider has fallen silent. It sleeps while a tool runs or the person is asked; holds may nest. */
export function createIdleWatch(ms: number, onSilence: () => void) {
  let timer: NodeJS.Timeout | undefined;
  let holds = 0;
  let hasFired = false;

  function disarm(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  function reset(): void {
    if (holds > 0) return;
    timer?.refresh();
    timer ??= awakeLimit(() => {
      hasFired = true;
      onSilence();
    }, ms);
  }

  return {
    reset,
    suspend(): void {
      holds++;
      disarm();
    },
    resume(): void {
      holds--;
      reset();
    },
    end(): void {
      holds = Number.POSITIVE_INFINITY;
      disarm();
    },
    hasFired: () => hasFired,
  };
}

export type IdleWatch = ReturnType<typeof createIdleWatch>;

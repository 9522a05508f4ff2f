// biome-ignore-all lint/suspicious/noConsole: seen in the developer tools
import { messageOf } from '../../shared/errors.ts';
import { SAMPLE_RATE } from '../../shared/voice/samples.ts';

export const logFailure = (what: string, reason: unknown): void =>
  console.warn(`[voice] ${what}:`, messageOf(reason));

type Stage = 'buffered' | 'decoded' | 'resampled' | 'ipcStarted' | 'ipcFinished';

/** Tells where a recognition spent its time. A stage without a mark took none. */
export function makeVoiceRendererTimer() {
  const start = performance.now();
  const marks: Partial<Record<Stage, number>> = {};
  return {
    mark(stage: Stage): void {
      // A stage marked twice keeps the later time.
      marks[stage] = performance.now();
    },
    // The total runs until this call, so report as soon as the work is over.
    report(sampleCount: number, ok: boolean) {
      // A missing mark takes the time of the stage before it. With a start at 100 and only
      // `decoded` at 160, decoding gets 60 ms and the other stages 0.
      const { buffered = start, decoded = buffered, resampled = decoded } = marks;
      // Time between `resampled` and `ipcStarted` belongs to no stage and shows only in the total.
      const { ipcStarted = resampled, ipcFinished = ipcStarted } = marks;
      // Marks set out of order give 0, not a negative time.
      const span = (from: number, to: number) => Math.max(0, Math.round(to - from));
      return {
        ok,
        audioMs: Math.round((sampleCount / SAMPLE_RATE) * 1000),
        bufferMs: span(start, buffered),
        decodeMs: span(buffered, decoded),
        resampleMs: span(decoded, resampled),
        ipcMs: span(ipcStarted, ipcFinished),
        totalMs: span(start, performance.now()),
      };
    },
  };
}

type VoiceTimer = ReturnType<typeof makeVoiceRendererTimer>;

export const logVoiceRendererTiming = (timer: VoiceTimer, sampleCount: number, ok: boolean): void =>
  console.info(`[voice-timing-renderer] ${JSON.stringify(timer.report(sampleCount, ok))}`);

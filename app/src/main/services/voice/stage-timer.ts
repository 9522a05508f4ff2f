/*
 * Keeps the clock time of each stage mark in one recognition and turns the gaps between the marks
 * into milliseconds.
 */
import { SAMPLE_RATE } from '../../../shared/voice/samples.ts';

type Stage = 'prepared' | 'fallback' | 'recognized' | 'cleaned';

/** Tells where a recognition spent its time. Its report holds nothing of the person's. */
export function makeVoiceStageTimer(sampleCount: number) {
  const start = Date.now();
  const marks: Partial<Record<Stage, number>> = {};
  return {
    mark(stage: Stage): void {
      marks[stage] = Date.now();
    },
    report(engine: 'whisper-server' | 'asr-engine', ok: boolean) {
      const end = Date.now();
      // A missing `fallback` or `cleaned` borrows the mark before it, so its span is 0: with
      // `prepared` at 40 ms, `recognized` at 900 and the report at 905, recognition took 860.
      const { prepared = start, fallback = prepared, recognized = end, cleaned = recognized } = marks;
      const span = (from: number, to: number) => Math.max(0, to - from);
      return {
        engine,
        ok,
        audioMs: Math.round((sampleCount / SAMPLE_RATE) * 1000),
        prepareMs: span(start, prepared),
        priorAttemptMs: span(prepared, fallback),
        recognizeMs: span(fallback, recognized),
        cleanupMs: span(recognized, cleaned),
        totalMs: span(start, end),
      };
    },
  };
}

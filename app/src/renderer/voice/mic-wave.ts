// Thin bars beside the microphone button show that the recording hears the person.
import { el } from '../base/el.ts';
import { soundLevel } from './sound-level.ts';
import { logFailure } from './voice-log.ts';

const MIC_WAVE_BARS = 28;
const MIC_WAVE_STEP_MS = 70;
const MIC_WAVE_PITCH = 5;
const ANALYSER_SIZE = 1024;
const RISE = 0.45;
const FALL = 0.12;

/** One bar more than is seen: it slides in on the right. */
function micWaveEl(): HTMLElement {
  const bars = Array.from({ length: MIC_WAVE_BARS + 1 }, () => el('i', ''));
  const wave = el('span', 'mic-wave', el('span', 'mic-wave-strip', ...bars));
  wave.ariaHidden = 'true';
  return wave;
}

/** The bars' levels and the strip's shift, moved on by each frame's loudness. */
export function waveMotion() {
  const levels: number[] = Array(MIC_WAVE_BARS + 1).fill(0);
  let smooth = 0;
  let peak = 0;
  let lastStep: number | undefined;
  return (now: number, target: number) => {
    smooth += (target - smooth) * (target > smooth ? RISE : FALL);
    peak = Math.max(peak, smooth);
    lastStep ??= now;
    if (now - lastStep >= MIC_WAVE_STEP_MS) {
      // By whole steps, so that a late frame doesn't shift the rhythm.
      lastStep = now - ((now - lastStep) % MIC_WAVE_STEP_MS);
      levels.shift();
      // A short sound between two steps must not get lost.
      levels[MIC_WAVE_BARS - 1] = Math.max(levels[MIC_WAVE_BARS - 1] ?? 0, peak);
      peak = smooth;
    }
    levels[MIC_WAVE_BARS] = smooth;
    return { levels, shift: ((now - lastStep) / MIC_WAVE_STEP_MS) * MIC_WAVE_PITCH };
  };
}

/** Transforms only: nothing is laid out again. */
function paint(wave: Element, { levels, shift }: ReturnType<ReturnType<typeof waveMotion>>): void {
  const strip = wave.firstElementChild as HTMLElement | null;
  if (!strip) return;
  strip.style.transform = `translateX(-${shift.toFixed(2)}px)`;
  for (const [at, bar] of [...strip.children].entries())
    (bar as HTMLElement).style.transform = `scaleY(${(0.08 + (levels[at] ?? 0) * 0.92).toFixed(3)})`;
}

/** Answers what stops the wave. Where sound can't be analysed, the dictation goes without one. */
export function startMicWave(mic: HTMLElement, stream: MediaStream): () => void {
  // A copy of the composer in a separate window enters its own wave here.
  const wave = Object.assign(micWaveEl(), { _mirrors: new Set<Element>() });
  let graph: AudioContext | undefined;
  let frame = 0;
  try {
    graph = new AudioContext();
    const analyser = graph.createAnalyser();
    analyser.fftSize = ANALYSER_SIZE;
    graph.createMediaStreamSource(stream).connect(analyser);
    const data = new Float32Array(ANALYSER_SIZE);
    const move = waveMotion();
    const draw = (now: number) => {
      const picture = move(now, soundLevel(analyser, data));
      for (const mirror of wave._mirrors) if (!mirror.isConnected) wave._mirrors.delete(mirror);
      for (const shown of [wave, ...wave._mirrors]) paint(shown, picture);
      frame = requestAnimationFrame(draw);
    };
    mic.before(wave);
    frame = requestAnimationFrame(draw);
  } catch (error) {
    logFailure('waveform unavailable', error);
  }
  return () => {
    cancelAnimationFrame(frame);
    wave.remove();
    graph?.close().catch(() => undefined);
  };
}

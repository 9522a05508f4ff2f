// The monitor's players sound through one analyser, whose level a bar shows. On the way each has a gain stage,
// so that a volume above 100 % is as loud as the film will be.
import './video-live.css';
import { clamp } from '../../shared/video/numbers.ts';
import { el } from '../base/el.ts';
import { soundLevel } from '../voice/sound-level.ts';

const SAMPLES = 1024;
const RISE = 0.45;
const FALL = 0.12;
/** Louder would distort. */
const HOT = 0.92;
/** An open way out keeps the processor busy even in silence. */
const REST_MS = 60_000;

/** One for the window. The scrub sound is sent into `an` too, and a pause sets `lvl` to 0. */
export const VID_METER = {
  ctx: undefined as AudioContext | undefined,
  an: undefined as AnalyserNode | undefined,
  buf: new Float32Array(SAMPLES),
  seen: new WeakSet<HTMLMediaElement>(),
  gains: new WeakMap<HTMLMediaElement, GainNode>(),
  lvl: 0,
};

const playing = new Set<HTMLMediaElement>();
let rest: ReturnType<typeof setTimeout> | undefined;

/** Opens the way out, and closes it again when nothing has sounded for a while. */
function wake(ctx: AudioContext): void {
  if (ctx.state === 'suspended') ctx.resume().catch(() => {});
  clearTimeout(rest);
  rest = setTimeout(() => {
    if (playing.size === 0) ctx.suspend().catch(() => {});
  }, REST_MS);
}

function watch(player: HTMLMediaElement, ctx: AudioContext): void {
  if (!player.paused) playing.add(player);
  player.addEventListener('play', () => {
    playing.add(player);
    wake(ctx);
  });
  for (const end of ['pause', 'emptied'])
    player.addEventListener(end, () => {
      playing.delete(player);
      wake(ctx);
    });
}

/** Routes a player through the meter; without one it only opens the way. A player can be routed only once. */
export function vidMeterHook(player?: HTMLMediaElement): void {
  const meter = VID_METER;
  try {
    meter.ctx ??= new AudioContext();
    const { ctx } = meter;
    if (!meter.an) {
      meter.an = new AnalyserNode(ctx, { fftSize: SAMPLES });
      meter.an.connect(ctx.destination);
    }
    wake(ctx);
    if (!player || meter.seen.has(player)) return;
    meter.seen.add(player);
    const gain = ctx.createGain();
    ctx.createMediaElementSource(player).connect(gain).connect(meter.an);
    meter.gains.set(player, gain);
    watch(player, ctx);
  } catch {
    // The player sounds as before, and the meter stands still.
  }
}

/** `volume` is a share, 1 for 100 %. A player that isn't routed plays at most that. */
export function vidVolume(player: HTMLMediaElement, volume: number): void {
  player.volume = clamp(volume, 0, 1);
  const stage = VID_METER.gains.get(player);
  if (stage) stage.gain.value = clamp(volume, 1, 2);
}

export function vidMeterEl(): HTMLElement {
  const box = el('div', 'vid-meter', el('i', ''));
  box.setAttribute('aria-hidden', 'true');
  return box;
}

export function vidMeterPaint(box: HTMLElement, playing: boolean): void {
  const meter = VID_METER;
  const target = playing && meter.an ? soundLevel(meter.an, meter.buf) : 0;
  meter.lvl += (target - meter.lvl) * (target > meter.lvl ? RISE : FALL);
  box.querySelector('i')?.style.setProperty('transform', `scaleX(${meter.lvl.toFixed(3)})`);
  box.classList.toggle('is-hot', meter.lvl > HOT);
}

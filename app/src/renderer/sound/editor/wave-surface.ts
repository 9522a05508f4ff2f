// The wave of a decoded file with the song's parts above it and the ruler below, and what the pointer does there.
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgShapes } from '../../base/icons.ts';
import { sizeWatch } from '../../base/size-watch.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { barsOf } from './song-math.ts';
import { type SongWave, soundDraw } from './wave.ts';

/** Pixels: a bar with its gap, and the room above and below the highest one. */
const SOUND_BAR = 4;
const PAD = 6;
/** A shorter drag is a click, which moves the playhead. */
const SOUND_MIN_SEL = 0.5;
const RULER_STEPS = 5;

/** The bars lie there twice: the selection uncovers the second set, which has its colour. */
function paintBars(surface: HTMLElement, peaks: readonly number[]): void {
  const { clientWidth: width, clientHeight: height } = surface;
  if (!width) return;
  const bars = barsOf(peaks, Math.max(1, Math.floor(width / SOUND_BAR))).map((peak, n) => {
    const high = Math.max(3, Math.round(peak * (height - 2 * PAD)));
    return `M${n * SOUND_BAR} ${(height - high) / 2}h${SOUND_BAR - 1}v${high}h${1 - SOUND_BAR}z`;
  });
  const layers = ['snd-bars', 'snd-bars is-picked'].map((className) =>
    svgShapes([['path', { d: bars.join('') }]], { class: className, viewBox: `0 0 ${width} ${height}` }),
  );
  surface.replaceChildren(el('i', 'snd-selection'), ...layers, el('i', 'snd-playhead'));
}

function soundWire(wave: SongWave, select: (sel: SongWave['sel']) => void): void {
  const { surface } = wave.ui;
  const timeAt = ({ clientX }: PointerEvent) => {
    const { left, width } = surface.getBoundingClientRect();
    return Math.min(1, Math.max(0, (clientX - left) / width)) * wave.duration;
  };
  surface.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    surface.setPointerCapture(event.pointerId);
    select({ a: timeAt(event), b: timeAt(event), drag: true });
  });
  surface.addEventListener('pointermove', (event) => {
    if (!wave.sel?.drag) return;
    wave.sel = { ...wave.sel, b: timeAt(event) };
    soundDraw(wave);
  });
  surface.addEventListener('pointerup', (event) => {
    if (!wave.sel?.drag || !wave.audio) return;
    const [down, up] = [wave.sel.a, timeAt(event)];
    const isClick = Math.abs(up - down) < SOUND_MIN_SEL;
    if (isClick) wave.audio.currentTime = down;
    select(isClick ? null : { a: Math.min(down, up), b: Math.max(down, up) });
  });
  surface.addEventListener('pointercancel', () => select(null));
}

/** `onSelect` hears of every selection that begins, is finished or goes. */
export function showWave(wave: SongWave, peaks: readonly number[], onSelect: () => void): void {
  const { ui, parts, duration } = wave;
  const select = (sel: SongWave['sel']) => {
    wave.sel = sel;
    soundDraw(wave);
    onSelect();
  };
  for (const { tag, who, a, b } of parts) {
    const name = who ? `${tag} · ${t(`msound.mark.${who}`)}` : tag;
    const part = button('snd-mark', () => select({ a, b }), el('span', 'cut', name));
    part.title = tag;
    part.dataset.who = who;
    Object.assign(part.style, {
      left: `${(100 * a) / duration}%`,
      width: `calc(${(100 * (b - a)) / duration}% - 2px)`,
    });
    ui.strip.append(part);
  }
  for (let step = 0; step <= RULER_STEPS; step += 1)
    ui.ruler.append(el('span', '', soundTime((duration * step) / RULER_STEPS)));
  wave.watch = sizeWatch(() => paintBars(ui.surface, peaks));
  wave.watch.observe(ui.surface);
  soundWire(wave, select);
  soundDraw(wave);
}

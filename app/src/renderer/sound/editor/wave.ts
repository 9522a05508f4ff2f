// The file that is open in the editor: its player, its selection, and how both show on the wave.
import type { SoundItem } from '../../../shared/media/sound.ts';
import { t } from '../../base/i18n.ts';
import { docOf, type SizeWatch } from '../../base/size-watch.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { showPlaying } from '../play-button.ts';
import { type SoundHost, type SoundState, soundGroup } from '../sound-state.ts';
import { type SongPart, type Span, soundPartAt } from './song-math.ts';
import { releasePlayer } from './sound-files.ts';

export interface SongWave {
  readonly item: SoundItem;
  /** The editor's elements. They outlive the list's repaints. */
  readonly ui: Readonly<
    Record<'root' | 'strip' | 'surface' | 'ruler' | 'play' | 'status' | 'actions' | 'form', HTMLElement>
  >;
  /** None until the file is decoded. */
  audio: HTMLAudioElement | null;
  duration: number;
  parts: readonly SongPart[];
  /** While `drag` is set, `b` may lie before `a`. */
  sel: (Span & { readonly drag?: true }) | null;
  watch?: SizeWatch;
  cancelFrame?: () => void;
}

declare module '../sound-state.ts' {
  interface SoundState {
    wave?: SongWave | null;
  }
}

export const isPlaying = ({ wave }: SoundState): boolean => wave?.audio?.paused === false;

export const selectionOf = ({ sel }: SongWave): Span | null => (sel?.drag ? null : sel);

export function soundDropWave(sound: SoundState): void {
  const { wave } = sound;
  sound.wave = null;
  releasePlayer(wave?.audio);
  wave?.watch?.disconnect();
  wave?.cancelFrame?.();
}

function statusText({ sel, parts, item, duration }: SongWave, time: number): string {
  if (sel?.drag) return '';
  if (!sel) {
    const clock = `${soundTime(time)} / ${soundTime(duration)}`;
    return soundGroup(item) === 'songs' ? `${clock} · ${t('msound.selectHint')}` : clock;
  }
  const part = soundPartAt(parts, (sel.a + sel.b) / 2)?.tag.toLowerCase();
  return t(part ? 'msound.selectedPart' : 'msound.selected', {
    a: soundTime(sel.a),
    b: soundTime(sel.b),
    part,
  });
}

/** The style sheet draws the selection and the playhead from their shares of the song. */
export function soundDraw(wave: SongWave): void {
  const { audio, sel, duration, ui } = wave;
  if (!audio) return;
  const { a = 0, b = 0 } = sel ?? {};
  const places = { '--from': Math.min(a, b), '--to': Math.max(a, b), '--head': audio.currentTime };
  for (const [name, time] of Object.entries(places))
    ui.surface.style.setProperty(name, `${(100 * time) / duration}%`);
  ui.root.classList.toggle('has-selection', sel !== null);
  const text = statusText(wave, audio.currentTime);
  if (ui.status.textContent !== text) ui.status.textContent = text;
}

/** Runs on every frame while the file plays. A selection ends the playing and takes the playhead back. */
function follow(wave: SongWave): void {
  const { audio } = wave;
  const sel = selectionOf(wave);
  wave.cancelFrame?.();
  if (!audio) return;
  if (sel && !audio.paused && audio.currentTime >= sel.b) {
    audio.pause();
    audio.currentTime = sel.a;
  }
  soundDraw(wave);
  if (audio.paused) return;
  const view = docOf(wave.ui.root).defaultView ?? window;
  const frame = view.requestAnimationFrame(() => follow(wave));
  wave.cancelFrame = () => view.cancelAnimationFrame(frame);
}

export function wirePlayer({ studio, sound }: SoundHost, wave: SongWave, audio: HTMLAudioElement): void {
  const onChange = ({ type }: Event) => {
    if (sound.wave !== wave) return;
    if (type === 'ended' && wave.sel) audio.currentTime = wave.sel.a;
    follow(wave);
    if (type === 'timeupdate') return;
    const inRow = studio.sheet.querySelectorAll<HTMLElement>('.snd-row[aria-current="true"] .snd-play');
    for (const control of [wave.ui.play, ...inRow]) showPlaying(control, !audio.paused);
  };
  // A hidden window gets no frames, but the player goes on telling its time.
  for (const type of ['play', 'pause', 'ended', 'timeupdate']) audio.addEventListener(type, onChange);
}

export function soundToggle({ sound: { wave } }: SoundHost): void {
  if (!wave?.audio) return;
  const audio = wave.audio;
  const sel = selectionOf(wave);
  if (!audio.paused) return void audio.pause();
  if (sel && (audio.currentTime < sel.a || audio.currentTime >= sel.b)) audio.currentTime = sel.a;
  // A pause that comes before the first sound rejects the start.
  audio.play().catch(() => undefined);
}

// Waveforms. A file's peaks are read once; a block draws only the bars that are in view.
import { cutRate, fileNamed } from '../../shared/montage/layout.ts';
import { type AudioPiece, type Clip, isClip } from '../../shared/montage/record.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { kfHas } from '../../shared/video/video-kf.ts';
import { sundrel } from '../base/sundrel.ts';
import { progBytes } from '../media-kit/sound-wav.ts';
import { type Drawn, drawn, pathPicture, setVars } from './drawn.ts';
import { askedOnce } from './frames.ts';
import type { TimelineHost } from './host.ts';
import { type Drawing, viewOf } from './view.ts';

const WAVE_PER_SEC = 200;
/** A bar of 2 pixels starts every 3. */
const BAR_STEP = 3;
const WAVE_H = 36;
/** Loudness needs no more, and an hour of sound at its own rate would take a gigabyte. */
const READ_RATE = 8000;

async function videoPeaks(path: string): Promise<Float32Array | null> {
  const answer = await sundrel().videoPeaks(path);
  return answer?.data ? Float32Array.from(progBytes(answer.data), (byte) => byte / 255) : null;
}

/** The loudest sample of each stretch, relative to the file's loudest, as the videos' peaks are. */
async function soundPeaks(path: string): Promise<Float32Array | null> {
  const answer = await sundrel().soundAudio(path);
  if (!answer.ok) return null;
  const sound = await new OfflineAudioContext(1, 1, READ_RATE).decodeAudioData(
    progBytes(answer.dataBase64).buffer,
  );
  const step = READ_RATE / WAVE_PER_SEC;
  const peaks = new Float32Array(Math.ceil(sound.length / step));
  for (let channel = 0; channel < sound.numberOfChannels; channel++) {
    const samples = sound.getChannelData(channel);
    for (let index = 0; index < samples.length; index++) {
      const at = Math.floor(index / step);
      peaks[at] = Math.max(peaks[at] ?? 0, Math.abs(samples[index] ?? 0));
    }
  }
  const loudest = peaks.reduce((most, peak) => Math.max(most, peak), 0);
  return peaks.map((peak) => peak / (loudest || 1));
}

/** The loudest place between two source seconds. At a large zoom it slopes between the stored values. */
function loudest(peaks: Float32Array, from: number, to: number): number {
  const at = (place: number) => {
    const index = Math.floor(place);
    const value = peaks[index] ?? 0;
    return value + ((peaks[index + 1] ?? value) - value) * (place - index);
  };
  const [first, last] = [from * WAVE_PER_SEC, to * WAVE_PER_SEC];
  let most = Math.max(at(first), at(last));
  for (let index = Math.ceil(first); index < last; index++) most = Math.max(most, peaks[index] ?? 0);
  return most;
}

const showsSound = (c: Clip) => !c.image && !c.alink && !c.fx.rev && (c.vol > 0 || kfHas(c, 'vol'));

/** The waveform of the `shown` pixels of a block whose sound lasts `len` seconds. */
export function vtlWave(
  host: TimelineHost,
  x: AudioPiece | Clip,
  len: number,
  shown: Drawing,
): Drawn | false {
  const ofVideo = isClip(x) || x.src === 'video';
  const video = ofVideo ? fileNamed(host.film.items, x.name) : undefined;
  const file = ofVideo ? video : fileNamed(host.film.music, x.name);
  if (!file || video?.meta?.audio === false || (isClip(x) && !showsSound(x))) return false;
  const peaks = askedOnce(host, viewOf(host).peaks, file.path, () =>
    (ofVideo ? videoPeaks : soundPeaks)(file.path),
  );
  const left = Math.floor(shown.from / BAR_STEP) * BAR_STEP;
  const width = Math.round(Math.min(shown.to, len * shown.pps)) - left;
  if (!peaks?.length || width < BAR_STEP) return false;
  const perPixel = (isClip(x) ? cutRate(x) : 1) / shown.pps;
  return drawn({
    key: 'wave',
    look: [file.path, x.from, x.vol, perPixel, left, width].join(),
    make() {
      const gain = clamp(x.vol / 100, 0.15, 1.6);
      const full = WAVE_H / 2 - 1;
      let bars = '';
      for (let px = 0; px + 2 <= width; px += BAR_STEP) {
        const second = x.from + (left + px) * perPixel;
        const peak = loudest(peaks, second, second + BAR_STEP * perPixel);
        const half = Math.round(clamp((peak * gain) ** 0.75 * full, 0.75, full) * 4) / 4;
        bars += `M${px + 1} ${WAVE_H / 2 - half}v${2 * half}`;
      }
      const wave = pathPicture('waveform', width, WAVE_H, bars);
      setVars(wave, { left: `${left}px`, width: `${width}px` });
      return wave;
    },
  });
}

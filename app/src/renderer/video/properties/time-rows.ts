// When an item plays, which stretch of its file, how fast, and how it fades.
import { cutAudioLen, cutTo, fileNamed } from '../../../shared/montage/layout.ts';
import { CUT_MIN_SEC, CUT_PHOTO_MAX, CUT_TIME_MAX } from '../../../shared/montage/limits.ts';
import { type Clip, isAudio, type Piece } from '../../../shared/montage/record.ts';
import { SPEED_MAX, SPEED_STEPS, speedNum, speedRamp } from '../../../shared/video/video-speed.ts';
import { el } from '../../base/el.ts';
import { t, uiNumberLocale } from '../../base/i18n.ts';
import { soundPick } from '../../media-kit/widgets.ts';
import type { VideoHost, VideoState } from '../video-state.ts';
import { binLine, binNumber, binSlider, binSwitch, changeOf, seconds } from './rows.ts';

/**
 * In seconds: the shortest a photo may be shown, and the step of its length field.
 */
const STILL_MIN = 0.5;
/** Bounds the trim fields of a file whose length isn't known. */
const UNKNOWN_SOURCE_SEC = 600;

/**
 * No `min` is passed, so binNumber clamps what is typed to 0 and up to `max`.
 */
const secondsField = (
  host: VideoHost,
  value: number,
  max: number,
  set: (value: number) => unknown,
  step = 0.1,
) => binNumber(value, { max, step }, t('mvideo.tl.s'), (typed) => changeOf(host)(() => set(typed)));

export const binStart = (host: VideoHost, piece: Piece): HTMLElement =>
  binLine(
    'mvideo.fx.at',
    secondsField(host, piece.at, CUT_TIME_MAX, (at) => Object.assign(piece, { at })),
  );

function sourceLength(film: VideoState, item: Clip | Piece): number {
  const isSound = isAudio(item) && item.src === 'sound';
  // Only an audio piece from `sound` has its file in the music list; other pieces and clips point
  // to a video.
  const known = isSound
    ? fileNamed(film.music, item.name)?.duration
    : fileNamed(film.items, item.name)?.meta.duration;
  // A length of 0 counts as unknown too, otherwise both trim fields would be stuck at 0.
  return known || UNKNOWN_SOURCE_SEC;
}

/** A photo's length, or the two ends of a file's stretch. */
export function binLength(host: VideoHost, item: Clip | Piece): HTMLElement {
  const { film } = host;
  // The end is worked out from the film, for audio as its start plus its length.
  const end = isAudio(item) ? item.from + cutAudioLen(film, item) : cutTo(film, item);
  if (!isAudio(item) && item.image) {
    // A photo has no stretch of its own, so it starts at 0 and `to` is its length. Typing 0.2
    // gives 0.5.
    const hold = (length: number) => Object.assign(item, { from: 0, to: Math.max(STILL_MIN, length) });
    return binLine('mvideo.fx.still', secondsField(host, end - item.from, CUT_PHOTO_MAX, hold, STILL_MIN));
  }
  const max = sourceLength(film, item);
  // Each field moves one end and stops CUT_MIN_SEC short of the other, so the stretch can't become
  // empty or turn round. A start typed past the end lands just before it, but not below 0.
  const fields = el(
    'span',
    'bin-pair',
    secondsField(host, item.from, max, (from) =>
      Object.assign(item, { from: Math.max(0, Math.min(from, end - CUT_MIN_SEC)) }),
    ),
    secondsField(host, end, max, (to) => Object.assign(item, { to: Math.max(to, item.from + CUT_MIN_SEC) })),
  );
  return binLine('mvideo.fx.trim', fields, isAudio(item) ? undefined : 'mvideo.fx.trimHint');
}

/**
 * `Field` is inferred from `field` alone, so the compiler demands that `record` has that number.
 */
export function binFade<Field extends string>(
  host: VideoHost,
  name: 'fadeIn' | 'fadeOut',
  steps: readonly number[],
  record: Record<NoInfer<Field>, number>,
  field: Field,
): HTMLElement {
  const label = (length: number) => (length ? seconds(length) : t('mvideo.fx.no'));
  const set = (length: number) => changeOf(host)(() => Object.assign(record, { [field]: length }));
  return binLine(`mvideo.fx.${name}`, soundPick(host.studio, steps, record[field], label, set));
}

export function binSpeed(host: VideoHost, clip: Clip): HTMLElement[] {
  const change = changeOf(host);
  const setRamp = (ramp: number) => Object.assign(clip, { ramp: speedRamp(ramp, clip.speed) });
  // The speed is written first, because setRamp reads it to fit the ramp's end to the new speed.
  const setSpeed = (speed: number) => {
    clip.speed = speedNum(speed);
    setRamp(clip.ramp);
  };
  const slider = (key: string, value: number, apply: (speed: number) => void) => {
    // Whole thousandths, so that rounding noise doesn't decide between two steps equally far away;
    // the stable sort then keeps the one listed first.
    const off = (step: number) => Math.round(Math.abs(step - value) * 1000);
    const [nearest = 1] = SPEED_STEPS.toSorted((a, b) => off(a) - off(b));
    const times = (speed: number) => `${speed.toLocaleString(uiNumberLocale())}×`;
    // The record changes only when the drag ends. `apply` is passed without `change`, since
    // binSlider makes the undo step itself.
    return binSlider(host, t(key), { list: SPEED_STEPS, def: 1 }, nearest, times, apply, false);
  };
  const exact = binNumber(clip.speed, { max: SPEED_MAX, step: 0.01 }, '×', (speed) =>
    change(() => setSpeed(speed)),
  );
  // The first ramp ends at double the speed, or at half from 2 up: speed 1 asks for 2, speed 3 for
  // 1.5. A ramp of 0 means off.
  const toggle = (on: boolean) => change(() => setRamp(on ? clip.speed * (clip.speed < 2 ? 2 : 0.5) : 0));
  return [
    slider('mvideo.fx.speed', clip.speed, setSpeed),
    binLine('mvideo.fx.speedExact', exact),
    binSwitch('mvideo.fx.ramp', clip.ramp > 0, toggle, 'mvideo.fx.rampHint'),
    ...(clip.ramp ? [slider('mvideo.fx.rampEnd', clip.ramp, setRamp)] : []),
  ];
}

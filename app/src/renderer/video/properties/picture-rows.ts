// A picture's place and colour. The place and the volume can change along the clip, by keys.
import { KF_EPS, kfHere, kfNear, kfSet, kfStart, kfToggle } from '../../../shared/montage/keyframes.ts';
import type { Clip, OverClip } from '../../../shared/montage/record.ts';
import { KF_PARAMS, type KfParam, kfValue } from '../../../shared/video/video-kf.ts';
import { button, named } from '../../base/buttons.ts';
import { t } from '../../base/i18n.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { settle, vtlGo } from '../../timeline/index.ts';
import type { VideoHost } from '../video-state.ts';
import {
  binLine,
  binOnOff,
  binSec,
  binSlider,
  changeOf,
  percent,
  type Range,
  type SliderRange,
  signed,
} from './rows.ts';

export type Picture = Clip | OverClip;
type Format = (value: number) => string;

/**
 * Zero lies in the middle, at 50 / 100 = 0.5 of the track, and is the value that changes nothing.
 */
export const LEVEL = { min: -50, max: 50 };

/** A live slider of one number of the record, named by the dictionary text `key`. */
export const fxSlider = <Field extends string>(
  host: VideoHost,
  key: string,
  range: SliderRange,
  record: Record<NoInfer<Field>, number>,
  field: Field,
  format: Format,
): HTMLElement =>
  binSlider(host, t(key), range, record[field], format, (value) => Object.assign(record, { [field]: value }));

/** The buttons that go to the key before and after appear once the property has keys. */
function keyButtons(host: VideoHost, clip: Picture, k: KfParam, here: number | null): HTMLElement[] {
  // `here` is the playhead's time within the clip, or null when there is none to put a key at; all
  // the buttons are disabled then.
  const { film } = host;
  const keys = clip.fx.kf[k] ?? [];
  const isOn = here !== null && !!kfNear(clip, k, here);
  const hint = t(here === null ? 'mvideo.kf.off' : isOn ? 'mvideo.kf.del' : 'mvideo.kf.add');
  const toggle = button(keys.length ? 'keyframe has' : 'keyframe', () =>
    settle(host, kfToggle(film, clip, k)),
  );
  // The focus name holds the property, so after a repaint the keyboard returns to the button of
  // the same row.
  Object.assign(focusKey(named(toggle, hint), `key-${k}`), {
    disabled: here === null,
    ariaPressed: String(isOn),
  });
  if (keys.length === 0) return [toggle];
  // An undefined `time` means no key on that side. The button is disabled then, so the 0 that
  // stands in for it is not jumped to.
  const jump = (name: 'prev' | 'next', sign: string, time: number | undefined) => {
    const go = () => {
      // Key times count from the clip's start, the playhead from the film's: a key at 1.5 in a
      // clip that starts at 12 is reached at 13.5.
      vtlGo(host, kfStart(film, clip) + (time ?? 0));
      host.videoPaintPanel();
    };
    const made = focusKey(named(button('key-jump', go, sign), t(`mvideo.kf.${name}`)), `key-${name}-${k}`);
    return Object.assign(made, { disabled: time === undefined });
  };
  // Relies on keys sorted by time. With keys at 1, 3 and 5 and the playhead on 3, the buttons lead
  // to 1 and 5; KF_EPS keeps the key under the playhead from counting as its own neighbour.
  return [
    jump('prev', '‹', keys.findLast(([time]) => here !== null && time < here - KF_EPS)?.[0]),
    toggle,
    jump('next', '›', keys.find(([time]) => here !== null && time > here + KF_EPS)?.[0]),
  ];
}

export function binKfSlider(
  host: VideoHost,
  clip: Picture,
  k: KfParam,
  format: Format,
  range: Partial<Range> & Pick<SliderRange, 'stops'> = {},
  live = true,
): HTMLElement {
  // Without a time in the clip the slider shows the value at its beginning.
  const here = kfHere(host.film, clip);
  // Between two keys the value can be a fraction, while the row shows whole numbers.
  const value = Math.round(kfValue(clip, k, here ?? 0));
  const set = (moved: number) => kfSet(host.film, clip, k, moved);
  // `range` overrides single fields of the property's usual range: a `min` alone leaves its `max`
  // as it was.
  const row = binSlider(host, t(`mvideo.fx.${k}`), { ...KF_PARAMS[k], ...range }, value, format, set, live);
  row.append(...keyButtons(host, clip, k, here));
  return row;
}

/** Below 100 % an overlay is a window inside the frame. */
export const binPosFx = (host: VideoHost, clip: Picture, zoomMin: number): HTMLElement[] => [
  binSec('mvideo.fx.gPos'),
  binKfSlider(host, clip, 'zoom', percent, { min: zoomMin }),
  binKfSlider(host, clip, 'px', signed),
  binKfSlider(host, clip, 'py', signed),
  // For a phone that was held on its side.
  binKfSlider(host, clip, 'rot', (degrees) => `${signed(degrees)}°`, { stops: [-90, 90] }),
  binKfSlider(host, clip, 'opacity', percent),
  binLine(
    'mvideo.fx.mirror',
    binOnOff(clip.fx.mirror, (mirror) => changeOf(host)(() => Object.assign(clip.fx, { mirror }))),
  ),
];

/**
 * These four have no keys: each slider writes one number of `fx`, which holds for the whole clip.
 */
export const binColorFx = (host: VideoHost, { fx }: Picture): HTMLElement[] => [
  binSec('mvideo.fx.gColor'),
  ...(['bright', 'warm', 'sat', 'contrast'] as const).map((k) =>
    fxSlider(host, `mvideo.fx.${k}`, LEVEL, fx, k, signed),
  ),
];

// A clip's colour: four levels and a ready look, each as a filter of the film and as one of the monitor.
import { recordOf } from '../values.ts';
import { oneOf, printed, readNumber } from './numbers.ts';

export interface ColourFx {
  bright: number;
  contrast: number;
  sat: number;
  warm: number;
  look: string;
}

interface Change {
  /** For ffmpeg. */
  readonly film: string;
  /** What an SVG filter holds to do the same. */
  readonly monitor: string;
}

const n = (value: number) => printed(value, 6);

/** What each of the three channels takes from them all, and what is added to it. */
const matrix = (rows: readonly (readonly number[])[], added: readonly number[] = []): string =>
  `<feColorMatrix values="${rows.map((row, i) => [...row, 0, added[i] ?? 0].map(n).join(' ')).join(' ')} 0 0 0 1 0"/>`;

/** The shares of red, green and blue in a picture's light: those of BT.601. */
const LIGHT = [0.299, 0.587, 0.114] as const;
/** Left to itself ffmpeg 7 takes the shares of the clip's own video, which look different. */
const TO_VIDEO = 'scale=out_color_matrix=bt601:out_range=tv,format=yuv444p';
const FROM_VIDEO = 'scale=in_color_matrix=bt601:in_range=tv,format=gbrp';

/**
 * ffmpeg changes a picture's light apart from its colours, in the numbers that a video has for them: the light from 16 to
 * 235, and how far blue and red are from it around 128. What these can't hold is lost here too.
 */
function levels(contrast: number, saturation: number, bright = 0): Change {
  const [blue, red] = [224 / 255 / 1.772, 224 / 255 / 1.402];
  const toVideo = matrix(
    [
      LIGHT.map((share) => (contrast * share * 219) / 255),
      LIGHT.map((share, of) => saturation * blue * ((of === 2 ? 1 : 0) - share)),
      LIGHT.map((share, of) => saturation * red * ((of === 0 ? 1 : 0) - share)),
    ],
    [contrast * (16 / 255 - 0.5) + 0.5 + bright, 128 / 255, 128 / 255],
  );
  const [r, g, b] = LIGHT;
  const light = 255 / 219;
  const back = [
    [light, 0, 1 / red],
    [light, -b / g / blue, -r / g / red],
    [light, 1 / blue, 0],
  ];
  const added = back.map(([, ofBlue = 0, ofRed = 0]) => -16 / 219 - ((ofBlue + ofRed) * 128) / 255);
  const eq = `eq=brightness=${n(bright)}:contrast=${n(contrast)}:saturation=${n(saturation)}`;
  return { film: `${TO_VIDEO},${eq},${FROM_VIDEO}`, monitor: toVideo + matrix(back, added) };
}

/** More red and less blue, or the reverse. */
const warmth = (red: number, blue: number): Change => ({
  film: `colorchannelmixer=rr=${n(red)}:bb=${n(blue)}`,
  monitor: matrix([
    [red, 0, 0],
    [0, 1, 0],
    [0, 0, blue],
  ]),
});

/** The curves of ffmpeg's preset at every eighth of the way. */
const VINTAGE = {
  R: [28, 59, 90, 120, 147, 172, 196, 219, 242],
  G: [0, 30, 60, 91, 123, 154, 188, 221, 255],
  B: [56, 68, 81, 96, 114, 134, 156, 180, 204],
};
const vintage = Object.entries(VINTAGE).map(
  ([channel, levels]) =>
    `<feFunc${channel} type="table" tableValues="${levels.map((level) => n(level / 255)).join(' ')}"/>`,
);

/** In the order in which they are offered. */
const LOOKS: Readonly<Record<string, Change>> = {
  bw: levels(1, 0),
  warm: warmth(1.08, 0.9),
  cold: warmth(0.92, 1.08),
  vintage: {
    film: 'curves=preset=vintage',
    monitor: `<feComponentTransfer>${vintage.join('')}</feComponentTransfer>`,
  },
  vivid: levels(1.06, 1.35),
  contrast: levels(1.25, 1),
};
export const CUT_LOOKS: readonly string[] = ['', ...Object.keys(LOOKS)];

export function colourFx(raw: unknown): ColourFx {
  const fx = recordOf(raw);
  const level = (value: unknown) => readNumber(value, -50, 50, 0);
  return {
    bright: level(fx.bright),
    contrast: level(fx.contrast),
    sat: level(fx.sat),
    warm: level(fx.warm),
    look: oneOf(CUT_LOOKS, fx.look, ''),
  };
}

function changesIn({ bright, contrast, sat, look, warm }: ColourFx): Change[] {
  return [
    bright || contrast || sat ? levels(1 + contrast / 100, 1 + sat / 50, bright / 100) : [],
    warm ? warmth(1 + warm / 250, 1 - warm / 250) : [],
    LOOKS[look] ?? [],
  ].flat();
}

/** The content of the monitor's SVG filter. */
export const progFilter = (fx: ColourFx): string =>
  changesIn(fx)
    .map(({ monitor }) => monitor)
    .join('');

export const colourFilters = (fx: ColourFx): string[] => changesIn(fx).map(({ film }) => film);

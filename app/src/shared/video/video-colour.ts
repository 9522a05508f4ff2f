// A clip's colour: four levels and a ready look. The monitor's styles only come near to the film's filters.
import { recordOf } from '../values.ts';
import { oneOf, printed, readNumber } from './numbers.ts';

export interface ColourFx {
  bright: number;
  contrast: number;
  sat: number;
  warm: number;
  look: string;
}

/** In the order in which they are offered. */
const LOOKS: Readonly<Record<string, { readonly monitor: string; readonly film: string }>> = {
  bw: { monitor: 'grayscale(1)', film: 'hue=s=0' },
  warm: { monitor: 'sepia(0.25) saturate(1.1)', film: 'colorchannelmixer=rr=1.08:gg=1.0:bb=0.9' },
  cold: { monitor: 'hue-rotate(-12deg) saturate(0.9)', film: 'colorchannelmixer=rr=0.92:gg=1.0:bb=1.08' },
  vintage: { monitor: 'sepia(0.45) contrast(1.05)', film: 'curves=preset=vintage' },
  vivid: { monitor: 'saturate(1.35) contrast(1.06)', film: 'eq=saturation=1.35:contrast=1.06' },
  contrast: { monitor: 'contrast(1.25)', film: 'eq=contrast=1.25' },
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

/** The film's filter adds to the light, in the smaller range that a video has. No style adds, but these two together do. */
function brightness(bright: number): string {
  const by = 1 + (Math.abs(bright) / 100) * 2 * 1.164;
  const [less, more] = [printed(1 / by, 3), printed(by, 3)];
  return bright > 0 ? `contrast(${less}) brightness(${more})` : `brightness(${less}) contrast(${more})`;
}

/** The monitor's style filter. */
export function progFilter({ bright, contrast, sat, look, warm }: ColourFx): string {
  const n = (value: number) => printed(value, 3);
  return [
    contrast && `contrast(${n(1 + contrast / 100)})`,
    bright && brightness(bright),
    sat && `saturate(${n(1 + sat / 50)})`,
    LOOKS[look]?.monitor,
    warm > 0 && `sepia(${n(warm / 160)})`,
    warm < 0 && `hue-rotate(${printed(warm / 4, 1)}deg) saturate(${n(1 + warm / 300)})`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** The film's filters. */
export function colourFilters({ bright, contrast, sat, look, warm }: ColourFx): string[] {
  const n = (value: number) => printed(value, 6);
  const levels = `brightness=${n(bright / 100)}:contrast=${n(1 + contrast / 100)}:saturation=${n(1 + sat / 50)}`;
  return [
    bright || contrast || sat ? `eq=${levels}` : '',
    warm ? `colorchannelmixer=rr=${n(1 + warm / 250)}:bb=${n(1 - warm / 250)}` : '',
    LOOKS[look]?.film ?? '',
  ].filter(Boolean);
}

import { hexToRgb } from '../../shared/utils-text.ts';

type Rgb = readonly [red: number, green: number, blue: number];

/** A pale form serves the dark theme, a deep one the light theme: a pale colour on white can't be read. */
interface AccentForms {
  readonly bright: Rgb;
  readonly pale: Rgb;
  readonly deep: Rgb;
}

const forms = (bright: string, pale: string, deep: string): AccentForms => ({
  bright: hexToRgb(bright),
  pale: hexToRgb(pale),
  deep: hexToRgb(deep),
});

const ACCENT_SET = {
  blue: forms('#2f6bff', '#c6d6ff', '#1c3f9e'),
  sky: forms('#1fb2ff', '#c4eaff', '#0a6896'),
  green: forms('#1fc45a', '#c2f0d2', '#137238'),
  lime: forms('#9ee22c', '#e2f7bd', '#4c7510'),
  violet: forms('#8a5cf6', '#dfd2ff', '#552fbf'),
  white: forms('#ffffff', '#9aa1ac', '#16181c'),
};

export type Accent = keyof typeof ACCENT_SET;
/** In the order of the swatches. */
export const ACCENTS = Object.keys(ACCENT_SET) as Accent[];
export const isAccent = (name: unknown): name is Accent => ACCENTS.includes(name as Accent);

/** The finished colour at a shade of 0 (the quiet form) to 100 (the bright one). */
export function accentRgb(name: string, shade: number, light: boolean): Rgb {
  const { bright, pale, deep } = ACCENT_SET[isAccent(name) ? name : 'blue'];
  const quiet = light ? deep : pale;
  const mix = (channel: 0 | 1 | 2) =>
    Math.round(quiet[channel] + ((bright[channel] - quiet[channel]) * shade) / 100);
  return [mix(0), mix(1), mix(2)];
}

/** The style variables that carry an accent. */
export function accentVariables(rgb: Rgb): Readonly<Record<string, string>> {
  const [red, green, blue] = rgb;
  const hex = `#${rgb.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
  const luminance = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255;
  return {
    '--accent': hex,
    '--focus': hex,
    '--accent-rgb': rgb.join(', '),
    '--accent-soft': `rgba(${rgb.join(', ')}, 0.14)`,
    '--on-accent': luminance > 0.6 ? '#0c0d0f' : '#ffffff',
  };
}

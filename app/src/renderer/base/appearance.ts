/*
 * Keeps the person's choices of look in storage and puts them on the page as attributes and style
 * variables. The getters read storage at each call and turn a missing or unknown value into a
 * default, so no second copy is held here. A setter writes first and then applies; for all but the
 * text size, applying reads the stored values back through the getters. The accent depends on the
 * theme, so a change of theme also recomputes the accent and runs the registered redraws. Until
 * `applyAppearance` has run, stored choices don't show.
 */
import { type Accent, accentRgb, accentVariables, isAccent } from './accent.ts';
import { readStored, writeStored } from './stored.ts';
import { sundrel } from './sundrel.ts';

export type Theme = 'dark' | 'light';
export type Density = 'normal' | 'compact';
export type Contrast = 'normal' | 'high' | 'max';

export const SIZE_STEPS = [
  { factor: 0.9, short: 'S', key: 'appset.size.s' },
  { factor: 1, short: 'M', key: 'appset.size.m' },
  { factor: 1.15, short: 'L', key: 'appset.size.l' },
  { factor: 1.25, short: 'XL', key: 'appset.size.xl' },
] as const;

/**
 * Maps a stored name on reading only; the storage keeps the old one until a colour is chosen.
 */
const ACCENT_OLD: Readonly<Record<string, Accent>> = { teal: 'green', graphite: 'white' };
/**
 * Deleted at each start, so a key that is still read must not stand here. `look:accent` is not
 * `look:accent-color`, which is in use.
 */
const LEGACY_LOOK_KEYS = [
  'look:accent',
  'look:accentbase',
  'look:shades',
  'look:glass',
  'look:darkbg',
  'look:lightbg',
  'look:bgglow',
  'look:design',
];

/** The nearest step; a stored factor that is no step is put right. */
export function getZoom(): number {
  const stored = Number.parseFloat(readStored('look:zoom') ?? '');
  if (Number.isNaN(stored)) return 1;
  const [first, ...others] = SIZE_STEPS.map(({ factor }) => factor);
  const distance = (factor: number) => Math.abs(factor - stored);
  // The strict comparison keeps the earlier, smaller step when two are equally near.
  const nearest = others.reduce<number>(
    (best, factor) => (distance(factor) < distance(best) ? factor : best),
    first as number,
  );
  // Writes only when the number differs, so a plain read of a valid step leaves storage alone.
  if (nearest !== stored) writeStored('look:zoom', String(nearest));
  return nearest;
}

export const getTheme = (): Theme => (readStored('look:theme') === 'light' ? 'light' : 'dark');

export function getAccent(): Accent {
  const stored = readStored('look:accent-color') ?? '';
  if (isAccent(stored)) return stored;
  return (Object.hasOwn(ACCENT_OLD, stored) && ACCENT_OLD[stored]) || 'blue';
}

export function getAccentShade(): number {
  const stored = readStored('look:accent-shade') ?? '';
  // Up to three digits and at most 100: `100` passes, while an empty text, `-5`, `33.5` and `150`
  // all give 50.
  return /^\d{1,3}$/.test(stored) && Number(stored) <= 100 ? Number(stored) : 50;
}

export const getDensity = (): Density => (readStored('look:density') === 'compact' ? 'compact' : 'normal');

export function getContrast(): Contrast {
  const stored = readStored('look:contrast');
  return stored === 'high' || stored === 'max' ? stored : 'normal';
}

/**
 * Takes the factor as it is, without looking for the nearest step; callers should pass one from
 * `SIZE_STEPS`.
 */
export function setZoom(factor: number): void {
  writeStored('look:zoom', String(factor));
  applyZoom(factor);
}

function applyZoom(factor: number): void {
  document.body.style.setProperty('zoom', String(factor));
  // The variable sits on the root, so styles anywhere in the page can reckon with the factor.
  document.documentElement.style.setProperty('--app-zoom', String(factor));
}

export function setTheme(theme: Theme): void {
  writeStored('look:theme', theme);
  applyTheme();
}

/**
 * No value removes the attribute, which is how a default is marked.
 */
const mark = (name: string, value: string | undefined) => {
  if (value) document.documentElement.setAttribute(name, value);
  else document.documentElement.removeAttribute(name);
};

function applyTheme(): void {
  const theme = getTheme();
  mark('data-theme', theme === 'light' ? 'light' : undefined);
  // The main process is told as well. Its failure is ignored, since the page's own theme does not
  // depend on it.
  void sundrel()
    ?.setTheme(theme)
    .catch(() => undefined);
  applyLookAttrs();
}

function setLook(key: string, value: string): void {
  writeStored(key, value);
  applyLookAttrs();
}

export const setAccent = (name: Accent): void => setLook('look:accent-color', name);
/**
 * Rounded because the getter takes whole numbers only: a stored `33.6` would read as 50.
 */
export const setAccentShade = (shade: number): void =>
  setLook('look:accent-shade', String(Math.round(shade)));
export const setDensity = (density: Density): void => setLook('look:density', density);
export const setContrast = (level: Contrast): void => setLook('look:contrast', level);

function applyLookAttrs(): void {
  const rgb = accentRgb(getAccent(), getAccentShade(), getTheme() === 'light');
  for (const [name, value] of Object.entries(accentVariables(rgb))) {
    document.documentElement.style.setProperty(name, value);
  }
  mark('data-density', getDensity() === 'compact' ? 'compact' : undefined);
  mark('data-contrast', getContrast() === 'normal' ? undefined : getContrast());
  // Must come last, so that a redraw reads the new colours and attributes.
  for (const redraw of followers) redraw();
}

/**
 * A set, so a function added twice runs once per change. Nothing removes an entry, so what is
 * added should last as long as the page.
 */
const followers = new Set<() => void>();

/** For what draws with the page's colours by itself, such as a terminal. */
export function onLookChange(redraw: () => void): void {
  followers.add(redraw);
}

/** Applies the person's choices. Called once when the page starts. */
export function applyAppearance(): void {
  // Writing null deletes the key.
  for (const key of LEGACY_LOOK_KEYS) writeStored(key, null);
  mark('data-platform', navigator.platform.startsWith('Mac') ? 'darwin' : undefined);
  applyZoom(getZoom());
  applyTheme();
}

// A whole design system from a name and one colour. Only the palette, the accent and the text on it are computed.
import {
  type DesignSystemDoc,
  dsTokens,
  type Named,
  ownValue,
  recordsOf,
} from '../../../shared/design/document.ts';
import { dsToday } from '../../../shared/design/edits.ts';
import { unbraced } from '../../../shared/design/form.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { colorScale, contrast, grayScale } from './colour-scale.ts';
import { readShipped } from './design-data.ts';

const STATUS = { red: '#e5484d', amber: '#f5a524', green: '#30a46c', blue: '#3e7bfa' };
const WHITE = '#ffffff';

function paletteOf(brand: string): Map<string, string> {
  const families = [
    ['brand', colorScale(brand)] as const,
    ['gray', grayScale()] as const,
    ...Object.entries(STATUS).map(([family, base]) => [family, colorScale(base)] as const),
  ];
  const steps = families.flatMap(([family, scale]) =>
    scale.map(({ step, value }) => [`${family}-${step}`, value] as const),
  );
  return new Map([['white', WHITE], ['black', '#000000'], ...steps]);
}

/** White or the darkest grey, whichever reads better. */
function textOn(accent: unknown, palette: ReadonlyMap<string, string>): string {
  const [ground, dark = ''] = [palette.get(unbraced(accent)), palette.get('gray-950')];
  return ground && contrast(ground, WHITE) >= contrast(ground, dark) ? '{white}' : '{gray-950}';
}

/**
 * The main action has the person's own colour where that is darker than its usual step on a light page, or lighter on a dark one.
 * Under the pointer it goes on as usual, or back where the scale ends.
 */
function useOwnColour(roles: readonly Named[], brand: string): void {
  const scale = colorScale(brand);
  const steps = scale.map(({ step }) => `{brand-${step}}`);
  const own = scale.findIndex(({ value }) => value === brand.toLowerCase());
  const values = ['accent', 'accent-hover', 'accent-press'].map((name) =>
    recordOf(roles.find((role) => role.name === name)?.value),
  );
  for (const theme of ['dark', 'light']) {
    const [usual = 0, hover = 0, press = 0] = values.map((value) => steps.indexOf(textOf(value[theme])));
    if ((own - usual) * (hover - usual) <= 0) continue;
    for (const [at, by] of [0, hover - usual, press - usual].entries())
      Object.assign(values[at] ?? {}, { [theme]: steps[own + by] ?? steps[own - by] });
  }
}

export function buildStarter(name: string, brand: string, description: string): DesignSystemDoc {
  const starter = readShipped('starter.json');
  const library = readShipped('library.json');
  const palette = paletteOf(brand);
  const primitives = [...palette].map(([name, value]) => ({ name, value, layer: 'primitive' }));
  const roles = dsTokens(starter, 'color').map((role) => Object.assign(role, { layer: 'semantic' }));
  useOwnColour(roles, brand);
  const [accent, onAccent] = ['accent', 'on-accent'].map((each) => roles.find((role) => role.name === each));
  if (accent && onAccent) {
    const on = (theme: string) => textOn(ownValue(accent.value, theme), palette);
    onAccent.value = { dark: on('dark'), light: on('light') };
  }
  const meta = recordOf(library.meta);
  return {
    ...starter,
    name,
    description,
    color: { ...recordOf(starter.color), tokens: [...primitives, ...roles] },
    sections: { tokens: library.sections },
    patterns: { tokens: library.patterns },
    guide: library.guide,
    meta: { ...meta, changelog: recordsOf(meta.changelog).map((entry) => ({ ...entry, date: dsToday() })) },
  };
}

// The two layers of colours: steps of the palette, and roles that point to them. A role is found by its usual names.
import { t } from '../t.ts';
import { recordOf } from '../values.ts';
import { dsParseRgba } from './colour.ts';
import {
  type DesignSystemDoc,
  dsPropCss,
  dsThemes,
  dsTokens,
  dsTokRef,
  type Named,
  ownValue,
  type Theme,
} from './document.ts';
import { dsLum } from './luminance.ts';

const STEP = /^(.+)-(50|[1-9]00|950)$/;
/** The family of the single colours, such as white and black. */
export const BASE_FAMILY = 'base';

const DS_ROLE = {
  page: 'bg bg-canvas background canvas bg-page page bgCanvas bgPage',
  dim: 'text-dim text-secondary text-muted muted text2 text-2 textSecondary textMuted secondary subtle text-subtle',
  text: 'text text-primary textPrimary text1 fg foreground ink',
  surface: 'surface bg-surface panel bg-elevated card',
  accent: 'accent brand primary',
  onAccent: 'on-accent onAccent text-on-brand text-on-accent on-primary onPrimary on-dark',
  line: 'line border-default border line-strong border-subtle',
};
export type Role = keyof typeof DS_ROLE;

export const dsRoleRef = (ds: DesignSystemDoc, role: Role): string | undefined =>
  dsTokRef(ds, DS_ROLE[role].split(' ')) ?? (role === 'dim' ? dsRoleRef(ds, 'text') : undefined);

export const dsRoleColor = (ds: DesignSystemDoc, role: Role, themeId: string): string =>
  dsPropCss(ds, dsRoleRef(ds, role), themeId);

export const dsPageColor = (ds: DesignSystemDoc, themeId: string): string =>
  dsRoleColor(ds, 'page', themeId) || '#000000';

export const dsIsPrimitive = ({ name, value, layer }: Named): boolean =>
  layer === 'primitive' || (layer !== 'semantic' && STEP.test(name) && typeof value === 'string');

export const dsStepOf = (name: string): string | undefined => STEP.exec(name)?.[2];

export const dsRoleTokens = (ds: DesignSystemDoc): Named[] =>
  dsTokens(ds, 'color').filter((token) => !dsIsPrimitive(token));

/** In the order of the tokens. */
export function dsPaletteFamilies(ds: DesignSystemDoc): [family: string, tokens: Named[]][] {
  const families = new Map<string, Named[]>();
  for (const token of dsTokens(ds, 'color').filter(dsIsPrimitive)) {
    const family = STEP.exec(token.name)?.[1] ?? BASE_FAMILY;
    families.set(family, [...(families.get(family) ?? []), token]);
  }
  return [...families];
}

export const dsThemeName = ({ name }: Theme): string => name || t('ds.value');

export function dsIsDark(ds: DesignSystemDoc, themeId: string): boolean {
  const page = dsParseRgba(dsRoleColor(ds, 'page', themeId));
  return !page || dsLum(page) < 0.4;
}

/** Gives a system of one theme the opposite one, and answers its id. The palette keeps its one value. */
export function dsAddTheme(ds: DesignSystemDoc): string {
  const [only] = dsThemes(ds);
  const dark = { id: 'dark', name: t('ds.themeDark') };
  const light = { id: 'light', name: t('ds.themeLight') };
  const [same, added] = dsIsDark(ds, only.id) ? [dark, light] : [light, dark];
  const color = recordOf(ds.color);
  const stored = Array.isArray(color.themes) && color.themes.find((theme) => theme?.id === only.id);
  const first = stored || same;
  if (added.id === first.id) added.id += '-2';
  for (const token of dsRoleTokens(ds)) {
    const value = ownValue(token.value, only.id) ?? Object.values(recordOf(token.value))[0] ?? token.value;
    token.value = { [first.id]: value, [added.id]: value };
  }
  Object.assign(color, { themes: [first, added] });
  return added.id;
}

/** Only the theme shown changes: a role with one value for all gets one for each. */
export function dsSetRole(ds: DesignSystemDoc, token: Named, themeId: string, value: string): void {
  const themes = dsThemes(ds);
  const isOne = typeof token.value === 'string';
  const others = isOne
    ? Object.fromEntries(themes.map(({ id }) => [id, token.value]))
    : recordOf(token.value);
  token.value = isOne && themes.length === 1 ? value : { ...others, [themeId]: value };
}

// A system as a Tailwind theme over the CSS variables, and as W3C design tokens.
import { isRecord, textOf } from '../values.ts';
import {
  type DesignSystemDoc,
  dsFileText,
  dsTokenGroups,
  dsTokens,
  type Group,
  type Named,
} from './document.ts';
import { dsCssName, dsExportTitle } from './export-css.ts';
import { refName } from './form.ts';
import { dsFamilies } from './text-styles.ts';

/**
 * Tailwind's theme keys on the left, sections of the system on the right. "font" is no section of
 * tokens: namesOf answers it with the font families.
 */
const TAILWIND_MAPS = {
  colors: 'color',
  spacing: 'spacing',
  borderRadius: 'radius',
  borderWidth: 'border',
  boxShadow: 'shadow',
  zIndex: 'layer',
  opacity: 'opacity',
  transitionDuration: 'motion',
  fontFamily: 'font',
};

/**
 * Keyed by Group, so a scale added to DS_SCALES does not compile until it has a type here.
 */
const TOKEN_TYPES: Readonly<Record<Group, string>> = {
  color: 'color',
  spacing: 'dimension',
  radius: 'dimension',
  border: 'dimension',
  size: 'dimension',
  layout: 'dimension',
  shadow: 'shadow',
  opacity: 'number',
  layer: 'number',
  motion: 'duration',
};

const mapValues = <From>(record: Record<string, From>, change: (value: From, key: string) => unknown) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]));

/**
 * Holds no values, only references, so the result works only beside the exported CSS. Under
 * `extend` Tailwind keeps its own defaults and adds these.
 */
export function dsExportTailwind(ds: DesignSystemDoc): string {
  const namesOf = (section: string) =>
    section === 'font' ? dsFamilies(ds).map(([key]) => key) : dsTokens(ds, section).map(({ name }) => name);
  // The key is the token's own name and the variable its CSS form: "brand.500" points to
  // var(--color-brand-500).
  const extend = mapValues(TAILWIND_MAPS, (section) =>
    Object.fromEntries(namesOf(section).map((name) => [name, `var(${dsCssName(section, name)})`])),
  );
  const theme = JSON.stringify({ extend }, null, 2);
  return `// ${dsExportTitle(ds)}: pair with the CSS variables export\nmodule.exports = { theme: ${theme} }\n`;
}

/** In a token file a dot leads into a group. As in the CSS, a name has a hyphen there. */
const keyOf = (name: string) => name.replaceAll('.', '-');
/**
 * References in the system name no group, but here a token is found by its path: "{brand.500}"
 * becomes "{color.brand-500}". Any other value passes unchanged.
 */
const referring = (value: unknown, group = 'color') => {
  const name = refName(value);
  return name ? `{${group}.${keyOf(name)}}` : value;
};
const described = (usage: unknown) => (textOf(usage) ? { $description: usage } : {});
/**
 * When two tokens come to the same key, the later one stays.
 */
const byName = (tokens: readonly Named[], member: (token: Named) => unknown) =>
  Object.fromEntries(tokens.map((token) => [keyOf(token.name), member(token)]));

/**
 * A value per theme is written twice: the first entry of the record as $value, for tools that know
 * no modes, and all entries under $extensions.modes.
 */
export function dsExportJson(ds: DesignSystemDoc): string {
  const groups = dsTokenGroups(ds).map(({ group, tokens }) => [
    group,
    byName(tokens, ({ value, usage }) => ({
      $type: TOKEN_TYPES[group],
      $value: referring(isRecord(value) ? Object.values(value)[0] : value),
      ...described(usage),
      ...(isRecord(value) && { $extensions: { modes: mapValues(value, (entry) => referring(entry)) } }),
    })),
  ]);
  const materials = dsTokens(ds, 'glass');
  // The name is already the key and the usage becomes the description; all other fields form the
  // value. Only `shadow` refers to the shadow group.
  const glass = byName(materials, ({ name: _name, usage, ...fields }) => ({
    $type: 'glass',
    $value: mapValues(fields, (value, key) => referring(value, key === 'shadow' ? 'shadow' : 'color')),
    ...described(usage),
  }));
  return dsFileText({ ...Object.fromEntries(groups), ...(materials.length > 0 && { glass }) });
}

// The tokens of a system in one line, for agents that can't open its file.
import {
  type DesignSystemDoc,
  dsComponentList,
  dsTokens,
  ownValue,
  recordsOf,
} from '../../../shared/design/document.ts';
import { plain } from '../../../shared/design/form.ts';
import { dsFamilies, dsFamilyKey, dsTextStyles } from '../../../shared/design/text-styles.ts';
import { isRecord, recordOf, textOf } from '../../../shared/values.ts';

const DIGEST_MAX = 6000;

/**
 * The keys are section names in the document, and their order is the order in the digest. A
 * section without tokens still prints its label.
 */
const SCALES = {
  spacing: 'spacing',
  radius: 'radius',
  shadow: 'shadow',
  border: 'line widths',
  opacity: 'opacity',
  motion: 'motion',
  layer: 'layers (z-index)',
  layout: 'layout',
};

/**
 * Empty parts vanish together with their separator, so a style with a size of 16px and no weight
 * reads `16px`, not `16px/`.
 */
const joined = (values: readonly unknown[], by: string) => values.map(plain).filter(Boolean).join(by);

/**
 * Builds every part in full and cuts the joined line at the end, possibly in mid-word. Components
 * stand last, so they are the first to be lost in a large system.
 */
export function digestOf(ds: DesignSystemDoc): string {
  // A theme without a text id adds nothing, because `flatMap` flattens the empty list away.
  const themes = recordsOf(recordOf(ds.color).themes).flatMap(({ id }) => textOf(id) || []);
  // Themed values follow the theme list: with `dark, light`, a value `{ light: '#fff', dark:
  // '#000' }` gives `#000 / #fff`. A value that is no record is given once, whatever the themes.
  const valuesOf = (value: unknown) => (isRecord(value) ? themes.map((id) => ownValue(value, id)) : [value]);
  const pairs = (section: string) =>
    dsTokens(ds, section)
      .map(({ name, value }) => `${name} ${joined(valuesOf(value), ' / ')}`)
      .join(', ');
  const families = dsFamilies(ds).map(([key, value]) => `${key} = ${plain(value)}`);
  const styles = dsTextStyles(ds).map((text) => {
    const { name, fontSize, fontWeight } = text.style;
    return joined([name, joined([fontSize, fontWeight], '/'), dsFamilyKey(text)], ' ');
  });
  const icons = dsTokens(ds, 'icons').map(({ name }) => name);
  const components = dsComponentList(ds)
    .filter(({ props }) => isRecord(props))
    .map(({ name, props }) =>
      [name, ...Object.entries(recordOf(props)).map(([key, value]) => `${key}=${plain(value)}`)].join(' '),
    );
  return [
    `colors (${themes.join(' / ') || 'value'}): ${pairs('color')}`,
    `fonts: ${families.join('; ')}${styles.length > 0 ? `; styles: ${styles.join(', ')}` : ''}`,
    ...Object.entries(SCALES).map(([section, label]) => `${label}: ${pairs(section)}`),
    `icons (stroke ${plain(recordOf(ds.icons).stroke)}): ${icons.join(', ')}`,
    `components: ${components.join('; ')}`,
  ]
    .join('. ')
    .slice(0, DIGEST_MAX);
}

/*
 * Builds a small design system with entries in its many sections, and derives broken variants of
 * it as JSON texts. `damagedTexts` walks the object and changes it in place, one field at a time,
 * putting each value back before it goes on.
 */
import type { Fields } from '../document.ts';

/**
 * One object shared by all systems that `smallSystem` builds, so a change left in it would show in
 * the next one.
 */
const step = { from: 'A', event: '', to: 'Saved', visible: '', allowed: '', kept: '' };
/** One of everything. */
export const smallSystem = () => ({
  name: 'S',
  description: 'D',
  color: {
    themes: [{ id: 'dark', name: 'Dark' }, { id: 'light' }],
    tokens: [
      { name: 'gray-900', value: '#111111' },
      { name: 'bg', value: { dark: '{gray-900}', light: '#fff' }, usage: 'U' },
      { name: 'text', value: '{bg}', layer: 'semantic' },
    ],
  },
  type: {
    families: { ui: 'Inter' },
    groups: [
      {
        name: 'G',
        family: 'ui',
        styles: [{ name: 'body', fontSize: '16px', fontWeight: 900, lineHeight: 1, token: 'fs-b' }],
      },
    ],
  },
  spacing: { tokens: [{ name: 'gap', value: { dark: '0px', light: '4px' } }] },
  opacity: { tokens: [{ name: 'faint', value: 0.1 }] },
  layout: { tokens: [{ name: 'cols', value: '4' }] },
  glass: { tokens: [{ name: 'frost', tint: '{bg}', blur: 4, shadow: '{s}' }] },
  icons: { viewBox: '0 0 24 24', stroke: '2px', tokens: [{ name: 'star', paths: ['M1 1h2'] }] },
  components: {
    tokens: [
      {
        name: 'go',
        kind: 'button',
        label: 'L',
        props: { bg: '{bg}', font: 'body', opacity: 0.5 },
        states: { hover: { text: '#000' } },
        passport: { status: 'beta', task: 'T' },
      },
    ],
  },
  brand: { tokens: [{ name: 'logo', paths: [{ d: 'M0 0h1', fill: '{bg}' }] }] },
  sections: { tokens: [{ name: 'hero', scheme: 'split', mobile: 'M' }] },
  patterns: { tokens: [{ name: 'flow', steps: [step] }] },
  guide: { a11y: { focus: 'F' }, glossary: [7, { term: 'T', meaning: 'M' }] },
  meta: {
    version: '1.0.0',
    status: 'beta',
    changelog: [{ version: '1', date: 'D', text: 'T' }],
    renames: [{ from: 'a', to: 'bg' }],
  },
});

/**
 * The object with `toString` and `valueOf` as numbers throws when it is turned into text, and
 * "constructor" is a key that plain objects inherit.
 */
const ODD_VALUES = [null, [null, [], 1], { toString: 1, valueOf: 1 }, 'constructor', 'url(//a.test/x)', 1e9];

/** The texts of that system with one field after another replaced by something that doesn't belong there. */
export function damagedTexts(ds: Fields = smallSystem(), holder = ds): string[] {
  return Object.entries(holder).flatMap(([name, sound]) => {
    // Each text is the whole system with one odd value, written out before the next one replaces
    // it. `{a: {b: 1}}` gives twelve: six for `a`, six for `b`.
    const texts = ODD_VALUES.map((odd) => Object.assign(holder, { [name]: odd }) && JSON.stringify(ds));
    // This has to come before the descent: with `holder[name]` still odd, the nested object would
    // hang outside `ds` and its damage would be in no text.
    holder[name] = sound;
    return typeof sound === 'object' ? [...texts, ...damagedTexts(ds, sound as Fields)] : texts;
  });
}

/*
 * Exercises the design system modules together on small documents built in place: parsing and
 * resolving values, colour arithmetic, component looks, renaming, the check and the exports. The
 * helpers below turn plain name-to-value maps into the nested shape of a document, and the tests
 * spread several of them into one system. Many functions under test edit the document they are
 * given, so the steps inside a test depend on their order, and the expectations often read the
 * same object again after a call. The last test feeds damaged documents through the exporters and
 * the fixes.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { setCurrentLang } from '../ui-lang.ts';
import { dsCheck } from './check.ts';
import { dsContrast, dsHsvToRgb, dsParseRgba, dsRgbaHex, dsRgbaText, dsRgbToHsv } from './colour.ts';
import { dsCmpStyle } from './component-look.ts';
import {
  dsComponentList,
  dsPropCss,
  dsTokens,
  type Fields,
  type Named,
  parseDesignSystem,
} from './document.ts';
import { dsFillGuide, dsLogChange, dsRenameFamily, dsRenameStyle, dsRenameToken } from './edits.ts';
import { dsExportCss } from './export-css.ts';
import { dsExportDocs } from './export-docs.ts';
import { dsExportJson, dsExportTailwind } from './export-tokens.ts';
import { isName, isPath, isViewBox } from './form.ts';
import { dsGlassCss } from './glass.ts';
import { dsCatalogAdd, dsNewCmp } from './new-components.ts';
import { dsAddTheme, dsPaletteFamilies, dsSetRole } from './roles.ts';
import { dsCmpProps, dsStateGet, dsStateSet, dsStatesOf } from './states.ts';
import { damagedTexts } from './testing/small-system.ts';

/**
 * Keeps the order of the keys, on which tests that pick a token by its index rely.
 */
const named = (values: Fields): Named[] => Object.entries(values).map(([name, value]) => ({ name, value }));
const tokens = (values: Fields) => ({ tokens: named(values) });
/**
 * Dark comes first by default. The order counts: the exports take the first theme as the base, and
 * a value missing for light is resolved from dark.
 */
const colours = (values: Fields, ids = ['dark', 'light']) => ({
  color: { themes: ids.map((id) => ({ id })), ...tokens(values) },
});
const withStyle = (style: Fields) => ({ type: { groups: [{ styles: [{ name: 'body', ...style }] }] } });
const withComponent = (component: Fields) => ({ components: { tokens: [{ name: 'c', ...component }] } });

// `void` makes the hook return nothing, since Vitest would call a returned function as its
// teardown. The language is fixed because the documentation test compares English words.
beforeAll(() => void setCurrentLang('en'));

describe('the document', () => {
  test('a system has colour tokens, spacing tokens or type groups', () => {
    const sound = ['{"color":{"tokens":[]}}', '{"spacing":{"tokens":[]}}', '{"type":{"groups":[]}}'];
    expect(sound.map(parseDesignSystem)).not.toContain(null);
    // Unfit input gives null and doesn't throw, be it a colour section without a token list, JSON
    // of another shape, broken JSON or no text at all.
    expect(['{"color":{}}', '[]', '"a"', '{"color":', undefined].map(parseDesignSystem)).toEqual(
      Array(5).fill(null),
    );
  });

  test('names, paths and view boxes have a form', () => {
    // The limit is 64 characters: that many pass here, and 65 fail below. Outer spaces, control
    // characters and braces are refused; braces mark references.
    expect(['Кнопка основная', 'a'.repeat(64)].every(isName)).toBe(true);
    expect(['', ' a', 'a ', 'a\tb', '{a}', 'a'.repeat(65), 7].some(isName)).toBe(false);
    // A number with an exponent, a text of 2001 characters and markup are all refused.
    expect(['M1 1e-3', 'M'.repeat(2001), '<a>'].some(isPath)).toBe(false);
    expect(['-2 -2 28 28', '0 0 24', '0,0,24,24'].map(isViewBox)).toEqual([true, false, false]);
  });

  // Builds c1 to c9, each referring to the one before, so that {c8} passes through nine tokens to
  // reach c0 and {c9} through ten.
  const chain = Object.fromEntries(Array.from({ length: 9 }, (_, n) => [`c${n + 1}`, `{c${n}}`]));
  // c0 has spaces around it to show that the resolved value is trimmed, and loop refers to itself
  // to show that resolving ends.
  const ds = {
    ...colours({
      ...chain,
      c0: ' #123 ',
      loop: '{loop}',
      word: 'red',
      half: { dark: '#111' },
      odd: { x: '#222' },
    }),
    spacing: tokens({ gap: { x: 4 }, alias: '{gap}', remote: 'URL(//a.test/x)' }),
  };
  // Nine tokens in a row resolve and ten don't, so the loop ends in an empty string too. {half}
  // has no value for light and takes the one for dark, while {odd} knows neither theme and gives
  // nothing. A reference held by a spacing token isn't followed. Values that could load an address
  // are dropped, even with capitals or an escaped letter, and so is a semicolon, which would begin
  // another declaration.
  test.each([
    ['{c8}', '#123'],
    ['{c9}', ''],
    ['{loop}', ''],
    ['{word}', ''],
    ['{half}', '#111'],
    ['{odd}', ''],
    ['{gap}', '4'],
    ['{alias}', ''],
    ['{ gap}', ''],
    ['{remote}', ''],
    ['u\\72l(//a.test/x)', ''],
    ['image-set("//a.test/x" 1x)', ''],
    ['red; top: 0', ''],
    [0.5, '0.5'],
  ])('%s resolves to "%s"', (value, css) => expect(dsPropCss(ds, value, 'light')).toBe(css));
});

describe('colours', () => {
  test('are read in any notation and printed in two', () => {
    // The half-transparent black comes out as #000000 because dsRgbaHex drops the alpha.
    expect(
      ['#F00', 'hsl(120 100% 25%)', 'oklch(0.628 0.2577 29.23)', 'RGBA(0,0,0,.5)'].map(dsRgbaHex),
    ).toEqual(['#ff0000', '#008000', '#ff0000', '#000000']);
    // Half-typed colours are normal input while someone writes, so they must give undefined and
    // not an exception.
    expect(['#12345', 'rgb(', 'rgb(1px 2 3)', ''].map(dsParseRgba)).toEqual(Array(4).fill(undefined));
    expect(dsRgbaText({ r: 10.4, g: 20.6, b: 30, a: 0.12345 })).toBe('rgba(10, 21, 30, 0.123)');
    // The largest channel is red, green and blue in turn, which takes dsRgbToHsv through its three
    // branches. The first colour also has a negative sixth, (10 - 90) / 190, so its hue must be
    // wrapped by adding 360.
    for (const rgb of [
      { r: 200, g: 10, b: 90 },
      { r: 3, g: 99, b: 40 },
      { r: 9, g: 9, b: 250 },
    ])
      expect(dsRgbaText({ ...dsHsvToRgb(dsRgbToHsv(rgb)), a: 1 })).toBe(dsRgbaText({ ...rgb, a: 1 }));
  });

  // #777777 falls just short of 4.5. Half-transparent black is first mixed with the white ground
  // into a mid grey, hence 3.98 and not 21. A transparent ground shows the page, here white. A
  // word that is no colour gives undefined, not a low ratio.
  test.each([
    ['#000', '#fff', '21.00'],
    ['#777777', '#fff', '4.48'],
    ['rgba(0,0,0,0.5)', '#fff', '3.98'],
    ['#000', 'transparent', '21.00'],
    ['none', '#fff', undefined],
  ])('%s on %s has the contrast %s', (text, ground, ratio) =>
    expect(dsContrast(text, ground, '#fff')?.toFixed(2)).toBe(ratio),
  );

  test('a second theme doubles the roles and leaves the palette whole', () => {
    // The grey steps stand apart and out of order on purpose: the family must gather both and keep
    // them in document order, 100 before 50.
    const ds = colours({ 'gray-100': '#eee', 'brand-500': '#36f', 'gray-50': '#fff', bg: '#000' }, ['light']);
    expect(dsAddTheme(ds)).toBe('light-2');
    const palette = dsPaletteFamilies(ds).map(([family, steps]) => [family, steps.map(({ value }) => value)]);
    expect(palette).toEqual([
      ['gray', ['#eee', '#fff']],
      ['brand', ['#36f']],
    ]);
    // The role had one plain value and now holds a copy for each theme, while the palette values
    // above are still plain strings.
    expect(ds.color.tokens[3]?.value).toEqual({ light: '#000', 'light-2': '#000' });
  });

  test('an edit of a role changes only the theme shown', () => {
    const ds = colours({ bg: '#000' });
    // The plain value has to be split first: dark keeps the old #000 and light alone gets the new
    // colour.
    dsSetRole(ds, ds.color.tokens[0] as Named, 'light', '#fff');
    expect(ds.color.tokens[0]?.value).toEqual({ dark: '#000', light: '#fff' });
  });
});

describe('components', () => {
  test('a state holds only what differs, and has a default look while it sets none', () => {
    // The states are a string here to show that the first write puts a proper record in its place.
    const button: Fields = { props: { bg: 'a' }, states: 'broken' };
    dsStateSet(button, 'hover', 'bg', 'b');
    expect(['hover', 'press'].map((state) => dsStateGet(button, state, 'bg'))).toEqual(['b', 'a']);
    // An empty value removes the override. As it was the last one in hover, the state goes as
    // well, leaving no empty record behind.
    dsStateSet(button, 'hover', 'bg', '');
    expect(button.states).toEqual({});
    expect(dsCmpProps(button, 'selected')).toEqual({ bg: '{selected}' });
    expect(dsCmpProps(button, 'disabled')).toEqual({ bg: 'a', opacity: '{disabled}' });
    // One own property switches off the default look of the state, so the {disabled} opacity seen
    // above is gone afterwards.
    dsStateSet(button, 'disabled', 'text', 'c');
    expect(dsCmpProps(button, 'disabled')).toEqual({ bg: 'a', text: 'c' });
    // "constructor" exists on any plain object, so a careless lookup by kind would find it; it
    // must get the same five states as a badge.
    expect(['badge', 'input', 'constructor'].map((kind) => dsStatesOf(kind).length)).toEqual([5, 8, 5]);
  });

  test('properties become a look: glass over colours, own numbers over the text style', () => {
    const ds = { ...colours({ focus: '#00f' }), ...withStyle({ fontSize: '16px', fontWeight: 500 }) };
    // Both numbers are unfit: the blur of 200px is held to 120px, and the unreadable opacity falls
    // back to 50%.
    const glass = { name: 'g', blur: '200px', opacity: 'abc' };
    const props = { bg: '#111', glass: 'g', font: '{body}', fontSize: 20, height: '40' };
    // Later layers win in dsCmpStyle. The glass replaces the #111 background, and the component's
    // own size of 20 replaces the 16px of the text style, whose weight of 500 stays because
    // nothing overrides it. A card may grow, so its height becomes minHeight.
    expect(
      dsCmpStyle({ ...ds, glass: { tokens: [glass] } }, { kind: 'card', props }, 'focus', 'dark'),
    ).toEqual({
      background: 'color-mix(in srgb, #ffffff 50%, transparent)',
      backdropFilter: 'blur(120px) saturate(1)',
      border: '1px solid color-mix(in srgb, #ffffff 15%, transparent)',
      boxShadow: 'none',
      minHeight: '40px',
      outline: '2px solid #00f',
      fontSize: '20px',
      fontWeight: '500',
    });
    expect(dsGlassCss(ds, { highlight: 0.2, shadow: '0 0 red' }, 'dark').boxShadow).toBe(
      'inset 0 1px 0 color-mix(in srgb, #ffffff 20%, transparent), 0 0 red',
    );
  });

  test('new ones are made of the roles that the system has', () => {
    const ds = {
      ...colours({ brand: '#00f', primary: '#0f0' }),
      radius: tokens({ s: '4px', m: '8px', l: '12px', o: '999px' }),
    };
    // A list names roles in order of preference. There is no accent, so brand is taken before
    // primary; no role fits the text, so that property is left out. A plain value such as 8px is
    // kept.
    const item = {
      id: 'cta',
      title: 'Call',
      props: { bg: ['accent', 'brand', 'primary'], text: ['ink'], padX: '8px' },
    };
    expect(dsCatalogAdd(ds, item)).toEqual({
      name: 'cta',
      usage: 'Call',
      props: { bg: '{brand}', padX: '8px' },
    });
    // Adding the same item again must not reuse its name, so the second one becomes cta-1 in the
    // list below.
    dsCatalogAdd(ds, item);
    expect(dsNewCmp(ds, 'button').props).toEqual({
      bg: '{brand}',
      radius: '{m}',
      height: '36px',
      padX: '16px',
    });
    expect(dsNewCmp(ds, 'link').props).toEqual({});
    expect(dsComponentList(ds).map(({ name }) => name)).toEqual(['cta', 'cta-1', 'button-1', 'link-1']);
  });
});

describe('renaming', () => {
  test('a token takes its references along, and the log forms no chains', () => {
    // Only padX should follow the rename. In shadow the reference is part of a longer text, and in
    // font the name means a text style, not a token.
    const props = { padX: '{a}', shadow: '0 {a} red', font: '{a}' };
    const ds = {
      ...colours({ ink: '#000' }),
      spacing: tokens({ a: '4px' }),
      ...withComponent({ props }),
      meta: { version: '1.0.0' },
    };
    const rename = (to: string) => dsRenameToken(ds, dsTokens(ds, 'spacing')[0] as Named, to);
    // ink is refused although it is a colour and the renamed token a spacing, so names are shared
    // across groups. {x} is no valid name. The last two calls rename a to b and then b to c.
    expect(['ink', '{x}', 'b', 'c'].map(rename)).toEqual([false, false, true, true]);
    expect(props).toEqual({ padX: '{c}', shadow: '0 {a} red', font: '{a}' });
    // The two renames are joined into one entry from a to c, so an old name leads straight to the
    // present one.
    expect(ds.meta).toMatchObject({ renames: [{ from: 'a', to: 'c', version: '1.0.0' }] });
    // Going back to the first name leaves nothing to record, so the entry disappears.
    rename('a');
    expect(ds.meta).toMatchObject({ renames: [] });
  });

  test('a text style changes only where it is a font; a family keeps its place', () => {
    const style = { name: 'button', family: 'a' };
    // The word "button" is the kind, a text style and a token at once, and the font is written
    // both bare and in braces. Only the two fonts may change.
    const made = (font: string) => ({
      kind: 'button',
      props: { font, bg: '{button}' },
      states: { hover: { font: `{${font}}` } },
    });
    const type = { families: { a: 'A', b: 'B' }, groups: [{ family: 'a', styles: [style] }] };
    const ds = { type, ...withComponent(made('button')) };
    // The calls run in order on one document. The family b is already taken, so the second is
    // refused and must leave everything as it was for the third.
    expect([
      dsRenameStyle(ds, style, 'label'),
      dsRenameFamily(ds, 'a', 'b'),
      dsRenameFamily(ds, 'a', 'z'),
    ]).toEqual([true, false, true]);
    expect(ds.components).toEqual(withComponent(made('label')).components);
    // z stands where a stood and not at the end, and both the group and the style that name the
    // family follow it.
    expect([Object.keys(type.families), type.groups[0]?.family, style.family]).toEqual([
      ['z', 'b'],
      'z',
      'z',
    ]);
  });
});

test('the log raises the version, and the library fills only the gaps of a guide', () => {
  const next = (version: string) => {
    const meta = { version };
    dsLogChange(meta, 'x');
    return meta.version;
  };
  // A version of three numbers has its last one raised by one, as a number: 9 becomes 10. "1.2"
  // and "1.2.x" don't have that form and start again at 0.1.0.
  expect(['1.2.9', '1.2', '1.2.x', ''].map(next)).toEqual(['1.2.10', '0.1.0', '0.1.0', '0.1.1']);
  // The empty glossary counts as present and stays empty, while a11y is filled key by key and
  // keeps its own b.
  const ds = { guide: { a11y: { b: 'mine' }, glossary: [] } };
  dsFillGuide(ds, { a11y: { a: '1', b: '2' }, glossary: [{ term: 't' }] });
  expect(ds.guide).toEqual({ a11y: { a: '1', b: 'mine' }, texts: {}, glossary: [] });
});

describe('the check', () => {
  // Drops the findings without a target, which concern the whole system and would turn up in
  // nearly all of these tiny documents.
  const about = (ds: Fields) => dsCheck(ds).filter(({ target }) => target);

  test('an empty system lacks what belongs to a whole one', () => {
    // One motion token is needed, since the warning about reduced motion isn't given to a system
    // without motion.
    const ds = { motion: tokens({ fast: '100ms' }) };
    const codes = () =>
      dsCheck(ds)
        .map(({ code }) => code)
        .join(' ');
    // The order is that of the generators: focus, the four layout needs, then the rest of ofWhole.
    expect(codes()).toBe('CP-009 AD-001 AD-001 AD-001 AD-001 MO-009 ST-001 UX-001 TX-001 DC-008');
    for (const { fix } of dsCheck(ds)) fix?.();
    // The four names match one layout pattern each. With the version and the reduced motion added
    // by the fixes, what remains has no automatic remedy.
    Object.assign(ds, { layout: tokens({ cols: 1, gap: 1, edge: 1, container: 1 }) });
    expect(codes()).toBe('CP-009 ST-001 UX-001 TX-001');
  });

  // The first row gives two findings: the reference is unknown, and light has no value. With one
  // theme the second row gives none. 999px is on the scale, and a length kept per theme isn't
  // measured. Of the paddings only the text "8px" is raw, not the number 8. The body style is good
  // as a font but not as a background. The badge fails in light alone, #eee on #fff. 2.5rem is 40
  // pixels, large enough for weight 300, and 48 / 40 is 1.2.
  test.each<[string, Fields]>([
    ['err FG-005,warn FG-005', colours({ a: { dark: '{gone}' } })],
    ['', colours({ a: { x: '#000' } }, ['dark'])],
    ['warn CL-007', colours({ 'gray-500': '#788088', 'gray-50': '#f0f0f4' })],
    ['', { spacing: tokens({ a: '999px', b: { dark: '13px' } }) }],
    [
      'warn TK-002,warn TK-006',
      {
        ...colours({ 'red-50': '#fee' }),
        ...withComponent({ props: { bg: '{red-50}', padX: '8px', padY: 8 } }),
      },
    ],
    [
      'err FG-005',
      {
        ...withStyle({}),
        ...withComponent({ props: { font: '{body}' }, states: { hover: { bg: '{body}' } } }),
      },
    ],
    ['warn TH-006', withComponent({ kind: 'button' })],
    ['', withComponent({ kind: 'switch' })],
    [
      'err CL-010',
      {
        ...colours({ bg: { dark: '#000', light: '#fff' }, text: '#eee' }),
        ...withComponent({ kind: 'badge' }),
      },
    ],
    ['', withStyle({ fontSize: '2.5rem', fontWeight: 300, lineHeight: '48px' })],
  ])('finds "%s"', (found, ds) =>
    expect(
      about(ds)
        .map(({ level, code }) => `${level} ${code}`)
        .join(),
    ).toBe(found),
  );

  // 13px and 3px lie midway between two steps and go to the lower. The third row keeps a number a
  // number and a string a string.
  test.each<[Fields, Fields]>([
    [{ spacing: tokens({ a: '13px', b: '3px' }) }, { spacing: tokens({ a: '12px', b: '2px' }) }],
    [
      withStyle({ fontSize: '16px', lineHeight: '16px', fontWeight: 300 }),
      withStyle({ fontSize: '16px', lineHeight: '19px', fontWeight: 400 }),
    ],
    [
      withStyle({ fontSize: '9px', lineHeight: 1, fontWeight: '800' }),
      withStyle({ fontSize: '12px', lineHeight: 1.2, fontWeight: '700' }),
    ],
  ])('fixes %j', (ds, fixed) => {
    for (const { fix } of about(ds)) fix?.();
    expect(ds).toEqual(fixed);
  });
});

describe('exports', () => {
  // Only the first gets an alias in the CSS: текст is still the name of a token, and gone doesn't
  // exist.
  const renames = [
    ['old', 'фон'],
    ['текст', 'фон'],
    ['x', 'gone'],
  ].map(([from, to]) => ({ from, to }));
  // Names that need care in CSS: a title that would close the comment, a family with a space,
  // tokens in Cyrillic and a glass that begins with a digit.
  const ds = {
    name: 'Бренд */ a{}',
    ...colours({ 'gray-950': '#111', фон: { dark: '{gray-950}', light: '#fff' }, текст: '#eee' }),
    motion: tokens({ fast: '0.2s', curve: 'ease-out' }),
    type: {
      families: { 'для кода': 'Menlo' },
      groups: [
        {
          family: 'для кода',
          styles: [{ name: 'b', token: 'fs-body', fontSize: '16px', fontWeight: 400 }],
        },
      ],
    },
    glass: { tokens: [{ name: '3d', tint: '{фон}', shadow: '{s}' }] },
    meta: { renames },
  };

  test('CSS keeps names of every script, themes, and old names that are free', () => {
    // The light values apply by system preference only while no data-theme is set, so an explicit
    // choice wins. Reduced motion zeroes the duration but not the curve. The backslash is doubled
    // because the snapshot is a template literal; the CSS has one.
    expect(dsExportCss(ds)).toMatchInlineSnapshot(`
      "/* Бренд * / a */
      :root {
        --color-gray-950: #111;
        --color-текст: #eee;
        --fast: 0.2s;
        --curve: ease-out;
        --font-для-кода: Menlo;
        --ff-body: var(--font-для-кода);
        --fs-body: 16px;
        --fw-body: 400;
      }
      :root,
      [data-theme="dark"] {
        --color-фон: var(--color-gray-950);
      }
      [data-theme="light"] {
        --color-фон: #fff;
      }
      @media (prefers-color-scheme: light) {
        :root:not([data-theme]) {
          --color-фон: #fff;
        }
      }
      @media (prefers-reduced-motion: reduce) {
        :root {
          --fast: 0ms;
        }
      }
      .\\33 d {
        background: color-mix(in srgb, var(--color-фон) 50%, transparent);
        backdrop-filter: blur(16px) saturate(1);
        -webkit-backdrop-filter: blur(16px) saturate(1);
        border: 1px solid color-mix(in srgb, #ffffff 15%, transparent);
        box-shadow: var(--s);
      }
      @media (prefers-reduced-transparency: reduce) {
        .\\33 d { background: var(--color-фон); backdrop-filter: none; -webkit-backdrop-filter: none; }
      }
      :root {
        --color-old: var(--color-фон); /* deprecated, use --color-фон */
      }
      "
    `);
  });

  test('tokens refer into their groups', () => {
    const { color, glass } = JSON.parse(dsExportJson(ds));
    // The main value repeats that of the first theme, for readers that ignore the modes.
    const modes = { dark: '{color.gray-950}', light: '#fff' };
    expect(color.фон).toEqual({ $type: 'color', $value: modes.dark, $extensions: { modes } });
    // No token is called s, so its group comes from the field that holds it, shadow; фон is found
    // among the colours.
    expect(glass['3d']).toEqual({ $type: 'glass', $value: { tint: '{color.фон}', shadow: '{shadow.s}' } });
  });

  test('the documentation has a chapter for what is there', () => {
    const headings = (system: Fields) => dsExportDocs(system).match(/^#.*/gm);
    expect(headings({ name: 'N' })).toEqual([
      '# N',
      '## Foundations',
      '## Implementation',
      '## How to add new things',
    ]);
    expect(headings(ds)?.at(-1)).toBe('### Renames');
    // A reference is shown as its resolved colour followed by the name it came from.
    expect(dsExportDocs(ds)).toContain('| фон | #111 {gray-950} | #fff |');
    expect(dsExportDocs(ds)).toContain('| b | Menlo | 16px | 400 |');
    // Without themes the table has one value column. The usage holds a pipe and a line break,
    // either of which would break a Markdown row.
    const text = dsExportDocs({
      color: {
        tokens: [
          { name: 'bg', value: '{a}', usage: 'a|b\nc' },
          { name: 'gray-50', value: '#fff' },
        ],
      },
      ...withComponent({ passport: { task: 'Holds', status: 'beta' } }),
    });
    expect(text).toContain('| Name | Value | Usage |\n|---|---|---|\n| bg | {a} | a\\|b c |\n\n');
    // The component names no kind, so it is described as a box with the five basic states.
    expect(text).toContain(
      'Kind: Box · States: Normal, Hover, Pressed, Focus, Disabled\n- **Task.** Holds\n- **Status.** Beta\n',
    );
  });
});

test('any value in any field can be exported, checked and fixed', () => {
  for (const text of damagedTexts()) {
    const ds = JSON.parse(text);
    const written = [dsExportCss, dsExportDocs, dsExportJson, dsExportTailwind].map((write) => write(ds));
    // These are the traces of a value joined into text without a check: an object, a missing
    // field, or a function inherited from a prototype.
    expect(written.join()).not.toMatch(/\[object|undefined|native code/);
    // The fixes must also cope with the damaged document; any exception here fails the test.
    for (const { fix } of dsCheck(ds)) fix?.();
  }
});

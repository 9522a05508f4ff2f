/*
 * Checks the generated starter system and the shipped data from several sides: colour scales,
 * readability, translations and exports. Most tests build a starter from a brand colour and pass
 * it to the shared checks or exporters. The export tests go further and run the real consumers,
 * Tailwind, the TypeScript compiler and Style Dictionary, in temporary folders. Interface language
 * is shared state, so the translation test has to put it back when it ends.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { runInNewContext } from 'node:vm';
import StyleDictionary from 'style-dictionary';
import { expect, onTestFinished, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { dsCheck } from '../../../shared/design/check.ts';
import { DS_BRAND_PRESETS, dsContrast } from '../../../shared/design/colour.ts';
import { dsFileText, dsPropCss, dsTokens, recordsOf } from '../../../shared/design/document.ts';
import { dsExportCss } from '../../../shared/design/export-css.ts';
import { dsExportDocs } from '../../../shared/design/export-docs.ts';
import { dsExportJson, dsExportTailwind } from '../../../shared/design/export-tokens.ts';
import { isPath, unbraced } from '../../../shared/design/form.ts';
import { dsCatalogAdd } from '../../../shared/design/new-components.ts';
import { dsGuideRules } from '../../../shared/design/words.ts';
import { listOf, recordOf } from '../../../shared/values.ts';
import { setUiLang } from '../../core/i18n.ts';
import { colorScale, grayScale, validBrand } from './colour-scale.ts';
import { BUILT_IN, readFields, readShipped, shippedFile } from './design-data.ts';
import { buildStarter } from './design-starter.ts';

const starter = (brand = '#3e63dd') => buildStarter('Бренд', brand, 'Описание');

// The given colour lands on the step that fits its lightness, which need not be 500: the amber
// sits at 300 and white at 50. Values come out in lower case, and only the steps listed here are
// compared.
test.each([
  ['#3e7bfa', { 50: '#f3f7fe', 500: '#3e7bfa', 600: '#265dd2', 950: '#021341' }],
  ['#f5a524', { 50: '#fef5eb', 300: '#f5a524', 500: '#ae7207' }],
  ['#7C3AED', { 500: '#8c53fe', 600: '#7c3aed', 950: '#1e0047' }],
  ['#ffffff', { 50: '#ffffff', 100: '#e9e9e9', 950: '#181818' }],
])('the scale of %s holds the colour at its own lightness', (colour, steps) =>
  expect(Object.fromEntries(colorScale(colour).map(({ step, value }) => [step, value]))).toMatchObject(steps),
);

test('greys are pure, and a brand colour has six digits', () => {
  // Each byte is repeated for red, green and blue, so `f7` becomes `#f7f7f7`; equal channels are
  // what makes the grey pure.
  const greys = 'f7 e9 d4 b9 9b 80 67 51 3c 28 18'.split(' ').map((byte) => `#${byte.repeat(3)}`);
  expect(grayScale().map(({ value }) => value)).toEqual(greys);
  // One rejected form each: three digits, no hash, eight digits, a colour name, and no string at
  // all.
  expect(['#fff', '3e63dd', '#3e63ddff', 'red', null].some(validBrand)).toBe(false);
});

test.each(DS_BRAND_PRESETS)('the starter of %s passes the check and reads well', (brand) => {
  const ds = starter(brand);
  expect(dsCheck(ds)).toEqual([]);
  expect(dsFileText(ds).length).toBeLessThan(100_000);
  for (const theme of ['dark', 'light'])
    for (const pair of ['on-accent accent-hover', 'accent-text selected', 'text-dim surface-raised']) {
      // The names are resolved as references under the given theme, so one pair is measured once
      // on the dark and once on the light values.
      const [text = '', ground = ''] = pair.split(' ').map((name) => dsPropCss(ds, `{${name}}`, theme));
      expect(dsContrast(text, ground, '#000'), `${pair} ${theme}`).toBeGreaterThanOrEqual(4.5);
    }
});

// Each triple is the button at rest, under the pointer and pressed. `#2f5d50` is step 700, darker
// than the usual 600 on a light page, so the triple starts there. `#1c2024` is 950, the end of the
// scale, so the next two steps turn back to 900 and 800. `#ffc53d` is 200, lighter than the usual
// 400, and moves the dark triple instead.
test.each([
  ['#3e63dd', 'brand-400 brand-300 brand-200', 'brand-600 brand-700 brand-800'],
  ['#2f5d50', 'brand-400 brand-300 brand-200', 'brand-700 brand-800 brand-900'],
  ['#1c2024', 'brand-400 brand-300 brand-200', 'brand-950 brand-900 brand-800'],
  ['#ffc53d', 'brand-200 brand-100 brand-50', 'brand-600 brand-700 brand-800'],
])('a button is in the brand colour %s itself where it can be read and seen', (brand, dark, light) => {
  // The filter keeps the order of the token list, so the expected triples also rely on rest, hover
  // and press standing in that order.
  const roles = dsTokens(starter(brand), 'color').filter(({ name }) =>
    /^accent(?:-hover|-press)?$/.test(name),
  );
  const stepsIn = (theme: string) => roles.map(({ value }) => unbraced(recordOf(value)[theme])).join(' ');
  expect([stepsIn('dark'), stepsIn('light')]).toEqual([dark, light]);
});

test('the shipped data is sound: every catalogue item finds its tokens, every icon draws, every rule has a title', () => {
  const ds = starter();
  // Comparing the key lists shows that no property of a catalogue item is dropped, renamed or
  // reordered when the item is added.
  for (const item of recordsOf(readFields(shippedFile('catalog.json')).items))
    expect(Object.keys(recordOf(dsCatalogAdd(ds, item).props))).toEqual(Object.keys(recordOf(item.props)));
  expect(dsCheck(ds)).toEqual([]);
  expect(dsTokens(ds, 'icons').filter(({ paths }) => !listOf(paths).every(isPath))).toEqual([]);
  // A rule whose title equals its key counts as one without a title.
  expect(dsGuideRules(recordOf(ds.guide)).filter(({ key, title }) => key === title)).toEqual([]);
  expect(dsExportDocs(ds)).not.toMatch(/\bds\.\w/);
  expect(dsCheck(readFields(shippedFile(BUILT_IN)))).toEqual([]);
});

test.each(['en', 'hy'])(
  'in %s no Russian word is left in the shipped systems, and they stay sound',
  (lang) => {
    // Has to be read before the language is switched, because what `readShipped` returns depends
    // on the current language.
    const inRussian = JSON.stringify(
      [BUILT_IN, 'starter.json', 'library.json', 'catalog.json'].map(readShipped),
    );
    setUiLang(lang);
    // The language outlives a test, and others here expect Russian, so it is restored even when an
    // assertion fails.
    onTestFinished(() => void setUiLang('ru'));
    const systems = [buildStarter('Brand', '#3e63dd', ''), readShipped(BUILT_IN)];
    // The match runs from the first Cyrillic letter to the closing quote, so a failure shows the
    // phrase and not one letter. The starter gets a Latin name and an empty description to add no
    // Cyrillic of its own.
    expect(JSON.stringify([systems, readShipped('catalog.json')]).match(/[а-яё][^"]*/gi)).toBeNull();
    expect(systems.flatMap(dsCheck)).toEqual([]);
    const words = Object.keys(readFields(shippedFile(`words.${lang}.json`)));
    // Works in the other direction: a translation whose Russian source is gone fails. The text is
    // compared with its quotes, so it must be a whole string and not a piece of a longer one.
    expect(words.filter((text) => !inRussian.includes(JSON.stringify(text)))).toEqual([]);
  },
);

test('Tailwind builds with the theme, and its own type takes it', () => {
  const folder = tempFolder();
  const put = (name: string, text: string) => writeFileSync(join(folder, name), text);
  // A program that exits with an error makes `execFileSync` throw, which is why the type check at
  // the end needs no assertion.
  const run = (program: string, ...args: string[]) =>
    execFileSync(process.execPath, [resolve('node_modules', program), ...args], {
      cwd: folder,
      stdio: 'pipe',
    });
  const theme = dsExportTailwind(starter());
  // The type import in `typed.ts` is resolved from the temporary folder upwards, so the installed
  // packages must be reachable there.
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  put('tailwind.config.cjs', theme);
  // Tailwind writes CSS just for classes it finds in the content, so each variable checked below
  // needs a class here.
  put('page.html', '<a class="bg-accent p-space-4 rounded-radius-md font-sans">');
  const css = String(run('tailwindcss/lib/cli.js', '--content', 'page.html'));
  for (const name of ['color-accent', 'space-4', 'radius-md', 'font-sans'])
    expect(css).toContain(`var(--${name})`);
  // Turns the exported config into a typed constant, so the compiler compares it with Tailwind's
  // own `Config`.
  const typed = "import type { Config } from 'tailwindcss';\nexport const config: Partial<Config> =";
  put('typed.ts', theme.replace('module.exports =', typed));
  run('typescript/bin/tsc', '--noEmit', '--skipLibCheck', '--strict', 'typed.ts');
});

test('Style Dictionary resolves the tokens, those with a dot in their name too', async () => {
  const system = starter('#0090ff');
  const [first] = dsTokens(system, 'color');
  // `text` is a token and also the first part of `text.primary`. If the dot were taken for
  // nesting, one name would have to be a value and a group at once; `link` then shows that a
  // reference to the dotted name resolves.
  const dotted = [
    { ...first, name: 'text', value: '#111111' },
    { ...first, name: 'text.primary', value: '#222222' },
    { ...first, name: 'link', value: '{text.primary}' },
  ];
  (system.color as { tokens: unknown[] }).tokens.push(...dotted);
  const tokens = JSON.parse(dsExportJson(system));
  const files = [{ destination: 'tokens.css', format: 'css/variables' }];
  // The trailing slash matters, as Style Dictionary puts the file name straight after this text.
  const buildPath = `${tempFolder()}/`;
  const platforms = { css: { transformGroup: 'css', buildPath, files } };
  await new StyleDictionary({ tokens, platforms, log: { verbosity: 'silent' } }).buildAllPlatforms();
  const css = readFileSync(`${buildPath}tokens.css`, 'utf8');
  for (const line of ['accent: #0090ff', 'text: #111111', 'text-primary: #222222', 'link: #222222'])
    expect(css).toContain(`--color-${line};`);
});

test('no name, key or theme id leaves its comment or its quotes', () => {
  // Holds what could end a comment, a string or a selector: a newline, the U+2028 line separator,
  // both comment marks, a quote and a bracket. The two `ran` assignments would run if they got
  // out.
  const name = 'a\nran = 1\u2028ran = 2 */ * /* "] </style>';
  const color = { themes: [{ id: name }], tokens: [] };
  const ds = { name, color, type: { families: { [name]: 'Inter' } } };
  // This object becomes the global scope of the script, so it has to supply `module`, and a stray
  // assignment would show up on it as `ran`.
  const world = { module: { exports: {} } };
  runInNewContext(dsExportTailwind(ds), world);
  expect(world).not.toHaveProperty('ran');
  // Removes the opening comment and every quoted string. What is left is the bare code, which must
  // match exactly, with the family key reduced to a plain variable name.
  const outside = dsExportCss(ds).replace(/^\/\*.*?\*\/|"[^"\n]*"/g, '');
  expect(outside).toBe('\n:root {\n  --font-a-ran-1-ran-2-style-: Inter;\n}\n:root,\n[data-theme=] {\n}\n');
});

// The code and the dictionary, held against each other. A composed key that is missing only for some value
// shows when it is asked for: `workspace.ts` fails the test whose window did.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { STRINGS } from '../src/shared/strings-dict.ts';

const NO_PRODUCT = /\.test\.ts$|testing\/|fixture\.ts$|shared\/strings\//;
const sources = ['app/src', 'app/data']
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
  )
  .filter((file) => /\.(ts|html|json)$/.test(file) && !NO_PRODUCT.test(file))
  .map((file) => ({ file, text: readFileSync(file, 'utf8') }));
const everything = sources.map(({ text }) => text).join('\n');
/** The long texts about the guards travel as data. */
const keys = [
  ...Object.keys(STRINGS),
  ...Object.keys(JSON.parse(readFileSync('app/data/guard-texts.json', 'utf8'))),
];

const LOOKUP = String.raw`(?<![\w.])(?:i18n\.)?(?:t|tp|agent)\(\s*`;
const COMPOSED = '`((?:[\\w.-]|\\$\\{[^{}`]*\\})+)`';
const found = (text: string, pattern: string) =>
  [...text.matchAll(new RegExp(pattern, 'g'))].map(([, one, other]) => one ?? other ?? '');

/** Fits every key that a template can give, and catches what stands in its gaps. */
const shapeOf = (template: string) =>
  new RegExp(
    `^${template
      .replace(/\$\{[^{}]*\}/g, '*')
      .replaceAll('.', '\\.')
      .replaceAll('*', '(.+)')}$`,
  );

test('every text that the code asks for is in the dictionary', () => {
  const missing = sources.flatMap(({ file, text }) => {
    const written = found(text, String.raw`${LOOKUP}'([\w.-]+)'|data-i18n(?:-\w+)?="([^"]+)"`);
    const composed = found(text, LOOKUP + COMPOSED);
    return [
      ...written.filter((key) => !(key in STRINGS)),
      ...composed.filter((template) => !keys.some(RegExp.prototype.test, shapeOf(template))),
    ].map((key) => `${file}: ${key}`);
  });
  expect(missing).toEqual([]);
});

/** Keys that no single template shows. */
const COMPOSED_IN_STEPS = [
  /^dur(Turn)?\./, // strings-dict.ts
  /^(codex\.)?limit\.gen\./, // codex-limits.ts, from the key of the name
  /^eleven\.musicLen\./, // music-length.ts, from a number
  /^vcab\.ledger\./, // varnolt-cabinet.ts, from the service's word
  /^live\.(waiting|working)/, // two words, with nothing between them
  /^main\.taskCard\.(relation|mark|operation|run)\./, // task-card-text.ts
  /^main\.shown\.Wholefile$/, // made-in-words.ts, from a name of two words
  /^main\.tool\.task\./, // tool-labels.ts, from the tool's name
  /^ds\.(glass\.preset|guide\.(a11y|texts))\./, // glass.ts and words.ts of shared/design
  /^mvideo\.range\.(voice|music|sound)$/, // range-bar.ts
];

test('every text is asked for: by its whole key, or by a stem and words that the code knows', () => {
  const whole = new Set(everything.match(/[\w.-]+/g));
  const words = new Set([...whole, ...(everything.match(/\w+/g) ?? [])].map((word) => word.toLowerCase()));
  const templates = found(everything, COMPOSED).filter((template) => template.includes('${'));
  const stems = found(everything, String.raw`'(\w+(?:\.\w+)+)\.?'`).map((stem) => `${stem}.*`);
  const shapes = [...new Set([...templates, ...stems])]
    .map(shapeOf)
    .filter(({ source }) => /[a-z]{2}\\\.|\w{3}/.test(source));
  const isKnown = (gap: string) => words.has(gap.toLowerCase()) || (gap in STRINGS && isAsked(gap));
  const isAsked = (key: string): boolean =>
    whole.has(key) ||
    COMPOSED_IN_STEPS.some((shape) => shape.test(key)) ||
    shapes.some((shape) => shape.exec(key)?.slice(1).every(isKnown));
  expect(Object.keys(STRINGS).filter((key) => !isAsked(key))).toEqual([]);
});

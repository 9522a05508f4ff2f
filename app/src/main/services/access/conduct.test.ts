/*
 * Checks the prompt texts that agentConduct, deliveryRules and designHint put together. Rules are
 * recognised by their bracketed ids, which marks collects in order, so a lost, doubled or moved
 * rule fails the comparison. Other checks search for phrases from the rule texts, so rewording a
 * rule can fail a test here.
 */
import { expect, test } from 'vitest';
import { agentConduct, CONDUCT_IDS, type DesignDefault, deliveryRules, designHint } from './conduct.ts';

/**
 * An id counts only with a space after it, so one at the very end, with no text behind it, is
 * missed.
 */
const marks = (text: string) => [...text.matchAll(/\[(CONDUCT-[A-Z-]+)\] /g)].map(([, id]) => id);

// Unknown and empty codes fall back to Russian. "constructor" is a name that plain objects
// inherit, so a bare lookup would find a function instead of nothing.
test.each([
  ['ru', 'ЯЗЫК:', true],
  ['en', 'LANGUAGE:', false],
  ['hy', 'ԼԵԶՈՒ.', false],
  ['de', 'ЯЗЫК:', true],
  ['', 'ЯЗЫК:', true],
  ['constructor', 'ЯЗЫК:', true],
])('the code for "%s" begins with %s and is one line of eleven rules', (lang, heading, plainRussian) => {
  const code = agentConduct(lang);
  expect(code.startsWith(`[Rules of work] (0) [CONDUCT-LANGUAGE] ${heading}`)).toBe(true);
  expect(marks(code)).toEqual(CONDUCT_IDS);
  expect(code).toMatch(/^\S+(?: \S+)*$/);
  expect(code.includes('in Cyrillic letters')).toBe(plainRussian);
});

test('the delivery rules are five, without numbers', () => {
  const short = ['LANGUAGE', 'TASK-BOARD', 'WORKFLOW', 'FINAL-STRUCTURE', 'VISUALS'];
  expect(marks(deliveryRules('en'))).toEqual(short.map((name) => `CONDUCT-${name}`));
  expect(deliveryRules('en')).not.toMatch(/\(\d\) \[|Rules of work/);
  // Who changes no files gets no rules for creating them.
  expect(
    [true, false].map((changes) => /Before you create a file/.test(deliveryRules('en', changes))),
  ).toEqual([true, false]);
  // Only they can write a house, a film or a page, too.
  expect(
    [true, false].map((changes) =>
      /house.*film.*picture.*page.*internet.*open "Media" above the chat/.test(deliveryRules('en', changes)),
    ),
  ).toEqual([true, false]);
});

test('only who has no studio yet is sent to open one', () => {
  // The pattern takes the four words before each hit, and the single entry proves that the advice
  // occurs once.
  expect(agentConduct('en').match(/(?:\S+ ){4}have them open "Media"/g)).toEqual([
    'has no Studio yet, have them open "Media"',
  ]);
});

// "build" contains "ui" and must not count, while "ui_test.ts" must, although an underscore is no
// word boundary in a regular expression.
test.each([
  ['Сделай ЛЕНДИНГ', true],
  ['draw a diagram', true],
  ['Make a landing page', true],
  ['Which landing sold the least yesterday?', false],
  ['the UI tests fail', true],
  ['ui_test.ts', true],
  ['where is logout?', true],
  ['build the project', false],
  [undefined, false],
])('"%s" asks for design: %s', (text, asks) => expect(designHint(text) !== '').toBe(asks));

test('the default design system comes with its tokens; only in the own folder is it closed', () => {
  const hint = (file: string | null, tokens = 'blue') => {
    const design: DesignDefault = {
      currentPath: () => file,
      storeDir: () => '/data/design',
      digest: () => tokens,
    };
    return designHint('design', design);
  };
  expect(hint('/data/design/My.design.json')).toContain(
    ' (3) The default design system is "My.design.json" (kept by the app, closed to you — do not open it, its tokens are here) — its tokens: blue. ',
  );
  // "/data/design2" begins with "/data/design" but lies outside it, so a bare prefix comparison
  // would fail here. Empty tokens drop their clause.
  expect(hint('/data/design2/My.design.json', '')).toContain(' is "/data/design2/My.design.json". Use only');
  expect(hint(null)).toBe(designHint('design'));
  // A failing lookup must cost only the default system, not the whole hint.
  const broken: DesignDefault = {
    currentPath: () => {
      throw new Error('gone');
    },
    storeDir: () => null,
    digest: () => '',
  };
  expect(designHint('design', broken)).toBe(designHint('design'));
});

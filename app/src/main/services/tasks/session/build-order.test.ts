/*
 * Checks with sample sentences in English, Russian and Armenian which messages order a build and
 * which answers tell of one. Every case uses the same folder, DIST, and ordersBuild gets an empty
 * set of earlier orders except where “the same again” has something to repeat.
 */
import { expect, test } from 'vitest';
import { ordersBuild, tellsOfBuild } from './build-order.ts';

const DIST = '/work/apps/shop/dist';

test.each([
  'Build the shop, please.',
  'Please build the shop and the API.',
  'Can you build the shop again?',
  'Rebuild the shop.',
  'Please build.',
  'And build once more.',
  'Mend the title, then build for production.',
  'Please run `pnpm build`, I upload the shop afterwards.',
  'pnpm build, please',
  'npm run build',
  'Run pnpm --filter shop build.',
  'I need a new production build.',
  'Пересобери.',
  'Собери магазин, пожалуйста.',
  'Запусти npm run build',
  'Կառուցի՛ր խանութը։',
])('“%s” orders a build', (text) => expect(ordersBuild(text, DIST, new Set())).toBe(true));

// The word “build” alone isn't enough: a report of an error, a question and a negated clause give
// false.
test.each([
  'When I run pnpm build, the title is missing. Mend it.',
  'The title is missing since I run the build on the server.',
  'The build fails. Mend it.',
  'Build errors again: mend them.',
  'Why does the shop not build?',
  "Mend the title, but don't build the shop.",
  'Build me a page for the orders.',
  'Собери отзывы в таблицу.',
  'The same again, please.',
])('“%s” orders none', (text) => expect(ordersBuild(text, DIST, new Set())).toBe(false));

test('“the same again” orders what the chat has ordered before', () => {
  const text = 'The title should be “Shop”. Then the same again.';
  // With DIST in the set, the clause “Then the same again” becomes an order.
  expect(ordersBuild(text, DIST, new Set([DIST]))).toBe(true);
});

// The third answer counts because DIST ends in apps/shop/dist.
test.each([
  ['The shop is built.', true],
  ['The new shop is ready to upload.', true],
  ['You find it in `apps/shop/dist`.', true],
  ['The title is mended, and the build passes.', false],
])('“%s” tells of a build: %s', (answer, isTold) => expect(tellsOfBuild(answer, DIST)).toBe(isTold));

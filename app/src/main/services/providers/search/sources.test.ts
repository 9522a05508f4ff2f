/*
 * Checks the two ways a source list is built. `sourcesBlock` has to clean titles and drop repeated
 * addresses, while `buildPerplexitySources` has to keep repeats, pick the fuller list and cut it
 * by footnote and cap.
 */
import { expect, test } from 'vitest';
import { buildPerplexitySources } from './provider-perplexity.ts';
import { sourcesBlock } from './sources.ts';

test('a title can forge no second link, and an address stands once', () => {
  const url = 'https://a.example/x';
  const block = sourcesBlock([
    { title: 'News](https://evil.example) `x`\n[more', url },
    { title: 'Again', url },
  ]);
  // The block opens with two line breaks and a label, so the entries start at the fourth piece.
  expect(block.split('\n').slice(3)).toEqual([`1. [News https://evil.example x more](${url})`]);
});

const urls = (n: number) => Array<string>(n).fill('https://a.example/');
const results = (n: number) => urls(n).map((url) => ({ title: 'Title', url }));

// Only results carry a title, so the first title shows which list won. `[2026]` has four digits
// and is no footnote, which leaves 7 as the highest.
test.each([
  ['more citations than results', urls(5), results(3), '', 5, ''],
  ['as many of each', urls(3), results(3), '', 3, 'Title'],
  ['a result without an address', urls(3), [...results(2), { title: 'None' }], '', 3, ''],
  ['footnotes up to seven', urls(10), [], 'So [2][7], in [2026].', 7, ''],
  ['a footnote above the cap', urls(50), [], '[45]', 30, ''],
])("Perplexity's sources with %s", (_, citations, found, text, length, title) => {
  const list = buildPerplexitySources(citations, found, text);
  expect([list.length, list[0]?.title]).toEqual([length, title]);
});

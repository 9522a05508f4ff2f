/*
 * Checks which links, words and file names are found in a document's text, with inputs at the
 * edges of the patterns.
 */
import { expect, test } from 'vitest';
import { linkTargets, namesFile, proseWords } from './document-links.ts';

test('links lead to paths, each once', () => {
  const text = `[a](a.md#top) [b]( <../b%20c.md> "title" ) [again](./a.md?x) [root](/r.md) [bad](%E0.md)
    [web](https://x.invalid/a) [anchor](#top) [blank](<a b.md>) \`d.md\` [copy](e(1).md)`;
  // `%E0` can't be decoded and stays as written; a target with a space is no link here.
  expect(linkTargets('/p/docs/index.md', text)).toEqual([
    '/p/docs/a.md',
    '/p/b c.md',
    '/r.md',
    '/p/docs/%E0.md',
    '/p/docs/e(1).md',
  ]);
});

test('only prose counts as words', () => {
  // It's, well-known, one, two, слово: the `~~~` closes the block that the backticks opened.
  expect(proseWords("# It's well-known\n`a b` [one two](x/y.md)\n| a | b |\n```\ncode\n~~~\nслово")).toBe(5);
});

test('a file is named only by its whole name', () => {
  const texts = ['See a.md.', '(docs/a.md)', 'data.md', 'a.md.bak', 'a.md-old'];
  expect(texts.filter((text) => namesFile(text, '/p/a.md'))).toEqual(texts.slice(0, 2));
});

test('a megabyte of links that never close is read to its end', () => {
  const text = ']('.repeat(500_000);
  expect([linkTargets('/a.md', text), proseWords(text)]).toEqual([[], 0]);
});

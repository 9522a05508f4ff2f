// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { parsePage, studioPartName, studioPartsOf } from './page-parts.ts';

test.each([
  [
    '<div><header></header><main><section><h2> Warm\n  clay </h2></section><p></p></main><footer></footer></div><style></style>',
    ['Header', 'Warm clay', 'Part 3', 'Footer'],
  ],
  ['<div><div><p></p><p></p></div></div>', ['Part 1']],
  [`<nav></nav><main><h1>${'x'.repeat(60)}</h1></main>`, ['Navigation', 'x'.repeat(48)]],
  ['<h1>Sales</h1><p>They grew.</p>', ['Sales', 'Part 2']],
  ['Only words', []],
])('the parts of %s', (body, names) => {
  localStorage.setItem('ui:lang', 'en');
  expect(studioPartsOf(parsePage(`<body>${body}</body>`)).map(studioPartName)).toEqual(names);
});

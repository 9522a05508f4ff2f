import { expect, test } from 'vitest';
import { splitAtCode } from './code-blocks.ts';

// What is code stands between « and ».
test.each([
  'no code',
  'a\n«```sh\nx\n```»\nb\n«```\ny\n```»',
  '1. «```sh\n   x\n   ```»\n2. b',
  '- + «~~~\n    x\n    ~~~»\nb',
  '«````md\n```js\nx\n```\n````»\nb',
  '«```\nx\n`````»\nb',
  '«~~~ `md`\n```\nx\n~~~»\nb',
  '«```\nx\n``` js\n~~~\ny = "```"\n```»\nb',
  'a\r\n    «```\r\n    x\r\n    ```\r»\nb',
  'Run ```x```\n```x``` or ``` alone\n``\n~~no~~',
  'a\n«```sh\nx\n»',
])('%j', (marked) => {
  const pieces = splitAtCode(marked.replace(/[«»]/g, ''));
  expect(pieces.map((piece, at) => (at % 2 === 1 ? `«${piece}»` : piece)).join('')).toBe(marked);
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { plainMarkup } from './pasted-words.ts';

// A lone line or cell loses its block, several keep theirs. Elements are walked in reverse, so the
// inner divs of One and Two become paragraphs first, and the outer div, now holding blocks, is
// only unwrapped.
test.each([
  ['<span style="color:#eee;background:#111">Spun</span>', 'Spun'],
  [
    '<!--StartFragment--><p class=Mso><font face=Calibri>Spun\n<b style="x">by hand</b></font></p>\n',
    'Spun <b>by hand</b>',
  ],
  [
    '<div><div>One</div><div><a href="https://a.example" onclick="x()">Two</a></div></div>',
    '<p>One</p><p><a href="https://a.example">Two</a></p>',
  ],
  ['<style>td{color:red}</style><table><tr><td>60 €</td></tr></table>', '60 €'],
  [
    '<ul><li id="a">One</li><li><a href="javascript:x()">Two</a></li></ul>',
    '<ul><li>One</li><li><a>Two</a></li></ul>',
  ],
])('%s is pasted as %s', (html, plain) => {
  expect(plainMarkup(html)).toBe(plain);
});

/*
 * Checks which lines svgInWords gives for a picture: its rounded size, the words written in it,
 * and the words that a file only names in remarks because the letters are drawn as shapes. It also
 * checks that pictures without words, or with links or event handlers, give no lines at all.
 */
import { beforeEach, expect, test } from 'vitest';
import { svgInWords } from './svg-in-words.ts';
import { setCurrentLang } from './ui-lang.ts';

// svgInWords builds its lines through t, which reads the current language from shared state, and
// the expected lines are English. The void drops whatever setCurrentLang returns, because Vitest
// would run a function returned from beforeEach as a cleanup.
beforeEach(() => void setCurrentLang('en'));

// In the first row 800.5 rounds up to 801, the title comes first as it does in the file, the
// second Jan is dropped, and the narrow space in 1 200 becomes a plain one. In the second, the
// remark outside the text_1 group is left out. In the third, CHF 40 stays twice because two bars
// may share a figure, yet the text equal to the title appears once although it has digits; without
// a viewBox no size follows the word Picture.
test.each([
  [
    `<svg viewBox="0 0 800.5 400"><title>Sales &amp; costs</title><path d="M0 0"/>
      <text x="1">Jan</text><text><tspan>1&#8239;200</tspan> €</text><text>Jan</text></svg>`,
    ['Picture 801 × 400', 'Written in it: Sales & costs · Jan · 1 200 €'],
  ],
  [
    '<svg viewBox="0 0 720 396"><g id="text_1">\n <!-- Food &amp; drink -->\n <g><path d="M0 0"/></g></g><!-- Made by hand --></svg>',
    ['Picture 720 × 396', 'Its letters are drawn. The file says they read: Food & drink'],
  ],
  [
    '<svg><title>2025: снег</title><text>2025: снег</text><text>Oak Lane</text><text>CHF 40</text><text>Hillside</text><text>CHF 40</text></svg>',
    ['Picture', 'Written in it: 2025: снег · Oak Lane · CHF 40 · Hillside · CHF 40'],
  ],
  ['<svg viewBox="0 0 24 24"><path d="M0 0"/></svg>', []],
  ['<svg><text>Free</text><a href="https://shop.example"><text>Buy</text></a></svg>', []],
  ['<svg onload="go()"><text>Sales</text></svg>', []],
])('%s', (svg, lines) => {
  expect(svgInWords(svg)).toEqual(lines);
});

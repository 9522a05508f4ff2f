// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { parsePage, plainPage, studioPartName, studioPartsOf } from './page-parts.ts';
import { pairTwins, shownText, type Twins, takeTyping } from './page-twin.ts';

// Numbers count all parts, so the nameless block after header and heading is 'Part 3'. A lone
// wrapper is opened only if its child level holds more than one part: in the second case the outer
// div has a single child, so it stays one part. 'Hafen' and '369' get a blank because a digit
// meets a letter, while the single letter in '<b>W</b>arm' stays joined.
test.each([
  [
    '<div><header></header><main><section><h2> Warm\n  clay </h2></section><p></p></main><footer></footer></div><style></style>',
    ['Header', 'Warm clay', 'Part 3', 'Footer'],
  ],
  ['<div><div><p></p><p></p></div></div>', ['Part 1']],
  [`<nav></nav><main><h1>${'x'.repeat(60)}</h1></main>`, ['Navigation', 'x'.repeat(48)]],
  [
    '<h1>Sales</h1><p>They grew.</p><figure>10 20<figcaption>By year</figcaption></figure>',
    ['Sales', 'They grew.', 'By year'],
  ],
  [
    '<li><span>Hafen</span><i></i><b>369</b></li><li>Seerose<b>766</b>guests</li><li><b>855 MWh</b>of heat</li><h2><b>W</b>arm<br>clay, CO<sub>2</sub></h2>',
    ['Hafen 369', 'Seerose 766 guests', '855 MWh of heat', 'Warm clay, CO2'],
  ],
  [
    '<a href="tel:103">Call 103</a><img alt=" A  thermometer "><div><img alt="The yard"></div><img>',
    ['Call 103', 'A thermometer', 'The yard', 'Part 4'],
  ],
  ['Only words', []],
])('the parts of %s', (body, names) => {
  // Names such as 'Header' and 'Part 3' come from the translations, so the language is fixed
  // first.
  localStorage.setItem('ui:lang', 'en');
  expect(studioPartsOf(parsePage(`<body>${body}</body>`)).map(studioPartName)).toEqual(names);
});

test('a page is copied as its words, line by line', () => {
  const page = `<head><title>Kiln</title><style>p { color: red }</style></head><body><header><h1>The
    <b>new</b> kiln</h1></header><p>Open daily,<br>10 to 18 h.</p><img src="data:image/png;base64,iVBOR"><ul><li>Cups</li>
    <li>Plates</li></ul><table><tr><td>Cup</td><td>12 €</td></tr></table><p><b>855 MWh</b>of heat</p><script>go()</script></body>`;
  // Line ends in the source become blanks before the breaks go in, so 'The' and 'new' share a
  // line. Neighbouring paragraphs both ask for an empty line but get one together.
  expect(plainPage(page)).toBe(
    'The new kiln\n\nOpen daily,\n10 to 18 h.\n\nCups\nPlates\n\nCup 12 €\n\n855 MWh of heat',
  );
});

test('a space that was typed before a link lets the line break there, and those of the page stay hard', () => {
  const file = parsePage('<p>Call <a>us</a></p><p>10\u00a0<b>km</b></p>');
  const frame = parsePage(shownText(file));
  const twins = pairTwins(frame, file) as Twins;
  // As the browser writes it.
  const [call, way] = frame.querySelectorAll('p');
  // The blank typed at the end of the text arrives as a hard one and must be written as a plain
  // blank.
  (call?.firstChild as Text).data = 'Open daily. Call\u00a0';
  // This hard blank was in the file already, and only the number before it changes, so it must
  // come back as &nbsp;.
  (way?.firstChild as Text).data = '12\u00a0';
  expect(takeTyping(frame, file, twins)).toContain(
    '<p>Open daily. Call <a>us</a></p><p>12&nbsp;<b>km</b></p>',
  );
});

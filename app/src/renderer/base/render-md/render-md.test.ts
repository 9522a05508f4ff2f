// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { renderMd, settledLength } from './index.ts';
import { parseTables } from './tables.ts';

// Stored before the first test runs: the footnote and drawing tests expect Russian words, such as
// «источник 2» and «Рисую…».
localStorage.setItem('ui:lang', 'ru');

/**
 * Puts the markup into an element, so that a test can ask for what a parser makes of it instead of
 * comparing strings. Lines don't flow here, since `flows` keeps its default.
 */
const show = (text: string, sources?: Parameters<typeof renderMd>[1]) => {
  const root = document.createElement('div');
  root.innerHTML = renderMd(text, sources);
  return root;
};

// Whole strings are compared, so an extra tag or blank fails, too. Many rows hold a near miss:
// after 1 and 2 a 4 needs its `value`, while in 1, 1, 3 the third item is 3 by itself. `Anna
// 12` has at least three blanks behind a letter, which counts as columns, so that block is not
// `prose` although it names no language.
test.each([
  ['text\nnext line', '<p>text<br>next line</p>'],
  ['Yours,\\\nAnna\\', '<p>Yours,<br>Anna\\</p>'],
  ['C:\\\nD:', '<p>C:\\<br>D:</p>'],
  ['# One\n###### Six\n####### no', '<h1>One</h1><h6>Six</h6><p>####### no</p>'],
  ['a\n---\nb\n\n***', '<p>a</p><p>b</p>'],
  [
    '1. Why?\n\n   ________\n\n________\n________\n\n___',
    '<ol><li>Why?<p>________</p></li></ol><p>________<br>________</p>',
  ],
  ['> a\n> **b**\n\nc', '<blockquote><p>a<br><strong>b</strong></p></blockquote><p>c</p>'],
  ['- a\n- b\n  - c\n\ntext', '<ul><li>a</li><li>b<ul><li>c</li></ul></li></ul><p>text</p>'],
  ['1. a\n\n   more\n2. b', '<ol><li>a<p>more</p></li><li>b</li></ol>'],
  ['1. a\n2. b\n4. c\n5. d', '<ol><li>a</li><li>b</li><li value="4">c</li><li>d</li></ol>'],
  ['1. a\n1. b\n3. c', '<ol><li>a</li><li>b</li><li>c</li></ol>'],
  ['3. a\n- b', '<ol start="3"><li>a</li></ol><ul><li>b</li></ul>'],
  ['In\n2024. it was', '<p>In<br>2024. it was</p>'],
  [
    '1. ```sh\n   ls\n   ```\n2. b',
    '<ol><li><pre class="code-block"><code>ls</code></pre></li><li>b</li></ol>',
  ],
  ['```js\na < b\n\n  c', '<pre class="code-block"><code>a &lt; b\n\n  c</code></pre>'],
  [
    'Run\n\n    npm run *a*\n\n    node _b_\n\n    Dear Anna,\n\ntext\n    more',
    '<p>Run</p><pre class="code-block"><code>npm run *a*\n\nnode _b_\n\nDear Anna,</code></pre><p>text<br>more</p>',
  ],
  [
    '    npm test\n\n    ```\n    ls\n    ```',
    '<pre class="code-block"><code>npm test</code></pre><pre class="code-block prose"><code>ls</code></pre>',
  ],
  ['    Dear Anna,\n\n    — Иду!', '<p>Dear Anna,</p><p>— Иду!</p>'],
  ['````\n```\n````\nx', '<pre class="code-block prose"><code>```</code></pre><p>x</p>'],
  ['```text\nDear Anna, …', '<pre class="code-block prose"><code>Dear Anna, …</code></pre>'],
  ['```\nAnna    12', '<pre class="code-block"><code>Anna    12</code></pre>'],
  ['2 * 3 * 4, a*b*c, my__var__x', '<p>2 * 3 * 4, a*b*c, my__var__x</p>'],
  ['**a *b* c** и *d*', '<p><strong>a <em>b</em> c</strong> и <em>d</em></p>'],
  [
    '- ~~**Bill 4:** too much.~~ It has come.',
    '<ul><li><s><strong>Bill 4:</strong> too much.</s> It has come.</li></ul>',
  ],
  ['~~Order ~20 chairs~~', '<p><s>Order ~20 chairs</s></p>'],
  ['`a*b*` и ``c`d``', '<p><code>a*b*</code> и <code>c`d</code></p>'],
  [
    'чайник[^3]: да, `x[^1]`\n[^3]: из лагеря',
    '<p>чайник<sup>3</sup>: да, <code>x[^1]</code><br><sup>3</sup> из лагеря</p>',
  ],
  ['a | b\nno divider', '<p>a | b<br>no divider</p>'],
])('%j', (text, markup) => expect(renderMd(text)).toBe(markup));

test('in a file a paragraph flows that an editor has broken, and an address does not', () => {
  const long = 'Each plot was visited five times a year, between April and August, and each';
  const typed = `${long} visit took two hours, so that nobody went home before noon`;
  // Of these six paragraphs only the first joins its lines. The others hold an address, a break
  // typed with a backslash or with two blanks, a line much longer than an editor would leave, and
  // the closing of a letter.
  const text = `${long}\nvisit took two hours.\n\nMs Ott\nMain Street 5\n\n${long}\\\nvisit\n\n${long}  \nvisit\n\n${typed}\nMs Ott\n\n${long} took hours.\nBest regards\nOtt`;
  expect(renderMd(text, undefined, undefined, true)).toBe(
    `<p>${long} visit took two hours.</p><p>Ms Ott<br>Main Street 5</p><p>${long}<br>visit</p><p>${long} <br>visit</p><p>${typed}<br>Ms Ott</p><p>${long} took hours.<br>Best regards<br>Ott</p>`,
  );
});

// Bold text, an emoji and a long dash are no list marks of Markdown, yet people begin items with
// them.
test.each([
  ['**Present:** Anna, Bert, Carl, Dora, Emil, Fritz, Gustav, Hanna, Ida', '**Absent:** Jo'],
  ['The balcony of the second floor needs new paint before the summer party', '✅ The keys are back'],
  ['Собрать показания счётчиков во всех квартирах первого и второго этажа;', '– сверить их с прошлыми'],
])('in a file lines that begin as items do stay apart: %s', (line, next) => {
  const [paragraph] = renderMd(`${line}\n${next}`, undefined, undefined, true).split('<br>');
  expect(paragraph).not.toContain(next.slice(-5));
});

test('what goes on below a task belongs to it', () => {
  const long = 'Ask the plumber whether the pipe in the cellar holds another winter, or';
  // Both later lines are indented, so they belong to the item. The first goes on in the task's own
  // row; the one after the blank line becomes a paragraph below that row, outside `.md-task`.
  const task = `- [ ] ${long}\n  must go.\n\n  He has a key.`;
  const shown = document.createElement('div');
  shown.innerHTML = renderMd(task, undefined, undefined, true);
  expect(shown.querySelector('.md-task')?.textContent).toBe(`${long} must go.`);
  expect(shown.querySelector('li > p')?.textContent).toBe('He has a key.');
});

test('a number stays in one line with its unit, and nothing else in a table does', () => {
  // The order counts: the first four cells hold a number with its unit and must be kept whole, the
  // check takes them with `slice(0, 4)`. The others are words, or a number with a phrase behind
  // it.
  const cells = [
    '10 мин',
    '€ 29.50',
    '8:00–9:30 h',
    '1 062,50 ₽',
    'Слушают',
    'Показываете чугунную',
    '12 детей поют',
  ];
  const whole = show(`|a|\n|-|\n${cells.map((cell) => `|${cell}|\n`).join('')}`).querySelectorAll('.whole');
  expect([...whole].map(({ textContent }) => textContent)).toEqual(cells.slice(0, 4));
  const sums = show(
    'До 20 января **35 000 ₽**, всего 1 420 000, скидка 15 %, дом 8, 2025 100, комнаты 101 102 103 104 105 106',
  ).querySelectorAll('.whole');
  // `SUM` takes at most three groups of three digits after the first number, so `101 102 103 104`
  // is full and `105 106` begins anew: the row can still break between them. `15 %` has no such
  // group, so the second branch takes one digit with its sign. `2025 100` gives nothing, as four
  // digits can't begin a sum.
  expect([...sums].map(({ textContent }) => textContent)).toEqual([
    '35 000 ₽',
    '1 420 000',
    '5 %',
    '101 102 103 104',
    '105 106',
  ]);
});

test('what is settled is struck through in a table, too', () => {
  expect(show('|a|\n|-|\n|~~Bill 4~~|').querySelector('td s')?.textContent).toBe('Bill 4');
});

test('a table has one cell for each heading, aligned like it', () => {
  // The first row is too short and is filled up with empty cells, which still have the alignment
  // of their column. The second is too long and loses its `4`.
  const table = show(
    '| a | b | c |\n|:--|:-:|--:|\n| 1 |\n| `x` | **2** | [d](https://d.io) | 4 |',
  ).querySelector('table');
  const rows = [...(table?.rows ?? [])].map((row) =>
    [...row.cells].map((cell) => `${cell.textContent} ${cell.style.textAlign}`),
  );
  expect(rows).toEqual([
    ['a left', 'b center', 'c right'],
    ['1 left', ' center', ' right'],
    ['x left', '2 center', 'd right'],
  ]);
  expect(table?.querySelector('a')?.href).toBe('https://d.io/');
});

// Expected are badge, name and lines with bars between them, or `undefined` for no chip. Many rows
// differ only in whether a word is a command: `sort members.csv` is one to run, `/home/anna/sort
// order.csv` is a path with a blank. In `%D0%94ень%203%3Cb.md` the letter and the blank are
// decoded, but `%3C` stays, because a `<` would get into text that counts as escaped already.
test.each([
  ['`src/app.ts:12-20`', 'TS|app.ts|:12-20'],
  ['`/Users/a/My notes/plan.md (line 7)`', 'MD|plan.md|:7'],
  ['[see](/Users/a/My notes/plan.md)', 'MD|plan.md'],
  ['[see](</Users/a/My notes/plan.md>)', 'MD|plan.md'],
  ['[see](<My notes/Plan 2.md>)', 'MD|Plan 2.md'],
  ['[see](day 3.md)', 'MD|day 3.md'],
  ['[see](%D0%94ень%203%3Cb.md)', 'MD|День 3%3Cb.md'],
  ['[logo](img/logo.png)', 'PNG|logo.png'],
  ['`Студия/Мой клуб/План похода.md`', 'MD|План похода.md'],
  ['`/p/Студия/Run python3 -m till month/Plan 2.md`', 'MD|Plan 2.md'],
  ['`python3 /p/Студия/Run it -m/a.py`', undefined],
  ['`Report 2025.md`', 'MD|Report 2025.md'],
  ['`scripts/Monthly report.py`', 'PY|Monthly report.py'],
  ['`Letters/2027-01 Mrs Keller, Bello.md`', 'MD|2027-01 Mrs Keller, Bello.md'],
  ['`Plan.md, Report.md`', undefined],
  ['`Film 3.mp4 → film-en.mp4`', undefined],
  ['`class averages.csv`', 'CSV|class averages.csv'],
  ['`ring list.vcf`', 'VCF|ring list.vcf'],
  ['`survey 2025 all schools.csv`', 'CSV|survey 2025 all schools.csv'],
  ['`Docs/open questions.md`', 'MD|open questions.md'],
  ['`/home/anna/sort order.csv`', 'CSV|sort order.csv'],
  ['`/home/anna/stall/Dockerfile`', 'FILE|stall/Dockerfile'],
  ['`.env.example`', 'FILE|.env.example'],
  ['`go.mod`', 'FILE|go.mod'],
  ['`/srv/depot/deploy/depot.service:12`', 'FILE|depot.service|:12'],
  ['`/usr/bin/python3.11`', undefined],
  ['`mutex.lock`', undefined],
  ['`docker build Dockerfile`', undefined],
  ['`sort members.csv`', undefined],
  ['`pytest checks.py`', undefined],
  ['`name, Town.csv`', undefined],
  ['`./dues.py members.csv`', undefined],
  ['`pandoc план.md`', undefined],
  ['`git add app.ts`', undefined],
  ['`/bin/cat notes.txt`', undefined],
  ['`console.log`', undefined],
  ['[x](file:///a/b.md)', undefined],
])('%s names a file: %s', (text, chip) => {
  const parts = show(text).querySelectorAll<HTMLElement>('.md-file > *');
  // The badge has no text of its own, its letters stand in `data-badge`. Without a chip the list
  // is empty and joins to an empty string, the same as `undefined` gives.
  expect([...parts].map((part) => part.dataset.badge ?? part.textContent).join('|')).toBe(chip ?? '');
});

test('only web addresses become links, only pictures of files become pictures', () => {
  const root = show(
    '[a](javascript:alert) ![cap](shots/a.png) ![](b.svg) ![](../My pots/c & d.jpg) ![web](https://x.io/c.png) [](https://no.io) (https://host/__init__.py). ([sky](https://x.io/Mercury_(planet)), ![](/p/c (1).png))',
  );
  expect([...root.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    'https://x.io/c.png',
    'https://no.io',
    'https://host/__init__.py',
    'https://x.io/Mercury_(planet)',
  ]);
  // Without a caption the last part of the path is shown, while the title keeps the whole path.
  expect(
    [...root.querySelectorAll('.md-img')].map((slot) => `${slot.textContent} ${slot.getAttribute('title')}`),
  ).toEqual(['cap shots/a.png', 'b.svg b.svg', 'c & d.jpg ../My pots/c & d.jpg', 'c (1).png /p/c (1).png']);
  expect(root.querySelector('.md-link')?.getAttribute('title')).toBe('javascript:alert');
  // The underscores of `__init__` don't become bold, since the finished link waits behind a
  // placeholder while emphasis is looked for.
  expect(root.textContent).toContain('(https://host/__init__.py).');
});

test('footnotes lead to their sources', () => {
  const sources = [
    { url: 'https://www.a.io/x (1)' },
    { url: 'not an address' },
    { url: 'javascript:alert(1)' },
  ];
  const root = show('Yes.[1][2] ([3]) [9] [0] [1](https://own.io)', sources);
  expect(root.textContent).toBe('Yes. a.io источник 2 (источник 3) [9] [0] 1');
  // The second and third source have no web address, so they are shown without an `<a>`. Blanks
  // and brackets of the first are encoded, as a bare `)` could end the link too early.
  expect([...root.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    'https://www.a.io/x%20%281%29',
    'https://own.io',
  ]);
});

test('every task line has its row, in order, with its text last', () => {
  const root = show(
    '- [x] one\n  - [ ] two\n* [Х] three\n```\n- [ ] code\n```\n- [~] four\n- [link](a)\n> - [ ] quoted',
  );
  const rows = [...root.querySelectorAll('.md-task')];
  // Code, a plain link and a quoted task give no row, so four are left. The box comes first in its
  // row and the text last.
  expect(
    rows.map((row) => `${row.lastElementChild?.textContent} ${row.firstElementChild?.className}`),
  ).toEqual(['one md-task-box done', 'two md-task-box', 'three md-task-box done', 'four md-task-box half']);
});

test('a drawing is a picture once it is whole', () => {
  const svg = '<svg viewBox="0 0 1 1"><script>alert(1)</script></svg>';
  const picture = show(`\`\`\`SVG\n${svg}\n\`\`\``).querySelector('img');
  // The script stays within the address of an `<img>`, where it doesn't run. The namespace is
  // added because a browser draws no svg image without it.
  expect(decodeURIComponent(picture?.src ?? '')).toContain('<svg xmlns="http://www.w3.org/2000/svg" viewBox');
  expect(show(`\`\`\`svg\n${svg.slice(0, 30)}`).textContent).toBe('Рисую…');
  // Each falls back to plain code: half a surrogate pair makes `encodeURIComponent` throw, the
  // second is 200 011 signs long with its tags and the limit is 200 000, the third is no svg
  // element.
  for (const code of [`<svg>\uD83D</svg>`, `<svg>${'a'.repeat(200_000)}</svg>`, 'no svg'])
    expect(show(`\`\`\`svg\n${code}\n\`\`\``).querySelector('pre')?.textContent).toBe(code);
});

/**
 * Tries what could turn text into markup: raw tags, quotation marks that would end an attribute,
 * typed placeholder signs that would fetch a finished piece, and a drawing with a handler in it.
 */
const HOSTILE = [
  '<img src=x onerror=alert(1)><script>alert(1)</script>',
  '[a](https://x.io/"onmouseover="alert(1))',
  "[a](https://x.io/'onmouseover='alert(1))",
  '![a](/x"onerror="alert(1).png) `/x"onclick="a.ts`',
  '[x](/a`" onclick="alert(1)`b) [`a.ts`](`"onclick="`)',
  '\uFFFF0\uFFFF `code` \uFFFF0\uFFFF',
  '| a |\n|---|\n| <b onclick=alert(1)>x</b> [l](https://x"onclick="y) |',
  'https://x.io/"onclick="alert(1) https://x.io/<script>',
  '```svg\n<svg onload="alert(1)"><a xlink:href="javascript:x"/></svg>\n```',
  '```"onclick="x\ncode\n```',
];

test('hostile texts stay texts', () => {
  const root = show(HOSTILE.join('\n\n'), [{ url: 'https://x.io/"onclick="y' }]);
  // The attributes that the markup may have. One that gets in from a text, such as `onclick`, is
  // left over by the filter below; a new one in the markup has to be added here.
  const allowed = new Set([
    'class',
    'data-badge',
    'title',
    'draggable',
    'role',
    'tabindex',
    'href',
    'target',
    'rel',
    'alt',
    'src',
    'open',
    'style',
  ]);
  const elements = [...root.querySelectorAll('*')];
  expect(
    elements.flatMap((element) => element.getAttributeNames()).filter((name) => !allowed.has(name)),
  ).toEqual([]);
  expect(root.querySelectorAll('script, b, svg')).toHaveLength(0);
  // A picture may stand only within `.md-svg`. Anywhere else it would be the tag typed in the
  // first text.
  expect([...root.querySelectorAll('img')].filter((image) => !image.closest('.md-svg'))).toEqual([]);
  for (const link of root.querySelectorAll('a')) expect(link.href).toMatch(/^https:/);
});

const MEGABYTE = 1_000_000;
test.each([
  '[',
  '![a](',
  '[a](b ',
  '\n',
  ' ',
  '`',
  '``` ',
  '*',
  '**a ',
  '*a ',
  '__a ',
  '|',
  '- ',
  '> ',
  '#',
  '# ',
  '&',
  'https://',
  '(',
  '[1]',
  '- [ ] ',
  '1. ',
  '\t-\n',
  '>\n',
  '```\n',
  '|-|\n',
  '<svg>',
])('a megabyte of %j is looked through once', (piece) => {
  // Going back at every sign would take longer than the test may.
  const markup = renderMd(piece.repeat(MEGABYTE / piece.length), [{ url: 'https://a.io' }]);
  // The markup may well be longer than its text, as each `[1]` becomes a whole link, but only in
  // proportion to it. `repeat` cuts a broken count down, so a piece of six signs comes 166 666
  // times.
  expect(markup.length).toBeLessThan(50 * MEGABYTE);
});

test.each([
  ['`a', 'b`'],
  ['[a](/a', 'b.md)'],
  ['```', 'x `'],
])('a long gap between %j and %j is looked through once', (before, after) => {
  // Here a beginning and its end stand a megabyte of blanks apart. A pattern that starts anew at
  // every blank would need time that grows with the square of the gap.
  const gap = ' '.repeat(MEGABYTE);
  expect(renderMd(before + gap + after).length).toBeLessThan(3 * MEGABYTE);
});

test('an escaped bar is text of its cell', () => {
  // The text itself holds `\|`, which ends no cell, not even within code. The last cell closes
  // with an escaped bar followed by the real one.
  const cells = show('| a | b | c |\n|-|-|-|\n| x \\| y | `p \\|\\| q` | z \\||').querySelectorAll('td');
  expect([...cells].map((cell) => cell.textContent)).toEqual(['x | y', 'p || q', 'z |']);
});

test.each([
  [50_000, 50_000],
  [10, 150_000],
])('a heading of %i columns over %i short rows stays text', (columns, rows) => {
  // Both texts have about 300 000 signs, but filled up to their headings the rows would make 2.5
  // billion cells in the first case and 1.5 million in the second.
  const table = `${'|a'.repeat(columns)}\n${'|-'.repeat(columns)}\n${'|\n'.repeat(rows)}`;
  expect(parseTables(table, []).length).toBe(table.length);
});

test('the settled part of a growing answer renders on its own as within the whole', () => {
  const text =
    'Intro\n\n- a\n\n- b\n\n  more\n\nEnd of list\n\n```js\n\nx\n\n```\n\n| a |\n|---|\n| 1 |\n\n1. one\n\n2. two\n\n> q\n\n## Head\ntext\n\nlast';
  const whole = renderMd(text);
  const cuts = new Set<number>();
  for (let length = 0, settled = 0; length <= text.length; length += 1) {
    // The text grows by one sign at a time, and each result is where the next search begins, as
    // with an answer that is still arriving.
    settled = settledLength(text.slice(0, length), settled);
    cuts.add(settled);
    // Two halves drawn apart must equal the whole, so a cut inside a list, a table or fenced code
    // would fail here.
    expect(renderMd(text.slice(0, settled)) + renderMd(text.slice(settled))).toBe(whole);
  }
  // The cuts are 0 and the beginnings of `End of list`, the code, the table, the quote and `##
  // Head`. Items are no cut, since they may go on a list, and `last` has no line end yet.
  expect(cuts.size).toBe(6);
});

test('a loose list with line ends of Windows stays one list, however it grows', () => {
  const text = '1. a\r\n\r\n2. b\r\n\r\n-\u00a0\r\n\r\n- c\r\n';
  // `trimEnd` takes off the `\r` and the no-break blank, which leaves a bare `-`. That must still
  // count as an item, or the list would be cut in two.
  expect(settledLength(text)).toBe(0);
  // U+2028 ends a line for the `.` of a regular expression, but not in this text: the item must go
  // on behind it.
  expect(show('- a\u2028b').querySelector('li')?.textContent).toBe('a\u2028b');
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { pageFrame, sanitizeHtmlDoc } from './page-sandbox.ts';

// In the second row one pass cuts twice: the inner script goes with its body, the text around it
// joins into a new script tag, and the tag-only cut takes that, so run() stays as plain words. In
// the last but one, a cut attribute leaves the space before it, so "scr" and "ipt" can't join.
test.each([
  ['<p>a</p><SCRIPT src=x>run()</script ><p>b</p>', '<p>a</p><p>b</p>'],
  ['<scr<script></script>ipt>run()</script>b', 'run()b'],
  ['<meta http-equiv=refresh content="0;url=//x"><form action=x><input></form>', '<input>'],
  ['<img src=x onerror="run()"/onload=run()>', '<img src=x />'],
  ['<a href=" JaVa\n\tScript:run()" title=t>a</a>', '<a  title=t>a</a>'],
  ["<a href='data:text/html,x'>a</a>", '<a >a</a>'],
  ['<scr href=data:x ipt><on href=data:xclick=a>', '<scr  ipt><on >'],
  [undefined, ''],
])('what could run is cut from %j', (raw, clean) => expect(sanitizeHtmlDoc(raw)).toBe(clean));

// In the second row "<!-->" is a whole comment, so the script after it is live and is cut. In the
// last, the title's "<!--" passes for a comment, where each "<" is only escaped: that is enough to
// stop the script.
test.each([
  [
    '<p title="Shop online = yes">Open online = x</p>',
    '<p title="Shop online &#61; yes">Open online &#61; x</p>',
  ],
  ['<!-- <script> --><p>a</p><!--><script>x="<!--"</script>b', '<!-- &lt;script> --><p>a</p><!-->b'],
  // A browser ends the style first, and so sees other tags than a pattern does.
  [
    '<style><a b="</style><img c=">" onerror=run() src=javascript:run()>',
    '<style><a b="</style><img c=">" onerror&#61;run() src&#61;javascript:run()>',
  ],
  ['<i title="<!--"><script>run()</script>-->', '<i title="<!--">&lt;script>run()&lt;/script>-->'],
])('what only looks like code stays, unable to run: %j', (raw, clean) =>
  expect(sanitizeHtmlDoc(raw)).toBe(clean),
);

test('a self-contained page stays as it is', () => {
  // "settings-card" begins with the cut name "set", but only a whole name counts.
  const page = `<style>p{color:red}</style><settings-card><img src="data:image/png;base64,AA=="><audio src="data:audio/mpeg;base64,AA=="></audio><a href="https://a.test">a</a>`;
  expect(sanitizeHtmlDoc(page)).toBe(page);
});

test('tags nested to need thousands of passes end as plain text', () => {
  // Each pass cuts the innermost form tag and so joins the next: 20,001 layers against 20 passes.
  expect(sanitizeHtmlDoc(`${'<fo'.repeat(20_000)}<form>${'rm>'.repeat(20_000)}`)).not.toContain('<');
});

test('a page with colours of its own or made for paper looks as in a browser, any other one like the window', () => {
  // Gives the scheme on screen, then the print rule and the scheme on paper, in the order of the
  // srcdoc.
  const schemesOf = (page: string) =>
    pageFrame(page, 'a.html').srcdoc.match(/@media print|(?<=color-scheme:)\w+/g);
  const pages = ['<style>a{color:red}</style>', '<style>@page{size:A6}</style>', '<p>a</p>'];
  expect(pages.map(schemesOf)).toEqual([
    ['light', '@media print', 'light'],
    ['light', '@media print', 'light'],
    ['dark', '@media print', 'light'],
  ]);
});

test('a clicked link of a page that is only viewed says where it works; one that is edited takes the caret', () => {
  const link = '<a href="b.html">b</a>';
  const says = (options?: { isEdited: boolean }) =>
    pageFrame(link, 'a.html', options).srcdoc.includes('Links work in the browser');
  expect([says(), says({ isEdited: true })]).toEqual([true, false]);
});

test('a page that was pressed leaves printing to the window, and copies its own text', () => {
  const frame = pageFrame('<p>a</p>', 'a.html');
  document.body.append(frame);
  // The keys are listened to only from the load event on, so it is sent by hand before any key.
  frame.dispatchEvent(new Event('load'));
  const heard: string[] = [];
  // Events in the frame's document don't bubble out of it: what arrives here is the copy that is
  // dispatched at the frame.
  document.addEventListener('keydown', ({ key }) => heard.push(key));
  for (const key of ['p', 'c', 'a', 'z', 'Escape'])
    frame.contentDocument?.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: key !== 'Escape' }));
  expect(heard).toEqual(['p', 'Escape']);
});

test.each([false, true])(
  'no key of the browser closes the window from within a page (edited: %s)',
  (isEdited) => {
    const frame = pageFrame('<p>a</p>', 'a.html', { isEdited });
    document.body.append(frame);
    frame.dispatchEvent(new Event('load'));
    // False means that the key was held back. Without `cancelable` the answer would be true for
    // every key.
    const goesOn = (key: string) =>
      frame.contentDocument?.dispatchEvent(
        new KeyboardEvent('keydown', {
          key,
          code: `Key${key.toUpperCase()}`,
          ctrlKey: true,
          cancelable: true,
        }),
      );
    // Ctrl+U underlines in an edited page, so only there it goes on.
    expect(['w', 'n', 'c', 'u'].map(goesOn)).toEqual([false, false, true, isEdited]);
  },
);

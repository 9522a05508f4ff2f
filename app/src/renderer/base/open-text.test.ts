// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { el } from './el.ts';
import { followOpenText, printAsRead, printIn } from './open-text.ts';
import { setMd } from './set-md.ts';

// Called once for the whole run: the tests swap the content of the body, never the document.
followOpenText(document);

/** Selects from one text to another, and copies. */
function copied(page: string, first: string, last: string, kind = 'text/html'): string {
  // Both selectors must hit an element whose first child is text, since the selection runs from
  // the start of the first text to the end of the last. The copy event carries a map in place of a
  // clipboard, so the result can be asked for by type; '' means that nothing was written for it.
  document.body.innerHTML = page;
  const end = (selector: string) => document.querySelector(selector)?.firstChild as Text;
  document.getSelection()?.setBaseAndExtent(end(first), 0, end(last), end(last).length);
  const data = new Map<string, string>();
  const clipboardData = { setData: (kind: string, text: string) => data.set(kind, text) };
  document.body.dispatchEvent(Object.assign(new Event('copy', { bubbles: true }), { clipboardData }));
  return data.get(kind) ?? '';
}

// The columns are the page, the two ends of the selection and the exact HTML expected. Wrappers
// such as `code` and `tbody` drop out, while `pre`, `table` and `ol` must come back around a
// selection that lies wholly inside them. One word from a single cell comes bare, without a table.
// The bubble gets its white-space inline, because a class brings no styles along to where it is
// pasted.
test.each([
  ['lines of code', '<pre><code>a\nb</code></pre>', 'code', 'code', '<pre>a\nb</pre>'],
  [
    'rows of a table',
    '<table><tbody><tr><td id="a">1</td><td>2</td></tr><tr><td id="b">3</td></tr></tbody></table>',
    '#a',
    '#b',
    '<table><tr><td id="a">1</td><td>2</td></tr><tr><td id="b">3</td></tr></table>',
  ],
  [
    'points',
    '<ol><li id="a">1</li><li id="b">2</li></ol>',
    '#a',
    '#b',
    '<ol><li id="a">1</li><li id="b">2</li></ol>',
  ],
  ['a word of a table', '<table><tbody><tr><td>1</td></tr></tbody></table>', 'td', 'td', '1'],
  [
    'lines that the person wrote',
    '<div class="bubble-text">a\nb</div><p>c</p>',
    'div',
    'p',
    '<div class="bubble-text" style="white-space: pre-wrap;">a\nb</div><p>c</p>',
  ],
])('%s stay apart where they are pasted', (_what, page, first, last, html) => {
  expect(copied(page, first, last)).toBe(html);
});

test('the prices that are typed in a table come along, each in its column', () => {
  // The price is only the input's value, which is no part of the cell's text, so an ordinary copy
  // would lose it.
  const row = (name: string, price: string) =>
    `<tr><td class="${name}">${name}</td><td><span class="field"><input value="${price}"></span></td><td>m</td></tr>`;
  const table = `<table><tr><th class="stage" colspan="2">Site</th><td>9</td></tr>${row('sand', '5')}${row('fence', '')}</table><p>end</p>`;
  // Site spans two columns, hence two tabs before the 9. The empty price of `fence` keeps its
  // column in the same way, so that m stays in the third.
  expect(copied(table, '.stage', 'p', 'text/plain')).toBe('Site\t\t9\nsand\t5\tm\nfence\t\tm\nend');
  expect(copied(table, '.stage', 'p')).toContain('<td>5</td>');
});

// 300 by 150 is the size browsers fall back to when a picture has none. Both cases that are 150
// high are enlarged: the first to 640 wide, the second to 300, which at its ratio of 1 to 3 is 900
// high. 960 is cut down to 640, and 200 is left alone.
test.each([
  ['a chart without a size of its own is as wide as a letter', 300, 150, 640],
  ['a tall one is no higher than its page', 50, 150, 300],
  ['a wide chart is not cut off at the edge', 960, 480, 640],
  ['a small drawing stays small', 200, 100, 200],
])('pasted, %s', (_what, naturalWidth, naturalHeight, width) => {
  vi.spyOn(HTMLImageElement.prototype, 'naturalWidth', 'get').mockReturnValue(naturalWidth);
  vi.spyOn(HTMLImageElement.prototype, 'naturalHeight', 'get').mockReturnValue(naturalHeight);
  // It must be configurable, as each case defines it again on the same document; otherwise the
  // second case would throw.
  Object.defineProperty(document, 'images', {
    configurable: true,
    get: () => document.querySelectorAll('img'),
  });
  const chart = '<p>a</p><img src="data:image/svg+xml,1"><h1>b</h1>';
  expect(copied(chart, 'p', 'h1')).toContain(`width="${width}"`);
});

test('who opened a letter by its card in the chat prints the letter', () => {
  document.body.innerHTML =
    '<div class="agent-history">Here is the letter <button class="file-card">Letter.md</button></div>' +
    '<div class="plan-window"><div class="plan-sheet-page">Dear neighbour</div></div>';
  // The focus stays on the card in the chat, as after a click, and yet the open letter has to be
  // chosen.
  document.querySelector<HTMLElement>('.file-card')?.focus();
  window.dispatchEvent(new Event('beforeprint'));
  expect(document.querySelector('.on-paper')?.textContent).toContain('Dear neighbour');
  window.dispatchEvent(new Event('afterprint'));
});

test.each([
  ['is read', false],
  ['is edited', true],
])('the menu of a document that %s prints it, though the chat was pressed before', (_how, isEdited) => {
  const text = () => el('div', 'plan-sheet-page', 'Dear neighbour');
  const chat = Object.assign(el('div', 'agent-history', 'Here is the letter'), { tabIndex: 0 });
  const sheet = el('div', 'plan-window', isEdited ? el('textarea', '') : text());
  // A textarea has no drawn text to print, so it is tied to the function that draws it.
  if (isEdited) printAsRead(sheet.firstElementChild as HTMLElement, text);
  document.body.replaceChildren(chat, sheet);
  chat.focus();
  // Focus and selection both point to the chat here, so only the element given to printIn can lead
  // to the document.
  document.getSelection()?.selectAllChildren(chat);
  // A browser fires beforeprint from within print(), so this does the same and returns what is on
  // paper at that moment.
  const print = vi.fn(() => {
    window.dispatchEvent(new Event('beforeprint'));
    return document.querySelector('.on-paper')?.textContent;
  });
  Object.assign(window, { print });
  printIn(sheet);
  expect(print).toHaveReturnedWith(expect.stringContaining('Dear neighbour'));
  window.dispatchEvent(new Event('afterprint'));
});

test.each([
  ['a page beside the chat', '.input', '', 'content: counter(page)'],
  ['letters that say how their sheets look', '.input', '@page { margin: 25mm }', 'content: ""'],
  ['the chat, once it was pressed', '.answer'],
])('prints %s', (_what, pressed, ownPaper = '', foot = '') => {
  // The third case leaves out `foot`, which marks it as the one where no page is printed and the
  // key is left to the browser.
  const isPage = foot !== '';
  // The frame and the textarea in `is-behind` are decoys: both could be printed, but they lie
  // behind the studio page.
  document.body.innerHTML =
    '<div class="agent-history"><p class="answer" tabindex="0">Here is the page</p></div><input class="input">' +
    '<div class="is-behind"><div class="viewer-body"><iframe srcdoc="Behind the studio"></iframe></div>' +
    '<textarea class="prints-as-read">Behind it, too</textarea></div>' +
    '<div class="studio-page"><iframe sandbox="allow-same-origin" srcdoc="Walks"></iframe></div>';
  document.querySelector<HTMLElement>(pressed)?.focus();
  document.title = 'The window';
  // Answers with the window's title at the moment of printing, which shows that the page's title
  // was in place by then.
  const frameWindow = { addEventListener() {}, print: vi.fn(() => document.title) };
  vi.spyOn(HTMLIFrameElement.prototype, 'contentWindow', 'get').mockReturnValue(frameWindow as never);
  const sheets = document.implementation.createHTMLDocument();
  sheets.title = 'Walks in May';
  sheets.body.innerHTML = `<style>${ownPaper}</style>`;
  vi.spyOn(HTMLIFrameElement.prototype, 'contentDocument', 'get').mockReturnValue(sheets);
  const key = new KeyboardEvent('keydown', { key: 'p', code: 'KeyP', ctrlKey: true, cancelable: true });
  Object.defineProperty(key, 'view', { value: window });
  document.dispatchEvent(key);
  const printed = document.querySelector('.printed-page');
  // The load event is fired by hand. In the chat case there is no such frame, and nothing happens.
  printed?.dispatchEvent(new Event('load'));
  // The PDF gets the page's name.
  expect([key.defaultPrevented, frameWindow.print.mock.results[0]?.value]).toEqual(
    isPage ? [true, 'Walks in May'] : [false, undefined],
  );
  // `Walks` shows that the front frame was copied, not the one behind it.
  expect(printed?.getAttribute('srcdoc')).toBe(isPage ? 'Walks' : undefined);
  // Without a foot of its own it would bear the window's address.
  expect(/content: [^;]*/.exec(sheets.head.innerHTML)?.[0] ?? '').toBe(foot);
  // With the window's own origin a script would have its rights.
  expect(printed?.getAttribute('sandbox') ?? '').not.toContain('scripts');
});

test.each(['reading', 'editing'])(
  'who prints while %s gets the pictures, too, however late they come',
  async (way) => {
    const src = 'data:image/png,1';
    // Takes over the promise's resolver below, so the test decides when the file arrives.
    let answer = (_file: object) => {};
    const file = new Promise((resolve) => {
      answer = resolve;
    });
    const readFile = () => file;
    Object.assign(window, {
      sundrel: { resolveFile: async (path: string) => ({ ok: true, path }), readFile },
    });
    Object.assign(HTMLImageElement.prototype, { decode: async () => undefined });
    function draw() {
      const text = el('div', 'modal-body');
      // The name differs for each way because pictures are cached by path: with the same name, the
      // second run would find the first one's picture at once and not have to wait.
      setMd(text, `![Rain](${way}.png)`);
      return text;
    }
    const editor = el('textarea', '');
    // While editing, the page holds only the textarea, so the picture can come from nowhere but
    // `draw`.
    if (way === 'editing') printAsRead(editor, draw);
    document.body.replaceChildren(way === 'editing' ? editor : draw());

    const printed: (string | null | undefined)[] = [];
    function print() {
      window.dispatchEvent(new Event('beforeprint'));
      printed.push(document.querySelector('.on-paper img')?.getAttribute('src'));
      window.dispatchEvent(new Event('afterprint'));
    }
    Object.assign(window, { print });
    const press = () => {
      const keys = { view: window, key: 'p', code: 'KeyP', ctrlKey: true, bubbles: true, cancelable: true };
      // dispatchEvent answers false when the key was taken from the browser.
      return document.body.dispatchEvent(new KeyboardEvent('keydown', keys));
    };
    // Both presses are caught, but nothing is printed while the file is still awaited.
    expect([press(), press(), printed]).toEqual([false, false, []]);
    answer({ ok: true, kind: 'image', dataUrl: src });
    // Exactly one entry: two presses during the wait lead to a single print, with the picture in
    // it.
    await expect.poll(() => printed).toEqual([src]);
  },
);

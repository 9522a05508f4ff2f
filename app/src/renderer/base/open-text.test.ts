// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { followOpenText } from './open-text.ts';

followOpenText(document);

/** Selects from one text to another, and copies. */
function copied(page: string, first: string, last: string): string {
  document.body.innerHTML = page;
  const end = (selector: string) => document.querySelector(selector)?.firstChild as Text;
  document.getSelection()?.setBaseAndExtent(end(first), 0, end(last), end(last).length);
  const data = new Map<string, string>();
  const clipboardData = { setData: (kind: string, text: string) => data.set(kind, text) };
  document.body.dispatchEvent(Object.assign(new Event('copy', { bubbles: true }), { clipboardData }));
  return data.get('text/html') ?? '';
}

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

test.each([
  ['a chart without a size of its own is as wide as a letter', 300, 150, 640],
  ['a tall one is no higher than its page', 50, 150, 300],
  ['a wide chart is not cut off at the edge', 960, 480, 640],
  ['a small drawing stays small', 200, 100, 200],
])('pasted, %s', (_what, naturalWidth, naturalHeight, width) => {
  vi.spyOn(HTMLImageElement.prototype, 'naturalWidth', 'get').mockReturnValue(naturalWidth);
  vi.spyOn(HTMLImageElement.prototype, 'naturalHeight', 'get').mockReturnValue(naturalHeight);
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
  document.querySelector<HTMLElement>('.file-card')?.focus();
  window.dispatchEvent(new Event('beforeprint'));
  expect(document.querySelector('.on-paper')?.textContent).toContain('Dear neighbour');
  window.dispatchEvent(new Event('afterprint'));
});

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { followMdImages } from './md-images.ts';
import { growMd, setMd } from './set-md.ts';

/**
 * Filled by the stubbed `copyText`. It holds only what went over the bridge, not what was written
 * to the browser's clipboard.
 */
const copied: string[] = [];
let element: HTMLElement;
beforeEach(() => {
  localStorage.setItem('ui:lang', 'en');
  copied.length = 0;
  // `push` returns the new length, so `ok` is true even for an empty text.
  const copyText = async (text: string) => ({ ok: copied.push(text) > 0 });
  Object.assign(window, { sundrel: { copyText } });
  element = document.createElement('div');
  document.body.replaceChildren(element);
});
afterEach(() => void vi.restoreAllMocks());

test('tables and code blocks get one button each that copies their source', async () => {
  const md = '| a | b |\n|:--|--:|\n| `x` | 1 |\n\n```js\na < b\n```';
  // The second call has to replace the first one's output, buttons included: `setMd` drops the
  // element's state, so `growMd` empties it before drawing.
  setMd(element, `\uE200cite\uE201${md}`);
  setMd(element, md);
  const buttons = [...element.querySelectorAll('button')];
  expect(buttons.map((button) => button.title)).toEqual(['Copy the table', 'Copy the code']);
  for (const [at, button] of buttons.entries()) {
    button.click();
    // The toast count shows that one asynchronous copy has ended before the next button is
    // clicked: 1 after the table, 2 after the code.
    await expect.poll(() => document.querySelectorAll('.toast')).toHaveLength(at + 1);
  }
  expect(copied).toEqual(['a < b']);
  // A spreadsheet gets cells, a chat the source.
  const [table] = await navigator.clipboard.read();
  const copy = ['text/plain', 'text/html'].map(async (type) => (await table?.getType(type))?.text());
  // The plain text is rebuilt from the cells: `x` has lost its backticks, and the divider `:--`
  // comes back as `:---`.
  expect(await Promise.all(copy)).toEqual([
    '| a | b |\n| :--- | ---: |\n| x | 1 |',
    expect.stringMatching(/^<table.*<td.*1<\/td>.*<\/table>$/),
  ]);
  expect([...document.querySelectorAll('.toast')].map((toast) => toast.textContent)).toEqual([
    'Table copied',
    'Code copied',
  ]);
});

test('a copy that nobody can make says so', async () => {
  Object.assign(window, { sundrel: { copyText: async () => ({ ok: false }) } });
  // Neither way to copy is left: the bridge answers `ok: false`, and an empty navigator has no
  // clipboard.
  vi.stubGlobal('navigator', {});
  setMd(element, '```\nx\n```');
  element.querySelector('button')?.click();
  await expect.poll(() => document.querySelector('.toast')?.textContent).toBe('Could not copy');
  vi.unstubAllGlobals();
});

test('a growing answer looks as if drawn whole, and its finished blocks stay the same elements', () => {
  const text =
    'One\n\n- two\n\n- three\n\n```js\n\ncode\n```\n\n| a |\n|---|\n| 1 |\n\nEnd of it\n\nlast **word**';
  const whole = document.createElement('div');
  let first: Element | null = null;
  // Every prefix is tried, so fences, tables and bold text are also compared while half written.
  for (let length = 1; length <= text.length; length += 1) {
    growMd(element, text.slice(0, length));
    setMd(whole, text.slice(0, length));
    expect(element.innerHTML).toBe(whole.innerHTML);
    // The first 50 characters end just behind the table's divider row, long after the paragraph
    // "One" is finished.
    if (length === 50) first = element.firstElementChild;
  }
  // `toBe` asks for the same node, not equal markup. The whole text is far below `FIRST_PART`, so
  // no part wraps the paragraph.
  expect(element.firstElementChild).toBe(first);
  element.replaceChildren();
  // The element was emptied from outside, but its state is still kept. `growMd` sees that `last`
  // has lost its parent and starts over.
  growMd(element, 'New');
  expect(element.innerHTML).toBe('<p>New</p>');
});

test("a file's picture is looked for beside the file, and then where an agent would name it", async () => {
  // The second path has its `%20` decoded and keeps its `..`. The third is found only without the
  // folder, and `none.png` nowhere.
  const disk = ['/shop/Fair/logo.png', '/shop/Fair/../My pots/vase.png', 'src/plan.png'];
  const resolveFile = async (path: string) => ({ ok: disk.includes(path), path });
  const readFile = async (path: string) => ({ ok: true, kind: 'image', dataUrl: `data:image/png,${path}` });
  Object.assign(window, { sundrel: { resolveFile, readFile } });
  const text = '![](logo.png) ![](../My%20pots/vase.png) ![](src/plan.png) ![](none.png)';
  setMd(element, text, null, '/shop/Fair');
  const shown = () => [...element.querySelectorAll('img')].map((img) => img.getAttribute('src'));
  await expect.poll(shown).toEqual(disk.map((path) => `data:image/png,${path}`));
});

test('an open document shows a picture that comes later, and one that is drawn anew', async () => {
  let version = 0;
  const resolveFile = async (path: string) => ({ ok: version > 0, path });
  const readFile = async () => ({ ok: true, kind: 'image', dataUrl: `data:image/png,${version}` });
  Object.assign(window, { sundrel: { resolveFile, readFile } });
  setMd(element, '![Rain](../out/rain.png)', null, '/station/docs');
  const shown = () => element.querySelector('img')?.getAttribute('src');
  const drawAnew = () => {
    version += 1;
    // The picture is written as `../out/rain.png` from `/station/docs`, so it must be known under
    // the resolved folder to match.
    followMdImages((folder) => folder === '/station/out');
  };
  await expect.poll(() => element.textContent).toContain('Rain');
  drawAnew();
  await expect.poll(shown).toBe('data:image/png,1');
  drawAnew();
  await expect.poll(shown).toBe('data:image/png,2');
});

test('a fault of the renderer leaves the plain text', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // Only the first call throws. Within `growMd` that is the template in `plainMd`, so the fault
  // falls inside its `try`.
  const draw = vi.spyOn(document, 'createElement').mockImplementationOnce(() => {
    throw new Error('broken');
  });
  setMd(element, '**bold**');
  expect([element.textContent, draw.mock.calls.length > 0, log.mock.calls.length]).toEqual([
    '**bold**',
    true,
    1,
  ]);
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { takePastedTables } from './pasted-table.ts';

const DISHES = 'Dish\tPrice\r\nSoup | bread\t5\r\nTea\t\r\n';

// A cell with a line break comes in quotes, with its own quotes doubled: the quotes go and the
// break becomes a space. "B" has no break and keeps its quotes. Undefined means that nothing is
// inserted.
test.each([
  ['a table', DISHES, '<table>', '\n| Dish | Price |\n| --- | --- |\n| Soup \\| bread | 5 |\n| Tea |  |\n\n'],
  [
    'a table with lines in a cell',
    'Who\tWhere\r\nAnn\t"3, ""Sea"" St\nTown"\r\n"B"\tC\r\n',
    '<table>',
    '\n| Who | Where |\n| --- | --- |\n| Ann | 3, "Sea" St Town |\n| "B" | C |\n\n',
  ],
  ['a text with a table in it', `Our menu\n${DISHES}`, '<p>Our menu</p><table>', undefined],
  ['lines of code', 'if (a)\tb\nelse\tc', '<pre>', undefined],
])('%s is pasted', (_what, plain, html, typed) => {
  const field = document.createElement('textarea');
  document.body.replaceChildren(field);
  field.value = 'Welcome';
  field.focus();
  // "Welcome" has 7 letters, so the caret stands at its end.
  field.setSelectionRange(7, 7);
  let shown: string | undefined;
  // Stands in for the browser's insertion: the markup is read back as text, so escaped characters
  // compare as what they show.
  document.execCommand = (_command, _isShown, markup = '') => {
    const box = document.createElement('div');
    box.innerHTML = markup;
    shown = box.textContent ?? '';
    return true;
  };
  takePastedTables(field);
  const clipboardData = { getData: (kind: string) => (kind === 'text/html' ? html : plain) };
  // A plain Event has no clipboard, so one is attached.
  const paste = Object.assign(new Event('paste', { cancelable: true }), { clipboardData });
  field.dispatchEvent(paste);
  // What it doesn't take, the browser pastes.
  expect([shown, paste.defaultPrevented]).toEqual([typed, typed !== undefined]);
});

// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import { offer } from '../state/calls/index.ts';
import { createDocSearch } from './doc-search-results.ts';

/**
 * `offer` is called once for the whole file, and its arrow reads `redraw` at each call, so a test
 * changes what a refresh does by assigning this variable.
 */
let redraw: () => void = () => undefined;
offer({ refreshProjectChats: () => redraw() });

test('only the latest query is drawn, and drawing it again asks nothing', async () => {
  // Each request leaves its answer here uncalled, so the test picks the order of the answers and
  // can count the requests.
  const pending: (() => void)[] = [];
  const searchDocs = (name: string) =>
    new Promise((resolve) =>
      pending.push(() => resolve({ ok: true, hits: [{ name, rel: 'p', snippet: '' }] })),
    );
  Object.assign(window, { sundrel: { searchDocs } });
  const box = document.createElement('div');
  const { fill } = createDocSearch();
  const drawn = [fill(box, 'ab', false), fill(box, 'abc', false)];
  expect(box.textContent).toBe(t('chat.searchDocsWait'));
  // Answered backwards: "abc" comes first and "ab" late, and the late one must not replace what is
  // drawn.
  for (const answer of pending.toReversed()) answer();
  await Promise.all([...drawn, fill(box, 'abc', true)]);
  // The text is the heading, the name "abc" and the folder "p". Two requests for three fills show
  // that the repeated "abc" came from what was kept.
  expect([box.textContent, pending.length]).toEqual([`${t('chat.searchDocs')}abcp`, 2]);
  // Nobody answers requests any more, so a fill that waited for one would hang here.
  await fill(box, 'a', false);
  expect(box.textContent).toBe(t('chat.searchEmpty'));
});

test('files of one name that hold the words are told apart by their folders', async () => {
  const files = ['cart/index.js', 'mail/index.js', 'src/desk.ts', 'src/desk.test.ts', 'dist/desk.js', 'a.js'];
  // The snippet is one blank, which stands behind each name in the expected text. With an empty
  // snippet, as in the test above, `rel` is shown there instead.
  const hits = files.map((file) => ({ name: file, rel: `shop/${file}`, snippet: ' ' }));
  Object.assign(window, { sundrel: { searchDocs: async () => ({ ok: true, hits }) } });
  const box = document.createElement('div');
  await createDocSearch().fill(box, 'rate', false);
  expect(box.textContent).toBe(`${t('chat.searchDocs')}${files.join(' ')} `);
});

test('a search that stopped early never says that nothing was found, and names a table that is too large', async () => {
  const box = document.createElement('div');
  for (const [left, note] of [
    [{}, t('chat.searchMore')],
    [{ tooLarge: ['all.csv'] }, t('chat.searchTooLarge', { files: 'all.csv' })],
  ] as const) {
    const searchDocs = async () => ({ ok: true, hits: [], more: true, ...left });
    Object.assign(window, { sundrel: { searchDocs } });
    // Each round makes its own search, so the second "zebra" can't be drawn from the first one's
    // answer.
    await createDocSearch().fill(box, 'zebra', false);
    expect(box.textContent).toBe(note);
  }
});

test('what a search could not reach is found once its disk is back, and what it did reach is not asked for again', async () => {
  // There are two answers, one cut short and one complete; a third request would get undefined.
  const answers = [
    { ok: true, hits: [], more: true },
    { ok: true, hits: [{ name: 'zebra.md', rel: 'p', snippet: '' }], more: false },
  ];
  Object.assign(window, { sundrel: { searchDocs: async () => answers.shift() } });
  const box = document.createElement('div');
  const { fill, searchRest } = createDocSearch();
  const draw = () => fill(box, 'zebra', false);
  redraw = draw;
  await draw();
  expect(box.textContent).toBe(t('chat.searchMore'));
  // The second round finds a search that is already complete and has nothing left to ask.
  for (const _event of ['back', 'and again']) await searchRest();
  await draw();
  expect(box.textContent).toBe(`${t('chat.searchDocs')}zebra.mdp`);
});

test('what was found early is shown while the search goes on, and the focus stays on its file', async () => {
  const [near, far] = ['near.md', 'far.md'].map((name) => ({ name, rel: `p/${name}`, snippet: '' }));
  // A promise runs its executor at once, so this placeholder is replaced before anything can call
  // it.
  let answerRest = (_answer: object): void => undefined;
  const rest = new Promise<object>((resolve) => {
    answerRest = resolve;
  });
  // The quick request is answered at once with one file and marked early; the patient one waits
  // until the test calls `answerRest`.
  const searchDocs = (_query: string, isPatient: boolean) =>
    isPatient ? rest : { ok: true, hits: [near], more: true, isEarly: true };
  Object.assign(window, { sundrel: { searchDocs } });
  const box = document.createElement('div');
  // An element outside the document can't take the focus, so the box has to be attached.
  document.body.append(box);
  const { fill } = createDocSearch();
  const draw = () => fill(box, 'md', false);
  let drawn = Promise.resolve();
  redraw = () => {
    drawn = draw();
  };
  await draw();
  expect(box.textContent).toContain('near.md');
  box.querySelector('button')?.focus();
  answerRest({ ok: true, hits: [near, far], more: false });
  await drawn;
  expect(box.textContent).toContain('far.md');
  // The button is looked up afresh, so this holds whether the redraw kept the old button or made a
  // new one and gave it the focus.
  expect(document.activeElement).toBe(box.querySelector('button'));
});

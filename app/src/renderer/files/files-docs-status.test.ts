// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { DocsStatusEntry } from '../../shared/channels/docs.ts';
import { t } from '../base/i18n.ts';
import { createDocsStatus } from './files-docs-status.ts';

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * The reason holds markup on purpose: the tests expect it back literally in `textContent`, which
 * fails as soon as a reason is parsed as HTML.
 */
const error = (path: string): DocsStatusEntry => ({ path, level: 'error', reason: '<b>broken</b>' });
const remark: DocsStatusEntry = { path: 'a.md', level: 'warn', reason: 'long' };
let show: (...entries: DocsStatusEntry[]) => void;

beforeEach(() => {
  const item = (path: string) =>
    `<div class="proj" data-path="${path}"><span class="proj-docs"></span></div>`;
  const tree = '<div id="folder-tree"><div class="tree-row" data-dpath="/p/a.md"></div></div>';
  document.body.innerHTML = `<div id="projects-tree">${item('/p')}${item('/other')}</div>${tree}`;
  // A new instance for each test, so that no remembered remarks or errors of the test before keep
  // a notice or a window away. The root ends in a slash to show that it still matches the project
  // `/p`.
  const { applyDocsStatus } = createDocsStatus();
  show = (...entries) => applyDocsStatus({ ok: entries.length === 0, root: '/p/', entries });
});

test('a path shows its worst finding, the checked project counts all, and a folder without a board shows nothing', () => {
  const marks = () => [...all('.proj-docs').map((badge) => badge.textContent), all('.tree-row')[0]?.title];
  // `a.md` has a remark first and then an error, and the error wins the row. The error at `.`
  // belongs to no row, yet it counts in the badge: 3.
  show(remark, error('a.md'), error('.'));
  expect(marks()).toEqual([t('docs.projBadge', { n: 3 }), '', '<b>broken</b>']);
  expect(all('.docs-alert-item').map((item) => item.textContent)).toEqual([
    'a.md<b>broken</b>',
    '.<b>broken</b>',
  ]);
  // One `plan-missing` entry drops the other findings too, and the window that the call before has
  // opened closes.
  show(error('a.md'), { ...error('plan.md'), code: 'plan-missing' });
  expect([...marks(), all('.docs-alert')]).toEqual(['', '', '', []]);
});

test('what the person closed comes back only when the findings are others, or were gone', () => {
  const listed = (...entries: DocsStatusEntry[]) => {
    show(...entries);
    const counts = [all('.docs-alert-item').length, all('.toast').length];
    for (const cross of all('.win-dot-close, .t-x')) cross.click();
    return counts;
  };
  expect(listed(error('a'), remark)).toEqual([1, 1]);
  expect(listed(error('a'), remark)).toEqual([0, 0]);
  expect(listed(error('a'), error('b'), remark)).toEqual([2, 0]);
  // An empty answer makes both signatures `[]`, so the same remark is news again afterwards: 1
  // toast, where the line before gave 0.
  listed();
  expect(listed(error('a'), error('b'), remark)).toEqual([2, 1]);
});

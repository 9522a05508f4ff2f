/*
 * Calls `noteCells` twice on one map, first with single-row and many-row changes mixed, then with
 * single-row ones alone, and compares what is kept for the person.
 */
import { expect, onTestFinished, test } from 'vitest';
import { setUiLang } from '../../core/i18n.ts';
import { noteCells } from './below-answer.ts';

test('of a table the person reads what is other in several rows, in their own language', () => {
  setUiLang('ru');
  onTestFinished(() => void setUiLang('en'));
  const cells = new Map<string, string>();
  const ordered = ['Phone: 0911 → 0912 (Ott)', 'Nr: 7 → 8 (1)', 'at 5:30 → at 6'];
  const others = [
    'Pay: 56 → 57 (Ott, +1)',
    'Shop: 02 → 2 (34)',
    'Name: Zoë → Zoe, Siân → Sian',
    'Town: Köln → Koln, +8',
    'Mail: gone (3)',
    'Old: gone',
    'Now!rows: 12 → 8',
    'rows: others (9)',
  ];
  noteCells({ cells }, { path: 'pay.csv', cells: [...ordered, ...others] });
  expect(cells.get('pay.csv')?.split(' · ')).toEqual([
    ...others.slice(0, 4),
    'Mail: больше нет (3)',
    'Old: больше нет',
    'Now!строк: 12 → 8',
    'строк: другие (9)',
  ]);
  // Here `IN_ROWS` lets none through, so the entry of the first call is deleted instead of staying
  // stale.
  noteCells({ cells }, { path: 'pay.csv', cells: ordered });
  expect(cells.size).toBe(0);
});

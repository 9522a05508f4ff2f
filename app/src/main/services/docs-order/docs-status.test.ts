/*
 * Builds small project trees on disk and checks what the document checks report for them. A base
 * tree, IN_ORDER, has no finding; the table test overlays one change on it and expects exactly one
 * finding, so a rule that stays silent and a rule that fires too widely both fail. The remaining
 * tests cover a project without a board, the moving of green rows, the parsing of task numbers,
 * and the channel. A new rule usually needs a row in the table and, where it demands something of
 * each project, an addition to IN_ORDER.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../evidence/project/testing/project-folder.ts';
import { detailPlanFiles } from './detail-plan-files.ts';
import { BUILD_STANDARD_REL, ROOT_MD_WHITELIST } from './docs-law.ts';
import { computeStatus, RULES, register, runChecks } from './docs-status.ts';
import { PLAN_REL, PLAN_ROW_MAX } from './plan-board.ts';
import { planTaskRows, TASK_ID_CORE } from './task-id-format.ts';

const DETAIL = '02_ПЛАН/ДЕТАЛЬНЫЙ_ПЛАН';
const INDEX = '06_АРХИВ/00_ИНДЕКС.md';
/**
 * The details carry weight. ОКН-2 is urgent, so it needs a section in the detailed plan, and its 🔴
 * is allowed under 🟡. Items 1 and 2 stand on both sides of a "###" heading, which must not end the
 * section, or the numbering case would go unnoticed.
 */
const BOARD = `# План
## 🟢 Сделано
- 🟢 **ЯД-1** ядро
## 🔵 На проверке
## 🟡 Доделать
- 🔴 1. **ОКН-2** окно
### Мелочи
- 🟡 2. **UI-FIX** кнопки
## ⚪ Не начато
`;
/**
 * Some entries are there to be ignored: "# Стандарт" stands in the archive and under src too, and
 * neither may count as a second document with that title. The .github and node_modules folders
 * must pass without a place in the folder map.
 */
const IN_ORDER = {
  ...Object.fromEntries(ROOT_MD_WHITELIST.map((name) => [name, `См. ${BUILD_STANDARD_REL}`])),
  [BUILD_STANDARD_REL]: '# Стандарт\n',
  [PLAN_REL]: BOARD,
  [`${DETAIL}/00_КАРТА.md`]: '# Карта\n[окно](ОКН-2.md)\n',
  [`${DETAIL}/ОКН-2.md`]: '## ОКН-2 — окно\n',
  [INDEX]: '- 📦 `ЖУРНАЛ_*.md` — журналы, кроме `прочих`\n- 🗑 `давно/удалено/`\n  - 📦 `вложенное`\n',
  '06_АРХИВ/ЖУРНАЛ_1.md': '# Стандарт\n',
  '06_АРХИВ/.скрытое': '',
  'src/deep/README.md': '# Стандарт\n',
  '.github/a.yml': '',
  'node_modules/a/index.js': '',
};
/**
 * `replace` with a string changes the first occurrence only, and returns the board unchanged when
 * `from` is absent, so these strings have to follow BOARD.
 */
const board = (from: string, to: string) => ({ [PLAN_REL]: BOARD.replace(from, to) });
const treeWith = (change: Record<string, string>) => projectFolder({ ...IN_ORDER, ...change });

test('a tree kept in order has no finding', () => {
  const root = treeWith({});
  expect(computeStatus({ root })).toEqual({ ok: true, root, entries: [] });
});

// Each row holds a rule's id, the path expected in the finding, and the change to the tree. A
// change must break that rule alone: the detail-file-mismatch row empties ОКН-2.md but puts the
// section into ЯРУС_2.md, or the urgent ОКН-2 would be undescribed as well.
test.each([
  ['plan-sections', PLAN_REL, board('## 🔵 На проверке\n', '')],
  ['plan-green-misplaced', PLAN_REL, board('кнопки', 'кнопки 🟢')],
  ['plan-numbering', PLAN_REL, board('2. **', '3. **')],
  ['plan-code-dup', PLAN_REL, board('UI-FIX', 'ЯД-1')],
  ['plan-status-section', PLAN_REL, board('- 🟡 2', '- ⚪ 2')],
  ['plan-unverified-done', PLAN_REL, board('ядро', 'ядро, Ждет живой приёмки')],
  ['plan-item-too-long', PLAN_REL, board('ядро', '🙂'.repeat(PLAN_ROW_MAX))],
  ['urgent-undescribed', PLAN_REL, board('кнопки', 'кнопки 🔴 срочно')],
  ['detail-link', `${DETAIL}/ЯРУС_2.md`, { [`${DETAIL}/ЯРУС_2.md`]: '### НЕТ-9' }],
  ['detail-dup', `${DETAIL}/ЯРУС_2.md`, { [`${DETAIL}/ЯРУС_2.md`]: '### ОКН-2' }],
  [
    'detail-file-mismatch',
    `${DETAIL}/ОКН-2.md`,
    { [`${DETAIL}/ОКН-2.md`]: '', [`${DETAIL}/ЯРУС_2.md`]: '## ОКН-2' },
  ],
  ['detail-map-link', `${DETAIL}/ОКН-2.md`, { [`${DETAIL}/00_КАРТА.md`]: '[окно](./ОКН-2.md)' }],
  ['detail-folder-name', '.', { [`${DETAIL}/00_ПЛАН.md`]: '' }],
  ['archive-index', INDEX, { '06_АРХИВ/вложенное/a': '' }],
  ['archive-index', INDEX, { [INDEX]: '- 📦 `*` и `нет*`' }],
  ['archive-single', '06_АРХИВ', { '.old-Archive/a': '' }],
  ['root-md', '.', { 'README.md': '' }],
  ['root-standard-link', '.', { 'AGENTS.md': '' }],
  ['dir-map', '.', { 'notes/a.md': '' }],
  ['dir-map', '.', { [`${DETAIL}/.новое/a.md`]: '' }],
  ['doc-placement', '.', { '05_ОБСУЖДЕНИЯ_И_РЕШЕНИЯ/ЯД-1.md': '' }],
  ['doc-duplicates', '.', { '07_ЗАМЕРЫ/a.md': 'текст\n#  СТАНДАРТ \r\n' }],
])('a planted fault is found alone: %s', (id, path, change) => {
  const reason = expect.stringContaining(RULES.find((rule) => rule.id === id)?.signature ?? id);
  // Compares the whole list, so a second finding fails the case too.
  expect(computeStatus({ root: treeWith(change) }).entries).toEqual([{ path, level: 'error', reason }]);
});

test('without a board, or without any section of the detailed plan, the rest is still checked', () => {
  expect(computeStatus({ root: projectFolder({}) }).entries).toMatchObject([
    { code: 'plan-missing' },
    { reason: 'Нет папки архива 06_АРХИВ/.' },
  ]);
  // With its only section gone, the plan gets one finding for the folder instead of one for the
  // urgent item. The task-file check still runs and adds the second message.
  expect(runChecks({ root: treeWith({ [`${DETAIL}/ОКН-2.md`]: '' }) }).messages).toEqual([
    expect.stringContaining('ни одним файлом'),
    expect.stringContaining('своего номера'),
  ]);
  expect(() => detailPlanFiles('')).toThrow('нужен корень проекта');
});

test('only the fix moves a green row into the done section', () => {
  const row = '- 🟢 2. **UI-FIX** кнопки';
  const root = treeWith(board('- 🟡 2', '- 🟢 2'));
  // The green mark breaks two rules at once: green outside the done section, and a row mark that
  // differs from the section's 🟡.
  expect(computeStatus({ root }).entries).toHaveLength(2);
  expect(runChecks({ root, fix: true })).toEqual({
    ok: true,
    messages: [],
    fixes: [`перенёс в «Сделано»: ${row}`],
  });
  // The row lands after the last done line and before the next heading. It keeps its "2.", which
  // is accepted because numbering is checked in the open sections only.
  expect(readFileSync(join(root, PLAN_REL), 'utf8')).toContain(`ядро\n${row}\n## 🔵`);
});

test('a number is never cut out of a longer code, and a row takes the status of its section', () => {
  // The expression is not anchored, so the longer codes in `others` show that it refuses ОКН-1234
  // outright instead of finding ОКН-123 inside it.
  const numbers = ['ОКН-123', 'ОКН-1а', 'B1X-2', 'В12-3'];
  const others = ['ОКН-1234', 'B12-3', 'окн-1', 'AB-1X', 'ABCDE-1'];
  expect([...numbers, ...others].filter((text) => TASK_ID_CORE.test(text))).toEqual(numbers);
  // Only AB-2 survives: AB-1 stands before any section, AB-3 is not bold, and AB-4 is under a
  // heading without a status. The heading with both ⚪ and 🟢 counts as 🟢.
  expect(planTaskRows('- **AB-1**\n## ⚪ и 🟢\n* 🔴 **AB-2**\n- AB-3\n## Прочее\n- **AB-4**')).toMatchObject([
    { id: 'AB-2', status: '🟢', rowMarker: '🔴', urgent: true, lineNumber: 3 },
  ]);
});

test('the channel answers only the own page, and this repository keeps no board', () => {
  // The stub registry keeps the handler that `register` installs. The event is a plain boolean
  // that says whether the sender is the own page.
  let ask: (own: boolean) => unknown = () => null;
  register<boolean>({ handle: (_, answer) => (ask = answer), on() {}, validateSender: (own) => own });
  expect(ask(false)).toEqual({ ok: false, entries: [] });
  expect(ask(true)).toHaveProperty('entries.0.code', 'plan-missing');
});

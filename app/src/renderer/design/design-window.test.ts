// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../base/i18n.ts';
import { openDesignSheet } from './design-window.ts';

/**
 * Mock factories run before the imports below them, so what they share with the tests has to be
 * hoisted as well. The stage is one object for the whole file, and each test changes its fields.
 */
const { stage, flashStatus } = vi.hoisted(() => ({
  stage: {} as Record<string, unknown>,
  flashStatus: vi.fn(),
}));
vi.mock('../plan/plan-stage.ts', () => ({ planStageOf: () => stage }));
vi.mock('../plan/plan-window.ts', () => ({ openPlanWindow: () => stage._sheet }));
vi.mock('../send/perform-send.ts', () => ({ performSend: vi.fn() }));
// Only flashStatus is replaced. flashUnsaved stays the real one, so its warning can be looked up
// in the document.
vi.mock('../base/toast.ts', async (actual) => ({ ...(await actual<object>()), flashStatus }));

const withGap = (gap: number) =>
  JSON.stringify({ spacing: { tokens: [{ name: 'gap', value: `${gap}px` }] } });
const shownGap = () => document.querySelector<HTMLInputElement>('.ds-stepper input')?.value;
const widen = () => document.querySelector<HTMLElement>('.ds-stepper button:last-child')?.click();
/**
 * The async form also lets promises settle between timers, which the chain of read, write and
 * redraw needs.
 */
const pass = vi.advanceTimersByTimeAsync;

let disk: { content: string; mtimeMs: number };
let written: string[];
let tell: (change: object) => void;
let writeMs: number;
let isFull: boolean;

beforeEach(async () => {
  vi.useFakeTimers();
  flashStatus.mockClear();
  [disk, written, writeMs, isFull] = [{ content: withGap(8), mtimeMs: 1 }, [], 0, false];
  vi.stubGlobal('sundrel', {
    readFile: async () => ({ ok: true, kind: 'text', name: 'a.design.json', ...disk }),
    // This disk keeps the rule that the window relies on: a write must name the current time, and
    // each success moves that time on by one. The delay comes before the checks, so a slow write
    // meets the disk as it is at its end.
    async writeFile(_path: string, content: string, expected: number) {
      if (writeMs) await new Promise((over) => setTimeout(over, writeMs));
      if (isFull) return { ok: false, error: 'The disk is full' };
      if (expected !== disk.mtimeMs) return { ok: false, conflict: true };
      disk = { content, mtimeMs: disk.mtimeMs + 1 };
      written.push(JSON.parse(content).spacing.tokens[0].value);
      return { ok: true, mtimeMs: disk.mtimeMs };
    },
    onFsChanged(listener: typeof tell) {
      tell = listener;
      return () => {};
    },
  });
  const sheet = document.createElement('div');
  document.body.replaceChildren(sheet);
  Object.assign(stage, { _sheet: sheet, _life: new AbortController(), _owner: null });
  await openDesignSheet(document.body, '/p/a.design.json');
});
afterEach(() => void vi.useRealTimers());

test('a burst of edits is one write, a slow write is waited for, and closing loses nothing', async () => {
  writeMs = 2000;
  // The clicks at 0 and 300 ms become one write of 10px that starts at 800 and ends at 2800. The
  // click at 900 is due at 1400, waits for that write, and lands as 11px at 4800. The last click
  // is still waiting when the window closes, so it is written at once.
  for (const pause of [300, 600, 5000]) {
    widen();
    await pass(pause);
  }
  widen();
  (stage._life as AbortController).abort();
  await pass(2000);
  expect([written, flashStatus.mock.calls]).toEqual([['10px', '11px', '12px'], []]);
});

test("the agent's version wins over an edit that is not yet saved, and the person is told", async () => {
  widen();
  disk = { content: withGap(20), mtimeMs: 5 };
  tell({ dirs: ['/p'] });
  await pass(100);
  expect(shownGap()).toBe('9px');
  // The rest period is over now. The write names time 1 while the disk is at 5, so it conflicts.
  // Both sides changed the gap, the disk's 20px wins, and nothing is left to write.
  await pass(400);
  expect([shownGap(), written, flashStatus.mock.calls[0]?.[0]]).toEqual(['20px', [], t('ds.changedOutside')]);
});

test('an edit that is not yet saved stays beside what the agent has changed elsewhere', async () => {
  widen();
  const { spacing } = JSON.parse(withGap(8));
  disk = { content: JSON.stringify({ title: 'Theirs', spacing }), mtimeMs: 5 };
  // Here the sides differ in separate fields, so the joined text is written a second time, now
  // naming time 5.
  await pass(500);
  expect([shownGap(), written, JSON.parse(disk.content).title]).toEqual(['9px', ['9px'], 'Theirs']);
});

test('why an edit is not saved can be read until the next one is', async () => {
  const warning = () => document.querySelector('.toast-warn .toast-text')?.textContent;
  isFull = true;
  widen();
  // A long wait shows that the warning does not fade by itself. The failed edit stays in the
  // sheet, so the next click goes from 9px to 10px.
  await pass(10_000);
  expect(warning()).toBe(`${t('ds.saveFail')}. The disk is full`);
  isFull = false;
  widen();
  await pass(1000);
  expect([written, warning()]).toEqual([['10px'], undefined]);
});

test('it follows its own folder, and only while it owns the window', async () => {
  const change = async (gap: number, event: object) => {
    disk = { content: withGap(gap), mtimeMs: gap };
    tell(event);
    // No time has to pass, because following the disk has no rest period.
    await pass(0);
    return shownGap();
  };
  expect([await change(20, { dirs: ['/q'] }), await change(21, { all: true, root: '/p' })]).toEqual([
    '8px',
    '21px',
  ]);
  // Another owner makes the sheet leave the disk's news alone, so 21px stays.
  stage._owner = {};
  expect(await change(22, { dirs: ['/p'] })).toBe('21px');
});

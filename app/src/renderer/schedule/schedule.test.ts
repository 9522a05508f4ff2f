// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { setCurrentLang } from '../../shared/ui-lang.ts';
import { openPage, queued } from '../send/fixture.ts';
import { type ScheduleEntry, scheduleDue, scheduleLoad, scheduleSave, scheduleStamp } from './entries.ts';
import { awaitEnd, noteCard, noteCardClosed, tellEnd } from './phone-notices.ts';
import { scheduleRun } from './run-task.ts';
import { createScheduler, showUnreadReminders } from './schedule.ts';
import { buildScheduleSection } from './schedule-settings.ts';

/**
 * Due each day from 09:00 on, since an empty `days` excludes none.
 */
const TASK: ScheduleEntry = {
  id: 'a',
  kind: 'task',
  text: 'Check',
  time: '09:00',
  days: [],
  agent: 'claude',
  project: '',
  on: true,
  alarm: false,
  phone: false,
};
/** A Tuesday. */
const at = (hours: number, day = 8) => new Date(2030, 0, day, hours);
const schedulePhone = vi.fn(async (_picture: unknown) => ({ ok: true }));

// The clock stands at 10:00 on Tuesday, 8 January 2030, an hour past the time of `TASK`, so an
// unstamped `TASK` is due at the first check.
beforeEach(() => {
  vi.useFakeTimers({ now: at(10) });
  localStorage.clear();
  setCurrentLang('en');
  document.body.replaceChildren();
  Object.assign(window, { sundrel: { schedulePhone } });
});
// Also undoes the spy on `Date.prototype`, which would otherwise shift the zone for later tests.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Tuesday is day 2, so `[1, 3, 5]` leaves it out, and `9:00` without its leading zero is no valid
// time. The last three rows are about the stamp: set at 10:00, it gives up today's 09:00 but not
// tomorrow's; set at 08:00, it lifts a `lastDay` of the same day, so the run at 09:00 still comes.
test.each<[Partial<ScheduleEntry>, Date, boolean]>([
  [{}, at(8), false],
  [{}, at(9), true],
  [{ lastDay: '2030-01-06' }, at(14), true],
  [{ lastDay: '2030-01-08' }, at(14), false],
  [{ days: [1, 3, 5] }, at(9), false],
  [{ days: [2] }, at(9), true],
  [{ time: '9:00' }, at(14), false],
  [{ on: false }, at(14), false],
  [scheduleStamp({ ...TASK }, at(10)), at(14), false],
  [scheduleStamp({ ...TASK }, at(10)), at(9, 9), true],
  [scheduleStamp({ ...TASK, lastDay: '2030-01-08' }, at(8)), at(9), true],
])('%j at %s is due: %s', (fields, now, isDue) => {
  expect(scheduleDue({ ...TASK, ...fields }, now)).toBe(isDue);
});

// Broken JSON, an object in place of a list, and a list whose items are no entries.
test.each(['{broken', '{"id":"a"}', '[null,7,{"id":7}]'])('a stored list %s is an empty one', (stored) => {
  localStorage.setItem('vnt.schedule', stored);
  expect(scheduleLoad()).toEqual([]);
});

const toasts = () => [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent);
/** What the phone is told. */
const said = () =>
  JSON.parse(localStorage.getItem('vnt.schedule.say') ?? '[]').map(({ text }: ScheduleEntry) => text);

// Emptying the body takes the toast away but not the `isUnread` mark in the store, and from that
// mark the reminder is shown again. The click on the toast's button clears it, so the second call
// finds nothing to show.
test('a reminder stands until somebody comes and closes it, also after a restart', async () => {
  scheduleSave([{ ...TASK, kind: 'remind', text: 'Water' }]);
  await createScheduler(async () => 'sent').scheduleTick();
  vi.advanceTimersByTime(3 * 3_600_000);
  // The workspace ends in the meantime.
  document.body.replaceChildren();
  showUnreadReminders();
  expect(toasts()).toEqual([expect.stringContaining('Reminder: Water')]);
  document.querySelector<HTMLElement>('.toast button')?.click();
  showUnreadReminders();
  expect(toasts()).toEqual([]);
});

test("a refused send is the day's run and says so", async () => {
  scheduleSave([TASK]);
  const run = vi.fn(async () => 'refused' as const);
  const { scheduleTick } = createScheduler(run);
  // The first check writes `lastDay` for the refused send too, so the second finds nothing due.
  for (const _check of [1, 2]) await scheduleTick();
  expect([run.mock.calls.length, toasts()]).toEqual([1, [expect.stringContaining('was not sent')]]);
});

test('a task without its project or a window stays due, and says why once a day', async () => {
  scheduleSave([
    { ...TASK, phone: true, project: '/home/me/site' },
    { ...TASK, id: 'b', phone: true },
  ]);
  // Until 11:00 the first task lacks its project and the second its window; from then on both are
  // sent.
  const run = vi.fn(async ({ id }: ScheduleEntry) =>
    at(11) > new Date() ? (id === 'a' ? 'noProject' : 'noWindow') : 'sent',
  );
  const { scheduleTick } = createScheduler(run);
  const check = async (minutes: number) => {
    vi.setSystemTime(at(10).getTime() + minutes * 60_000);
    await scheduleTick();
    return said();
  };
  // The project is not in the list, so its name comes from the end of its path.
  const away = expect.stringMatching(/“site” is removed.*\n.*still starts by itself/);
  expect(await check(0)).toEqual([away]);
  expect(await check(9)).toEqual([away]);
  // A missing project is told at the first check. A missing window is told after ten minutes of
  // waiting: silent at minute 9, told at minute 10, and not repeated at minute 30.
  const both = [away, expect.stringMatching(/can't run now.*\n.*still starts by itself/)];
  // Four checks with two tasks make 8 calls, since an obstacle leaves a task due. Minute 60 adds
  // the two sends, which makes 10, and minute 61 adds none.
  expect([await check(10), await check(30), run.mock.calls.length]).toEqual([both, both, 8]);
  await check(60);
  await check(61);
  expect([run.mock.calls.length, scheduleLoad().map(({ lastDay }) => lastDay)]).toEqual([
    10,
    ['2030-01-08', '2030-01-08'],
  ]);
});

test("the phone hears why a task failed, and one that left its agent's question open is not called done", () => {
  scheduleSave([{ ...TASK, phone: true }]);
  const [task] = scheduleLoad() as [ScheduleEntry];
  // Each round waits for an end, closes a card in between and then reports success. The expired
  // card alone changes the message.
  for (const reason of ['turn-end', 'remote-expired', 'remote-answered'] as const) {
    awaitEnd(task, 'claude-2', 'm1');
    noteCardClosed({ permId: 'p1', instanceId: 'claude-2', reason });
    tellEnd(task, true, 'claude-2');
  }
  // An end that failed carries its reason into the second line.
  tellEnd(task, false, 'claude-2', 'The login has expired.');
  const done = 'Scheduled task done: Check\nThe answer is in its chat.';
  const failed = 'Scheduled task failed: Check\nThe login has expired.';
  expect(said()).toEqual([done, expect.stringContaining('nobody answered'), done, failed]);
});

test('the phone hears once of a task that waited when somebody pressed Stop', async () => {
  const page = openPage();
  page.first.insertAdjacentHTML('beforebegin', '<button class="agent-toggle" data-agent="claude"></button>');
  Object.assign(window.sundrel, { schedulePhone });
  const task = { ...TASK, phone: true, chatId: 'c1' };
  scheduleSave([task]);
  expect(await scheduleRun(task)).toBe('sent');
  // The id under which the task was submitted ties the canceled state to it. The run has already
  // answered `sent`, so the phone learns of the stop through this event.
  const crid = page.bridge.submitted[0]?.crid ?? '';
  page.event({ kind: 'state', rec: queued({ crid, state: 'canceled', reason: 'stopped' }) });
  expect(said()).toEqual(['Scheduled task failed: Check']);
});

test('the phone hears that a model by key waits for the person, unless they answer at once', () => {
  scheduleSave([{ ...TASK, agent: 'deepseek', phone: true }]);
  const [task] = scheduleLoad() as [ScheduleEntry];
  awaitEnd(task, 'deepseek-1', 'm1');
  // Announces the card first and then puts its element into the page, where a test can remove it
  // again as an answer would.
  const ask = (permId: string, instanceId = 'deepseek-1') => {
    noteCard({ permId, instanceId } as PermissionCard);
    const card = document.body.appendChild(document.createElement('div'));
    card.dataset.permId = permId;
    return card;
  };
  // The first card is gone before the ten seconds pass, the second belongs to another instance,
  // and the third stands long enough to be told. The fourth comes after the end of the task, when
  // nobody waits for it any more. That leaves one question and one end.
  ask('p1').remove();
  ask('p2', 'deepseek-2');
  ask('p3');
  vi.advanceTimersByTime(10_000);
  tellEnd(task, true, 'deepseek-1');
  ask('p4');
  vi.advanceTimersByTime(10_000);
  const done = expect.stringContaining('Scheduled task done: Check');
  expect(said()).toEqual(['Scheduled task waits for your decision: Check', done]);
});

test('what a night without the computer took is named once, at the desk and on the phone', async () => {
  const late = { ...TASK, time: '23:30' };
  scheduleSave([
    scheduleStamp({ ...late, phone: true }, at(10)),
    scheduleStamp({ ...late, id: 'b', kind: 'remind', text: 'Water', days: [2] }, at(10)),
    // These run today, were run by hand, were switched off, and have another day.
    scheduleStamp({ ...TASK, id: 'c' }, at(8)),
    { ...late, id: 'd', lastDay: '2030-01-08' },
    { ...scheduleStamp({ ...late, id: 'e' }, at(10)), on: false },
    scheduleStamp({ ...late, id: 'f', days: [3] }, at(10)),
  ]);
  const run = vi.fn(async (_entry: ScheduleEntry) => 'sent' as const);
  const { scheduleTick } = createScheduler(run);
  await scheduleTick();
  // At 10:00 the task with the id `c` alone is due: it was stamped at 08:00 for 09:00. The others
  // are for 23:30.
  expect([toasts(), said()]).toEqual([[expect.stringContaining('started')], []]);
  // A whole day passes without a check, so 23:30 on Tuesday went by unseen. The second check adds
  // nothing, because the first has stored `toldDay`.
  vi.setSystemTime(at(10, 9));
  for (const _check of [1, 2]) await scheduleTick();
  const missed = (text: string) => expect.stringMatching(`^Missed \\(Tue, 11:30.*: ${text}`);
  expect(toasts().filter((text) => text?.startsWith('Missed'))).toEqual([missed('Check'), missed('Water')]);
  // The reminder has `phone` off, so its missed run is told at the desk only.
  expect(said()).toEqual([missed('Check')]);
});

test("a task sent around midnight leaves the next day's run alone", async () => {
  vi.setSystemTime(new Date(2030, 0, 8, 23, 59, 50));
  scheduleSave([{ ...TASK, time: '23:59' }]);
  // The send ends on the 9th but was due on the 8th. If the end counted, the 9th would be marked
  // as run and the last line would find nothing due.
  await createScheduler(async () => {
    vi.setSystemTime(at(0, 9));
    return 'sent';
  }).scheduleTick();
  expect(scheduleDue(scheduleLoad()[0] as ScheduleEntry, new Date(2030, 0, 9, 23, 59))).toBe(true);
});

test('what the person does while a task is being sent holds, and nothing runs twice', async () => {
  scheduleSave([TASK, { ...TASK, id: 'b' }]);
  // While the first task is being sent, the person deletes it and switches the second off.
  const run = vi.fn(async () => {
    await Promise.resolve();
    scheduleSave([{ ...TASK, id: 'b', on: false }]);
    return 'sent' as const;
  });
  const { scheduleTick, scheduleFire } = createScheduler(run);
  // The second check ends at once because one is under way, and the run by hand stops at the id in
  // `firing`. Task `b` is read again at its turn and found off. That leaves one call, and
  // recording the run does not bring the deleted entry back.
  await Promise.all([scheduleTick(), scheduleTick(), scheduleFire('a')]);
  expect([run.mock.calls.length, scheduleLoad()]).toEqual([1, [{ ...TASK, id: 'b', on: false }]]);
});

// At 10:00 the run of 18:00 is still ahead, so the first press uses it up and says so. At the
// second press today's run is already recorded, and the start is all that is told.
test("whoever runs a task before its time hears that this was today's run, and how to have both", async () => {
  scheduleSave([{ ...TASK, time: '18:00' }]);
  const { scheduleFire } = createScheduler(async () => 'sent');
  await scheduleFire('a');
  expect(toasts()).toContainEqual(expect.stringMatching(/^This counts for today: at .*6:00/));
  document.body.replaceChildren();
  await scheduleFire('a');
  expect(toasts()).toEqual(['Scheduled task started: Check']);
});

// The stored project is no longer offered, so the select falls back to no project. Saving sees
// that as a change and drops the chat. 09:00 has passed without a run today, hence the message.
test('a task that is moved to another project begins a chat there', () => {
  scheduleSave([{ ...TASK, agent: '', project: '/gone', chatId: 'c1' }]);
  const page = document.body.appendChild(buildScheduleSection(createScheduler(async () => 'noWindow')));
  // The first button of a row runs the entry, the second opens its form.
  page.querySelectorAll<HTMLElement>('.sched-list button')[1]?.click();
  page.querySelector<HTMLElement>('.primary')?.click();
  expect(scheduleLoad()[0]).toMatchObject({ agent: '', project: '' });
  expect(scheduleLoad()[0]).not.toHaveProperty('chatId');
  expect(toasts()).toEqual([expect.stringMatching(/^For today .*9:00/)]);
});

// The time stays the same, so the `lastDay` of today is kept for the check and no message comes.
// The changed text clears `isUnread`, and nothing is left to show after a restart.
test('who gives new words to a reminder of this morning hears neither that it is too late nor, after a restart, these words', () => {
  scheduleSave([{ ...TASK, kind: 'remind', text: 'Water', lastDay: '2030-01-08', isUnread: true }]);
  const page = document.body.appendChild(buildScheduleSection(createScheduler(async () => 'noWindow')));
  page.querySelectorAll<HTMLElement>('.sched-list button')[1]?.click();
  Object.assign(page.querySelector('textarea') ?? {}, { value: 'Call Anna' });
  page.querySelector<HTMLElement>('.primary')?.click();
  showUnreadReminders();
  expect([scheduleLoad()[0]?.text, toasts()]).toEqual(['Call Anna', []]);
});

test('the bot gets the reminders that are on, and again when the zone has changed', async () => {
  scheduleSave([
    TASK,
    { ...TASK, id: 'b', kind: 'remind', time: '23:00' },
    { ...TASK, id: 'c', kind: 'remind', on: false },
  ]);
  const { scheduleTick } = createScheduler(async () => 'noWindow');
  // Set after the scheduler was created, which remembers the zone of that moment; the check then
  // finds another one and syncs. The sign turns round: -345 becomes 345.
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-345);
  await scheduleTick();
  expect(schedulePhone.mock.lastCall).toMatchObject([{ tzOffsetMin: 345, list: [{ id: 'b' }], say: [] }]);
});

// The failed answer goes to the sync that saving starts, and clearing the mock drops that call
// from the count. The first check sends the list again and succeeds, so the second has no reason
// to.
test('a reminder that a full disk kept from the bot gets there at a later check', async () => {
  schedulePhone.mockResolvedValueOnce({ ok: false });
  scheduleSave([{ ...TASK, kind: 'remind', time: '23:00' }]);
  schedulePhone.mockClear();
  const { scheduleTick } = createScheduler(async () => 'noWindow');
  await vi.advanceTimersByTimeAsync(0);
  for (const _check of [1, 2]) {
    await scheduleTick();
    await vi.advanceTimersByTimeAsync(0);
  }
  expect(schedulePhone.mock.calls).toMatchObject([[{ list: [{ id: 'a' }] }]]);
});

test('the form refuses an empty text, a new agent gets a new chat, and deleting takes two presses', () => {
  scheduleSave([{ ...TASK, agent: 'gone', chatId: 'c1', phone: true }]);
  const page = document.body.appendChild(buildScheduleSection(createScheduler(async () => 'noWindow')));
  // Looks the elements up at each press, because a redraw replaces the rows and their buttons.
  const press = (selector: string, place = 0) => page.querySelectorAll<HTMLElement>(selector)[place]?.click();
  press('.sched-list button', 1);
  const text = page.querySelector('textarea') as HTMLTextAreaElement;
  text.value = ' ';
  press('.primary');
  expect([scheduleLoad()[0]?.text, document.activeElement]).toEqual(['Check', text]);
  text.value = ' Water ';
  // The reminder, then Sunday and Monday.
  for (const place of [1, 8, 2]) press('.pick button', place);
  press('.primary');
  // The days are sorted by number although Sunday was pressed first. `phone` is off because the
  // entry is now a reminder, and `lastDay` is today because 09:00 has passed.
  expect(scheduleLoad()).toEqual([
    { ...TASK, kind: 'remind', text: 'Water', agent: '', days: [0, 1], lastDay: '2030-01-08' },
  ]);
  press('.danger');
  expect(scheduleLoad()).toHaveLength(1);
  press('.danger');
  expect(scheduleLoad()).toEqual([]);
});

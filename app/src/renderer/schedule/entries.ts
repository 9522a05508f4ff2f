// The scheduled tasks and reminders as they are stored, and the rule by which one comes due.
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import { readStoredList, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';

export interface ScheduleEntry {
  readonly id: string;
  kind: 'task' | 'remind';
  text: string;
  /** Local, as "09:00". */
  time: string;
  /** 0 is Sunday; none means every day. */
  days: number[];
  agent: string;
  /** The folder of the project in which the task's chat is born. */
  project: string;
  on: boolean;
  /** The phone repeats the reminder until it is answered. */
  alarm: boolean;
  /** The phone is told when the task's turn has ended. */
  phone: boolean;
  /** Every later run continues this chat. */
  chatId?: string | undefined;
  /** The day on which it fired last, or counts as done. */
  lastDay?: string | undefined;
  /** The last day of which the person knows that it didn't run, or on which it could not have run yet. */
  toldDay?: string | undefined;
  lastRun?: number;
  /** A reminder that was shown and not closed yet. */
  isUnread?: boolean | undefined;
  /** The message whose end the phone awaits. */
  awaits?: { readonly requestId: string; readonly since: number } | undefined;
}

const SCHEDULE_KEY = 'vnt.schedule';
const SCHEDULE_SAY_KEY = 'vnt.schedule.say';
const SCHEDULE_SAY_KEEP = 20;

export const freshId = (): string =>
  Date.now().toString(36) + Math.random().toString(36).slice(2, 6).padEnd(4, '0');

const storedRows = (key: string) =>
  readStoredList(key)
    .map(recordOf)
    .filter(({ id }) => typeof id === 'string');

export const scheduleLoad = (): ScheduleEntry[] =>
  storedRows(SCHEDULE_KEY).map((row) => ({
    ...row,
    id: textOf(row.id),
    kind: row.kind === 'remind' ? 'remind' : 'task',
    text: textOf(row.text).trim(),
    time: textOf(row.time),
    days: listOf(row.days) as number[],
    agent: textOf(row.agent),
    project: textOf(row.project),
    on: row.on === true,
    alarm: row.alarm === true,
    phone: row.phone === true,
  }));

export function scheduleSave(list: readonly ScheduleEntry[]): void {
  writeStored(SCHEDULE_KEY, JSON.stringify(list));
  schedulePhoneSync();
}

/** Reads the list afresh, so that an edit made meanwhile survives and a deleted entry stays deleted. */
export function changeEntry(id: string, change: (entry: ScheduleEntry) => void): void {
  const list = scheduleLoad();
  const entry = list.find((each) => each.id === id);
  if (!entry) return;
  change(entry);
  scheduleSave(list);
}

const twoDigits = (n: number): string => String(n).padStart(2, '0');

export const scheduleDayKey = (date: Date): string =>
  `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;

/** Minutes of the day; -1 for what is no time. */
export const scheduleMinutes = (time: string): number =>
  /^([01]\d|2[0-3]):[0-5]\d$/.test(time) ? Number(time.slice(0, 2)) * 60 + Number(time.slice(3)) : -1;

const hasPassed = ({ time }: ScheduleEntry, now: Date): boolean =>
  now.getHours() * 60 + now.getMinutes() >= scheduleMinutes(time);

const isFor = ({ on, text, time, days }: ScheduleEntry, day: Date): boolean =>
  on && text !== '' && scheduleMinutes(time) >= 0 && (days.length === 0 || days.includes(day.getDay()));

/** Once a day at most. A missed time is caught up on the same day only. */
export const scheduleDue = (entry: ScheduleEntry, now: Date): boolean =>
  isFor(entry, now) && entry.lastDay !== scheduleDayKey(now) && hasPassed(entry, now);

/** Whether today's run is still to come. */
export const scheduleAhead = (entry: ScheduleEntry, now: Date): boolean =>
  isFor(entry, now) && entry.lastDay !== scheduleDayKey(now) && !hasPassed(entry, now);

/** When its time last passed unseen, too long ago to catch up. */
export function scheduleMissed(entry: ScheduleEntry, now: Date): Date | undefined {
  const missed = [1, 2, 3, 4, 5, 6, 7]
    .map((days) => timeBefore(entry, now, days))
    .find((at) => isFor(entry, at));
  const known = [entry.lastDay ?? '', entry.toldDay ?? ''].toSorted().at(-1);
  return missed && known && scheduleDayKey(missed) > known ? missed : undefined;
}

const timeBefore = ({ time }: ScheduleEntry, now: Date, days: number): Date =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - days, 0, scheduleMinutes(time));

/** A time that has passed today waits for tomorrow. */
export function scheduleStamp(entry: ScheduleEntry, now: Date): ScheduleEntry {
  const isOver = hasPassed(entry, now);
  entry.lastDay = isOver ? scheduleDayKey(now) : undefined;
  entry.toldDay = isOver ? undefined : scheduleDayKey(timeBefore(entry, now, 1));
  return entry;
}

/** East of Greenwich it is positive. */
export const tzOffsetMin = (): number => 0 - new Date().getTimezoneOffset();

/** The last picture did not get through, as on a full disk: the next check hands it over again. */
export const phoneState = { isBehind: false };

/** Hands the bot the whole picture. Tasks never go to the phone. */
export function schedulePhoneSync(say: readonly object[] = storedRows(SCHEDULE_SAY_KEY)): void {
  const list = scheduleLoad()
    .filter(({ kind, on, time }) => kind === 'remind' && on && scheduleMinutes(time) >= 0)
    .map(({ id, text, time, days, alarm }) => ({ id, text, time, days, alarm }));
  void sundrel()
    ?.schedulePhone?.({ tzOffsetMin: tzOffsetMin(), list, say })
    .catch(() => undefined)
    .then((answer) => {
      phoneState.isBehind = !answer?.ok;
    });
}

/** The notices stay stored, so that a later sync doesn't lose them; the bot delivers each id once. */
export function schedulePhoneSay(text: string): void {
  const say = [...storedRows(SCHEDULE_SAY_KEY), { id: `s${freshId()}`, text }].slice(-SCHEDULE_SAY_KEEP);
  writeStored(SCHEDULE_SAY_KEY, JSON.stringify(say));
  schedulePhoneSync(say);
}

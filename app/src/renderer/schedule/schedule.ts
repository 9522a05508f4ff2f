// Fires what is due. It runs only while the window is open.

import { clockTime, weekday } from '../../shared/clock.ts';
import { messageOf } from '../../shared/errors.ts';
import { shortened } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { warn } from '../chats/warn.ts';
import { projectAt, projectBaseName, projectTitle } from '../state/projects.ts';
import {
  changeEntry,
  phoneState,
  type ScheduleEntry,
  scheduleAhead,
  scheduleDayKey,
  scheduleDue,
  scheduleLoad,
  scheduleMissed,
  schedulePhoneSay,
  schedulePhoneSync,
  tzOffsetMin,
} from './entries.ts';
import type { Outcome, scheduleRun } from './run-task.ts';
import { timeOfDay } from './schedule-words.ts';

type Obstacle = Exclude<Outcome, 'sent' | 'refused'>;

/** Of tasks for one minute the last ones wait for the first: only a longer wait is worth a word. */
const PATIENCE_MS = 600_000;

/** Nobody may be there to read it: it stands until it is closed. */
const leaveWord = (text: string) => flashDismiss(text, 86_400_000, t('common.close'));

export type Scheduler = ReturnType<typeof createScheduler>;

function scheduleRemind(entry: ScheduleEntry): void {
  try {
    new Notification(t('sched.remindTitle'), { body: entry.text });
  } catch {
    // The system refuses notifications: the toast remains.
  }
  showReminder(entry);
}

function showReminder({ id, text }: ScheduleEntry): void {
  const setUnread = (isUnread: boolean) => changeEntry(id, (stored) => Object.assign(stored, { isUnread }));
  const shown = leaveWord(t('sched.remindNow', { text: shortened(text, 80) }));
  shown.querySelector('button')?.addEventListener('click', () => setUnread(false));
  setUnread(true);
}

/** Those that nobody had closed when the window was last left. */
export function showUnreadReminders(): void {
  for (const entry of scheduleLoad()) if (entry.isUnread && entry.kind === 'remind') showReminder(entry);
}

export function createScheduler(runTask: typeof scheduleRun) {
  /** A run by hand and the check must not send one task twice. */
  const firing = new Set<string>();
  /** Since when a task has found no window. */
  const waiting = new Map<string, number>();
  let isChecking = false;
  let syncedOffset = tzOffsetMin();

  function isLongWait({ id }: ScheduleEntry, now: Date): boolean {
    const since = waiting.get(id) ?? now.getTime();
    waiting.set(id, since);
    // After midnight it would be too late for today's runs.
    const isLastMinute = scheduleDayKey(new Date(now.getTime() + 60_000)) !== scheduleDayKey(now);
    return isLastMinute || now.getTime() - since >= PATIENCE_MS;
  }

  /** By hand at each press, else once a day. The task stays due. */
  function tellObstacle(entry: ScheduleEntry, obstacle: Obstacle, dueAt: Date | undefined): void {
    const text = shortened(entry.text, 60);
    const isAway = obstacle === 'noProject';
    const told = isAway
      ? t('sched.projectAway', {
          text,
          project: projectTitle(projectAt(entry.project)) || projectBaseName(entry.project),
        })
      : t('sched.notNow', { text });
    if (!dueAt) return void flashDismiss(told);
    const toldDay = scheduleDayKey(dueAt);
    if (entry.toldDay === toldDay || !(isAway || isLongWait(entry, dueAt))) return;
    changeEntry(entry.id, (stored) => Object.assign(stored, { toldDay }));
    const waits = `${told}\n${t('sched.stillToday')}`;
    if (entry.phone) schedulePhoneSay(waits);
    leaveWord(waits);
  }

  /** What comes due at this check is late enough without a word of the day before. */
  function tellMissed(entry: ScheduleEntry, now: Date): void {
    const missed = !scheduleDue(entry, now) && scheduleMissed(entry, now);
    if (!missed) return;
    changeEntry(entry.id, (stored) => Object.assign(stored, { toldDay: scheduleDayKey(missed) }));
    const when = `${weekday(missed)}, ${clockTime(missed)}`;
    const told = t('sched.missed', { when, text: shortened(entry.text, 60) });
    leaveWord(told);
    if (entry.phone) schedulePhoneSay(told);
  }

  async function fire(entry: ScheduleEntry, dueAt: Date | undefined): Promise<void> {
    const at = dueAt ?? new Date();
    const outcome = entry.kind === 'remind' ? scheduleRemind(entry) : await runTask(entry);
    if (outcome === 'noProject' || outcome === 'noWindow') return tellObstacle(entry, outcome, dueAt);
    waiting.delete(entry.id);
    // A refused send is the day's run too: tried every half minute, it would fill the chat with its bubbles.
    // The day is that on which it was due: a send that ends past midnight must not use up the next one.
    changeEntry(entry.id, (stored) =>
      Object.assign(stored, { lastDay: scheduleDayKey(at), lastRun: Date.now() }),
    );
    const text = shortened(entry.text, 60);
    if (outcome === 'sent') flashStatus(t('sched.started', { text }));
    if (outcome === 'refused') leaveWord(t('sched.refused', { text }));
    else if (!dueAt && scheduleAhead(entry, at))
      flashDismiss(t('sched.wasToday', { text, time: timeOfDay(entry.time) }), undefined, t('common.close'));
    scheduler.scheduleRepaint?.();
  }

  /** By hand at once; with the moment of a check only if it is due then. */
  async function scheduleFire(id: string, dueAt?: Date): Promise<void> {
    const entry = scheduleLoad().find((each) => each.id === id);
    if (!entry || firing.has(id) || (dueAt && !scheduleDue(entry, dueAt))) return;
    firing.add(id);
    try {
      await fire(entry, dueAt);
    } catch (error) {
      warn('[schedule] run failed:', messageOf(error));
      tellObstacle(entry, 'noWindow', dueAt);
    } finally {
      firing.delete(id);
    }
  }

  async function scheduleTick(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    try {
      // Summer time or a journey: the bot reminds by the desktop's zone.
      if (phoneState.isBehind || syncedOffset !== tzOffsetMin()) schedulePhoneSync();
      syncedOffset = tzOffsetMin();
      const now = new Date();
      for (const entry of scheduleLoad()) tellMissed(entry, now);
      const due = scheduleLoad().filter((entry) => scheduleDue(entry, now));
      // Asked again at its turn: the person may have switched it off or run it while an earlier one was sent.
      for (const { id } of due) await scheduleFire(id, now);
    } finally {
      isChecking = false;
    }
  }

  /** The settings page that was built last redraws its list through `scheduleRepaint`. */
  const scheduler = { scheduleFire, scheduleTick, scheduleRepaint: undefined as (() => void) | undefined };
  return scheduler;
}

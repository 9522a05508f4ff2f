// Fires what is due. It runs only while the window is open.
import { messageOf } from '../../shared/errors.ts';
import { t } from '../base/i18n.ts';
import { flashDismiss, flashStatus } from '../base/toast.ts';
import { warn } from '../chats/warn.ts';
import {
  changeEntry,
  type ScheduleEntry,
  scheduleDayKey,
  scheduleDue,
  scheduleLoad,
  schedulePhoneSync,
  tzOffsetMin,
} from './entries.ts';
import type { scheduleRun } from './run-task.ts';

export type Scheduler = ReturnType<typeof createScheduler>;

function scheduleRemind({ text }: ScheduleEntry): void {
  try {
    new Notification(t('sched.remindTitle'), { body: text });
  } catch {
    // The system refuses notifications: the toast remains.
  }
  flashStatus(t('sched.remindNow', { text: text.slice(0, 80) }));
}

export function createScheduler(runTask: typeof scheduleRun) {
  /** A run by hand and the check must not send one task twice. */
  const firing = new Set<string>();
  let isChecking = false;
  let syncedOffset = tzOffsetMin();

  async function fire(entry: ScheduleEntry): Promise<boolean> {
    const outcome = entry.kind === 'remind' ? scheduleRemind(entry) : await runTask(entry);
    if (entry.kind === 'task' && !outcome) return false;
    // A refused send is the day's run too: tried every half minute, it would fill the chat with its bubbles.
    const now = new Date();
    changeEntry(entry.id, (stored) =>
      Object.assign(stored, { lastDay: scheduleDayKey(now), lastRun: now.getTime() }),
    );
    const text = entry.text.slice(0, 60);
    if (outcome === 'sent') flashStatus(t('sched.started', { text }));
    if (outcome === 'refused') flashDismiss(t('sched.refused', { text }));
    scheduler.scheduleRepaint?.();
    return true;
  }

  async function scheduleFire(id: string, isWanted = (_entry: ScheduleEntry) => true): Promise<boolean> {
    const entry = scheduleLoad().find((each) => each.id === id);
    if (!entry || firing.has(id) || !isWanted(entry)) return false;
    firing.add(id);
    try {
      return await fire(entry);
    } catch (error) {
      warn('[schedule] run failed:', messageOf(error));
      return false;
    } finally {
      firing.delete(id);
    }
  }

  async function scheduleTick(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    try {
      // Summer time or a journey: the bot reminds by the desktop's zone.
      if (syncedOffset !== tzOffsetMin()) schedulePhoneSync();
      syncedOffset = tzOffsetMin();
      const now = new Date();
      const isDue = (entry: ScheduleEntry) => scheduleDue(entry, now);
      // Asked again at its turn: the person may have switched it off or run it while an earlier one was sent.
      for (const { id } of scheduleLoad().filter(isDue)) await scheduleFire(id, isDue);
    } finally {
      isChecking = false;
    }
  }

  /** The settings page that was built last redraws its list through `scheduleRepaint`. */
  const scheduler = { scheduleFire, scheduleTick, scheduleRepaint: undefined as (() => void) | undefined };
  return scheduler;
}

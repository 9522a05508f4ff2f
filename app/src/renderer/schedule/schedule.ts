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

  async function fire(entry: ScheduleEntry, at: Date): Promise<boolean> {
    const outcome = entry.kind === 'remind' ? scheduleRemind(entry) : await runTask(entry);
    if (entry.kind === 'task' && !outcome) return false;
    // A refused send is the day's run too: tried every half minute, it would fill the chat with its bubbles.
    // The day is that on which it was due: a send that ends past midnight must not use up the next one.
    changeEntry(entry.id, (stored) =>
      Object.assign(stored, { lastDay: scheduleDayKey(at), lastRun: Date.now() }),
    );
    const text = entry.text.slice(0, 60);
    if (outcome === 'sent') flashStatus(t('sched.started', { text }));
    if (outcome === 'refused') flashDismiss(t('sched.refused', { text }));
    scheduler.scheduleRepaint?.();
    return true;
  }

  /** By hand at once; with the moment of a check only if it is due then. */
  async function scheduleFire(id: string, dueAt?: Date): Promise<boolean> {
    const entry = scheduleLoad().find((each) => each.id === id);
    if (!entry || firing.has(id) || (dueAt && !scheduleDue(entry, dueAt))) return false;
    firing.add(id);
    try {
      return await fire(entry, dueAt ?? new Date());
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

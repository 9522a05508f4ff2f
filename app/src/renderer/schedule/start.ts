/*
 * Sets the schedule going: one scheduler serves both the regular check and the settings tab, so
 * the two share its record of what is running. Permission cards, opened and closed, are passed on
 * to the phone notices.
 */
import { sundrel } from '../base/sundrel.ts';
import { addSettingsTab } from '../state/settings.ts';
import { schedulePhoneSync } from './entries.ts';
import { noteCard, noteCardClosed } from './phone-notices.ts';
import { scheduleRun, takeUpRuns } from './run-task.ts';
import { createScheduler, showUnreadReminders } from './schedule.ts';

const SCHEDULE_TICK_MS = 30_000;
const FIRST_SYNC_MS = 4000;

export function startSchedule(): void {
  const scheduler = createScheduler(scheduleRun);
  addSettingsTab('schedule', async () =>
    (await import('./schedule-settings.ts')).buildScheduleSection(scheduler),
  );
  // The first check comes after half a minute, not at once.
  setInterval(() => void scheduler.scheduleTick(), SCHEDULE_TICK_MS);
  setTimeout(() => {
    schedulePhoneSync();
    showUnreadReminders();
    void takeUpRuns();
  }, FIRST_SYNC_MS);
  sundrel().onPermRequest(noteCard);
  sundrel().onPermClosed(noteCardClosed);
}

import { addSettingsTab } from '../state/settings.ts';
import { schedulePhoneSync } from './entries.ts';
import { scheduleRun } from './run-task.ts';
import { createScheduler } from './schedule.ts';

const SCHEDULE_TICK_MS = 30_000;
const FIRST_SYNC_MS = 4000;

export function startSchedule(): void {
  const scheduler = createScheduler(scheduleRun);
  addSettingsTab('schedule', async () =>
    (await import('./schedule-settings.ts')).buildScheduleSection(scheduler),
  );
  setInterval(() => void scheduler.scheduleTick(), SCHEDULE_TICK_MS);
  setTimeout(() => schedulePhoneSync(), FIRST_SYNC_MS);
}

import { clockTime } from '../../shared/clock.ts';
import { dayAndTime } from '../base/dates.ts';
import { t } from '../base/i18n.ts';
import { projectAt, projectTitle } from '../state/projects.ts';
import { agentLabel } from '../windows/agents.ts';
import { type ScheduleEntry, scheduleMinutes } from './entries.ts';

/** From Monday to Sunday. */
export const SCHEDULE_WEEK = [1, 2, 3, 4, 5, 6, 0];

export const scheduleDayName = (day: number): string => t('time.weekdays').split(' ')[day] ?? '';

/** As every other clock in the window, and as the form's own field. */
export function timeOfDay(time: string): string {
  const minutes = scheduleMinutes(time);
  return minutes < 0 ? time : clockTime(new Date(2000, 0, 1, 0, minutes));
}

function scheduleWhen({ days, time }: ScheduleEntry): string {
  const names = SCHEDULE_WEEK.filter((day) => days.includes(day)).map(scheduleDayName);
  return `${names.length % 7 === 0 ? t('sched.everyDay') : names.join(', ')} · ${timeOfDay(time)}`;
}

/** The second line of a row: when, what and where, and the last run. */
export function scheduleSummary(entry: ScheduleEntry): string {
  const what =
    entry.kind === 'remind'
      ? [t(entry.alarm ? 'sched.kindAlarm' : 'sched.kindRemind')]
      : [
          agentLabel(entry.agent),
          projectTitle(projectAt(entry.project)),
          entry.phone && t('sched.phoneShort'),
        ];
  const last = entry.lastRun && t('sched.last', { when: dayAndTime(new Date(entry.lastRun)) });
  return [scheduleWhen(entry), ...what, last].filter(Boolean).join(' · ');
}

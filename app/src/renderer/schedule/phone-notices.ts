// What the phone is told when a scheduled task has ended.
import type { CardClosed } from '../../shared/channels/permissions.ts';
import { t } from '../base/i18n.ts';
import { changeEntry, type ScheduleEntry, schedulePhoneSay } from './entries.ts';

const NOTICE_MAX = 200;

/** Windows in which a question closed because nobody answered it. */
const unanswered = new Set<string>();

export function noteCardClosed({ instanceId, reason }: CardClosed): void {
  if (reason === 'remote-expired' || reason === 'timeout') unanswered.add(instanceId);
}

/** From now on the phone awaits the end of this run, also after the page or the workspace has ended. */
export function awaitEnd({ id, phone }: ScheduleEntry, instanceId: string, requestId: string): void {
  unanswered.delete(instanceId);
  if (phone) changeEntry(id, (stored) => Object.assign(stored, { awaits: { requestId, since: Date.now() } }));
}

export function tellEnd({ id, phone, text }: ScheduleEntry, isAnswered: boolean, instanceId = ''): void {
  if (!phone) return;
  changeEntry(id, (stored) => Object.assign(stored, { awaits: undefined }));
  const done = unanswered.has(instanceId) ? 'sched.phoneUnanswered' : 'sched.phoneDone';
  schedulePhoneSay(t(isAnswered ? done : 'sched.phoneFailed', { text: text.slice(0, NOTICE_MAX) }));
}

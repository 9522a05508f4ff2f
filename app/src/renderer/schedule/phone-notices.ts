// What the phone is told of a scheduled task while it runs and at its end.

import type { CardClosed, PermissionCard } from '../../shared/channels/permissions.ts';
import { CALL_AFTER_MS } from '../../shared/channels/phone.ts';
import { shortened } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { hasQueue } from '../state/agents.ts';
import { changeEntry, type ScheduleEntry, schedulePhoneSay } from './entries.ts';

const NOTICE_MAX = 200;
const FAILURE_MAX = 1000;

/** Windows in which a question closed because nobody answered it. */
const unanswered = new Set<string>();

export function noteCardClosed({ instanceId, reason }: CardClosed): void {
  if (reason === 'remote-expired' || reason === 'timeout') unanswered.add(instanceId);
}

/** The tasks of models by key, by their windows. For the others the queue calls the person to the desk. */
const withoutQueue = new Map<string, ScheduleEntry>();

export function noteCard({ permId, instanceId }: PermissionCard): void {
  const task = withoutQueue.get(instanceId);
  if (!task) return;
  setTimeout(() => {
    if (document.querySelector(`[data-perm-id="${CSS.escape(permId)}"]`)) say('sched.phoneWaits', task);
  }, CALL_AFTER_MS);
}

const say = (key: string, { text }: ScheduleEntry, failure = '') =>
  schedulePhoneSay(
    `${t(key, { text: shortened(text, NOTICE_MAX) })}\n${shortened(failure, FAILURE_MAX)}`.trim(),
  );

/** From now on the phone awaits the end of this run, also after the page or the workspace has ended. */
export function awaitEnd(task: ScheduleEntry, instanceId: string, requestId: string): void {
  unanswered.delete(instanceId);
  if (!task.phone) return;
  if (!hasQueue(task.agent)) withoutQueue.set(instanceId, task);
  changeEntry(task.id, (stored) => Object.assign(stored, { awaits: { requestId, since: Date.now() } }));
}

export function tellEnd(task: ScheduleEntry, isAnswered: boolean, instanceId = '', failure = ''): void {
  if (!task.phone) return;
  withoutQueue.delete(instanceId);
  changeEntry(task.id, (stored) => Object.assign(stored, { awaits: undefined }));
  const done = unanswered.has(instanceId) ? 'sched.phoneUnanswered' : 'sched.phoneDone';
  say(isAnswered ? done : 'sched.phoneFailed', task, failure);
}

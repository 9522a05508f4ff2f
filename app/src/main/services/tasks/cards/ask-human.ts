import { t } from '../../../core/i18n.ts';
import {
  acceptOrReject,
  type PermissionAnswer,
  type PermissionRequest,
  request,
} from '../../permissions/permissions.ts';
import { fail, hash, type TaskAggregate, type TaskPresentation } from '../contract/task-contract.ts';
import type { Piece } from './card-text.ts';

type Checklist = NonNullable<PermissionRequest['checklist']>;

/** `stale`: what the call fails with when new words of the person make the yes void. Without it the card stays open. */
type Asking = TaskPresentation & { readonly stale?: string };

export interface HumanAnswer {
  /** Null when the person wrote words in place of a choice. */
  readonly outcome: 'PASS' | 'FAIL' | null;
  readonly words: string | null;
  readonly marks: Readonly<Record<string, boolean>> | null;
}

export type AskHuman = typeof askHuman;

export const isLive = (presentation: TaskPresentation): boolean =>
  presentation.isAlive() && !presentation.signal.aborted;

export function assertOwnContext(task: TaskAggregate, presentation: TaskPresentation): void {
  if (hash(presentation.context) !== hash(task.context)) fail('TASK_FOREIGN_CONTEXT');
}

/** A task is shown only through a running turn of its own chat. */
export function assertPresentable(task: TaskAggregate, presentation: TaskPresentation): void {
  assertOwnContext(task, presentation);
  if (!isLive(presentation)) fail('TASK_TURN_CLOSED');
}

const OUTCOMES: Readonly<Record<string, 'PASS' | 'FAIL'>> = { accept: 'PASS', reject: 'FAIL' };

/** One card with two options. */
export async function raiseChoice(
  { agent, principal, instanceId, wc, signal, stale }: Asking,
  label: string,
  { text: reviewText, parts }: Piece,
  qOptions: ReturnType<typeof acceptOrReject>,
  checklist?: Checklist,
): Promise<(PermissionAnswer & { readonly chosen: HumanAnswer['outcome'] }) | undefined> {
  const card = { kind: 'question', label, detail: '', reviewText, parts, checklist } as const;
  const restsOnTask = stale !== undefined;
  const reply = await request({ agent, principal, instanceId, wc, signal, restsOnTask, ...card, qOptions });
  if (stale && reply.closedReason === 'overtaken') fail(stale);
  if (reply.closedReason || reply.remote || !reply.allow) return undefined;
  return { ...reply, chosen: OUTCOMES[reply.choice ?? ''] ?? null };
}

/** The accept-or-decline card of the task memory. Nothing when the person gave no answer. */
export async function askHuman(
  presentation: Asking,
  label: string,
  review: Piece,
  checklist?: Checklist,
): Promise<HumanAnswer | undefined> {
  const options = checklist ? acceptOrReject('result', t('ep.acceptMarked')) : acceptOrReject();
  const reply = await raiseChoice(presentation, label, review, options, checklist);
  if (reply?.message?.trim()) return { outcome: null, words: reply.message, marks: null };
  if (!reply?.chosen) return undefined;
  const marks = checklist?.map(({ id }) => [id, reply.chosen === 'PASS' && reply.marks?.[id] === true]);
  return { outcome: reply.chosen, words: null, marks: marks ? Object.fromEntries(marks) : null };
}

/** Identical requests share one card and one answer. The work begins after the current call has returned. */
export function createSharedRequests<Answer>() {
  const underWay = new Map<string, Promise<Answer>>();
  return {
    get: (key: string) => underWay.get(key),
    start(key: string, work: () => Promise<Answer>): Promise<Answer> {
      const answer = Promise.resolve()
        .then(work)
        .finally(() => underWay.delete(key));
      underWay.set(key, answer);
      return answer;
    },
  };
}

// The work on a message was cut off and is over, by the person's word or because its agent changed nothing more. No agent
// comes back to a change that stands half done, so the person decides on it.

import { codeOf } from '../../../shared/errors.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { chatProject } from '../chats/chat-project.ts';
import type { RecoveryPlan } from '../edits/provider-edit-batch.ts';
import { leaveAsIs, recoverExact, unfinishedOf } from '../edits/provider-edits.ts';
import { noteWritten } from '../evidence/project/project-snapshot.ts';
import { acceptOrReject, type PermissionRequest, request } from '../permissions/permissions.ts';
import { sourceIdOf } from '../tasks/contract/task-source.ts';
import { mayRestore } from './controlled-file-recovery.ts';

interface EndedMessages extends Pick<PermissionRequest, 'agent' | 'instanceId' | 'wc'> {
  readonly chatId: string;
  readonly qids: readonly string[];
}

export async function offerRestore({ chatId, qids, ...window }: EndedMessages): Promise<void> {
  const { folder } = chatProject(window.agent, chatId);
  if (!folder) return;
  const context = { projectRef: folder, conversationRef: chatId };
  const sourceIds = qids.map((qid) => sourceIdOf(window.agent, context, qid));
  let isAgain = false;
  for (let [plan] = await unfinishedOf(sourceIds); plan; [plan] = await unfinishedOf(sourceIds)) {
    const choice = await decisionOn(plan, window, isAgain);
    if (!choice) return;
    if (choice === 'reject') await leaveAsIs(plan);
    isAgain = choice === 'accept' && (await restore(plan));
  }
}

/** Nothing when the card was only closed. */
async function decisionOn(
  { targets }: RecoveryPlan,
  window: Pick<PermissionRequest, 'agent' | 'instanceId' | 'wc'>,
  isAgain: boolean,
): Promise<string | undefined> {
  const names = targets.map(({ path }) => path).join('\n');
  // The question comes first: the names may be hundreds.
  const { allow, choice, closedReason, message, remote } = await request({
    ...window,
    kind: 'question',
    label: t('main.perm.restoreFile'),
    detail: names,
    reviewText: `${t(isAgain ? 'main.perm.halfChangeStays' : 'main.perm.halfChange')}\n\n${names}`,
    qOptions: acceptOrReject('undo'),
    keepAfterTurn: true,
  });
  return allow && !closedReason && !message && !remote ? choice : undefined;
}

/** Answers whether something could not be put back. */
async function restore(plan: RecoveryPlan): Promise<boolean> {
  const paths = plan.targets.map(({ path }) => path);
  try {
    await recoverExact(paths[0] ?? '', plan, (file) => paths.includes(file) && mayRestore(file));
    return false;
  } catch (error) {
    warn('[edits] a half done change was not undone:', codeOf(error));
    return true;
  } finally {
    for (const path of paths) noteWritten(path);
  }
}

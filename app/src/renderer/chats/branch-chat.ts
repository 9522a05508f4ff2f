import type { ChatMessage } from '../../shared/chat-records.ts';
import { messageOf } from '../../shared/errors.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { inputOf } from '../send/send-button.ts';
import { calls } from '../state/calls/index.ts';
import { newBranchChat } from '../state/chat-record.ts';
import { type Chat, chatsOf, codexAccount } from '../state/chats.ts';
import { knownInst } from '../state/windows.ts';
import { colOfInstance, offerFocus } from '../windows/lookups.ts';
import { isWholeChat } from './chat-loading.ts';
import { isAtWork, openChatFromProject } from './open-chat.ts';
import { persistChatReplace } from './persist-chat.ts';
import { openChatInWindow } from './window-chat.ts';

let codexForkBusy = false;

/** The store gives a branch its own copies of the attached files: those of its source go when that is deleted. */
async function takeOwnFiles(agent: string, branch: Chat): Promise<void> {
  const withFiles = branch.messages.filter(({ cid, attachments }) => cid && attachments?.length);
  if (withFiles.length === 0) return;
  const stored = await sundrel()
    .chatsLoad(agent, branch.id)
    .catch(() => undefined);
  if (!stored?.ok) return;
  for (const { cid, attachments = [] } of withFiles) {
    const copies = stored.messages.find((msg) => msg.cid === cid)?.attachments;
    // In place: the drawn chips hold these records.
    for (const [at, file] of attachments.entries()) Object.assign(file, copies?.[at]);
  }
}

function openBranch(agent: string, instanceId: string, source: Chat, branch: Chat): void {
  sundrel().chatsBranched(source.id, branch.id);
  chatsOf(agent).unshift(branch);
  persistChatReplace(agent, branch);
  void takeOwnFiles(agent, branch);
  const col = colOfInstance(instanceId);
  // Behind a turn that runs there, the branch's first message would wait without a word.
  if (col && isAtWork(col)) openChatFromProject(agent, branch);
  // The window may have been closed meanwhile.
  else if (knownInst(agent, instanceId)) {
    openChatInWindow(agent, instanceId, branch);
    if (col) {
      calls.studioOfNewChat(col);
      offerFocus(inputOf(col));
    }
  }
  flashStatus(t('chat.branchCreated'));
}

export async function branchClaudeChatFrom(instanceId: string, chat: Chat, msg: ChatMessage): Promise<void> {
  if (!(await isWholeChat('claude', chat))) return flashStatus(t('chat.branchFailedShort'));
  const branch = newBranchChat('claude', chat, msg, Date.now());
  if (!branch) return flashStatus(t('chat.noBranchPoint'));
  // Claude forks a session at its end. Any earlier branch begins a new one, which is told the copied messages.
  const isAtEnd = chat.messages.at(-1) === msg && chat.sessionId === msg.sid && !chat.forkPending;
  if (!isAtEnd) Object.assign(branch, { sessionId: null, forkPending: false });
  openBranch('claude', instanceId, chat, branch);
}

/** Codex forks a thread only at its end, so the branch holds the whole chat whichever answer was chosen. */
export async function branchCodexChatFrom(instanceId: string, chat: Chat, msg: ChatMessage): Promise<void> {
  if (codexForkBusy) return;
  const { threadId } = chat;
  if (!threadId) return flashStatus(t('chat.noThread'));
  codexForkBusy = true;
  try {
    if (!(await isWholeChat('codex', chat))) return flashStatus(t('chat.branchFailedShort'));
    const forked = await sundrel().forkCodexThread({ threadId });
    if (!forked.ok) return flashStatus(forked.error || t('chat.branchFailedShort'));
    const branch = newBranchChat('codex', chat, msg, Date.now());
    if (!branch) return;
    Object.assign(branch, { threadId: forked.threadId, acct: branch.acct || codexAccount.fp || null });
    openBranch('codex', instanceId, chat, branch);
  } catch (error) {
    flashStatus(t('chat.branchFailed', { err: messageOf(error) || t('common.error') }));
  } finally {
    codexForkBusy = false;
  }
}

// Codex chats belong to the ChatGPT account under which they were made. The stamp serves the lists; it is no right.
import { oneAtATime } from '../../shared/one-at-a-time.ts';
import { sundrel } from '../base/sundrel.ts';
import { calls } from '../state/calls/index.ts';
import { type Chat, chatsOf, codexAccount } from '../state/chats.ts';
import { codexInstances } from '../state/windows.ts';
import { persistChatMeta } from './persist-chat.ts';
import { startNewChatInWindow } from './window-chat.ts';

/** GPT's windows share the registry of Codex, but not its chats. */
const openCodexChats = (): [instanceId: string, chat: Chat][] =>
  [...codexInstances].flatMap(([id, { chat }]): [string, Chat][] =>
    chat && id.startsWith('codex-') ? [[id, chat]] : [],
  );

/** Nothing of it has reached an account: its first message still waits to be sent. */
const isUntouched = ({ threadId, preview, messages }: Chat): boolean =>
  !threadId && !preview && !messages?.length;

function adopt(chat: Chat, fp: string): void {
  chat.acct = fp;
  persistChatMeta('codex', chat);
}

export function createCodexAccount() {
  /** The accounts whose threads the main process has been told of. */
  const handedOver = new Set<string>();
  let isKnown = false;

  async function handOver(fp: string): Promise<void> {
    const pairs = chatsOf('codex').flatMap(({ threadId, acct }) =>
      threadId && acct ? [{ threadId, acct }] : [],
    );
    const answer = await sundrel()
      .codexMigrateAccts(pairs)
      .catch(() => undefined);
    if (answer?.ok) handedOver.add(fp);
  }

  const refreshCodexAccount = oneAtATime(async () => {
    const fp =
      (await sundrel()
        ?.codexAccount?.()
        .catch(() => '')) || '';
    const isSwitch = isKnown && fp !== codexAccount.fp;
    // Else a message that was written before anyone had signed in could be found nowhere after a restart.
    if (fp) for (const chat of chatsOf('codex')) if (!chat.acct && isUntouched(chat)) adopt(chat, fp);
    for (const [instanceId, chat] of openCodexChats()) {
      // Begun before the account was known, or before anyone had signed in: it goes with the one that comes first.
      if (fp && !codexAccount.fp && !chat.acct) adopt(chat, fp);
      // A reload may bring back the chat of an account that has left meanwhile.
      const isForeign = Boolean(fp && chat.acct);
      // An answer saved into this chat would give its history to the new account.
      if (chat.acct !== fp && (isSwitch || isForeign)) startNewChatInWindow('codex', instanceId);
    }
    isKnown = true;
    codexAccount.fp = fp;
    calls.refreshProjectChats();
    if (fp && !handedOver.has(fp)) await handOver(fp);
  });

  /** An earlier hand-over may have gone over a list that was still empty. */
  async function resyncAfterChatsLoad(): Promise<void> {
    await refreshCodexAccount();
    handedOver.clear();
    await refreshCodexAccount();
  }

  return { refreshCodexAccount, resyncAfterChatsLoad };
}

import { existsSync } from 'node:fs';
import { codeOf } from '../../shared/errors.ts';
import { botSocketPath } from '../core/bot-socket.ts';
import { t } from '../core/i18n.ts';
import { warn } from '../core/log.ts';
import { noticingDeadDisks } from '../core/patient-looks.ts';
import { userDataDir } from '../core/user-data.ts';
import { getPolicy } from '../services/access/perm-policy.ts';
import { offerRestore } from '../services/actions/left-half-done.ts';
import * as chatStore from '../services/chats/chat-store/index.ts';
import * as turnDraft from '../services/chats/turn-draft.ts';
import * as turnReplay from '../services/chats/turn-replay.ts';
import * as turnRescue from '../services/chats/turn-rescue.ts';
import { warmControlGraphSoon } from '../services/control/control-graph-lease.ts';
import { configureChatFiles } from '../services/engines/chat-files.ts';
import { currentAccountFp } from '../services/engines/codex-thread-accts.ts';
import * as files from '../services/files/index.ts';
import * as outbox from '../services/outbox/outbox.ts';
import * as outboxChannels from '../services/outbox/outbox-channels.ts';
import * as power from '../services/settings/power.ts';
import type { Engines } from './engines.ts';
import type { Remote } from './remote.ts';
import type { Workspace } from './workspace.ts';

/** The guards' rules are admitted while the agent's program works on its first answer. */
const warming =
  <Args extends unknown[], Answer>(start: (...args: Args) => Promise<Answer>) =>
  (...args: Args) =>
    noticingDeadDisks(() => start(...args)).finally(warmControlGraphSoon);

export function wireOutbox(
  { registry }: Workspace,
  { claude, codex }: Engines,
  { outboxPorts, windowQuotes }: Remote,
) {
  outbox.configure({
    dataDir: userDataDir,
    uploadsDir: files.uploadsDir,
    chatStore: {
      ...chatStore,
      appendMessage(agent, chatId, ...line) {
        turnRescue.saveWaiting(agent, chatId);
        return chatStore.appendMessage(agent, chatId, ...line);
      },
    },
    saveAnswer: turnRescue.saveWithRetry,
    hasLiveTurn: turnRescue.hasLive,
    turnDraft,
    turnReplay,
    engines: {
      claude: {
        start: warming(claude.startFromOutbox),
        inject: claude.relayFromOutbox,
        busy: claude.busyInstance,
      },
      codex: {
        start: warming(codex.startFromOutbox),
        inject: codex.steerFromOutbox,
        busy: codex.busyInstance,
      },
    },
    policySnap: (agent) => ({ perm: getPolicy(agent) }),
    wokeRecently: power.wokeRecently,
    settleProjects: files.settleProjects,
    currentAcct: currentAccountFp,
    isAttachment: (path) => files.isInUploads(path) || files.isChatAttachment(path),
    isReadable: (path) => files.isInUploads(path) || files.isAllowedPath(path),
    giveToChat: files.giveToChat,
    windowQuotes,
    isBotThere: () => existsSync(botSocketPath()),
    fileNote(name, path) {
      const text = files.textOfUpload(path);
      if (!text) return t('main.outbox.fileAtt', { name, path });
      // Claude sees a PDF's pages, not only its words.
      return t(/\.pdf$/i.test(path) ? 'main.outbox.pdfAtt' : 'main.outbox.docAtt', { name, path, text });
    },
    pictureNote: files.pictureNote,
    onCutOffOver: (message) =>
      void offerRestore(message).catch((error) =>
        warn('[edits] no word of a half done change:', codeOf(error)),
      ),
    ...outboxPorts,
  });
  configureChatFiles((agent, chatId) => {
    const given = outbox.attachedFiles(agent, chatId);
    for (const { path, name } of given) files.giveToChat(path, agent, chatId, name);
    const attached = given.map(({ path }) => path);
    // Older messages, and those of a branch, name the places where the files lay.
    const texts = attached.flatMap((path) => files.textOfUpload(path) ?? []);
    return [...attached.filter(files.isUploadedFile), ...texts, files.chatUploadsDir(agent, chatId)];
  });
  outboxChannels.register(registry, { listOrphans: turnRescue.listOrphans });
  return { load: outbox.load, close: outbox.close };
}

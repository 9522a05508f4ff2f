// Puts the remote together and connects it to the live workspace. It holds none of the remote's own logic.
import { phoneBridge } from '../../../shared/channels/phone.ts';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { createCardLinks, type PermissionCentre } from './card-links.ts';
import { maskedCut, maskedMessage } from './masked.ts';
import { createOpenTabs } from './open-tabs.ts';
import { type ChatsDeps, createOvrelChats } from './ovrel-chats.ts';
import * as pairing from './ovrel-pairing.ts';
import { createOvrelRemote, type OvrelRemote } from './ovrel-remote.ts';
import { createBlobs } from './ovrel-remote-blobs.ts';
import {
  folderKey,
  LIMITS,
  type RemoteCall,
  type RemoteEvent,
  type RemoteReply,
  refuse,
  withoutTrailingSlashes,
} from './ovrel-remote-protocol.ts';
import { createBoard, type EnginePorts } from './ovrel-status.ts';
import { createOvrelTasks, type TasksDeps } from './ovrel-tasks.ts';
import type { OutboxListener } from './ovrel-wire.ts';
import { createWindowQuotes } from './window-quotes.ts';

/**
 * The tab mirror is left out because wire creates its own and hands that same one to the tasks,
 * the chats and the cards.
 */
export interface AppDeps extends Omit<TasksDeps, 'openTabs'> {
  getUserDataDir(): string;
  getProjectPaths(): readonly string[];
  readonly chatStore: ChatsDeps['store'];
  codexAccount(): string;
  readonly permissions: PermissionCentre;
  readonly engines: EnginePorts;
  /** Tells the bot that there is something to fetch. */
  pushEvent(event: RemoteEvent): void;
  now?(): number;
}

const FOLDERS_MAX = 60;
const NOTICE_LOST = '[ovrel] весть о переменах в чатах не легла';
const CHANGES_CHATS = ['turnStarted', 'answerSaved', 'turnEmpty'];

/**
 * Builds the parts in order of need and closes the loops between them with late lookups. Calls
 * from the phone enter through phoneCall, news from the queue through outboxListener, and
 * permission cards through the two card functions.
 */
export function wire(deps: AppDeps) {
  const { liveTurns, log } = deps;
  const openTabs = createOpenTabs();
  // Must stay a function: the cards and the pairing are built before remote exists, and reading
  // remote during their set-up would throw a ReferenceError. They may call it only once wire has
  // got past createOvrelRemote.
  const desktop = () => remote.desktop;
  const tasks = createOvrelTasks({ ...deps, openTabs });
  const blobs = createBlobs({ saveUpload: tasks.saveUpload, transcribe: tasks.transcribeSpeech, log });
  // Tasks and blobs need each other. Blobs takes two task functions when it is created, so the
  // tasks can get the blobs only afterwards.
  tasks.useBlobs(blobs);
  const chats = createOvrelChats({
    store: deps.chatStore,
    projectPaths: deps.getProjectPaths,
    isOpen: (agent, chatId) => openTabs.columnOf(agent, chatId) !== undefined,
    isLive: liveTurns.hasLive,
    codexAccount: deps.codexAccount,
    // With no window open the put is silently not sent.
    tellWindow: (put) => deps.getPage()?.send(phoneBridge.onOvrelChatFolder.channel, put),
  });
  const board = createBoard(deps.engines);
  const cards = createCardLinks({
    ...deps,
    desktop,
    // The question comes from the running turn, even when its tab has moved on to another chat.
    chatOfColumn: (agent, instanceId) =>
      liveTurns.chatOfLiveInstance(agent, instanceId) || openTabs.chatIn(agent, instanceId),
  });
  const { announce } = pairing.register(deps.registry, { remote: desktop, getPage: deps.getPage });

  // The card listeners close the circle: a card published through cards comes back here as
  // answered or expired, and cards then passes that on to the permission centre.
  const remote: OvrelRemote = createOvrelRemote({
    ...cards.listeners,
    now: deps.now ?? Date.now,
    getUserDataDir: deps.getUserDataDir,
    start: tasks.startTask,
    blobs,
    onStop: tasks.stopTask,
    newChat: tasks.newChatTask,
    chatMessages: chats.messages,
    setChatFolder: chats.setFolder,
    chats: chats.list,
    projects: () => projectNames(deps.getProjectPaths()),
    // Starts a refresh without waiting for it, so a slow engine does not delay the reply; what
    // that refresh finds may show only in a later call.
    status() {
      void board.refresh();
      return board.last();
    },
    onEvent: deps.pushEvent,
    onDevicesChanged: announce,
    onOutOfReach: cards.withdrawAll,
  });

  async function phoneCall(call: RemoteCall): Promise<RemoteReply> {
    const method = textOf(call.method);
    // The method name comes from the phone. An own-property check keeps inherited names such as
    // 'constructor' or 'toString' from being called.
    if (!Object.hasOwn(remote.phone, method)) return refuse('unknown-method');
    try {
      // The await is needed inside the try: a bare return would let a rejected promise slip past
      // the catch, and the caller would get a rejection instead of 'call-failed'.
      return await remote.phone[method as keyof OvrelRemote['phone']](call);
    } catch (error) {
      log(`[ovrel] вопрос телефона не обработан: ${maskedMessage(error)}`);
      return refuse('call-failed');
    }
  }

  // Nothing of an event's content is passed on: the phone fetches a fresh, masked snapshot.
  const outboxListener = {
    name: 'ovrel',
    // A started or empty turn only announces changed chats. A saved answer does so too, and may
    // then also announce a ready answer if the phone had asked for it.
    onEvent(event) {
      if (!CHANGES_CHATS.includes(event.kind)) return;
      attempt(NOTICE_LOST, remote.desktop.chatsChanged);
      if (event.kind !== 'answerSaved') return;
      // Half an answer is none. The owner has stopped it, or is told that the task waits for a decision.
      if (!event.msg.cut && tasks.wasFromPhone(event.msg.sourceQids ?? []))
        attempt(NOTICE_LOST, remote.desktop.answerReady);
    },
    onWatchersChanged(rows) {
      // The replace call updates the mirror even when it returns false. A chat that moves from one
      // column to another keeps its agent and chat id, so the new column is stored but the phone
      // hears nothing.
      if (openTabs.replace(rows)) attempt(NOTICE_LOST, remote.desktop.chatsChanged);
    },
  } satisfies OutboxListener;

  const { publishRemoteCard, closeRemoteCard } = cards;
  const windowQuotes = createWindowQuotes(deps);
  return { remote, phoneCall, outboxListener, publishRemoteCard, closeRemoteCard, windowQuotes };
}

/**
 * '/home/me/app' and 'C:\work\app' both show as 'app', while the key is taken from the full path.
 * The cut to 60 comes before nameless entries are dropped, so fewer may remain even when more
 * paths follow.
 */
const projectNames = (paths: readonly string[]) =>
  paths
    .slice(0, FOLDERS_MAX)
    .map((path) => ({
      name: maskedCut(withoutTrailingSlashes(path).split(/[/\\]/).at(-1), LIMITS.CHAT_TITLE_MAX_CHARS),
      key: folderKey(path),
    }))
    .filter(({ name }) => name);

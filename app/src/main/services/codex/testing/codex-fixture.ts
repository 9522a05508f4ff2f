/*
 * Builds a working engine over stubbed ports, so that tests can run whole turns and read back what
 * came out. `engineOn` takes the process launcher, and its outbox stub writes lines such as `t1
 * confirmed` into one queue, which wakes the promises waiting for them. `start` hands in a message
 * the way the outbox does and returns views of that turn's events, while `call` goes through the
 * channels the engine registered. Ports given by a test are spread last and replace the defaults
 * whole, not field by field.
 */
import type { ChildProcess } from 'node:child_process';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import type { CodexStreamData } from '../../../../shared/turn-events.ts';
import type { ShownAnswer } from '../../control/control-answer-road.ts';
import type { TurnEndReport } from '../../engines/engine-neighbours.ts';
import type { QueuedMessage, TurnAttachment } from '../../engines/queued-message.ts';
import type { ActionDoor, DoorCheck, PermissionCards } from '../approvals/codex-door.ts';
import { createCodex } from '../codex.ts';
import type { CodexIds, CodexPorts } from '../codex-core.ts';

/**
 * The `record` stub in `engineOn` reads these two fields straight from the message.
 */
interface Message extends QueuedMessage {
  readonly text: string;
  readonly attachments: readonly TurnAttachment[];
}

/**
 * The id reaches `turnEnded` as a separate argument and is added here, so that `report()` can find
 * the report of its turn.
 */
interface Ended extends TurnEndReport<CodexIds> {
  readonly turnId: string;
}

interface StartOptions {
  readonly threadId?: string;
  readonly instanceId?: string;
  readonly sandbox?: string;
  readonly model?: string;
  readonly attachments?: readonly TurnAttachment[];
  /** What was said before. */
  readonly chat?: readonly ChatMessage[];
}

/** The doors have one word for the answer to a message. */
export function oneWord(word: string) {
  // Kept across calls of the returned function: the first answer hands the word on, each later one
  // gets null.
  let isHanded = false;
  return ({ handToAgent }: ShownAnswer) => {
    if (isHanded) return null;
    isHanded = true;
    return handToAgent?.(word);
  };
}

/**
 * Both prepare methods of `openDoor` return this one object, which asks for no permission and
 * gives undefined when called.
 */
export const check = Object.assign(() => undefined, { requiresPermission: false }) as DoorCheck;
export const openDoor: ActionDoor = {
  prepareStepPermission: () => check,
  prepareChangePermission: () => check,
  holdWordForStep: () => undefined,
  holdWordForPatch: () => undefined,
  holdWordForOwnTool: () => undefined,
  stepOnlyReads: () => false,
  isProtectedTarget: () => false,
};
export const cards = (allow: boolean): PermissionCards => ({
  request: async () => ({ allow }),
  stepCardFields: () => undefined,
  // An allowing answer counts only while the request is live, so even `cards(true)` doesn't
  // approve one that has lapsed.
  isApproved: (_check, answer, isLive) => answer.allow && isLive,
  approvedWord: () => undefined,
  refusalWord: () => undefined,
  takeBeside: () => undefined,
});

const HELD = 'Held.';
/** Unless a test hands in its own: a door that holds everything, and neighbours with nothing to add. */
export const NEIGHBOURS = {
  door: { ...openDoor, holdWordForStep: () => HELD, holdWordForPatch: () => HELD },
  cards: cards(false),
  design: { currentPath: () => null, storeDir: () => null, digest: () => '' },
  evidence: {
    noteWebStep: () => undefined,
    rememberStepPastDoor: () => undefined,
    subAgentTaskWord: () => undefined,
    watchRun: async () => undefined,
  },
  toolServers: {
    toolLabel: () => null,
    isReadOnlyTool: () => false,
    isOwnServer: () => false,
    codexConfig: () => ({}),
    connectionsNote: () => '',
    leftOut: () => [],
    noteHanging: () => undefined,
  },
  createTurnTools() {
    throw new Error('These messages have no source, so their turns have no task tools.');
  },
} satisfies Partial<CodexPorts>;

/** An engine with everything it said to the windows and to the queue. */
export function engineOn(launch: (readAnywhere: boolean) => ChildProcess, ports: Partial<CodexPorts> = {}) {
  const queue: string[] = [];
  const reports: Ended[] = [];
  const listeners = new Set<() => void>();
  const threads = new Map<string, string>();
  const chats = new Map<string, readonly ChatMessage[]>();
  let turns = 0;
  const note = (line: string) => {
    // The line goes in before the listeners run, because each of them searches `queue` for it. A
    // listener that finds its line leaves the set during this loop, which a Set permits.
    queue.push(line);
    for (const listener of listeners) listener();
  };
  const engine = createCodex<Message>({
    launch,
    serverSettings: () => '',
    outbox: {
      turnConfirmed: (_agent, id) => note(`${id} confirmed`),
      turnEnded(_agent, turnId, report) {
        // Stored before the line is noted, so the report is there by the time `ended` shows in the
        // queue.
        reports.push({ ...report, turnId });
        note(`${turnId} ended`);
      },
      turnClosed: (_agent, id) => note(`${id} closed`),
      injectAck: (_agent, id, attempt) => note(`${id} took ${attempt}`),
      injectMiss: (_agent, id, attempt) => note(`${id} missed ${attempt}`),
      injectRecall: (_agent, id, attempt) => note(`${id} recalled ${attempt}`),
    },
    liveTurns: { begin: () => undefined, discard: () => undefined },
    draft: { update: () => undefined },
    permissions: { cancelFor: () => undefined },
    power: { setBusy: () => undefined },
    // The request passes unchanged; a falsy result would make the engine refuse the turn with the
    // reason `brain`.
    seal: (_agent, _event, request) => request,
    holdWordForAnswer: () => undefined,
    observeControlShadowCodexRoute: () => undefined,
    chatStore: {
      // A chat started without a thread gets an empty id here.
      getChatMeta: (_agent, chatId) => ({ threadId: threads.get(chatId) ?? '' }),
      readJournalSync: (_agent, chatId) => ({ messages: chats.get(chatId) ?? [] }),
    },
    record: {
      askTextOf: ({ text }) => text,
      attachmentsOf: ({ attachments }) => attachments,
      userSourceOf: () => undefined,
      pictureNote: () => undefined,
    },
    ...NEIGHBOURS,
    ...ports,
  });

  const channels = new Map<string, (event: object, ...args: unknown[]) => unknown>();
  const keep = (channel: string, answer: never) => void channels.set(channel, answer);
  // `handle` and `on` share one map, so `call` reaches either kind by its channel name. The check
  // wants just a sender, which `call` supplies as `page`.
  engine.register({ handle: keep, on: keep, validateSender: ({ sender }) => sender !== undefined });
  const told: unknown[] = [];
  const page = { send: (_channel: string, data: unknown) => told.push(data), isDestroyed: () => false };
  /** A call of the workspace's own window, which then hears what is in `told`. */
  const call = (channel: string, ...args: unknown[]) => channels.get(channel)?.({ sender: page }, ...args);

  function start(text: string, options: StartOptions = {}) {
    const {
      threadId,
      instanceId = 'codex-1',
      sandbox = 'folder',
      model,
      attachments = [],
      chat = [],
    } = options;
    // The first message is `t1` with the queue id `q1`. The turn's id is also its chat's id, so
    // two starts are two chats even if they share a `threadId`.
    turns += 1;
    const id = `t${turns}`;
    const events: (CodexStreamData & { readonly text?: string })[] = [];
    const window = {
      send: (_channel: string, data: unknown) => void events.push(data as CodexStreamData),
      isDestroyed: () => false,
    };
    // Both maps are filled before `startFromOutbox` is called, since the chat store stub answers
    // from them.
    if (threadId) threads.set(id, threadId);
    chats.set(id, chat);
    const record = {
      qid: `q${turns}`,
      chatId: id,
      settings: { sandbox, ...(model && { model }) },
      brainSel: null,
      view: { instanceId },
      text,
      attachments,
    };
    // Waits for one exact line of this turn, such as `t1 closed`. It doesn't reject: if the line
    // never comes, the promise stays pending.
    const heard = (line: string) =>
      new Promise<void>((resolve) => {
        const check = () => {
          if (!queue.includes(`${id} ${line}`)) return;
          listeners.delete(check);
          resolve();
        };
        // Added first and checked at once, since the line may already be there; in that case
        // `check` takes itself out again.
        listeners.add(check);
        check();
      });
    const ofType = <Type extends CodexStreamData['type']>(type: Type) =>
      events.filter((event): event is Extract<CodexStreamData, { type: Type }> => event.type === type);
    return {
      id,
      events,
      ofType,
      started: engine.startFromOutbox(record, 'a1', id, window),
      confirmed: heard('confirmed'),
      over: heard('closed'),
      // Joins the text of all deltas, including what a later `redraft` took back; `inSight` leaves
      // that out.
      shown: () =>
        ofType('delta')
          .map((event) => event.text)
          .join(''),
      /** What the window still shows of it. */
      inSight: () =>
        events.reduce((text, event) => {
          // A redraft cuts its length off the end: after `Hello`, a length of 2 leaves `Hel`.
          if (event.type === 'redraft') return text.slice(0, -event.length);
          return event.type === 'delta' ? text + event.text : text;
        }, ''),
      threadId: () => ofType('thread')[0]?.threadId ?? '',
      // Keeps every ending event rather than the first, so a test can see whether a turn ended
      // twice.
      terminals: () => events.filter(({ type }) => type === 'done' || type === 'error'),
      report: () => reports.find(({ turnId }) => turnId === id),
      // The space after the id keeps `t1` from matching lines of `t10`. For `t1 confirmed` the cut
      // at 3 leaves `confirmed`.
      queue: () => queue.filter((line) => line.startsWith(`${id} `)).map((line) => line.slice(id.length + 1)),
    };
  }

  return { ...engine, start, call, told, queue };
}

export type TestEngine = ReturnType<typeof engineOn>;

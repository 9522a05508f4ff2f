// A run of the queue over a real data folder, with an engine that does what a test tells it. For tests and benches.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { NumberedOutboxEvent, OutboxAgent, TurnSettings } from '../../../../shared/outbox-events.ts';
import type { TurnEndReport } from '../dispatch/outbox-turns.ts';
import type { EngineAnswer, InjectFrame } from '../engine-port.ts';
import type { OutboxDeps } from '../outbox.ts';

interface Started {
  readonly qid: string;
  readonly appTurnId: string;
  readonly text: string;
  readonly settings: TurnSettings;
}

/** Everything of one run. A second call after `vi.resetModules()` is a new start of the workspace. */
export async function openRun(dir: string, more: Partial<OutboxDeps> = {}) {
  // Imported here and not at the top, because each of these modules keeps its state for as long as
  // it is loaded. After a module reset these calls load them afresh, while static imports would
  // hold on to the first run's queue.
  const [outbox, store, turnRescue, turnDraft, turnReplay, ask] = await Promise.all([
    import('../outbox.ts'),
    import('../../chats/chat-store/index.ts'),
    import('../../chats/turn-rescue.ts'),
    import('../../chats/turn-draft.ts'),
    import('../../chats/turn-replay.ts'),
    import('../turn-text/compose-ask.ts'),
  ]);
  const uploads = join(dir, 'uploads');
  mkdirSync(uploads, { recursive: true });
  const events: NumberedOutboxEvent[] = [];
  const page = {
    send: (_channel: string, event: unknown) => void events.push(event as NumberedOutboxEvent),
    isDestroyed: () => false,
  };
  // The store gets a channel that drops its handlers and has no window: the run calls the store's
  // functions directly and needs only the data folder from it.
  store.register(
    { handle: () => {}, on: () => {}, validateSender: () => true },
    { getUserDataDir: () => dir, getMainWindow: () => null },
  );
  /** While true, nothing can be written to the queue's journal, or to the chats. */
  const fails = { queue: false, chats: false };
  const full = { ok: false as const, error: 'no space' };
  const chatStore = {
    ...store,
    // The flag is read at each call, so a test can fill the disk and free it again in the middle
    // of a run. Reads go to the real store and still work meanwhile.
    appendMessage: (...message: Parameters<typeof store.appendMessage>) =>
      fails.chats ? full : store.appendMessage(...message),
    replaceChat: (...chat: Parameters<typeof store.replaceChat>) =>
      fails.chats ? full : store.replaceChat(...chat),
  };
  // Rescue appends through the wrapped store, so a saved answer meets the same full disk as the
  // other chat writes. Its lookup of what is already saved stays real.
  turnRescue.configure({
    append: chatStore.appendMessage,
    hasSaved: store.hasMessage,
  });

  // The two lists record what the queue handed over, in order. A test may replace start, inject or
  // isBusy at any time, since the port looks them up at the moment of each call.
  const engine = {
    started: [] as Started[],
    injected: [] as InjectFrame[],
    /** What the next calls answer. */
    start: async (): Promise<EngineAnswer> => ({ ok: true }),
    inject: (): EngineAnswer => ({ ok: true }),
    isBusy: false,
  };
  const perm: Record<string, string> = { claude: 'ask', codex: 'ask' };
  const port = {
    start: (
      rec: Parameters<typeof ask.askTextOf>[0] & { qid: string; settings: TurnSettings },
      _attempt: string,
      appTurnId: string,
    ) => {
      // Recorded before the answer is known, so a start that the engine refuses or never answers
      // is in the list as well.
      engine.started.push({ qid: rec.qid, appTurnId, text: ask.askTextOf(rec), settings: rec.settings });
      return engine.start();
    },
    inject: (_appTurnId: string, frame: InjectFrame) => {
      engine.injected.push(frame);
      return engine.inject();
    },
    busy: () => engine.isBusy,
  };
  outbox.configure({
    // A device is not a folder, so opening anything beneath this path fails, as a write to a
    // broken disk would. The folder is asked for through a function, which lets the failure begin
    // and end during a run.
    dataDir: () => (fails.queue ? '/dev/null' : dir),
    uploadsDir: () => uploads,
    chatStore,
    saveAnswer: turnRescue.saveWithRetry,
    hasLiveTurn: turnRescue.hasLive,
    turnDraft,
    turnReplay,
    engines: { claude: port, codex: port },
    // Read from the shared perm object, so a test that changes an entry there changes what the
    // next snapshot says.
    policySnap: (agent) => ({ perm: perm[agent] ?? 'ask' }),
    currentAcct: () => '',
    isAttachment: (path) => path.startsWith(uploads),
    isReadable: (path) => path.startsWith(uploads),
    giveToChat: (path) => path,
    fileNote: (name) => name,
    pictureNote: (name) => `${name} as a file`,
    ...more,
  });

  return {
    outbox,
    chatStore,
    engine,
    events,
    page,
    fails,
    perm,
    turnDraft,
    turnReplay,
    uploads,
    /** A message typed into column w1 of chat c1. */
    submit(text: string, fields: object = {}): string {
      // No id comes from the sender here, so a repeated call with the same text has nothing that
      // marks it as the same message.
      const answer = outbox.submit(
        null,
        { agent: 'claude', chatId: 'c1', instanceId: 'w1', text, ...fields },
        page,
      );
      if (!answer.ok) throw new Error(answer.error);
      return answer.qid;
    },
    /** The engine's whole report of a turn's end. */
    end(turn: Started | undefined, report: TurnEndReport, agent: OutboxAgent = 'claude'): void {
      // Without a turn the id is empty, which lets a test report the end of a turn that was never
      // started.
      const id = turn?.appTurnId ?? '';
      // The report goes first and the closing second; both carry the same id.
      outbox.turnEnded(agent, id, report);
      outbox.turnClosed(agent, id);
    },
    chat(chatId = 'c1', agent = 'claude') {
      // A chat with no journal reads as an empty list. The cid is kept for the user's messages
      // alone, and sourceQids and cut only where they are set, so expectations for plain messages
      // stay short.
      return (chatStore.readJournalSync(agent, chatId)?.messages ?? []).map(
        ({ role, cid, text, sourceQids, cut }) => ({
          role,
          text,
          ...(role === 'user' && { cid }),
          ...(sourceQids && { sourceQids }),
          ...(cut && { cut }),
        }),
      );
    },
    /** What a window that opens the chat is shown. */
    shown(chatId = 'c1', modeNow: object = {}) {
      const answer = outbox.attach(page, 'claude', chatId, 'w1', modeNow);
      if (!answer.ok) throw new Error(answer.error);
      return answer.records.map(({ text, state, hold, reason }) => ({ text, state, hold, reason }));
    },
  };
}

export type Run = Awaited<ReturnType<typeof openRun>>;

/** Lets every lane that was asked for run. */
export const settled = async (): Promise<void> => {
  // One round of setImmediate lets the promise callbacks already waiting run, and those may ask
  // for further rounds; five cover a chain of such hops. Waits on real timers, such as the two
  // seconds before a first retry, are not covered.
  for (let turn = 0; turn < 5; turn++) await new Promise((done) => setImmediate(done));
};

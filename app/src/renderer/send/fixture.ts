// A page with agent windows and a main process that a test plays.
import type { SubmitAnswer, SubmitPayload } from '../../shared/channels/outbox.ts';
import type { NumberedOutboxEvent, OutboxEvent, QueuedMessage } from '../../shared/outbox-events.ts';
import { addBotText } from '../feed/saved-answer.ts';
import { chatsOf } from '../state/chats.ts';
import { forgetCalls, playCalls } from '../state/testing/play-calls.ts';
import { codexPending, pending } from '../state/turns.ts';
import { type Chat, cInst, claudeInstances, codexInstances } from '../state/windows.ts';
import { drawAgentWindow } from '../windows/agent-window.ts';
import { feedOf, gbodyOf } from '../windows/lookups.ts';
import { startSend } from './start.ts';

// The window remembers it for the life of the page.
let rev = 0;

/**
 * A new object at each call, so that messages added in one test don't show up in another.
 */
export const newChat = (id: string): Chat => ({ id, title: 'Новый чат', messages: [], updatedAt: 0 });

/** Windows claude-1 and claude-2, both free; the first shows chat c1. */
export function openPage() {
  // Windows are put into the group's body further down, so this skeleton has to stand first.
  document.body.innerHTML =
    '<main class="agents"><section class="group"><div class="gbar"></div><div class="gbody"></div></section></main>';
  // The registries belong to their modules and outlive the replaced body. Left filled, they would
  // hand a new window the chat or the busy state of the last test.
  for (const registry of [claudeInstances, codexInstances, pending, codexPending]) registry.clear();
  const chats = [newChat('c1'), newChat('c2')];
  // Refills the existing array in place instead of putting another in its stead. The same chat
  // objects are returned to the test.
  chatsOf('claude').splice(0, Number.POSITIVE_INFINITY, ...chats);
  // The played main process: it records what the page asks of it, and a test may replace the
  // functions that answer. They are looked up at each call, so a replacement works from the next
  // call on.
  const bridge = {
    submitted: [] as (SubmitPayload & { crid: string })[],
    attached: [] as string[],
    told: [] as unknown[][],
    /** What the next calls answer. */
    submit: async (): Promise<SubmitAnswer> => ({ ok: true, qid: `q${bridge.submitted.length}` }),
    // The revision is read when the call is made, so a window that attaches anew gets the number
    // of the latest event.
    attach: async (): Promise<object> => ({
      ok: true,
      rev,
      records: [],
      turnLive: false,
      damaged: false,
    }),
    decide: async (): Promise<{ ok: boolean }> => ({ ok: true }),
    loggedIn: () => {},
  };
  let listener: (event: NumberedOutboxEvent) => void = () => {};
  Object.assign(window, {
    sundrel: {
      submitMessage: (crid: string, payload: SubmitPayload) => {
        // Recorded before the answer is made, so the default qid counts from one: the first
        // message gets q1, the second q2.
        bridge.submitted.push({ crid, ...payload });
        return bridge.submit();
      },
      outboxAttach: (_agent: string, _chat: string, instanceId: string) => {
        bridge.attached.push(instanceId);
        return bridge.attach();
      },
      // Several calls share the list `told`, which keeps their arguments in order but not which
      // function was called.
      outboxDecide: (...args: unknown[]) => {
        bridge.told.push(args);
        return bridge.decide();
      },
      // This answer is fixed: unlike the decision above, it can't be replaced through the bridge.
      outboxCancelChat: async (...args: unknown[]) => {
        bridge.told.push(args);
        return { ok: false };
      },
      outboxKick: (...args: unknown[]) => void bridge.told.push(args),
      // Hands the page's listener to the test, which calls `loggedIn` to play a change of the
      // connections.
      onConnectionsChanged: (listen: () => void) => {
        bridge.loggedIn = listen;
      },
      turnsOrphans: async () => ({ ok: false }),
      setUiLang: async () => {},
      stopClaude: (...args: unknown[]) => void bridge.told.push(args),
      onOutboxEvent: (listen: typeof listener) => {
        listener = listen;
      },
    },
  });
  forgetCalls();
  playCalls({
    ensureClaudeChat: (id) => {
      const inst = cInst(id);
      // Keeps a chat that the window already has. The second window starts without one and gets
      // "fresh" when a chat is first needed.
      inst.chat ??= newChat('fresh');
      return inst.chat;
    },
    addBotText,
    retellTurns: async () => {},
  });
  // The bridge and the played calls stand by now, so what the start registers lands in them.
  startSend();

  const [first, second] = ['claude-1', 'claude-2'].map((id) => {
    const col = drawAgentWindow('claude', id);
    gbodyOf(document.querySelector('.group'))?.append(col);
    return col;
  }) as [HTMLElement, HTMLElement];
  // Only the first window gets a chat, the same object that `chats` returns first.
  cInst('claude-1').chat = chats[0] as Chat;
  const input = first.querySelector('.input') as HTMLTextAreaElement;

  return {
    first,
    second,
    feed: feedOf(first) as HTMLElement,
    chats: chats as [Chat, Chat],
    bridge,
    input,
    // Plays a person who writes and presses Enter. The input event comes first, because the
    // composer brings its send state up to date on it. `key` is spread last and can add Shift or
    // replace Enter itself.
    type(text: string, key: KeyboardEventInit = {}, col = first): void {
      const field = col.querySelector('.input') as HTMLTextAreaElement;
      field.value = text;
      field.dispatchEvent(new Event('input'));
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true, ...key }));
    },
    /** With a `step` over 1 the window has missed something. */
    event(event: OutboxEvent, step = 1): void {
      // Raised before the event goes out, so a step of 1 gives the next number. From 4, a step of
      // 2 sends 6, and the missing 5 is the gap that the window can notice.
      rev += step;
      listener({ rev, ...event });
    },
    /** The texts under the person's bubbles, buttons included. */
    tags: (): (string | null)[] =>
      [...document.querySelectorAll('.queue-tag')].map(({ children }) =>
        [...children]
          .flatMap((part) => [...part.childNodes])
          .map((part) => part.textContent)
          .join(' | '),
      ),
    // Read anew from the whole document at each call, so notes of both windows are included.
    notes: (): (string | null)[] =>
      [...document.querySelectorAll('.sys-note')].map(({ textContent }) => textContent),
  };
}

/**
 * The defaults fit the opened page: a message waiting in chat c1 of window claude-1. Given fields
 * come last and win, so a test names only what matters to it.
 */
export const queued = (fields: Partial<QueuedMessage> = {}): QueuedMessage => ({
  qid: 'q1',
  crid: null,
  agent: 'claude',
  chatId: 'c1',
  seq: 1,
  state: 'queued',
  hold: null,
  reason: null,
  text: 'hello',
  quotes: [],
  atts: [],
  extraProfiles: [],
  instanceId: 'claude-1',
  restart: false,
  ...fields,
});

/** Lets the answers of the main process arrive. */
export const answered = (): Promise<void> => new Promise((done) => setTimeout(done));

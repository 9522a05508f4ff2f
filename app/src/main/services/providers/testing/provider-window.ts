/*
 * Sets up the provider services for a test and stands in for the window that talks to them.
 * `openProviderWindow` prepares keys, permissions, stores and a project, then registers the
 * channels into a map that `call` reads from. What the services send to the page is recorded on
 * its way to the test person, and `ask` runs a whole turn and sums up its events. It has to be
 * called inside a running test, since its cleanup hangs on that test's end.
 */
import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { DOUBLE_KEY, startProviderService } from '../../../../../test/doubles/provider-service.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { PermMode } from '../../../../shared/channels/access.ts';
import type { ProviderAsk } from '../../../../shared/channels/providers.ts';
import { providerAgent } from '../../../../shared/provider-agent.ts';
import { setUiLang } from '../../../core/i18n.ts';
import * as permPolicy from '../../access/perm-policy.ts';
import { sealPayload } from '../../brain/core-gateway.ts';
import { appendMessage, readJournalSync } from '../../chats/chat-store/index.ts';
import { openStore } from '../../chats/testing/chat-store-fixture.ts';
import * as edits from '../../edits/provider-edits.ts';
import { enable, enabledProject } from '../../evidence/project/testing/enabled-project.ts';
import { unfinishedSources } from '../../outbox/records/left-behind.ts';
import { createTaskRuntime } from '../../tasks/task-runtime.ts';
import { personAt } from '../../tasks/testing/person.ts';
import { saveProviderKey } from '../provider-keys.ts';
import { createProviders } from '../providers.ts';
import { type ProviderStreamEvent, STREAM_CHANNEL } from '../turn/provider-turn.ts';

/**
 * With `never[]` as arguments, a handler of any parameter types can be kept in one map.
 */
type Handler = (event: unknown, ...args: never[]) => unknown;
type Question = Partial<Omit<ProviderAsk, 'prompt' | 'providerId'>>;

interface Setting {
  /** The files of the one enabled project; without them none is enabled. */
  readonly tree?: Record<string, string>;
  readonly mode?: PermMode;
  readonly idleMs?: number;
  readonly isQuitting?: boolean;
}

// One for a whole test file: the secret box and the chat store keep the folder that they saw first.
const data = tempFolder();

/** The providers with the real guards, task memory and cards, in front of the double. The test plays the window. */
export async function openProviderWindow({
  tree,
  mode = 'ask',
  idleMs = 60_000,
  isQuitting = false,
}: Setting = {}) {
  // Comes before the stores are opened, because the first folder they see is the one they keep.
  vi.stubEnv('VARNOLT_USER_DATA', data);
  setUiLang('en');
  openStore({ data });
  const service = await startProviderService();
  onTestFinished(service.close);
  service.pointAt(data);
  const keyed = ['deepseek', 'openai', 'gemini', 'grok', 'perplexity'];
  for (const id of keyed) saveProviderKey(id, DOUBLE_KEY);
  // The mode reaches the guards through this file: each of the five providers gets the same one,
  // under its agent's name.
  const policy = Object.fromEntries(keyed.map((id) => [providerAgent(id), mode]));
  writeFileSync(join(data, 'perm-policy.json'), JSON.stringify({ policy }));
  permPolicy.init({});
  edits.init({ getBackupDir: () => join(data, 'edit-backups') });
  const project = enabledProject(tree ?? {});
  if (!tree) enable();

  const person = personAt();
  const heard: [channel: string, event: ProviderStreamEvent & { id: string }][] = [];
  const page = person.wc;
  // The original is kept before `send` is replaced; calling `page.send` inside the new one would
  // call itself without end.
  const showCard = page.send;
  page.send = (channel, event) => {
    // Recorded before it is passed on, so an event that the person answers at once already stands
    // in `heard`.
    heard.push([channel, event as never]);
    showCard(channel, event);
  };
  const power = { setBusy: vi.fn() };
  // The task folder is new for each window, unlike `data`, which the whole test file shares.
  // Messages come from the journal, so a question that `ask` has stored can be found there.
  const { createTurnTools } = createTaskRuntime({
    directory: tempFolder(),
    readSourceDeliveryReceipt: () => null,
    attachedFiles: () => [],
    messagesOf: (agent, chatId) => readJournalSync(agent, chatId)?.messages ?? [],
    unfinishedSources,
  });
  // No additions are given, so a test that needs some has to call `connect` on the returned
  // `providers`.
  const providers = createProviders({
    power,
    seal: sealPayload,
    createTurnTools,
    isQuitting: () => isQuitting,
    retryDelays: [1, 1],
    idleMs,
  });
  const handlers = new Map<string, Handler>();
  const keep = (channel: string, handler: Handler) => void handlers.set(channel, handler);
  providers.register({ handle: keep as never, on: keep as never, validateSender: () => true });
  // The sender is the same page object whose `send` is recorded, so the events of a turn arrive in
  // `heard`. A channel without a handler gives undefined and no error.
  const call = (channel: string, ...args: unknown[]) =>
    handlers.get(channel)?.({ sender: page }, ...(args as never[]));
  // Events of other turns and other channels are left out, so several turns can run in one window.
  const eventsOf = (id: string, channel: string = STREAM_CHANNEL) =>
    heard.flatMap(([on, event]) => (on === channel && event.id === id ? [event] : []));

  /** Stores the question as a window does, and gives the turn's events once it has ended. */
  async function ask(providerId: string, prompt: string, more: Question = {}) {
    // A test may fix either id, for instance to stop the turn by it or to go on with a chat.
    const { id = randomUUID(), chatId = `chat-${randomUUID()}` } = more;
    const agent = providerAgent(providerId);
    // Stored before the request goes out, because `userSource` refers to this message by its `q-`
    // id.
    await appendMessage(agent, chatId, { role: 'user', cid: `q-${id}`, text: prompt });
    const userSource = { messageRef: `q-${id}`, conversationRef: chatId, text: prompt };
    // The test's own values replace the defaults above them, but not the four fields below, which
    // have to match the stored message.
    const request = {
      history: [],
      attachments: [],
      instanceId: `${agent}-1`,
      ...more,
      id,
      chatId,
      providerId,
      prompt,
    };
    // The options are merged apart: spread as a whole, the test's `opts` would push out `level`
    // and `userSource`. The channel's call settles when the turn has ended, so the events read
    // next are complete.
    await call('provider:ask', { ...request, opts: { level: 'folder', userSource, ...more.opts } });
    const events = eventsOf(id);
    const textOf = (kind: string) =>
      events.flatMap((event) => (event.type === kind && 'text' in event ? [event.text] : []));
    // Answer pieces are joined as they came. For the kinds, a run such as tool, answer, answer,
    // done becomes tool, answer, done, so a test need not know how many pieces the stream had.
    return {
      events,
      /** The kinds in their order; a run of the same kind counts once. */
      kinds: events.map(({ type }) => type).filter((type, at, all) => type !== all[at - 1]),
      answer: textOf('answer').join(''),
      error: textOf('error').join(),
      notes: textOf('note'),
    };
  }

  return { ...project, data, service, person, page, power, providers, call, ask, eventsOf };
}

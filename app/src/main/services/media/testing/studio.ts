// The media services on their channels, with a project, a data folder and the providers' double, but without a window.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest';
import {
  DOUBLE_KEY,
  type MediaService,
  RELAY_TOKEN,
  startMediaService,
} from '../../../../../test/doubles/media-service.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { Bridge } from '../../../../shared/channels/contract.ts';
import { bridge } from '../../../../shared/channels/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import { configurePlaces } from '../../files/index.ts';
import { configureKeys, saveProviderKey } from '../../providers/provider-keys.ts';
import { createStreamRegistry } from '../../providers/stream-registry.ts';
import { registerMediaIpc } from '../columns/provider-media-ipc.ts';
import { registerAiMoney } from '../lists/ai-money.ts';
import { registerPriceLists } from '../lists/media-guide.ts';
import { configureMediaAccount, type MediaAccount } from '../media-account.ts';
import { createDesk } from '../media-desk.ts';
import { spendState } from '../media-spend.ts';
import { registerPhotos } from '../photo/media-studio.ts';
import { registerSounds } from '../sound/media-sound.ts';

/**
 * With never[] as its arguments, a handler with any parameter types can be assigned to this type.
 */
type Handler = (event: { sender: PageHandle & { id: number } }, ...args: never[]) => unknown;

export const LIBRARY = 'Студия/Медиатека проекта/Медиа';

/**
 * Makes the missing folders and returns the path, so that a call can stand where a path is
 * expected. Strings and bytes are written as they are. The check for Uint8Array covers a Buffer as
 * well, which would otherwise be written as JSON.
 */
export function put(file: string, content: Uint8Array | string | object): string {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(
    file,
    typeof content === 'string' || content instanceof Uint8Array ? content : JSON.stringify(content),
  );
  return file;
}

export const jsonAt = (file: string) => JSON.parse(readFileSync(file, 'utf8'));

/** Today's spending, as the owner sees it. */
export function spentToday(): number {
  const state = spendState();
  // NaN equals no expected sum, so a state without an owner can't pass for a day without spending.
  return state.owner ? state.today : Number.NaN;
}

/** The person is the owner, signed out, with these keys of their own. */
export function openStudio(service: MediaService, ...keys: string[]) {
  // Each studio gets two fresh folders, one for the project and one for the app's data, so files
  // of one test don't show up in another.
  const project = tempFolder();
  const data = tempFolder();
  const dir = join(project, 'Студия', 'Чат');
  mkdirSync(dir, { recursive: true });
  vi.stubEnv('VARNOLT_USER_DATA', data);
  service.pointAt(data);
  configurePlaces({ getEnabledRoots: () => [project] });
  // An empty token stands for being signed out. signIn below replaces this setting and the
  // account's.
  configureKeys({ sessionToken: () => '' });
  configureMediaAccount({ isOwner: () => true });
  for (const provider of keys) saveProviderKey(provider, DOUBLE_KEY);

  const handlers = new Map<string, Handler>();
  // Handlers for handle and on land in the same map, so a test calls both kinds alike. A channel
  // registered twice keeps the later handler.
  const add = (channel: string, handler: Handler) => void handlers.set(channel, handler);
  const registry = { handle: add, on: add, validateSender: () => true };
  // Collects what services send to the page, in order. The channel's name is dropped.
  const events: Record<string, unknown>[] = [];
  const sender = {
    id: 1,
    isDestroyed: () => false,
    send: (_channel: string, event: unknown) => void events.push(event as never),
  };
  // By default the person closes both file dialogs. These are mocks, so a test can give another
  // answer or look at the options that were passed.
  const person = {
    showOpenDialog: vi.fn(async (_options: unknown) => ({ canceled: true, filePaths: [] as string[] })),
    showSaveDialog: vi.fn(async (_options: unknown) => ({ canceled: true, filePath: '' })),
    showMessageBox: vi.fn(async (..._given: unknown[]) => ({ response: 1 })),
    trashItem: vi.fn(async (_path: string) => undefined),
  };
  const desk = createDesk({
    ...person,
    dialog: person,
    getMainWindow: () => undefined,
    getPath: (name) => join(data, name),
  });
  const streams = createStreamRegistry({ setBusy: () => undefined });
  const photos = registerPhotos(registry, desk);
  const sounds = registerSounds(registry, desk);
  registerPriceLists(registry);
  registerAiMoney(registry);
  registerMediaIpc(registry, streams, desk);
  // Gives each bridge entry a function that calls its handler directly. The handler is looked up
  // at the time of the call, so one registered later through registry is found too. A channel
  // without a handler answers undefined, and a handler that throws at once still gives a rejected
  // promise.
  const calls = Object.entries(bridge).map(([name, { channel }]) => [
    name,
    async (...args: never[]) => handlers.get(channel)?.({ sender }, ...args),
  ]);

  return {
    ...(Object.fromEntries(calls) as Bridge<typeof bridge>),
    project,
    data,
    dir,
    library: join(project, LIBRARY),
    events,
    sender,
    streams,
    person,
    /** For the services that build on these. */
    registry,
    desk,
    quit: photos.abortAll,
    // Offers the job, as JSON text, to both sections. One that answers null or undefined adds
    // nothing to the list.
    orderInWords: (path: string, job: object) =>
      [photos, sounds].flatMap((section) => section.orderInWords(path, JSON.stringify(job)) ?? []),
    quitSounds: sounds.abortAll,
    /** With the settings that the account service handed out. */
    signIn(settings: object = {}, more: Partial<MediaAccount> = {}): void {
      // Switches the studio from signed out to signed in, with service addresses that lead to the
      // double. The fields of more come last and can override any of the others, even isOwner.
      configureKeys({ sessionToken: () => RELAY_TOKEN });
      const address = (path: string) => service.url + path;
      configureMediaAccount({ isOwner: () => true, address, mediaMarkup: () => settings, ...more });
    },
  };
}

export type Studio = ReturnType<typeof openStudio>;

/** One double for the test file, with a clean bill for each test. */
export function useMediaService(): MediaService {
  // The object is returned while the tests are still being collected, before the double has
  // started. beforeAll fills this same object, so references taken early become usable. Its
  // methods can't be called outside hooks and tests.
  const service = {} as MediaService;
  beforeAll(async () => Object.assign(service, await startMediaService()).trustHere());
  beforeEach(() => service.reset());
  // Runs after a failed test too, so fake timers don't leak into the next one.
  afterEach(() => void vi.useRealTimers());
  afterAll(() => service.close());
  return service;
}

/** The answer of a call that must have succeeded. */
export async function okOf<Answer extends { ok: boolean }>(
  call: Promise<Answer>,
): Promise<Extract<Answer, { ok: true }>> {
  const answer = await call;
  // Throws with the whole answer in the message, so a failing test shows why the call was refused,
  // and the caller gets the narrowed type without a check of its own.
  if (!answer.ok) throw new Error(`Refused: ${JSON.stringify(answer)}`);
  return answer as Extract<Answer, { ok: true }>;
}

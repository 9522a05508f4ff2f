// One strict double of WaveSpeed, APIMart, fal, ElevenLabs and the account's two relays. It keeps a bill.
// Start the workspace with its `env`, after `pointAt(data)`, and paste DOUBLE_KEY for any of the providers.
import { mkdtempSync, rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { parseRecord } from '../../src/shared/values.ts';
import { addServices } from '../loopback-service.ts';
import { serveTls } from './localhost-tls.ts';
import { createOutputs, type OutputFile } from './media-outputs.ts';
import { type Body, faultAtApimart, faultAtWaveSpeed, faultOfFields } from './media-rules.ts';
import { DOUBLE_KEY, json } from './provider-service.ts';

export { DOUBLE_KEY };
/** The account session that the relays take. */
export const RELAY_TOKEN = 'double0session0for0the0relay';

type Provider = 'wavespeed' | 'apimart' | 'fal' | 'elevenlabs';

/**
 * What becomes of one submit: a status; a refusal of its content; taken, and then the line is `cut` or the answer
 * `endless`; a task that is `broken`, that ends `empty`, or `slow` for three polls, one of them refused with 429; or
 * `ok`. A prompt asks with "@@fail 500" or "@@cut".
 */
export type Fault = number | 'content' | 'cut' | 'endless' | 'broken' | 'empty' | 'slow' | 'ok';

export interface Submit {
  readonly provider: Provider;
  readonly model: string;
  readonly body: Body;
  /** Named by a submit through the relay. */
  readonly section: string | undefined;
}

/**
 * The points where `hold` can keep requests waiting. For the file store a PUT counts as `upload`
 * and any other method as `download`.
 */
type Stage = 'upload' | 'submit' | 'poll' | 'download';

/**
 * `pointAt` gives all of these the same address; the path then tells which provider is meant.
 */
const SETTINGS = ['wavespeedHost', 'apimartHost', 'falHost', 'falMediaHost', 'elevenlabsHost'];
/** How long the address of a result leads to it. */
const RESULT_MS = 24 * 3_600_000;
const MIME: Body = { '.jpg': 'image/jpeg', '.png': 'image/png', '.mp3': 'audio/mpeg', '.mp4': 'video/mp4' };
/**
 * The first match wins, and the captured part becomes the rest of the path. The apimart pattern
 * takes anything under `/v1/`, so the rows above it must stay above. The `$` behind `music`
 * matters too: `/v1/music` goes to elevenlabs, but `/v1/music/tasks/task-1` to apimart.
 */
const ROUTES: readonly (readonly [RegExp, Provider])[] = [
  [/^\/(?:api\/v3|v1\/media\/ws)\/(.*)/, 'wavespeed'],
  [/^\/(v2\/voices|v1\/music$|v1\/text-to-speech\/.*)/, 'elevenlabs'],
  [/^\/v1\/(?:media\/am\/)?(.*)/, 'apimart'],
  [/^\/(fal-ai\/.*)/, 'fal'],
];
/**
 * The last voice has neither labels nor languages, so a client has to manage without them.
 */
const VOICES = [
  {
    voice_id: 'voice-adam',
    name: 'Adam',
    labels: { gender: 'male' },
    verified_languages: [{ language: 'en' }],
  },
  {
    voice_id: 'voice-vera',
    name: 'Vera',
    labels: { gender: 'female' },
    verified_languages: [{ language: 'ru' }],
  },
  { voice_id: 'voice-river', name: 'River' },
];

function faultOfRequest({ provider, model, body }: Submit): string {
  if (provider === 'wavespeed') return faultAtWaveSpeed(model, body);
  if (provider === 'apimart') return faultAtApimart(body);
  if (provider === 'fal') return faultOfFields('prompt! image_size! num_images', body);
  return faultOfFields(model === 'v1/music' ? 'prompt! music_length_ms! model_id!' : 'text! model_id!', body);
}

/** Where a task is asked for. */
const placeOf = ({ provider, model }: Submit): string =>
  provider === 'wavespeed' ? 'predictions' : model === 'suno' ? 'music/tasks' : 'tasks';

function markedFault(body: Body): Fault {
  const [, status, word] =
    /@@(?:fail (\d+)|(content|cut|endless|broken|empty|slow))/.exec(JSON.stringify(body)) ?? [];
  return Number(status) || ((word as Fault | undefined) ?? 'ok');
}

/**
 * A submit becomes a task, polls bring the task to its end, and the outputs are then put into
 * `files` for download. The arrays and the `state` object are shared with the test, which reads
 * and changes them while the server runs.
 */
export async function startMediaService() {
  const folder = mkdtempSync(join(tmpdir(), 'varnolt-media-double-'));
  const outputs = createOutputs(folder);
  /** Every submit with a good key, and those of them that were taken and so are charged. */
  const submits: Submit[] = [];
  const bill: Submit[] = [];
  const uploads: string[] = [];
  const files = new Map<string, { bytes: Buffer; until: number }>();
  type Task = Submit & { payer: unknown; fault: Fault; polls: number; variant: number; ended?: true };
  // Tasks are not removed, even by `reset`, because the next id is taken from the size of this
  // map.
  const tasks = new Map<string, Task>();
  // Kept apart from `state`, so that `reset` can put these values back.
  const usual = { atOnce: Number.POSITIVE_INFINITY, line: true };
  const state = { ...usual };
  const scripted: Record<Provider, Fault[]> = { wavespeed: [], apimart: [], fal: [], elevenlabs: [] };
  const holds = new Map<Stage, { arrive(): void; released: Promise<void> }>();

  // Tells the holder that a request has come, then waits for the release. Without a hold it goes
  // straight on; a second arrival changes nothing, as the promise is already settled.
  async function pass(stage: Stage): Promise<void> {
    holds.get(stage)?.arrive();
    await holds.get(stage)?.released;
  }

  // Entries are not taken out of `files`, so its size gives each address a new number even when
  // two outputs have the same name.
  function addressOf({ name, bytes }: OutputFile): string {
    const path = `/files/${files.size}/${name}`;
    files.set(path, { bytes, until: Date.now() + RESULT_MS });
    return server.url + path;
  }

  /** Many services write the type before the base64 text. */
  const inText = ({ name, bytes }: OutputFile, withType: boolean): string =>
    (withType ? `data:${MIME[extname(name)]};base64,` : '') + bytes.toString('base64');

  // A task keeps its place until a poll brings its final state or `reset` ends it. With `atOnce`
  // at 2, two unfinished tasks make the provider's third submit fail, while other providers are
  // counted apart.
  const isFull = (provider: Provider): boolean =>
    [...tasks.values()].filter((task) => task.provider === provider && !task.ended).length >= state.atOnce;

  // Undefined stands for an unknown task and `busy` for a poll to be refused with 429; the caller
  // turns both into responses.
  async function poll(id: string): Promise<Body | 'busy' | undefined> {
    await pass('poll');
    const task = tasks.get(id);
    if (!task) return undefined;
    const { provider, model, body, fault } = task;
    // The old count is compared, the new one picks the reply: polls one to three give processing,
    // busy, processing. On the fourth the old count is 3, so the task finishes.
    if (fault === 'slow' && task.polls++ < 3) return task.polls === 2 ? 'busy' : { status: 'processing' };
    task.ended = true;
    if (fault === 'broken')
      return { status: 'failed', error: provider === 'apimart' ? { message: 'worker lost' } : 'worker lost' };
    const files = fault === 'empty' ? [] : outputs.madeBy(model, body, task.variant);
    const made = files.map((output) => {
      // Records such as a transcript have no bytes and go out as they are.
      if (!Buffer.isBuffer(output.bytes)) return output;
      const file = output as OutputFile;
      // Variants count from 1, so odd ones come with the type in front and even ones as bare
      // base64; a client meets both forms.
      return body.enable_base64_output ? inText(file, task.variant % 2 === 1) : addressOf(file);
    });
    if (provider === 'wavespeed') return { status: 'completed', outputs: made };
    // Songs are one record for each file. Other results are a single record whose `url` is a list,
    // under `videos` if a duration was asked for and under `images` otherwise.
    const result =
      model === 'suno'
        ? { music: made.map((url) => ({ audio_url: url })) }
        : { [body.duration ? 'videos' : 'images']: [{ url: made }] };
    return { status: 'completed', result };
  }

  // The order of the checks decides what is charged: every refusal comes before the bill, while
  // `cut` and `endless` come after it. A client whose line breaks there has therefore paid for a
  // task whose id it never received.
  async function submit(order: Submit, payer: unknown, response: ServerResponse): Promise<void> {
    const { provider, model, body } = order;
    // Noted before the wait, so a test can look at a submit that is still held.
    submits.push(order);
    await pass('submit');
    // A scripted fault goes before a mark in the body. It is taken from the queue even if the
    // fields then turn out wrong, so such a request uses it up.
    const fault = scripted[provider].shift() ?? markedFault(body);
    const wrong = faultOfRequest(order);
    if (wrong) return refuse(response, 400, wrong);
    if (isFull(provider)) return refuse(response, 429, 'Too many tasks at once');
    if (fault === 'content') return refuse(response, 400, 'The prompt was flagged as sensitive');
    // As real services do, it repeats the key in its error.
    if (typeof fault === 'number') return refuse(response, fault, `The request of ${DOUBLE_KEY} failed`);

    // `push` returns the new length, so the first charged submit is variant 1. After a `reset` the
    // count begins at 1 again, unlike the task ids.
    const variant = bill.push(order);
    const id = `task-${tasks.size + 1}`;
    tasks.set(id, { ...order, payer, fault, polls: 0, variant });
    if (fault === 'cut') return void response.destroy();
    if (fault === 'endless') return sendForEver(response);
    // These two providers answer with the result at once, so their clients have nothing to poll.
    if (provider === 'fal')
      return json(response, { images: [{ url: addressOf(outputs.picture({}, variant)) }] });
    if (provider === 'elevenlabs')
      return void response
        .writeHead(200, { 'content-type': 'audio/mpeg' })
        .end(outputs.sound(model === 'v1/music' ? 5 : 1).bytes);
    json(response, { code: 200, data: provider === 'wavespeed' ? { id } : [{ task_id: id }] });
  }

  // Addresses of files must work without a key, so a request that brings one is refused before
  // anything is stored or sent.
  async function serveFile(request: IncomingMessage, response: ServerResponse, path: string, sent: Buffer) {
    if (request.headers.authorization) return refuse(response, 400, 'A key was sent to the file store');
    await pass(request.method === 'PUT' ? 'upload' : 'download');
    // `push` gives a length of at least 1, so the file is always set. The code then goes on to the
    // lookup below, and the PUT is answered with the bytes just stored.
    if (request.method === 'PUT')
      uploads.push(server.url + path) && files.set(path, { bytes: sent, until: Infinity });
    const file = files.get(path);
    if (!file || Date.now() > file.until) return refuse(response, 404, 'No such file');
    response.writeHead(200, { 'content-type': String(MIME[extname(path)]) }).end(file.bytes);
  }

  // The checks run from the line to the file store, the route, the key and at last the kind of
  // request. The POST branch takes whatever is left, so paths with a meaning of their own, such as
  // `media/uploads`, have to be dealt with above it.
  async function answer(request: IncomingMessage, response: ServerResponse, sent: Buffer): Promise<void> {
    if (!state.line) return void response.destroy();
    const path = (request.url ?? '').replace(/\?.*/, '');
    if (path.startsWith('/files/')) return serveFile(request, response, path, sent);
    const [route, provider] = ROUTES.find(([pattern]) => pattern.test(path)) ?? [];
    if (!route || !provider) return refuse(response, 404, `No route ${path}`);
    const rest = route.exec(path)?.[1] ?? '';
    const { authorization, 'xi-api-key': elevenKey, 'x-varnolt-section': section } = request.headers;
    const key =
      provider === 'elevenlabs'
        ? elevenKey
        : authorization?.replace(provider === 'fal' ? 'Key ' : 'Bearer ', '');
    // The relays take only the session token and the direct routes only the provider key; neither
    // works in the other's place.
    const isRelayed = path.startsWith('/v1/media/');
    if (isRelayed && key !== RELAY_TOKEN) return json(response, { error: 'auth' }, 401);
    if (!isRelayed && key !== DOUBLE_KEY) return refuse(response, 401, `Incorrect API key provided: ${key}`);

    const body = parseRecord(sent.toString()) ?? {};
    if (rest === 'v2/voices') return json(response, { voices: VOICES });
    // One reply carries both spellings of the balance, so it does not matter which provider's
    // route led here.
    if (/^(user\/)?balance$/.test(rest))
      return json(response, { data: { balance: 12.5 }, remain_balance: 7.25 });
    // The address is reserved with an empty file, and the client's PUT to the same address
    // replaces the bytes.
    if (rest === 'media/uploads') {
      const url = addressOf({ name: String(body.filename), bytes: Buffer.alloc(0) });
      return json(response, { data: { download_url: url, upload: { url, method: 'PUT', headers: {} } } });
    }
    if (request.method === 'POST')
      return submit(
        {
          provider,
          model: provider === 'apimart' ? String(body.model) : rest,
          body,
          section: section as string,
        },
        key,
        response,
      );
    // `predictions/task-3/result` gives the place `predictions` and the id `task-3`; what follows
    // the id is ignored.
    const [, place, id = ''] = /^(predictions|tasks|music\/tasks)\/([^/]+)/.exec(rest) ?? [];
    const order = tasks.get(id);
    // A task is shown only at the place that fits its provider and model, and only to the key that
    // submitted it. One sent through the relay cannot be polled with the direct key.
    const task = order && place === placeOf(order) && order.payer === key ? await poll(id) : undefined;
    if (task === 'busy') return refuse(response, 429, 'Too many requests');
    return task ? json(response, { data: task }) : refuse(response, 404, 'No such task');
  }

  const server = await serveTls(folder, answer);
  return {
    /** Where the models' files are kept: one that lies there already is not made. */
    folder,
    ...server,
    submits,
    bill,
    /** The addresses of the uploaded files, in order. */
    uploads,
    fileAt: (address: unknown): Buffer | undefined =>
      files.get(String(address).replace(server.url, ''))?.bytes,
    /** `atOnce`: more tasks than that are refused with 429. Without a `line` every connection breaks off. */
    state,
    /** What becomes of this provider's next submits, one each. */
    script: (provider: Provider, ...faults: Fault[]): void => void scripted[provider].push(...faults),
    /** Keeps every request of this stage waiting until `release`; `reached` tells that the first has come. */
    hold(stage: Stage) {
      // Both promise executors run at once, so `release` is set and the hold is in force when this
      // method returns.
      let release = () => {};
      const released = new Promise<void>((resolve) => (release = resolve));
      const reached = new Promise<void>((arrive) => holds.set(stage, { arrive, released }));
      // The hold is deleted first, so later requests pass freely while the waiting ones are let
      // go. It must be called before `reset`, since afterwards `delete` finds nothing and nobody
      // is released.
      return { reached, release: () => holds.delete(stage) && release() };
    },
    reset(): void {
      // The lists are emptied in place, because tests and the service hold the same arrays.
      for (const list of [submits, bill, uploads, ...Object.values(scripted)]) list.length = 0;
      holds.clear();
      // Ended tasks no longer count towards `atOnce`, so leftovers do not fill the places of the
      // next test.
      for (const task of tasks.values()) task.ended = true;
      Object.assign(state, usual);
    },
    pointAt: (data: string): void =>
      addServices(data, Object.fromEntries(SETTINGS.map((name) => [name, server.url]))),
    close(): void {
      server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

export type MediaService = Awaited<ReturnType<typeof startMediaService>>;

const refuse = (response: ServerResponse, status: number, message: string): void =>
  json(response, { message }, status);

/**
 * Each chunk overfills the write buffer, so `drain` fires once it has been sent and asks for the
 * next. Memory stays bounded, and the flow stops when the client breaks off.
 */
function sendForEver(response: ServerResponse): void {
  const more = () => response.write(Buffer.alloc(256 * 1024, ' '));
  response.writeHead(200).on('drain', more);
  more();
}

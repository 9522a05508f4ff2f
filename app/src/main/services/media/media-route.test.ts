/*
 * Drives provider choice, submitting, polling and downloading from end to end, with faults put in
 * on purpose. Some requests go to the shared service double, whose `submits` and `bill` show who
 * was asked; others go to a hand-made transport that plays replies in order. `runClip` joins
 * quote, hold, steps and run, so the routing tests check the money as well as the result. Polling
 * tests first get a task through `takenBy`, then hand it to `followTask`. Where hours must pass,
 * the clock is a fake one and has to be moved while the promise is still pending, before it is
 * awaited.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { DOUBLE_KEY, type Fault } from '../../../../test/doubles/media-service.ts';
import { addServices, serve } from '../../../../test/loopback-service.ts';
import type { ClipJob } from '../../../shared/video/video-jobs.ts';
import { t } from '../../core/i18n.ts';
import * as apimart from './apimart.ts';
import { downloadMedia, falImageOnce } from './columns/fal.ts';
import { elevenMusicOnce, elevenTtsOnce, elevenVoices } from './columns/provider-eleven.ts';
import { run, videoCatalog, videoQuote, videoSteps } from './media-route.ts';
import { holdSpend, type SpendHold, writeLimits } from './media-spend.ts';
import { buildVideo, normalizeVideo, quoteVideo } from './media-video-models.ts';
import { followTask, type TakenTask } from './provider-tasks.ts';
import { openStudio, spentToday, useMediaService } from './testing/studio.ts';
import { type WaveSpeedStep, wsOutputBytes, wsRefusal, wsSubmit } from './wavespeed.ts';

const service = useMediaService();
const STEP = { model: 'midjourney/text-to-image', body: { prompt: 'a cat' } };
const ac = () => new AbortController();
/**
 * Each request takes the next reply, and a reply may throw instead, as a broken line does. Once
 * the list is empty the transport resolves to undefined, so a test must list a reply for each
 * request it expects.
 */
const answering = (...replies: (() => Response)[]) => (async () => replies.shift()?.()) as typeof fetch;

/**
 * The submit gets one canned answer, so no service is needed to obtain a task. A refusal throws
 * here, because a later `followTask` would otherwise fail for a reason that has nothing to do with
 * the test.
 */
async function takenBy(submit: typeof wsSubmit, answer: object, key = 'key'): Promise<TakenTask> {
  const taken = await submit(
    key,
    STEP,
    ac(),
    answering(() => Response.json(answer)),
  );
  if (!taken.ok) throw new Error(taken.error);
  return taken.task;
}

/** Five silent seconds of Kling cost $0.336 at APIMart and $0.42 at WaveSpeed. */
async function runClip(raw: object = {}, imageUrl = '') {
  // `raw` comes last, so a test can replace the model or add an image while the other fields stay
  // as they are.
  const job = normalizeVideo({ model: 'kling-3', prompt: 'waves', audio: false, ...raw }) as ClipJob;
  const ws = quoteVideo(job, 0);
  const quote = videoQuote(job, imageUrl !== '', ws);
  // The cast holds only while the price fits the limits and stays within the threshold; otherwise
  // `holdSpend` answers with a refusal that has no `pay`. That is why the tests raise the
  // threshold to 1 before they come here.
  const hold = holdSpend('video', quote.total, '', quote) as SpendHold;
  // The steps get WaveSpeed's own total, not `quote.total`, which may be APIMart's price. `run`
  // needs both purchase prices to work out how much more a fallback must hold.
  const steps = videoSteps(job, buildVideo(job, imageUrl, '', 0, null) as WaveSpeedStep, ws.total, imageUrl);
  return run(
    steps,
    ac(),
    ({ cost }) => hold.pay(cost),
    () => undefined,
    undefined,
    hold.widen,
  ).finally(hold.done);
}

// Columns: APIMart's fault, the day's limit, who is asked, what is booked, how the run ends. After
// a 500 nobody was paid, so 0.336 stays held and the fallback needs 0.084 more: that fits 0.42 but
// not 0.41. A 'broken' task was taken and paid, so the fallback needs its full 0.42, and 0.336 +
// 0.42 = 0.756 passes under 5 but not under 0.75. 'cut' and 504 leave it open whether the task was
// taken, so the price is booked and nobody else is asked.
test.each<[Fault, number, string[], number, object]>([
  ['ok', 5, ['apimart'], 0.336, { ok: true, am: true, cost: 0.336 }],
  [500, 0.42, ['apimart', 'wavespeed'], 0.42, { ok: true, am: false, cost: 0.42 }],
  [500, 0.41, ['apimart'], 0, { limit: true }],
  ['content', 5, ['apimart'], 0, { error: t('main.ws.content') }],
  ['cut', 5, ['apimart'], 0.336, { unsure: true }],
  [504, 5, ['apimart'], 0.336, { unsure: true }],
  ['broken', 5, ['apimart', 'wavespeed'], 0.756, { ok: true, am: false }],
  ['broken', 0.75, ['apimart'], 0.336, { limit: true }],
])(
  'the cheaper provider answers %s under a limit of %f: %j are asked',
  async (fault, daily, asked, spent, end) => {
    openStudio(service, 'wavespeed', 'apimart');
    // Both prices lie under this threshold, so no run stops for a confirmation and `daily` alone
    // decides.
    writeLimits({ threshold: 1, daily });
    service.script('apimart', fault);
    expect(await runClip()).toMatchObject(end);
    // The order of the submits matters as much as their number: it proves that the cheaper
    // provider went first.
    expect([service.submits.map(({ provider }) => provider), spentToday()]).toEqual([asked, spent]);
  },
);

test('at equal prices WaveSpeed goes first, and a task that it took goes to nobody else', async () => {
  openStudio(service, 'wavespeed', 'apimart');
  writeLimits({ threshold: 1 });
  // The faults are used up in order: the first clip's task breaks after it was taken, and the
  // second clip's submit is refused with 503.
  service.script('wavespeed', 'broken', 503);
  const wan = { model: 'wan-2.7', negative: 'rain' };
  const why = `${t('main.ws.failed')} · worker lost`;
  // WaveSpeed took this task before it failed, so the run ends with the worker's own message and
  // APIMart isn't asked.
  expect(await runClip(wan)).toMatchObject({ ok: false, error: why });
  // The 503 came before any task was taken, so this job may move on. It has a photo, which APIMart
  // can get by its uploaded address, hence the second argument.
  expect(await runClip({ ...wan, image: 'a.png' }, 'https://files/a.png')).toMatchObject({
    ok: true,
    am: true,
  });
  expect(service.submits.map(({ provider }) => provider)).toEqual(['wavespeed', 'wavespeed', 'apimart']);
  // The last billed body is APIMart's. It shows that the negative prompt and the photo's address
  // survive the change of provider.
  expect(service.bill.at(-1)?.body).toEqual({
    model: 'wan2.7',
    prompt: 'waves',
    duration: 5,
    resolution: '720P',
    negative_prompt: 'rain',
    image_urls: ['https://files/a.png'],
  });
});

test("the catalogue shows the cheaper provider's prices while it is switched on", () => {
  const studio = openStudio(service, 'apimart');
  // A function, because the catalogue must be built again after the switch below to show its
  // effect.
  const kling = () => videoCatalog().models.find(({ id }) => id === 'kling-3');
  // These are prices per second: 5 × 0.0672 = 0.336, the clip price used above. Sound has its own
  // price here, so the multiplier is 0; at WaveSpeed it is 0.084 × 1.5 = 0.126.
  expect(kling()).toMatchObject({ res: { '1080p': 0.0672 }, audioRes: { '1080p': 0.126 }, audioMul: 0 });
  studio.signIn({ providers: { apimart: false } });
  expect(kling()).toMatchObject({ res: { '1080p': 0.084 }, audioMul: 1.5 });
});

test('a computer that slept for two hours gets what is ready by now, however long its line needs to return', async () => {
  openStudio(service);
  vi.useFakeTimers();
  // Gives APIMart's submit the signature of `wsSubmit`, so that `takenBy` can order a song with
  // it. The step is ignored, since the body doesn't matter to a canned answer.
  const orderSong = ((key, _step, stop, transport) =>
    apimart.submit(key as string, {}, stop, apimart.SONGS, transport)) as typeof wsSubmit;
  const song = { status: 'completed', result: { music: [{ audio_url: 'https://a' }] } };
  // The same checks run for both providers, each with a finished answer in its own shape.
  const tasks = [
    [await takenBy(wsSubmit, { id: '1' }), { data: { status: 'completed', outputs: ['https://a'] } }],
    [await takenBy(orderSong, { data: [{ task_id: '1' }] }), song],
  ] as const;
  const noLine = () => {
    throw new TypeError('fetch failed');
  };
  // The clock jumps inside the first poll, so the waiting time has run out by the time the request
  // fails, just as after a real sleep.
  const sleeps = () => {
    vi.setSystemTime(Date.now() + 2 * 3_600_000);
    return noLine();
  };
  const status = (status: number) => () => new Response('', { status });
  const running = () => Response.json({ data: { status: 'processing' } });
  for (const [task, done] of tasks) {
    const follow = async (...replies: (() => Response)[]) => {
      const followed = followTask(task, { ac: ac(), transport: answering(sleeps, ...replies) });
      // A minute of fake time covers the pauses between polls. Awaiting `followed` before this
      // would hang, since nothing else moves the clock.
      await vi.advanceTimersByTimeAsync(60_000);
      return followed;
    };
    const ready = () => Response.json(done);
    // A 200 whose body isn't JSON, such as a login page of a network, says nothing about the task
    // and has to count as a fault of the line.
    const blank = () => new Response('<html>');
    // Four faults in a row after the deadline don't end the wait, because none of them tells how
    // the task stands. The fifth reply does.
    expect(await follow(noLine, status(429), status(503), blank, ready)).toEqual({
      ok: true,
      outputs: ['https://a'],
      task: expect.any(String),
    });
    const late = { ok: false, pending: true, error: t('main.ws.atWork') };
    // Here the service does answer, and the task is still running past its deadline. The follow
    // ends as pending, and the `ready` reply is left unused.
    expect(await follow(status(503), running, ready)).toEqual(late);
  }
});

test('a task outlives the key that ordered it, and may be fetched with the next one', async () => {
  openStudio(service);
  const task = await takenBy(wsSubmit, { id: '1' });
  const refused = answering(() => new Response('', { status: 401 }));
  // `pending` is what keeps the paid task: the key was refused, not the task, so it can be asked
  // for again later.
  expect(await followTask(task, { ac: ac(), transport: refused })).toMatchObject({
    error: t('main.ws.badKey'),
    pending: true,
  });
});

test('a full service is asked again for as long as it works on other tasks, and else for ten minutes', async () => {
  openStudio(service);
  vi.useFakeTimers();
  const stop = ac();
  const running: typeof fetch = async () => Response.json({ status: 'processing' });
  const task = await takenBy(wsSubmit, { id: '1' });
  // Stands for another task of this app at work. The endless wait keeps it running through the
  // three hours below.
  const other = followTask(task, { ac: stop, transport: running, waitMs: Infinity });
  let isFull = true;
  const full: typeof fetch = async () =>
    isFull ? new Response('', { status: 429 }) : Response.json({ id: '2' });
  // Not awaited yet: it has to meet 429 again and again while the clock moves on, far beyond ten
  // minutes.
  const first = wsSubmit('key', STEP, ac(), full);
  await vi.advanceTimersByTimeAsync(3 * 3_600_000);
  isFull = false;
  await vi.advanceTimersByTimeAsync(60_000);
  expect((await first).ok).toBe(true);

  isFull = true;
  stop.abort();
  // The other task must have ended before the second submit starts, or that one would go on
  // waiting as the first did.
  await other;
  const second = wsSubmit('key', STEP, ac(), full);
  // Eleven minutes is just past the ten that a submit waits when no other task is running.
  await vi.advanceTimersByTimeAsync(11 * 60_000);
  expect(await second).toMatchObject({ ok: false, code: 'busy', error: t('main.ws.busy') });
});

test('a poll ends at a refusal', async () => {
  openStudio(service);
  // The submit is canned, but the poll below has no transport of its own and goes to the service
  // double, which doesn't know this id. Hence the task carries the double's key.
  const task = await takenBy(wsSubmit, { id: 'unknown' }, DOUBLE_KEY);
  expect(await followTask(task, { ac: ac() })).toMatchObject({
    status: 404,
    error: expect.stringContaining('No such task'),
  });
});

test('a paid output is asked for again after a fault of the line, but not after a refusal or a Stop', async () => {
  const cut = () => {
    throw new TypeError('terminated');
  };
  const status = (status: number) => () => new Response('paid', { status });
  // A good reply closes each list, so a download that asks again gets the bytes and one that gives
  // up doesn't.
  const download = (stop: AbortController, ...replies: (() => Response)[]) =>
    wsOutputBytes('https://files/a.mp3', stop, answering(...replies, status(200)));
  const stopped = ac();
  const answers = [download(ac(), cut), download(ac(), status(503)), download(ac(), status(404))];
  answers.push(download(stopped, status(503)));
  // The stop comes while the download is still under way, so the good reply behind its 503 must
  // not be taken.
  stopped.abort();
  const paid = { buf: Buffer.from('paid') };
  expect(await Promise.all(answers)).toMatchObject([
    paid,
    paid,
    { ok: false, error: t('main.ws.gone') },
    { stopped: true },
  ]);
  openStudio(service);
  const picture = () => new Response('paid', { headers: { 'content-type': 'image/png' } });
  // The second downloader follows the same rule: the cut is followed by another request. The text
  // is "paid" in base64.
  expect(await downloadMedia('https://localhost/a', 'image', ac(), answering(cut, picture))).toMatchObject({
    dataBase64: 'cGFpZA==',
  });
  expect(await wsSubmit('key', STEP, stopped)).toEqual({ ok: false, stopped: true });
});

test('a paid output on a slow line arrives as long as its bytes keep coming', async () => {
  vi.useFakeTimers();
  const body = JSON.stringify({ status: 'completed', outputs: ['cGFpZA=='] });
  const slow = (async (_url, { signal } = {}) => {
    // Cut anew for each request, because `slow` serves both the poll and the download below. The
    // 45 characters make four pieces.
    const pieces = [...(body.match(/.{1,12}/g) ?? [])];
    const pull = async (stream: ReadableStreamDefaultController) => {
      // Each pull takes 50 seconds, so four pieces and the close need 250. A time limit on the
      // whole request would abort it; one that starts again with each piece doesn't.
      await vi.advanceTimersByTimeAsync(50_000);
      // A hand-made Response isn't tied to the request's signal, so the stream has to look at it
      // itself.
      signal?.throwIfAborted();
      const piece = pieces.shift();
      if (piece) stream.enqueue(Buffer.from(piece));
      else stream.close();
    };
    return new Response(new ReadableStream({ pull }));
  }) as typeof fetch;
  const task = await takenBy(wsSubmit, { id: '1' });
  // The wait of one second is over before the first piece arrives, yet an answer that has begun is
  // read to its end.
  expect(await followTask(task, { ac: ac(), transport: slow, waitMs: 1000 })).toEqual({
    ok: true,
    outputs: ['cGFpZA=='],
    task: 'predictions/1/result',
  });
  expect(await wsOutputBytes('https://files/a.mp4', ac(), slow)).toEqual({
    ok: true,
    buf: Buffer.from(body),
  });
});

test('a submit that timed out is unsure; one that could not leave is not', async () => {
  const { data } = openStudio(service);
  const late = answering(() => {
    throw new DOMException('', 'TimeoutError');
  });
  // The request may have arrived before the time ran out, so the service may have taken the task.
  // `run` books such a submit as paid and asks nobody else.
  expect(await wsSubmit('key', STEP, ac(), late)).toMatchObject({ unsure: true });
  // The time for a connection passes while a busy machine stands still, too.
  const stall = () => {
    throw new TypeError('fetch failed', { cause: { code: 'UND_ERR_CONNECT_TIMEOUT' } });
  };
  // With no connection nothing was sent, so asking again can't order twice: two stalls, then the
  // task is taken.
  const stalled = answering(stall, stall, () => Response.json({ id: '1' }));
  expect(await wsSubmit('key', STEP, ac(), stalled)).toMatchObject({ ok: true });
  const offline = { ok: false, network: true, error: t('main.ws.offline') };
  // Cyrillic letters can't stand in a header value, so fetch throws before anything is sent. That
  // reads as offline, not as unsure.
  expect(await wsSubmit('ключ\n', STEP, ac())).toEqual(offline);
  // The certificate is not this host's; then the host is not safe at all.
  for (const wavespeedHost of [service.url.replace('localhost', '127.0.0.1'), 'http://localhost']) {
    addServices(data, { wavespeedHost });
    expect(await wsSubmit(DOUBLE_KEY, STEP, ac())).toEqual(offline);
  }
});

test('no request with a key follows a redirect, and no download leaves its hosts', async () => {
  const { data } = openStudio(service);
  const paths: unknown[] = [];
  // Every request is noted before it is sent on to a path of the same server, so a redirect that
  // was followed would show up as '/elsewhere'. A 307 would repeat the method and the body as
  // well.
  const mover = await serve((request, response) => {
    paths.push(request.url);
    response.writeHead(307, { location: '/elsewhere' }).end();
  });
  onTestFinished(mover.close);
  addServices(data, {
    wavespeedHost: mover.url,
    apimartHost: mover.url,
    falHost: mover.url,
    elevenlabsHost: mover.url,
  });
  await wsSubmit('key', STEP, ac());
  await apimart.submit('key', {}, ac());
  await falImageOnce('key', 'model', '', {}, ac());
  await elevenTtsOnce('key', 'voice', '', ac());
  await elevenVoices('key');
  // Five calls, five requests: none was followed or repeated.
  expect([paths.length, paths.includes('/elsewhere')]).toEqual([5, false]);

  // Capitals and a parameter in the content type must still be read as plain `image/png`.
  const picture = () => new Response('bytes', { headers: { 'content-type': 'Image/PNG; q=1' } });
  // The picture waits behind the redirect, so a download fails below because the target is
  // refused, not because nothing is there.
  const via = (location: string) => answering(() => Response.redirect(location, 302), picture);
  expect(
    await downloadMedia('https://localhost/a', 'image', ac(), via('https://cdn.localhost/a')),
  ).toMatchObject({ mime: 'image/png' });
  expect(
    await downloadMedia('https://localhost/a', 'image', ac(), via('https://example.org/a')),
  ).toMatchObject({ ok: false });
  // This move leaves https for plain http.
  expect(await wsOutputBytes('https://files/a', ac(), via('http://router/a'))).toMatchObject({ ok: false });
});

test('an output without an end is dropped at its ceiling', async () => {
  const endless = () =>
    new Response(new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(1000)) }));
  // The stream never closes, so the size has to be counted while reading; waiting for the whole
  // body would never return.
  expect(await wsOutputBytes('https://files/a', ac(), answering(endless), 5000)).toEqual({
    ok: false,
    error: t('main.ws.audioBig'),
  });
  // Of a list of addresses the first is taken, and one with plain http is left out.
  expect(
    apimart.outputsOf({ result: { images: [{ url: ['https://a', 'https://b'] }, { url: 'http://c' }] } }),
  ).toEqual(['https://a']);
});

// A code in the body says more than the status: 400 reads as two different errors, and a 200 can
// carry a refusal. 'constructor' is a name that every plain object inherits, so a careless lookup
// would find a function instead of falling back to the status. `slice(8)` cuts off 'main.ws.',
// which leaves codes such as 'busy'.
test.each([
  [402, { error: 'balance' }, 'main.ws.vntBalance'],
  [502, { error: 'upstream' }, 'main.ws.vntOff'],
  [400, { code: 1407 }, 'main.ws.noMoney'],
  [200, { data: { code: 1200 } }, 'main.ws.content'],
  [429, { error: 'constructor' }, 'main.ws.busy'],
  [400, { code: 1402 }, 'main.ws.media'],
])('status %i with %j reads as %s', (status, data, key) =>
  expect(wsRefusal(status, data, '')).toEqual({ code: key.slice(8), error: t(key) }),
);

test('with no settings at all a pasted key goes to the public addresses', async () => {
  // With `pointAt` emptied the studio isn't directed to the double, so the built-in addresses are
  // used.
  openStudio({ ...service, pointAt: () => undefined });
  const asked: unknown[] = [];
  // `push` returns the new length, which is never 0, so each call is noted and then answered with
  // 400.
  const note = (async (url) => asked.push(url) && new Response('', { status: 400 })) as typeof fetch;
  await wsSubmit('key', STEP, ac(), note);
  await apimart.submit('key', {}, ac(), undefined, note);
  await falImageOnce('key', 'fal-ai/flux/schnell', '', {}, ac(), note);
  // Of these hosts the first two appear in the list below. The others must be turned down before
  // any request, including the one that merely ends in the same letters.
  for (const host of ['V3.fal.media', 'fal.run', 'a.fal.run', 'evilfal.media', '127.0.0.1', '[::1]'])
    await downloadMedia(`https://${host}/a`, 'image', ac(), note);
  await downloadMedia('http://fal.media/a', 'image', ac(), note);
  await elevenVoices('key', note);
  await elevenTtsOnce('key', 'a/b', '', ac(), note);
  await elevenMusicOnce('key', '', 0, ac(), note);
  // What is missing counts too: a refused host would show up here as an extra entry. The voice
  // 'a/b' is encoded, so it can't add a path segment.
  expect(asked).toEqual([
    'https://api.wavespeed.ai/api/v3/midjourney/text-to-image',
    'https://api.apimart.ai/v1/images/generations',
    'https://fal.run/fal-ai/flux/schnell',
    'https://V3.fal.media/a',
    'https://fal.run/a',
    'https://api.elevenlabs.io/v2/voices?page_size=100',
    'https://api.elevenlabs.io/v1/text-to-speech/a%2Fb?output_format=mp3_44100_128',
    'https://api.elevenlabs.io/v1/music?output_format=mp3_44100_128',
  ]);
});

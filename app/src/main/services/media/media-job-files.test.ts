/*
 * Runs orders that lie as job files in a chat, and the notes kept of the person's own orders,
 * against a double of the media service. A typical test writes a job, lists the cards, runs one by
 * its path and permit, then compares the file, the double's submits and the day's spending. Many
 * hold the poll, which leaves an order sent but not fetched while the file, keys, clock or disk
 * change under it. The submit count is the main proof: what has been ordered once is fetched
 * later, not paid for again.
 */
import { execFileSync } from 'node:child_process';
import { linkSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, utimesSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeMedia } from '../../../../test/clips.ts';
import { DOUBLE_KEY } from '../../../../test/doubles/media-service.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { callHere, callWith } from '../../core/safe/patient-fs.ts';
import { configurePlaces } from '../files/index.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { saveProviderKey } from '../providers/provider-keys.ts';
import { jsonAt, okOf, openStudio, put, spentToday, useMediaService } from './testing/studio.ts';

const service = useMediaService();
/**
 * CHEAP is one picture at 0.045 and starts without a permit. DEAR is three at 0.14, so 0.42, and
 * needs one. The sums in the tests are built from these.
 */
const CHEAP = { prompt: 'a cat', quality: '1k' } as const;
const DEAR = { prompt: 'a poster', model: 'nano-banana-pro', count: 3 };

/**
 * `folder` holds the job files of this chat, while `own` lies in the library that all chats share.
 * `run` names a job by its path alone; its `job` argument stands for what the window sends along,
 * and tests that start one job twice give the later runs another id.
 */
function openJobs(...keys: string[]) {
  const studio = openStudio(service, ...keys);
  const folder = join(studio.dir, 'Медиа', 'Задания');
  return {
    ...studio,
    folder,
    /** Of the person's own orders. */
    own: join(studio.library, 'Задания'),
    write: (name: string, job: object | string) => put(join(folder, name), job),
    cards: async () => (await okOf(studio.mediaList(studio.dir))).jobs,
    run: (jobPath: string, permit?: string, job = {}, id = 'run') =>
      studio.mediaRun(id, studio.dir, job, { jobPath, permit }),
  };
}

test('a cheap job runs by itself, a dear one only with its permit, and both files tell the outcome', async () => {
  const { write, cards, run, dir } = openJobs('wavespeed');
  expect([await cards(), readdirSync(dir)]).toEqual([[], []]);
  const cheap = write('a.json', { ...CHEAP, why: ' Fast\n and  cheap ' });
  const dear = write('b.json', DEAR);
  const [first, second] = await cards();
  expect(first).toMatchObject({
    auto: true,
    why: 'Fast and cheap',
    label: 'Seedream 5 Pro',
    quote: { total: 0.045 },
  });
  // Listing again gives the same permit, so a card that is already on screen stays usable after a
  // refresh.
  expect([second?.auto, (await cards())[1]?.permit]).toEqual([undefined, second?.permit]);

  // What the window passes beside the file is not the job.
  const { files } = await okOf(run(cheap, '', { ...DEAR }));
  expect(jsonAt(cheap)).toMatchObject({
    ...CHEAP,
    status: 'done',
    price: 0.045,
    files: files.map((file) => basename(file)),
  });
  // Without a permit the run only names the price: nothing is sent and the file stays exactly as
  // it was written.
  expect(await run(dear)).toMatchObject({ needConfirm: true, quote: { total: 0.42 } });
  expect([service.submits.length, jsonAt(dear)]).toEqual([1, DEAR]);
  await okOf(run(dear, second?.permit));
  // The two jobs add up to 0.045 + 0.42 = 0.465.
  expect([jsonAt(dear).price, spentToday(), await cards()]).toEqual([0.42, 0.465, []]);
});

test("the card's choice runs only when the file names it and the model fits the job", async () => {
  const { write, cards, run } = openJobs('wavespeed');
  // 'constructor' is a property that every plain object inherits, so a careless lookup by model
  // name would find something. The card has to offer seedream-5.5 alone, at 3 × 0.027 = 0.081.
  const job = write('a.json', { ...DEAR, cheaper: 'seedream-5.5', better: 'constructor' });
  expect((await cards())[0]?.alts).toMatchObject([
    { tag: 'cheaper', auto: true, label: 'Seedream 5.5', quote: { total: 0.081 } },
  ]);
  // The file does not name qwen-image, so this choice gets no further than the confirmation. The
  // one it does name starts without a permit.
  expect(await run(job, '', { model: 'qwen-image' })).toMatchObject({ needConfirm: true });
  expect(await run(job, '', { model: 'seedream-5.5' })).toMatchObject({ ok: true, paid: 0.081 });
});

test('one job started twice is sent once, whatever becomes of its file meanwhile', async () => {
  const { write, cards, run, mediaJobCancel, dir } = openJobs('wavespeed');
  const job = write('a.json', CHEAP);
  // Holding the poll keeps the first run between its order and its result, which is when a second
  // start could pay twice.
  const poll = service.hold('poll');
  const [first, second] = [run(job), run(job, '', {}, 'other view')];
  expect(await second).toMatchObject({ ok: false, taken: true });
  await poll.reached;
  // The file is rewritten first as running and then as if new. Neither text brings a card or a
  // second order, so a job under way must be known by more than what its file says.
  for (const rewritten of [{ ...CHEAP, status: 'running' }, CHEAP]) {
    write('a.json', rewritten);
    expect([await cards(), jsonAt(job)]).toEqual([[], rewritten]);
    expect(await run(job, '', {}, 'third view')).toMatchObject({ taken: true });
  }
  poll.release();
  await okOf(first);
  // Once finished, the job is still refused, and a late cancel leaves its status at 'done'.
  expect(await run(job)).toMatchObject({ taken: true });
  await okOf(mediaJobCancel(dir, job));
  expect([service.submits.length, jsonAt(job).status]).toEqual([1, 'done']);
});

test('a job that quitting cut short comes back after an hour, and its retry fetches what was paid for', async () => {
  // Late in the evening the hour would end on another day, with nothing spent yet.
  const noon = new Date().setHours(36);
  // Hour 36 is noon of the next day, so one hour more stays on the same date. Only Date is faked;
  // the real timers go on driving the run.
  vi.useFakeTimers({ toFake: ['Date'], now: noon });
  const { write, cards, run, quit, mediaLimits } = openJobs('wavespeed');
  const job = write('a.json', CHEAP);
  const poll = service.hold('poll');
  const running = run(job);
  await poll.reached;
  quit();
  await running;
  poll.release();
  expect([jsonAt(job).status, spentToday(), await cards()]).toEqual(['running', 0.045, []]);

  // Until now the file said 'running' and no card was shown. The listing after the hour offers the
  // retry and also writes the error into the file. The quote is null because the order has already
  // been paid for.
  vi.setSystemTime(noon + 60 * 60_000);
  const [card] = await cards();
  expect(card).toMatchObject({ retry: true, isTaken: true, quote: null });
  expect([card?.auto, jsonAt(job).error]).toEqual([undefined, t('main.mstudio.taken')]);
  // No limit holds back what costs nothing more.
  await mediaLimits({ daily: 0.01 });
  await okOf(run(job, card?.permit));
  expect([await cards(), service.submits.length, spentToday()]).toEqual([[], 1, 0.045]);
  // Else the agent would take the picture for a failed one.
  expect(jsonAt(job)).toMatchObject({ status: 'done', files: [expect.anything()] });
  for (const field of ['error', 'taken']) expect(jsonAt(job)).not.toHaveProperty(field);
});

test('what a slow service has not made in time comes back as a card that fetches it', async () => {
  const { cards, run, mediaRun, dir } = openJobs('wavespeed');
  service.script('wavespeed', 'slow');
  const poll = service.hold('poll');
  const running = mediaRun('slow', dir, CHEAP);
  await poll.reached;
  // Moving the date ten minutes on while the poll is held lets the run's time limit pass without a
  // real wait. The real clock returns before the card is fetched.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  poll.release();
  expect(await running).toMatchObject({ ok: false, pending: true, error: t('main.ws.atWork') });
  vi.useRealTimers();
  const [card] = await cards();
  expect(card).toMatchObject({ isTaken: true, job: CHEAP });
  await okOf(run(card?.path ?? ''));
  expect([service.submits.length, await cards()]).toEqual([1, []]);
});

/** What the file of that job says when the workspace ends while a service is at work on it. */
async function cutShort({ write, run }: ReturnType<typeof openJobs>, job: object) {
  const path = write('first.json', job);
  const poll = service.hold('poll');
  const running = run(path);
  await poll.reached;
  // `taken` is read while the order is out and not yet fetched. The run then goes on to its end,
  // so its order is already among the submits: a caller that later counts one submit knows that
  // the retry sent nothing.
  const { taken } = jsonAt(path);
  poll.release();
  await okOf(running);
  return { ...job, taken, status: 'failed', interrupted: true };
}

test('a paid edit is fetched once there is a line, though its source is gone and its model has another name', async () => {
  const studio = openJobs('wavespeed');
  const source = makeMedia(join(studio.library, 'a.png'), { picture: 'color=red:s=32x32' });
  const order = { ...CHEAP, model: 'nano-banana-pro', source: basename(source) };
  const job = studio.write('a.json', { ...(await cutShort(studio, order)), model: 'of an earlier version' });
  rmSync(source);
  // The source file is deleted and the model name is unknown, yet the card shows no error:
  // fetching needs neither, only the noted task.
  expect(await studio.cards()).toMatchObject([{ isTaken: true, error: '' }]);
  service.state.line = false;
  const running = studio.run(job);
  // The tick shows that the run is waiting for the line rather than failing, and only then is the
  // line restored.
  await vi.waitUntil(() => studio.events.some(({ id, type }) => id === 'run' && type === 'tick'));
  service.state.line = true;
  await okOf(running);
  // The one submit and the one upload both come from the first run.
  expect([service.submits.length, service.uploads.length]).toEqual([1, 1]);
});

test('a picture is fetched where it was ordered, though another provider has become the cheaper one', async () => {
  const studio = openJobs('apimart');
  const job = studio.write('a.json', await cutShort(studio, { ...CHEAP, model: 'gpt-image' }));
  // From here on a new order would go to wavespeed. The task exists at apimart only, so the retry
  // has to ask there, and the count stays at one.
  saveProviderKey('wavespeed', DOUBLE_KEY);
  await okOf(studio.run(job));
  expect(service.submits.length).toBe(1);
});

test('an interrupted order can be ended also while a full disk takes no note of the interruption', async () => {
  const { write, cards, folder, mediaJobCancel, dir } = openJobs('wavespeed');
  // `startedAt: 1` is one millisecond into 1970, far past the hour for which a running job is left
  // alone. Other tests write it too, to play an old interruption without moving the clock.
  const job = write('a.json', { ...CHEAP, status: 'running', startedAt: 1 });
  fillDisk(folder);
  expect(await cards()).toMatchObject([{ retry: true }]);
  // The folder is still full here, so Cancel can't count on the interruption having been noted in
  // the file.
  await okOf(mediaJobCancel(dir, job));
  expect(await cards()).toEqual([]);
});

test('a retry fetches from the provider that had taken the job, also when another comes first', async () => {
  const studio = openJobs('wavespeed', 'apimart');
  // Apimart answers the first order with a 500, so it passes on to wavespeed: two submits before
  // the retry. The retry must add no third and spend nothing, though apimart still comes first for
  // new orders.
  service.script('apimart', 500);
  const job = studio.write('a.json', await cutShort(studio, CHEAP));
  const spent = spentToday();
  await okOf(studio.run(job));
  expect(service.submits.map(({ provider }) => provider)).toEqual(['apimart', 'wavespeed']);
  expect(spentToday()).toBe(spent);
});

test('what was paid for under another key or account waits for that one', async () => {
  const studio = openJobs('wavespeed');
  const job = studio.write('a.json', await cutShort(studio, CHEAP));
  // With the key gone and an account signed in, another payer would be asked for a task that isn't
  // theirs. The run is refused and the card stays, until the first key is back.
  saveProviderKey('wavespeed');
  studio.signIn();
  expect(await studio.run(job)).toMatchObject({ ok: false, error: t('main.mstudio.otherPayer') });
  expect(await studio.cards()).toMatchObject([{ isTaken: true, quote: null }]);
  saveProviderKey('wavespeed', DOUBLE_KEY);
  await okOf(studio.run(job));
  expect(service.submits.length).toBe(1);
});

test('what one provider was paid for waits for its key, and is fetched there when another has become the first', async () => {
  const studio = openJobs('wavespeed');
  const source = basename(makeMedia(join(studio.library, 'a.png'), { picture: 'color=red:s=32x32' }));
  const job = studio.write('a.json', await cutShort(studio, { ...CHEAP, source }));
  saveProviderKey('apimart', DOUBLE_KEY);
  // Now only apimart has a key. Ordering the picture there would pay a second time, so the run is
  // refused until wavespeed's key returns.
  saveProviderKey('wavespeed');
  expect(await studio.run(job)).toMatchObject({ ok: false, error: t('main.mstudio.otherPayer') });
  expect(await studio.cards()).toMatchObject([{ isTaken: true, quote: null }]);
  saveProviderKey('wavespeed', DOUBLE_KEY);
  await okOf(studio.run(job));
  expect(service.submits.length).toBe(1);
});

test("the card's other choice is fetched after a crash, too", async () => {
  const { write, cards, run } = openJobs('wavespeed');
  const job = write('a.json', { ...DEAR, cheaper: 'seedream-5.5' });
  const poll = service.hold('poll');
  const running = run(job, '', { model: 'seedream-5.5' });
  // Each of the three pictures is a task of its own. Once all three are noted, the copy holds what
  // a crash at this moment would leave on disk.
  await vi.waitUntil(() => jsonAt(job).taken?.length === 3);
  const killed = jsonAt(job);
  poll.release();
  await okOf(running);
  // The run has ended properly by now, so the earlier text is put back over its result to play the
  // crash. The file's `model` still names the dear one; the card has to show the choice that was
  // really ordered.
  write('a.json', { ...killed, startedAt: 1 });
  expect(await cards()).toMatchObject([{ isTaken: true, label: 'Seedream 5.5' }]);
  expect(await okOf(run(job))).toMatchObject({ files: { length: 3 } });
  expect(service.submits.length).toBe(3);
});

test('of two pictures none is lost when the workspace is killed while the second is enlarged', async () => {
  const { write, cards, run, mediaLimits } = openJobs('wavespeed');
  // The higher threshold lets the 4k job start without a permit.
  await mediaLimits({ threshold: 1 });
  service.script('wavespeed', 'slow', 'ok', 'slow');
  const job = write('a.json', { ...CHEAP, quality: '4k', count: 2 });
  const running = run(job);
  // Two pictures and the enlargement of the second make three tasks. The first picture is scripted
  // as slow, so at this moment its own enlargement has not been ordered.
  await vi.waitUntil(() => jsonAt(job).taken?.length === 3);
  const killed = jsonAt(job);
  const { files } = await okOf(running);
  write('a.json', { ...killed, startedAt: 1 });
  await cards();
  const fetched = await okOf(run(job));
  const bytesOf = (paths: readonly string[], number: number) =>
    readFileSync(paths.find((path) => path.includes(`-${number}.`)) ?? '');
  // Picture 2 comes from its enlargement and equals the finished run's byte for byte. Picture 1
  // arrives at its first size with an error that says so, because a retry orders no enlargement.
  expect(bytesOf(fetched.files, 2).equals(bytesOf(files, 2))).toBe(true);
  expect([fetched.files.length, fetched.errors]).toEqual([2, [t('main.mstudio.notEnlarged')]]);
});

test('of two pictures one is here, and the other, which takes long, is fetched by a card of its own', async () => {
  const { cards, run, mediaRun, dir, own, library } = openJobs('wavespeed');
  service.script('wavespeed', 'slow', 'ok');
  const poll = service.hold('poll');
  const running = mediaRun('two', dir, { ...CHEAP, count: 2 });
  await poll.reached;
  // This order was placed without a job file, so its note lies in `own` under a name that has to
  // be looked up.
  const [note = ''] = readdirSync(own);
  // The poll of one picture can begin before the other is noted, so the test waits for both before
  // it moves the clock.
  await vi.waitUntil(() => jsonAt(join(own, note)).taken.length === 2);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  poll.release();
  expect(await okOf(running)).toMatchObject({ files: { length: 1 }, errors: [t('main.ws.atWork')] });
  vi.useRealTimers();
  const [card] = await cards();
  // The card asks for what is still owed: of a count of 2, one picture is here and 1 is left.
  expect(card).toMatchObject({ isTaken: true, job: { ...CHEAP, count: 1 } });
  expect(await okOf(run(card?.path ?? ''))).toMatchObject({ files: { length: 1 }, errors: [] });
  const pictures = readdirSync(library).filter((name) => /\.(?:jpg|png)$/.test(name));
  expect([pictures.length, service.submits.length, await cards()]).toEqual([2, 2, []]);
});

test('of two pictures the one that takes long is fetched later, though a full disk takes no note of that', async () => {
  const { cards, run, mediaRun, dir, own } = openJobs('wavespeed');
  service.script('wavespeed', 'slow', 'ok');
  const poll = service.hold('poll');
  const running = mediaRun('two', dir, { ...CHEAP, count: 2 });
  await poll.reached;
  const [note = ''] = readdirSync(own);
  await vi.waitUntil(() => jsonAt(join(own, note)).taken.length === 2);
  const toFake = ['setTimeout', 'clearTimeout', 'Date'] as const;
  // setTimeout is faked too, because the note that the full disk refuses is tried again later.
  // `shouldAdvanceTime` keeps the faked clock moving, so the run itself does not stand still.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: [...toFake], now: Date.now() + 10 * 60_000 });
  fillDisk(own);
  poll.release();
  expect(await okOf(running)).toMatchObject({ files: { length: 1 } });
  callWith(callHere);
  await vi.waitFor(async () => {
    // With the disk back to normal, each try jumps ten seconds ahead until the postponed note is
    // written and the card shows a count of 1.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await cards()).toMatchObject([{ isTaken: true, job: { count: 1 } }]);
  });
  vi.useRealTimers();
  expect(await okOf(run(join(own, note)))).toMatchObject({ files: { length: 1 } });
  expect([service.submits.length, await cards()]).toEqual([2, []]);
});

test.each(['quit', 'killed'])(
  'of two pictures one is here when the workspace is %s; only the other is fetched',
  async (end) => {
    const { cards, run, quit, mediaRun, dir, events, own, library } = openJobs('wavespeed');
    service.script('wavespeed', 'slow', 'ok');
    const running = mediaRun('two', dir, { ...CHEAP, count: 2 });
    await vi.waitUntil(() => events.some(({ type }) => type === 'file'));
    const [note = ''] = readdirSync(own);
    // This is the note as it stands once the first picture has arrived. A killed workspace writes
    // nothing after that, so the 'killed' case puts this text back; the 'quit' case keeps whatever
    // the ending run wrote.
    const atOnce = jsonAt(join(own, note));
    quit();
    await running;
    const left = end === 'killed' ? atOnce : jsonAt(join(own, note));
    put(join(own, note), { ...left, startedAt: 1 });
    const [card] = await cards();
    expect(card).toMatchObject({ isTaken: true });
    expect(await okOf(run(card?.path ?? ''))).toMatchObject({ files: { length: 1 }, errors: [] });
    const pictures = readdirSync(library).filter((name) => /\.(?:jpg|png)$/.test(name));
    expect([pictures.length, service.submits.length, await cards()]).toEqual([2, 2, []]);
  },
);

test('of an interrupted job only tasks are fetched, and a retry orders nothing beside them', async () => {
  const { write, cards, run } = openJobs('wavespeed', 'fal');
  const interrupted = { ...CHEAP, count: 2, status: 'failed', interrupted: true };
  const note = (path: string) => ({ model: 'bytedance/seedream-v5.0-pro', path });
  // Neither path names a task: 'balance' is something else, and the other climbs out with `..`.
  // They count as nothing taken, so the card quotes both pictures at their price.
  const job = write('a.json', { ...interrupted, taken: [note('balance'), note('predictions/../result')] });
  expect(await cards()).toMatchObject([{ retry: true, quote: { count: 2 } }]);
  write('a.json', { ...interrupted, taken: [note('predictions/gone/result')] });
  expect(await cards()).toMatchObject([{ isTaken: true }]);
  const errors = [t('main.mstudio.interrupted'), expect.stringContaining('No such task')];
  // Two pictures were wanted and one task was noted. The service no longer knows that task, and
  // the other picture is reported as interrupted instead of being ordered on the side.
  expect(await run(job)).toMatchObject({ ok: false, errors });
  expect([service.submits, spentToday()]).toEqual([[], 0]);
  // Then it may be ordered anew, at its price.
  expect(await cards()).toMatchObject([{ retry: true, quote: { count: 2 } }]);
});

test("the person's own order comes back in every chat of the project; one that ended leaves no file", async () => {
  const { quit, mediaList, mediaRun, dir, own } = openJobs('wavespeed');
  await okOf(mediaRun('first', dir, CHEAP));
  expect(readdirSync(own)).toEqual([]);
  const poll = service.hold('poll');
  const running = mediaRun('second', dir, CHEAP);
  await poll.reached;
  quit();
  await running;
  poll.release();
  const [name = ''] = readdirSync(own);
  // `taken` is dropped from the note. With no task to fetch, the card carries a price again, and
  // running it sends exactly one order more.
  const [{ taken: _, ...noted }, submits] = [jsonAt(join(own, name)), service.submits.length];
  // The end came before the service had answered the order.
  const order = put(join(own, name), { ...noted, startedAt: 1 });
  const otherChat = join(dir, '../Other');
  mkdirSync(otherChat);
  // The second chat never saw this order. It lists it because the note lies in the library they
  // share.
  const [card] = (await okOf(mediaList(otherChat))).jobs;
  expect(card).toMatchObject({ path: order, retry: true, job: CHEAP, quote: { total: 0.045 } });
  await okOf(mediaRun('again', otherChat, {}, { jobPath: order, permit: card?.permit }));
  expect(service.submits.length).toBe(submits + 1);
});

test('an order with a painted mask, or a long text, comes back as well, and is fetched', async () => {
  const { cards, run, quit, mediaRun, dir, own, library } = openJobs('wavespeed');
  const picture = makeMedia(join(library, 'a.png'), { picture: 'color=red:s=32x32' });
  // The padding makes the mask about 400,000 characters long, far more than the 20 KiB at which a
  // chat's job file is turned away. The note of an own order has to keep it whole.
  const mask = `data:image/jpeg;base64,${readFileSync(picture).toString('base64').padEnd(400_000, 'A')}`;
  const poll = service.hold('poll');
  const running = mediaRun('masked', dir, { prompt: 'a hat', source: basename(picture), mask });
  await poll.reached;
  quit();
  await running;
  poll.release();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * 60_000 });
  const [card] = await cards();
  expect(card).toMatchObject({ isTaken: true, job: { prompt: 'a hat', mask } });
  await okOf(run(card?.path ?? ''));
  expect([service.submits.length, readdirSync(own)]).toEqual([1, []]);
});

test("the person's own order never runs by itself at the next start, whenever the end came", async () => {
  const { cards, mediaRun, dir, own } = openJobs('wavespeed');
  const onDisk: string[] = [];
  // Files are put in place by a rename, so copying the target after each one collects the states
  // of the note that an end at different moments would leave behind.
  callWith((name, given) => {
    const answer = callHere(name, given);
    const target = String(given[1]);
    if (name === 'renameSync' && target.startsWith(own)) onDisk.push(readFileSync(target, 'utf8'));
    return answer;
  });
  onTestFinished(() => callWith(callHere));
  await okOf(mediaRun('first', dir, CHEAP));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * 60_000 });
  // Each state is replayed an hour later and has to come back as a retry. The index is the
  // message, so a failure tells which moment it was.
  for (const [moment, text] of onDisk.entries()) {
    put(join(own, 'a.own.json'), text);
    expect(await cards(), `${moment}`).toMatchObject([{ retry: true, job: CHEAP }]);
  }
  // Without this check an empty list would let the loop above pass with nothing tested.
  expect(onDisk).not.toEqual([]);
  // An agent that writes there would order without the card that names the price.
  put(join(own, 'a.own.json'), CHEAP);
  expect(await cards()).toEqual([]);
});

test('an order that a full disk kept from being sent is not sent once there is room, either', async () => {
  const { write, cards, run, folder } = openJobs('wavespeed');
  const job = write('a.json', CHEAP);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  // The job can't be marked as running, so it must not be sent: after a crash nothing would tell
  // that it had been paid for.
  fillDisk(folder);
  const error = t('main.mstudio.jobNotMarked');
  expect(await run(job)).toMatchObject({ ok: false, error });
  callWith(callHere);
  // Once there is room, the postponed write marks the job as failed with the same error. Otherwise
  // it would still look new and be listed and started again.
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(10_000);
    expect(jsonAt(job)).toMatchObject({ status: 'failed', error });
  });
  expect([await cards(), service.submits]).toEqual([[], []]);
});

test('a missing key and a limit leave a job to be listed again; its own fault and Cancel end it', async () => {
  const { write, cards, run, mediaLimits, mediaJobCancel, dir, signIn } = openJobs();
  const good = write('a.json', CHEAP);
  const bad = write('b.json', { kind: 'upscale' });
  expect(await run(good)).toMatchObject({ noKey: true });
  signIn();
  await mediaLimits({ daily: 0.01 });
  expect(await run(good)).toMatchObject({ limit: true });
  // The first job was refused twice for reasons outside it, so it stays listed, with an empty
  // permit while the limit holds. The second asks for an enlargement without a source, a fault of
  // its own that its run records as failed.
  expect(await cards()).toMatchObject([
    { permit: '' },
    { error: t('main.mstudio.noSource'), job: { kind: 'upscale' } },
  ]);
  await run(bad);
  await okOf(mediaJobCancel(dir, good));
  expect([jsonAt(good).status, jsonAt(bad).status, await cards()]).toEqual(['canceled', 'failed', []]);
});

test('what is no job file of this chat is neither listed nor run', async () => {
  const { write, cards, run, folder, project } = openJobs('wavespeed');
  const foreign = put(join(tempFolder(), 'foreign.json'), CHEAP);
  // Each file breaks one rule: cut-off JSON, a list, 20 × 1024 + 1 bytes, a subfolder, another
  // chat. The big one is padded with spaces and still parses, so its size alone rules it out.
  const files = [
    write('half.json', '{"prompt": "a c'),
    write('list.json', [CHEAP]),
    write('big.json', JSON.stringify(CHEAP).padEnd(20 * 1024 + 1)),
    write('below/a.json', CHEAP),
    put(join(project, 'Студия/Другой/Медиа/Задания/a.json'), CHEAP),
    ...['link', 'twin', 'pipe'].map((name) => join(folder, `${name}.json`)),
  ];
  symlinkSync(foreign, join(folder, 'link.json'));
  // A hard link passes as a regular file inside the folder, and only its link count gives it away.
  linkSync(foreign, join(folder, 'twin.json'));
  // Opening a pipe that nobody writes to would block, so the listing must get past it without
  // waiting.
  execFileSync('mkfifo', [join(folder, 'pipe.json')]);
  expect(await cards()).toEqual([]);
  for (const file of files)
    expect(await run(file), file).toEqual({ ok: false, error: t('main.mstudio.badJob') });
  expect([service.submits, jsonAt(foreign)]).toEqual([[], CHEAP]);
});

test('sixty jobs written at once give sixty pictures, though the service takes ten at a time', async () => {
  const { write, cards, mediaRun, dir } = openJobs('wavespeed');
  service.state.atOnce = 10;
  const jobs = Array.from({ length: 60 }, (_, n) => write(`product ${n}.json`, CHEAP));
  const runs: Promise<unknown>[] = [];
  // Jobs that were started leave the list, so the loop ends when none waits. It starts them
  // without regard to the ten the service takes; the rest have to wait their turn, not fail.
  for (let waiting = await cards(); waiting.length > 0; waiting = await cards())
    for (const { path, auto } of waiting) if (auto) runs.push(mediaRun(path, dir, {}, { jobPath: path }));
  await Promise.all(runs);
  expect(jobs.map(jsonAt).filter(({ status }) => status !== 'done')).toEqual([]);
  // Sixty pictures at 0.045 make 2.7, each billed once.
  expect([service.bill.length, spentToday()]).toEqual([60, 2.7]);
});

test("a chat's 61st job is seen among the finished ones", async () => {
  const { write, cards } = openJobs('wavespeed');
  // The finished files are dated 1 to 60 seconds into 1970. The new one comes last both by date
  // and by name, so a listing that stopped after the first sixty would miss it.
  for (let n = 0; n < 60; n++) utimesSync(write(`job ${n}.json`, { ...CHEAP, status: 'done' }), n + 1, n + 1);
  write('zebra.json', CHEAP);
  expect((await cards()).map(({ name }) => name)).toEqual(['zebra.json']);
});

test('what is made for a project stays with it when a folder around it is taken for another project’s', async () => {
  const { project, write, run, mediaFollow } = openJobs('wavespeed');
  // Both the project and the folder around it are enabled, so the job's path lies under two roots
  // at once.
  configurePlaces({ getEnabledRoots: () => [dirname(project), project] });
  const polls = service.hold('poll');
  const job = write('a.json', CHEAP);
  void run(job);
  await polls.reached;
  // The call names the outer folder while the job is under way. The result must still reach the
  // job's file at its old place, which is why the test watches that file and not the run.
  await mediaFollow(dirname(project), join(project, 'elsewhere'));
  polls.release();
  await expect.poll(() => jsonAt(job).status).toBe('done');
});

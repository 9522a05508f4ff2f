// A paid order whose disk fills up at any of its steps. VARNOLT then ends and starts again, with room on the disk.
import { cpSync, readdirSync, renameSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeMedia } from '../../../../../test/clips.ts';
import { t } from '../../../core/i18n.ts';
import { namesIn } from '../../../core/look-up.ts';
import { callHere, callWith } from '../../../core/safe/patient-fs.ts';
import { configurePlaces } from '../../files/index.ts';
import { fillDisk } from '../../files/testing/full-disk.ts';
import { jsonAt, LIBRARY, put, spentToday, useMediaService } from '../../media/testing/studio.ts';
import { openVideoStudio } from '../testing/video-studio.ts';

const service = useMediaService();
type Studio = ReturnType<typeof openVideoStudio>;

/** As another process: nothing but the disk is left of what the one before knew. */
async function startAgain({ data, project }: Studio, root = project): Promise<Studio> {
  // Timers of the old start must not fire in the new one. Together with the module reset this is
  // what ends a run that a test left going.
  vi.clearAllTimers();
  vi.resetModules();
  vi.setSystemTime(Date.now() + 2 * 3_600_000);
  const [again, files, paid] = await Promise.all([
    import('../testing/video-studio.ts'),
    import('../../files/index.ts'),
    import('../../media/paid-files.ts'),
  ]);
  // The new studio has a data folder and a project of its own. From the old data only paid-results
  // is carried over, and the old project is reached through root. Both must be in place before
  // bringPaidHome, which works from them.
  const s = again.openVideoStudio(service, 'wavespeed', 'apimart');
  cpSync(join(data, 'paid-results'), join(s.data, 'paid-results'), { recursive: true });
  files.configurePlaces({ getEnabledRoots: () => [root] });
  paid.bringPaidHome();
  return s;
}

/**
 * run and list are names of studio methods, looked up as s[run] and s[list], so one test body
 * serves all four kinds. The const assertion keeps them literal, which this lookup needs for its
 * types.
 */
const SECTIONS = {
  picture: { folder: 'Медиа', job: { prompt: 'a cat' }, run: 'mediaRun', list: 'mediaList' },
  song: {
    folder: 'Медиа/Звук',
    job: { style: 'jazz', model: 'minimax' },
    run: 'soundRun',
    list: 'soundList',
  },
  voice: { folder: 'Медиа/Звук', job: { kind: 'speech', text: 'Hi' }, run: 'soundRun', list: 'soundList' },
  clip: { folder: 'Медиа/Видео', job: { prompt: 'Rain' }, run: 'videoRun', list: 'videoList' },
} as const;

/** When the disk fills up, what is told before the end, and what the job file says in the end. */
const STEPS = [
  { full: 'before it is marked as started', told: false, status: 'failed', charged: 0 },
  { full: 'while it is sent', at: 'submit', status: 'done', charged: 1 },
  { full: 'while it is made', at: 'poll', status: 'done', charged: 1 },
  { full: 'before it is marked as done', at: 'poll', only: 'jobs', told: true, status: 'done', charged: 1 },
  {
    full: 'before it is marked as failed',
    at: 'poll',
    fault: 'broken',
    told: false,
    status: 'failed',
    charged: 1,
  },
] as const;
/**
 * Four kinds times five steps make 20 cases. The undefined defaults come first so that a step
 * overrides just what it names, and each case has the same fields. Without at, the disk is full
 * before the run begins.
 */
const CASES = Object.entries(SECTIONS).flatMap(([what, section]) =>
  STEPS.map((step) => ({
    at: undefined,
    only: undefined,
    told: undefined,
    fault: 'ok' as const,
    ...step,
    what,
    ...section,
  })),
);

// The run is stopped at a chosen step, the disk fills, the workspace quits, and a new start has to
// settle the order. In the end the job file has its right status, no card is left, and the bill
// shows no second charge.
test.each(CASES)('a $what whose disk is full $full', async ({ folder, job, run, list, ...step }) => {
  const s = openVideoStudio(service, 'wavespeed');
  await s.mediaLimits({ threshold: 1 });
  service.script('wavespeed', step.fault);
  const jobs = join(s.dir, folder, 'Задания');
  const jobPath = put(join(jobs, 'a.json'), job);
  await s[list](s.dir);
  // With shouldAdvanceTime the faked clock still runs on by itself, while a test can also push it
  // ahead. What is not in the list, such as setImmediate, stays real.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  // Holds must be set before the run starts, or the service could answer first.
  const hold = step.at && service.hold(step.at);
  // An order caught while it is sent needs a second stop at its first poll. Otherwise it could be
  // finished before the workspace quits.
  const poll = step.at === 'submit' && service.hold('poll');
  if (!hold) fillDisk(s.project);
  const running = s[run]('run', s.dir, {} as never, { jobPath });
  if (hold) {
    await hold.reached;
    // With just the jobs folder full, the result can still be saved but its job file cannot be
    // marked. The run then answers ok, although the file on the disk does not say so yet.
    fillDisk(step.only ? jobs : s.project);
    hold.release();
  }
  // Three ways to know that the run has got far enough: it polls, so the order went out; it says
  // that it waits for the disk; or it has ended with the answer that the step names.
  if (poll) await poll.reached;
  else if (step.told === undefined)
    await expect.poll(() => s.events).toContainEqual(expect.objectContaining({ type: 'waits', for: 'disk' }));
  else expect(await running).toMatchObject({ ok: step.told });
  s.quitAll();
  await running;
  // Let go only once the old run has ended, so that the result is left for the next start to
  // fetch.
  if (poll) poll.release();

  const next = await startAgain(s);
  const cards = async () => {
    const listed = await next[list](s.dir);
    return listed.ok ? listed.jobs : expect.fail(listed.error);
  };
  // The new start brings things home in the background, so the marks have to be gone before the
  // cards are looked at.
  const isOwed = () => readdirSync(join(next.data, 'paid-results')).some((name) => name.endsWith('.mark'));
  await expect.poll(isOwed).toBe(false);
  // Only what the service still has is offered, and fetching that costs nothing.
  for (const card of await cards()) {
    expect(card).toMatchObject({ isTaken: true, quote: null });
    expect(await next[run]('again', s.dir, {} as never, { jobPath })).toMatchObject({ ok: true });
  }
  await expect.poll(() => jsonAt(jobPath).status).toBe(step.status);
  // Fetching a taken order again adds nothing to the bill: it is 0 where the order was not sent
  // and 1 otherwise, even where the result was broken.
  expect([service.bill.length, await cards()]).toEqual([step.charged, []]);
});

// Here the disk fills after the restart, when the paid order is already offered as a card. The
// fetch has to wait for room instead of failing, and to go on by itself once there is some.
test.each(Object.entries(SECTIONS))(
  'a %s that is paid for is fetched though the disk is still full, and comes home once there is room',
  async (_what, { folder, job, run, list }) => {
    const s = openVideoStudio(service, 'wavespeed');
    await s.mediaLimits({ threshold: 1 });
    const jobPath = put(join(s.dir, folder, 'Задания/a.json'), job);
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    const hold = service.hold('poll');
    const running = s[run]('run', s.dir, {} as never, { jobPath });
    await hold.reached;
    s.quitAll();
    await running;
    hold.release();

    const next = await startAgain(s);
    expect(await next[list](s.dir)).toMatchObject({ jobs: [{ isTaken: true }] });
    // startAgain has reset the modules, so the imports at the top belong to the old start. Filling
    // the disk through them would not reach the new one.
    const [disk, { callWith: callBy }] = await Promise.all([
      import('../../files/testing/full-disk.ts'),
      import('../../../core/safe/patient-fs.ts'),
    ]);
    disk.fillDisk(s.project);
    const again = next[run]('again', s.dir, {} as never, { jobPath });
    const waits = expect.objectContaining({ type: 'waits', for: 'disk' });
    await expect.poll(() => next.events).toContainEqual(waits);
    // While the fetch waits, its card is gone, so the same order cannot be taken up twice.
    expect(await next[list](s.dir)).toMatchObject({ jobs: [] });
    // Putting the plain file calls back is what makes room. The ten seconds after it let the
    // waiting write try again.
    callBy(callHere);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await again).toMatchObject({ ok: true });
    await expect.poll(() => jsonAt(jobPath).status).toBe('done');
    expect(service.bill.length).toBe(1);
  },
);

// Just the index beside the files is full, so the file itself is saved while its entry has to
// wait. The order is given directly, without a job file.
test.each(Object.entries(SECTIONS))(
  'a %s that just fits on the disk gets its title and words once these fit, too',
  async (_what, { folder, job, run }) => {
    const s = openVideoStudio(service, 'wavespeed');
    await s.mediaLimits({ threshold: 1 });
    const library = join(s.project, LIBRARY, '..', folder);
    // The index is named after the run method: mediaRun gives .media.json, soundRun .sound.json
    // and videoRun .video.json.
    const index = join(library, `.${run.replace('Run', '')}.json`);
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] });
    fillDisk(index);
    const running = s[run]('run', s.dir, job as never);
    await expect.poll(() => s.events).toContainEqual(expect.objectContaining({ type: 'waits', for: 'disk' }));
    callWith(callHere);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await running).toMatchObject({ ok: true });
    const made = namesIn(library).filter((name) => /^\d.*\.(jpg|png|mp3|mp4)$/.test(name));
    // The index must name exactly the files that were made, and there must be one: the wait must
    // not save the file a second time.
    expect(Object.keys(jsonAt(index).items)).toEqual(made);
    expect(made).toHaveLength(1);
  },
);

// The same wait as before, but the process ends in the middle of it. The title must then reach the
// index from what is left on the disk.
test.each(Object.entries(SECTIONS))(
  'a %s that waits only for its title has it after a restart, once',
  async (_what, { folder, job, run, list }) => {
    const s = openVideoStudio(service, 'wavespeed');
    await s.mediaLimits({ threshold: 1 });
    const library = join(s.project, LIBRARY, '..', folder);
    const index = join(library, `.${run.replace('Run', '')}.json`);
    const jobPath = put(join(s.dir, folder, 'Задания/a.json'), { ...job, title: 'Monday' });
    await s[list](s.dir);
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    fillDisk(index);
    // Not awaited and not told to quit, for a killed process gets no chance to tidy up.
    void s[run]('run', s.dir, {} as never, { jobPath });
    await expect.poll(() => s.events).toContainEqual(expect.objectContaining({ type: 'waits', for: 'disk' }));
    // Killed: nothing of the run goes on.
    const next = await startAgain(s);
    await expect.poll(() => jsonAt(jobPath).status).toBe('done');
    const made = namesIn(library).filter((name) => /^\d.*\.(jpg|png|mp3|mp4)$/.test(name));
    expect(jsonAt(jobPath).files).toEqual(made);
    // Comparing the whole list of entries also checks its length, so a second entry for the same
    // file would fail here.
    expect(Object.entries(jsonAt(index).items)).toMatchObject([[made[0], { title: 'Monday' }]]);
    expect(await next[list](s.dir)).toMatchObject({ jobs: [] });
  },
);

// The job file cannot take the cancellation while the project is full. It still has to be answered
// with ok, hide the card after the restart, and be written into the file once there is room.
test.each(Object.entries(SECTIONS))(
  'a %s that is canceled on a full disk stays so',
  async (_what, { folder, job, list }) => {
    const s = openVideoStudio(service, 'wavespeed');
    const jobPath = put(join(s.dir, folder, 'Задания/a.json'), job);
    await s[list](s.dir);
    fillDisk(s.project);
    // The three sections cancel through methods with different names, so the right one is picked
    // by the name of the list method.
    const mark = { mediaList: s.mediaJobCancel, soundList: s.soundJobMark, videoList: s.videoJobMark }[list];
    expect(await mark(s.dir, jobPath, 'canceled')).toEqual({ ok: true });
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    const next = await startAgain(s);
    expect(await next[list](s.dir)).toMatchObject({ ok: true, jobs: [] });
    await expect.poll(() => jsonAt(jobPath).status).toBe('canceled');
  },
);

// The order goes through three starts: the first pays, the second begins to fetch on a full disk
// and quits, and the third has to bring the file home without being asked. What the second start
// noted must therefore outlive it.
test.each(Object.entries(SECTIONS))(
  'a paid %s that is fetched on a disk that stays full comes home after a second restart, too',
  async (_what, { folder, job, run, list }) => {
    const s = openVideoStudio(service, 'wavespeed');
    await s.mediaLimits({ threshold: 1 });
    const jobPath = put(join(s.dir, folder, 'Задания/a.json'), job);
    await s[list](s.dir);
    const poll = service.hold('poll');
    const running = s[run]('run', s.dir, {} as never, { jobPath });
    await poll.reached;
    s.quitAll();
    await running;
    poll.release();
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    const next = await startAgain(s);
    const card = { path: jobPath, isTaken: true, quote: null };
    expect(await next[list](s.dir)).toMatchObject({ jobs: [card] });
    const [full, disk] = await Promise.all([
      import('../../files/testing/full-disk.ts'),
      import('../../../core/safe/patient-fs.ts'),
    ]);
    full.fillDisk(s.project);
    const again = next[run]('again', s.dir, {} as never, { jobPath });
    const waits = expect.objectContaining({ type: 'waits', for: 'disk' });
    await expect.poll(() => next.events).toContainEqual(waits);
    next.quitAll();
    await again;
    disk.callWith(disk.callHere);
    // The second start has a project folder of its own, so the first one's, where the job lies, is
    // named here. The default root would be the wrong folder.
    const last = await startAgain(next, s.project);
    await expect.poll(() => jsonAt(jobPath).status).toBe('done');
    expect([await last[list](s.dir), service.bill.length]).toMatchObject([{ jobs: [] }, 1]);
  },
);

// Two pictures are two orders with one file each, and a song taken apart is one order with two
// files. This is why left differs: the waiting picture comes home by itself and the other is
// fetched, whereas the song's order is fetched whole.
test.each([
  { ...SECTIONS.picture, job: { prompt: 'a cat', count: 2 }, tasks: 2, left: 1 },
  { ...SECTIONS.song, job: { kind: 'stems', song: 'a.mp3' }, tasks: 1, left: 2 },
])('of two files one waits for room when the workspace ends; $left still to be fetched', async (order) => {
  const { folder, run, list, tasks, left } = order;
  const s = openVideoStudio(service, 'wavespeed');
  makeMedia(join(s.library, 'Звук/a.mp3'), { sound: 'sine=440', seconds: 1 });
  const jobPath = put(join(s.dir, folder, 'Задания/a.json'), order.job);
  await s[list](s.dir);
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  // The first order is answered at once and the second slowly, so that one file is already waiting
  // for room while the other is still being made.
  service.script('wavespeed', 'ok', 'slow');
  const poll = service.hold('poll');
  const running = s[run]('run', s.dir, {} as never, { jobPath });
  // All orders must be noted in the job file before the disk fills up. One that was not noted
  // could not be found again after the restart.
  await expect.poll(() => jsonAt(jobPath).taken?.length).toBe(tasks);
  fillDisk(s.project);
  poll.release();
  await expect.poll(() => s.events).toContainEqual(expect.objectContaining({ type: 'waits', for: 'disk' }));
  s.quitAll();
  await running;
  const next = await startAgain(s);
  await expect.poll(() => next[list](s.dir)).toMatchObject({ jobs: [{ isTaken: true }] });
  const fetched = await next[run]('again', s.dir, {} as never, { jobPath });
  expect(fetched).toMatchObject({ ok: true, files: { length: left } });
  // The fetch reports the files of its own run, but the job file must list both, whichever way
  // they came.
  expect(jsonAt(jobPath)).toMatchObject({ status: 'done', files: { length: 2 } });
  // Two pictures cost two charges and the two tracks one, and the fetch after the restart adds
  // none.
  expect(service.bill.length).toBe(tasks);
});

// One order brings two tracks, and the disk has room for the first alone. After the restart the
// order is offered again, and fetching it must complete the pair without doubling the track that
// is already there.
test.each([
  ['a song taken apart one track', { kind: 'stems', song: 'a.mp3' }],
  ['a pair of songs one', { model: 'suno-5', variants: 2, lyrics: 'La la la' }],
])('of %s fits on the disk when the workspace ends; the other is fetched', async (_what, job) => {
  const { folder, run, list } = SECTIONS.song;
  const s = openVideoStudio(service, 'wavespeed', 'apimart');
  const sounds = join(s.library, 'Звук');
  makeMedia(join(sounds, 'a.mp3'), { sound: 'sine=440', seconds: 1 });
  const jobPath = put(join(s.dir, folder, 'Задания/a.json'), job);
  await s[list](s.dir);
  // Made tracks begin with a digit, so the source song a.mp3 is not counted.
  const tracks = () => namesIn(sounds).filter((name) => /^\d.*\.mp3$/.test(name));
  callWith((name, given) => {
    // Refuses to create a new file for a track as soon as one track is there. The count is taken
    // at each call, so the first gets through and the second meets ENOSPC. All other file calls go
    // on as usual.
    if (name === 'openSync' && given[1] === 'wx' && String(given[0]).includes('.mp3.') && tracks().length > 0)
      throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
    return callHere(name, given);
  });
  // This copy of the module is shared by the tests of the file, so the plain calls must be put
  // back even if the test fails.
  onTestFinished(() => callWith(callHere));
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const running = s[run]('run', s.dir, {} as never, { jobPath });
  await expect.poll(() => s.events).toContainEqual(expect.objectContaining({ type: 'waits', for: 'disk' }));
  expect(tracks()).toHaveLength(1);
  s.quitAll();
  await running;
  const next = await startAgain(s);
  expect(await next[list](s.dir)).toMatchObject({ jobs: [{ isTaken: true }] });
  expect(await next[run]('again', s.dir, {} as never, { jobPath })).toMatchObject({ files: { length: 2 } });
  // Still two, so the track saved before the restart was not written again under another name.
  expect(tracks()).toHaveLength(2);
  expect(service.bill).toHaveLength(1);
});

// The picture is saved, but its job file still looks unfinished when the project moves to another
// folder. What is known about the end must move along with the path, or the picture would be
// offered and fetched once more.
test.each(['at once', 'after a restart'])(
  'a picture whose end a full disk took no note of is not offered again where its project is found %s',
  async (when) => {
    const s = openVideoStudio(service, 'wavespeed');
    await s.mediaLimits({ threshold: 1 });
    const jobs = join(s.dir, 'Медиа/Задания');
    const jobPath = put(join(jobs, 'a.json'), { prompt: 'a cat' });
    await s.mediaList(s.dir);
    const hold = service.hold('poll');
    const running = s.mediaRun('run', s.dir, {} as never, { jobPath });
    await hold.reached;
    fillDisk(jobs);
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    hold.release();
    expect(await running).toMatchObject({ ok: true });
    const found = `${s.project} on a larger disk`;
    renameSync(s.project, found);
    // This sets the places for the running workspace. A new start gets them from startAgain, which
    // is why found is passed there as well.
    configurePlaces({ getEnabledRoots: () => [found] });
    const next = when === 'at once' ? s : await startAgain(s, found);
    await next.mediaFollow(s.project, found);
    const placeOf = (path: string) => path.replace(s.project, found);
    // The card must be gone already at this point, before the file is marked. Only then does the
    // clock move on, so that the late mark can be written at the new path.
    expect(await next.mediaList(placeOf(s.dir))).toMatchObject({ ok: true, jobs: [] });
    await vi.advanceTimersByTimeAsync(30_000);
    await expect.poll(() => jsonAt(placeOf(jobPath)).status).toBe('done');
  },
);

// Data and project lie on the same full disk here, so not even a note about the order can be kept
// elsewhere. Such an order must fail before it is sent, and a new start must not send it either.
test('an order that the only disk is too full for is not sent after a restart, be it the first one', async () => {
  const s = openVideoStudio(service, 'wavespeed');
  await s.mediaLimits({ threshold: 1 });
  const jobPath = put(join(s.dir, 'Медиа/Задания/a.json'), { prompt: 'a cat' });
  await s.mediaList(s.dir);
  // Only what is kept for it can be given up.
  const room = join(s.data, 'paid-results/room');
  // The reserve is made in the background. The wait goes on while the file is missing or still
  // empty, since the disk must not fill before it is there.
  await vi.waitUntil(() => statSync(room, { throwIfNoEntry: false })?.size);
  fillDisk(dirname(s.data), 'ENOSPC', room);
  expect(await s.mediaRun('run', s.dir, {} as never, { jobPath })).toMatchObject({ ok: false });
  s.quitAll();
  const next = await startAgain(s);
  await expect.poll(() => jsonAt(jobPath).status).toBe('failed');
  expect([await next.mediaList(s.dir), service.submits]).toMatchObject([{ jobs: [] }, []]);
});

// An order without a job file is held to the same rule: if it cannot be noted, it is refused with
// a message, nothing goes to the service and nothing counts as spent today.
test.each(Object.entries(SECTIONS))(
  "the person's own %s is not sent while a full disk takes no note of it",
  async (_what, { job, run, list }) => {
    const s = openVideoStudio(service, 'wavespeed');
    await s.mediaLimits({ threshold: 1 });
    await s[list](s.dir);
    fillDisk(s.project);
    const error = t('main.mstudio.jobNotMarked');
    expect(await s[run]('run', s.dir, job as never)).toMatchObject({ ok: false, error });
    expect([service.submits, spentToday()]).toEqual([[], 0]);
  },
);

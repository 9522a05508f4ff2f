// What was paid for arrives, in all three sections, whatever happens to the disk and the project meanwhile.
import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeMedia } from '../../../../../test/clips.ts';
import { startAccountService } from '../../../../../test/doubles/account-service.ts';
import { t } from '../../../core/i18n.ts';
import { accountAddress } from '../../account/account-call.ts';
import { mediaMarkup, sessionToken, storeToken } from '../../account/account-store.ts';
import { createAccount } from '../../account/varnolt-account.ts';
import { configurePlaces } from '../../files/index.ts';
import { configureMediaAccount, paidWorkEnds } from '../../media/media-account.ts';
import { bringPaidHome } from '../../media/paid-files.ts';
import { jsonAt, okOf, put, spentToday, useMediaService } from '../../media/testing/studio.ts';
import { configureKeys } from '../../providers/provider-keys.ts';
import { openVideoStudio } from '../testing/video-studio.ts';

/**
 * One double serves all tests here: `hold` keeps one kind of request back until `release`, and
 * `bill` lists what was charged. The first three tests each wait for exactly three entries, so
 * every test has to start with an empty bill.
 */
const service = useMediaService();

/**
 * Starts the three runs without awaiting them and returns their promises. The run ids are the
 * names by which the first test finds their events, and the settings stay empty because the order
 * itself lies in the job file.
 */
const orderAll = (
  s: ReturnType<typeof openVideoStudio>,
  { photo, song, video }: Record<'photo' | 'song' | 'video', string>,
) => [
  s.mediaRun('photo', s.dir, {}, { jobPath: photo }),
  s.soundRun('song', s.dir, {} as never, { jobPath: song }),
  s.videoRun('video', s.dir, {}, { jobPath: video }),
];

test('a photo, a song and a video wait for their project and for the disk, and every cent has its file', async () => {
  const s = openVideoStudio(service, 'wavespeed');
  await s.mediaLimits({ threshold: 1 });
  const media = join(s.dir, 'Медиа');
  // The refused job has to stay the first key: the results are read back by `Object.values` and
  // split into one refusal and the rest.
  const jobs = {
    refused: put(join(media, 'Задания/refused.json'), { prompt: 'a dog @@content' }),
    photo: put(join(media, 'Задания/cat.json'), { prompt: 'a cat' }),
    song: put(join(media, 'Звук/Задания/song.json'), { style: 'jazz', model: 'minimax' }),
    video: put(join(media, 'Видео/Задания/rain.json'), { prompt: 'Rain' }),
  };
  const library = dirname(s.library);
  await okOf(s.videoList(s.dir));
  // Polls are held before the first order, so all three are charged while no result can arrive
  // yet. That leaves time to take the project and the disk away.
  const polls = service.hold('poll');
  // Only timeouts are faked, so half a minute of waiting passes at once. They also advance with
  // the real clock, so short waits inside the runs do not hang.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] });
  const running = orderAll(s, jobs);
  const refused = s.mediaRun('refused', s.dir, {}, { jobPath: jobs.refused });
  await expect.poll(() => service.bill.length).toBe(3);

  // Without an argument this looks for `waits` events whose `for` is undefined, which tell that a
  // wait is over. Events pile up over the test, so repeats and any order are accepted.
  const waitingFor = (what?: string) =>
    expect
      .poll(() =>
        s.events.filter((event) => event.type === 'waits' && event.for === what).map(({ id }) => id),
      )
      .toEqual(expect.arrayContaining(['photo', 'song', 'video']));
  const later = () => vi.advanceTimersByTimeAsync(30_000);
  // With no enabled root the project counts as away. This must come before the release, or the
  // results would be saved straight away.
  configurePlaces({ getEnabledRoots: () => [] });
  polls.release();
  expect((await refused).ok).toBe(false);
  await waitingFor('project');
  // Nothing can be written below a file.
  put(library, '');
  // The project returns only after the library folder has been blocked, so the runs pass from
  // waiting for the project to waiting for the disk and save nothing in between.
  configurePlaces({ getEnabledRoots: () => [s.project] });
  await later();
  await waitingFor('disk');
  // The blocker is a plain file, so removing it needs no `recursive`. The next 30 seconds bring
  // another try.
  rmSync(library);
  await later();

  await Promise.all(running);
  await waitingFor();
  const [refusal, ...made] = Object.values(jobs).map((file) => jsonAt(file));
  expect([refusal, ...made]).toMatchObject([{ status: 'failed' }, ...made.map(() => ({ status: 'done' }))]);
  const files = [readdirSync(s.d.media), readdirSync(s.d.sound), readdirSync(s.d.video)].flat();
  // Takes the first file name of each finished job and looks for it in the three folders together.
  for (const {
    files: [file],
  } of made)
    expect(files).toContain(file);
  // The day's sum equals the prices of the three finished jobs alone, so the refused one added
  // nothing. The comparison is rounded because prices are added as floating-point numbers.
  expect(spentToday()).toBeCloseTo(
    made.reduce((sum, { price }) => sum + price, 0),
    6,
  );
});

test('what still waits for the disk when the workspace ends comes home at the next start', async () => {
  const s = openVideoStudio(service, 'wavespeed');
  const jobs = {
    photo: put(join(s.dir, 'Медиа/Задания/cat.json'), { prompt: 'a cat' }),
    song: put(join(s.dir, 'Медиа/Звук/Задания/song.json'), { style: 'jazz', model: 'minimax' }),
    video: put(join(s.dir, 'Медиа/Видео/Задания/rain.json'), { prompt: 'Rain' }),
  };
  const library = dirname(s.library);
  await okOf(s.videoList(s.dir));
  const polls = service.hold('poll');
  const running = orderAll(s, jobs);
  await expect.poll(() => service.bill.length).toBe(3);
  // A file cannot take the place of a folder, so the library folder is removed first. Both steps
  // come before the release, so that no result finds a writable disk.
  rmSync(library, { recursive: true, force: true });
  put(library, '');
  polls.release();
  const kept = join(s.data, 'paid-results');
  // Each result that cannot be put in its place yet has one `.paid` file in the data folder, so
  // the length of this list is the number still waiting.
  const waiting = () => readdirSync(kept).filter((name) => name.endsWith('.paid'));
  await expect.poll(waiting).toHaveLength(3);
  // The workspace may end only once all three results are kept on disk. The runs then settle
  // although their files have not reached the project.
  s.quitAll();
  await Promise.all(running);

  // Two hours, 7,200,000 ms, are added to the clock, so the jobs look old. `Date` is faked here
  // too, and before `bringPaidHome`, so that its timers and its sense of time are the faked ones.
  const later = Date.now() + 2 * 3_600_000;
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout', 'Date'], now: later });
  bringPaidHome();
  // A job whose result waits is not offered for money once more, however long it waits. Its card says for what.
  const cards = async () => {
    // A listing that fails adds no cards, so three matching cards also show that all three
    // sections could be listed.
    const listings = await Promise.all([s.mediaList, s.soundList, s.videoList].map((list) => list(s.dir)));
    return listings.flatMap((listing): readonly object[] => (listing.ok ? listing.jobs : []));
  };
  // A null quote means that the card names no price, and the error tells what the result waits
  // for.
  const card = { quote: null, error: t('mstudio.waits.disk') };
  await expect.poll(cards).toMatchObject([card, card, card]);
  rmSync(library);
  await vi.advanceTimersByTimeAsync(30_000);
  // The kept files go away once their results have been put into the project. Only then are the
  // job files and folders compared.
  await expect.poll(waiting).toEqual([]);
  expect(await cards()).toEqual([]);
  const made = Object.values(jobs).map((file) => jsonAt(file));
  expect(made).toMatchObject(made.map(() => ({ status: 'done' })));
  const files = [readdirSync(s.d.media), readdirSync(s.d.sound), readdirSync(s.d.video)].flat();
  expect(files).toEqual(expect.arrayContaining(made.flatMap((job) => job.files)));
  // The prompt comes back with the picture, so what describes a result outlives the restart as
  // well as its bytes.
  const prompts = (await okOf(s.mediaList(s.dir))).items.map(({ meta }) => meta?.prompt);
  expect(prompts).toEqual(['a cat']);
});

test.each(['while it is made', 'after the next start'])(
  'what was ordered arrives where the person finds the project again, %s',
  async (when) => {
    const s = openVideoStudio(service, 'wavespeed');
    const jobs = {
      photo: put(join(s.dir, 'Медиа/Задания/cat.json'), { prompt: 'a cat' }),
      song: put(join(s.dir, 'Медиа/Звук/Задания/song.json'), { style: 'jazz', model: 'minimax' }),
      video: put(join(s.dir, 'Медиа/Видео/Задания/rain.json'), { prompt: 'Rain' }),
    };
    await okOf(s.videoList(s.dir));
    const polls = service.hold('poll');
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] });
    const running = orderAll(s, jobs);
    await expect.poll(() => service.bill.length).toBe(3);
    // The new name only adds to the old path, so a path below the old project can be turned into
    // the new one by replacing its beginning.
    const found = `${s.project} of 2026`;
    // It stays open until the person finds it again or the workspace starts anew.
    renameSync(s.project, found);
    polls.release();
    const kept = join(s.data, 'paid-results');
    const waiting = () => readdirSync(kept).filter((name) => name.endsWith('.paid'));
    await expect.poll(waiting).toHaveLength(3);
    // In this case the runs are ended and the kept results are taken up anew, with no project
    // known at first. In the other case the original runs simply go on waiting.
    if (when === 'after the next start') {
      s.quitAll();
      await Promise.all(running);
      configurePlaces({ getEnabledRoots: () => [] });
      bringPaidHome();
    }
    // The move is told before the new root is enabled, so that the next try already knows where
    // the old path leads.
    await s.mediaFollow(s.project, found);
    configurePlaces({ getEnabledRoots: () => [found] });
    await vi.advanceTimersByTimeAsync(30_000);

    await expect.poll(waiting).toEqual([]);
    // The studio's own paths still name the old folder, so each one has to be translated before it
    // is read.
    const placeOf = (path: string) => path.replace(s.project, found);
    const ended = () => Object.values(jobs).map((file) => jsonAt(placeOf(file)));
    // A mark that the file could not take while its folder was away comes with the next try.
    await vi.waitFor(async () => {
      // Each attempt moves the clock another ten seconds, so later tries get their turn until all
      // three files say done.
      await vi.advanceTimersByTimeAsync(10_000);
      expect(ended()).toMatchObject(Array(3).fill({ status: 'done' }));
    });
    const made = ended();
    const files = [s.d.media, s.d.sound, s.d.video].flatMap((folder) => readdirSync(placeOf(folder)));
    expect(files).toEqual(expect.arrayContaining(made.flatMap((job) => job.files)));
    const prompts = (await okOf(s.mediaList(placeOf(s.dir)))).items.map(({ meta }) => meta?.prompt);
    // The old folder must not exist again: a result written to the old path would have created it
    // anew.
    expect([prompts, existsSync(s.project)]).toEqual([['a cat'], false]);
  },
);

test('what was paid for is fetched also when the files are gone that it was made from', async () => {
  const s = openVideoStudio(service, 'wavespeed');
  await s.mediaLimits({ threshold: 5 });
  const sources = [
    makeMedia(join(s.d.media, 'face.png'), { picture: 'color=s=90x160' }),
    makeMedia(join(s.d.sound, 'Song.wav'), { sound: 'sine=1000', seconds: 3 }),
    makeMedia(join(s.d.video, 'Clip.mp4'), { picture: 'testsrc2=s=160x90:r=30', seconds: 2 }),
  ];
  // `talk` has to stay first: `videos[0]` is started alone, and the rest are taken with
  // `slice(1)`.
  const orders = {
    talk: { kind: 'talk', image: 'face.png', audio: 'Song.wav', from: 0, to: 3 },
    clip: { image: 'face.png', prompt: 'Rain' },
    upscale: { kind: 'upscale', video: 'Clip.mp4' },
    extend: { kind: 'extend', video: 'Clip.mp4' },
  };
  const folder = join(s.dir, 'Медиа');
  const videos = Object.entries(orders).map(([name, job]) =>
    put(join(folder, 'Видео/Задания', `${name}.json`), job),
  );
  const words = { kind: 'edit', mode: 'words', song: 'Song.wav', lyrics: 'New words', at: 1, until: 2 };
  const song = put(join(folder, 'Звук/Задания/song.json'), words);
  await okOf(s.videoList(s.dir));
  const runVideo = (jobPath = '') => s.videoRun(jobPath, s.dir, {}, { jobPath });
  // A function rather than a list of promises, because the same orders are run twice: before the
  // workspace ends and again after the sources are gone.
  const runOthers = () => [
    ...videos.slice(1).map(runVideo),
    s.soundRun('song', s.dir, {} as never, { jobPath: song }),
  ];
  // The singer's bare voice is paid for first.
  const voice = service.hold('poll');
  const talk = runVideo(videos[0]);
  await voice.reached;
  voice.release();
  // The second hold follows the first release at once, so it catches the talk's next poll and
  // keeps the other four orders unfinished too.
  const polls = service.hold('poll');
  await polls.reached;
  const running = [talk, ...runOthers()];
  // Counts the tasks noted in each job file. The talk has two, the bare voice and the clip, and
  // the others have one each. Quitting sooner could leave a paid task without its note.
  const taken = () => [...videos, song].map((job) => jsonAt(job).taken?.length);
  await expect.poll(taken, { timeout: 20_000 }).toEqual([2, 1, 1, 1, 1]);
  s.quitAll();
  await Promise.all(running);
  polls.release();

  for (const file of sources) rmSync(file);
  // Only the start time is replaced, with a very old one. The noted tasks stay, and the second run
  // depends on them.
  for (const job of [...videos, song]) put(job, { ...jsonAt(job), startedAt: 1 });
  const listed = [(await okOf(s.videoList(s.dir))).jobs, (await okOf(s.soundList(s.dir))).jobs].flat();
  // A missing source would normally be an error on the card. Here the error is empty, because the
  // tasks are already taken and only have to be fetched.
  expect(listed).toMatchObject(Array(5).fill({ isTaken: true, error: '' }));
  const made = await Promise.all([runVideo(videos[0]), ...runOthers()]);
  expect(made).toMatchObject(made.map(() => ({ ok: true })));
  // Two tasks for the talk and one for each of the four others make 6, the same as before the
  // restart, so the second run ordered nothing new.
  expect(service.bill).toHaveLength(6);
});

test('whoever signs out while the account pays still gets everything, and is then signed out at the service', async () => {
  // No provider key is given, so the work can only be paid through the account's session.
  const s = openVideoStudio(service);
  await s.mediaLimits({ threshold: 5 });
  const account = await startAccountService(service.url);
  onTestFinished(account.close);
  account.pointAt(s.data);
  account.sessions.set('session', account.people.owner);
  storeToken('session');
  configureKeys({ sessionToken });
  configureMediaAccount({ isOwner: () => true, address: accountAddress, mediaMarkup });
  // The page and window calls are stubs, while `paidWorkEnds` is the real one, since the sign-out
  // has to know when the paid runs are over.
  const shell = {
    takeLinks: vi.fn(),
    bringForward: vi.fn(),
    tellPage: vi.fn(),
    openExternal: vi.fn(),
    paidWorkEnds,
  };
  createAccount(shell).register(s.registry);
  makeMedia(join(s.d.media, 'face.png'), { picture: 'color=s=90x160' });
  makeMedia(join(s.d.sound, 'Song.wav'), { sound: 'sine=1000', seconds: 3 });

  // All submits are held, so the sign-out falls while the five orders are still on their way.
  const submits = service.hold('submit');
  const talk = { kind: 'talk', image: 'face.png', audio: 'Song.wav', from: 1, to: 11 };
  const running = [
    // Enlarged by a second task, and the singer's voice is cut out before the clip is made.
    s.mediaRun('photo', s.dir, { prompt: 'a cat', quality: '4k' }),
    s.soundRun('song', s.dir, { style: 'jazz', model: 'minimax' } as never),
    s.soundRun('voice', s.dir, { kind: 'voice', text: 'Good evening' } as never),
    s.videoRun('video', s.dir, { prompt: 'Rain' }),
    s.videoRun('talk', s.dir, talk),
  ];
  await expect.poll(() => service.submits.length).toBe(5);
  // The elements are awaited in turn, so `who` is asked after the logout has answered. The app
  // already shows nobody signed in while the paid runs go on.
  expect([await s.varnoltAccount('logout'), await s.varnoltAccount('who')]).toMatchObject([
    { state: 'out' },
    { signed: false },
  ]);
  // A new order finds no key, although the five older ones may still finish.
  expect(await s.mediaRun('late', s.dir, { prompt: 'a dog' })).toMatchObject({ noKey: true });
  submits.release();
  expect(await Promise.all(running)).toMatchObject(running.map(() => ({ ok: true })));
  // The enlarged photo and the talk need two tasks each, the other three one: 2 + 2 + 3 = 7. The
  // second tasks are submitted after the sign-out and still go through.
  expect(service.bill).toHaveLength(7);
  // The session at the service ends on its own some time after the last run, hence the poll.
  await expect.poll(() => account.sessions.size).toBe(0);
});

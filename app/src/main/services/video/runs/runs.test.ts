// Paid runs against the providers' double.
import { existsSync, mkdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg, makeClip, makeMedia, soundOf } from '../../../../../test/clips.ts';
import { faultAtWaveSpeed } from '../../../../../test/doubles/media-rules.ts';
import { setUiLang, t } from '../../../core/i18n.ts';
import { info } from '../../media/media-ffmpeg.ts';
import { buildVideo, normalizeVideo, VIDEO_MODELS } from '../../media/media-video-models.ts';
import type { Run } from '../../media/paid-runs.ts';
import { jsonAt, okOf, put, spentToday, useMediaService } from '../../media/testing/studio.ts';
import { openVideoStudio } from '../testing/video-studio.ts';
import { setMeta } from '../video-index.ts';
import { finish } from './video-finish.ts';
import { planVideo, type VideoPlan } from './video-plan.ts';

const service = useMediaService();
/**
 * Song.wav lasts 3 seconds, so a range from 1 to 11 runs past its end and leaves two seconds to
 * sing.
 */
const TALK = { kind: 'talk', image: 'face.png', audio: 'Song.wav', from: 1, to: 11 };

/**
 * Opens a studio with the named providers' keys, a limit of 1 before a run asks and 50 a day, plus
 * the photo and the song that the jobs name. `entry` reads the index from disk at each call, so it
 * shows what was really saved. `run` uses the job's own text as run id, so equal jobs share an id.
 */
async function studio(...keys: string[]) {
  const s = openVideoStudio(service, ...keys);
  await s.mediaLimits({ threshold: 1, daily: 50 });
  makeMedia(join(s.d.media, 'face.png'), { picture: 'color=s=90x160' });
  makeMedia(join(s.d.sound, 'Song.wav'), { sound: 'sine=1000', seconds: 3 });
  const entry = (file: string) => jsonAt(s.d.index).items[basename(file)];
  return { ...s, entry, run: (job: object) => s.videoRun(JSON.stringify(job), s.dir, job) };
}

test('the provider takes the request of every model', () => {
  // Models without `t2v` cannot work from words alone, so they are tried only with a photo.
  for (const [model, { t2v }] of Object.entries(VIDEO_MODELS))
    for (const image of t2v ? ['', 'https://photo'] : ['https://photo']) {
      // The model's name stands in both arrays so that a failure says which one it was. A step
      // without a body gives false instead of an empty string and fails as well.
      const step = buildVideo(normalizeVideo({ model, prompt: 'p', negative: 'n' }), image);
      expect([model, 'body' in step && faultAtWaveSpeed(step.model, step.body)]).toEqual([model, '']);
    }
});

test('a dear clip from a photo is made after its card, and its scenes share one permit', async () => {
  const s = await studio('wavespeed');
  const job = { model: 'luma-ray-3.2', resolution: '1080p', image: '../face.png', prompt: 'A smile, slowly' };
  // The price of 2 is above the limit of 1, so the run returns a quote and submits nothing.
  expect([await s.run(job), service.submits]).toMatchObject([{ needConfirm: true, quote: { total: 2 } }, []]);
  expect(await s.videoQuote(s.dir, job, 0)).not.toHaveProperty('permit');
  // One scene costs 2 and a day allows 50: 25 scenes make exactly 50 and pass, 26 make 52 and are
  // refused.
  const dearer = async (scenes: number) => (await okOf(s.videoQuote(s.dir, job, scenes))).overLimit;
  expect([await dearer(25), await dearer(26)]).toEqual(['', expect.stringContaining('50,00')]);
  // The permit is for two scenes. Runs `a` and `b` use it up, and a third run with the same permit
  // has to ask again.
  const { permit } = await okOf(s.videoQuote(s.dir, job, 2));
  const [made] = await Promise.all(['a', 'b'].map((id) => okOf(s.videoRun(id, s.dir, job, { permit }))));
  expect(await s.videoRun('c', s.dir, job, { permit })).toMatchObject({ needConfirm: true });
  // Two clips at 2 each make 4. The size was not ordered: 9:16 is the shape of the 90x160 photo.
  expect([spentToday(), service.bill[0]?.body.size]).toEqual([4, '9:16']);
  expect(s.entry(made?.file ?? '')).toMatchObject({
    kind: 'video',
    title: 'A smile, slowly',
    model: 'Luma Ray 3.2',
    ratio: '',
    price: 2,
    duration: 5,
  });
  // Ticks are left out because their number depends on timing. An event without a stage is told by
  // its type.
  const told = s.events
    .filter(({ id, type }) => id === 'a' && type !== 'tick')
    .map(({ type, stage }) => stage ?? type);
  expect(told).toEqual(['upload', 'make', 'paid', 'save']);
});

test('the card of an order says what is made, how long and at what price', () => {
  // The expected sentences are English, so the language is set before any card is worded.
  setUiLang('en');
  const s = openVideoStudio(service, 'wavespeed');
  const media = join(s.dir, 'Медиа');
  // The job file is never written: the card is worded from its path and the job alone. The folder
  // decides the section, and an empty one means pictures.
  const order = (folder: string, job: object) =>
    s.orderInWords(join(media, folder, 'Задания', 'a.json'), job);
  const told = (folder: string, job: object) => order(folder, job)?.lines;
  expect(told('', { prompt: 'a cat', quality: '1k', count: 2 })).toEqual([
    '≈ $0.09 for 2, without another question',
    'Picture: a cat',
    expect.stringMatching(/^Seedream 5 Pro · 1K · \d+:\d+$/),
  ]);
  // Exact prices and sizes belong to the model list, so the patterns only fix the form of the line
  // and its promise to ask again.
  expect(told('Видео', { kind: 'video', prompt: 'a sea', model: 'veo-3.5', duration: 8 })).toEqual([
    expect.stringMatching(/^≈ \$\d+\.\d\d\d?, and you are asked again before it is paid$/),
    'Clip: a sea',
    expect.stringMatching(/^Veo.* · 8 s · \d+p · \d+:\d+$/),
  ]);
  expect(told('Звук', { kind: 'sfx', prompt: 'rain', duration: 5, draft: true })).toEqual([
    expect.stringMatching(/It only fills in the form, and you start it$/),
    'Sound effect: rain',
    expect.stringMatching(/ · 5 s$/),
  ]);
  // When the source is missing, the first line gives the reason in place of a price.
  expect(told('Видео', { kind: 'upscale', video: 'gone.mp4' })?.[0]).toBe(t('main.mvideo.noVideo'));
  makeMedia(join(s.d.video, 'a.mp4'), { picture: 'color=s=16x16', seconds: 0.2 });
  const clips = [{ name: 'a.mp4' }, { name: 'a.mp4' }];
  expect(told('Видео', { kind: 'montage', title: 'Trip', clips })).toEqual([
    'The whole film anew: Trip',
    'a.mp4 · a.mp4',
  ]);
  put(join(s.d.video, '.video.json'), { items: { 'a.mp4': { title: 'Our match' } } });
  expect(told('Видео', { kind: 'subs', video: 'a.mp4' })?.at(-1)).toMatch(/ · Our match$/);
  const sea = { kind: 'video', prompt: 'a sea', model: 'veo-3.5', duration: 8 };
  // A clip that is asked about again or only fills in the form is not paid at once, and neither is
  // a montage. `draft` and a foreign `kind` change nothing for a picture.
  const paidAtOnce = [
    { prompt: 'a cat' },
    // Neither means anything to a picture.
    { prompt: 'a cat', draft: true },
    { prompt: 'a cat', kind: 'timeline' },
    sea,
    { ...sea, draft: true },
    { kind: 'upscale', video: 'gone.mp4' },
    { kind: 'montage', title: 'Trip', clips },
  ].map((job) => order(job.prompt === 'a cat' ? '' : 'Видео', job)?.isPaidAtOnce);
  expect(paidAtOnce).toEqual([true, true, true, false, false, true, false]);
  // No card is worded for a job that is already done, nor for a file outside the job folders.
  expect(order('', { prompt: 'a cat', status: 'done' })).toBeUndefined();
  expect(s.orderInWords(join(s.project, 'a.json'), { prompt: 'a cat' })).toBeUndefined();
});

test('the price is that of the provider who took the task, and a photo needs the key for uploads', async () => {
  const job = { model: 'kling-3', prompt: 'Dance', audio: false };
  const both = await studio('wavespeed', 'apimart');
  expect((await okOf(both.run(job))).paid).toBe(0.336);
  // After the failure at the first provider the other one takes the task, and its price of 0.42
  // counts: 0.336 + 0.42 = 0.756.
  service.script('apimart', 500);
  const { paid, file } = await okOf(both.run(job));
  expect([paid, both.entry(file).price, spentToday()]).toEqual([0.42, 0.42, 0.756]);
  // The only key here cannot upload a photo, so the run stops for want of a key, though the same
  // clip without a photo would go through.
  const one = await studio('apimart');
  expect(await one.run({ ...job, image: 'face.png' })).toMatchObject({ noKey: true });
});

test("an agent's job tells its outcome in its file; a stop leaves the task paid and writes no video", async () => {
  const s = await studio('wavespeed');
  const video = basename(makeClip(join(s.d.video, 'talk.mp4')));
  const [subs = '', slow = '', edit = ''] = [
    { kind: 'subs', video },
    { prompt: 'Rain' },
    { kind: 'timeline' },
  ].map((job, i) => put(join(s.d.jobs, `${i}.json`), job));
  expect((await okOf(s.videoList(s.dir))).jobs).toHaveLength(3);
  const lines = [{ start: 0, end: 0.8, text: 'Hello there' }];
  // Another closed chat has ordered them too.
  const other = join(dirname(s.dir), 'Other');
  mkdirSync(other);
  // The other chat is entered before the run, so saving the subtitles has to add this chat to the
  // list and not replace it.
  setMeta(s.d, { [video]: { joins: 'Other' } });
  expect(await s.videoRun('s', s.dir, {}, { jobPath: subs })).toMatchObject({
    file: join(s.d.video, video),
    subs: lines,
  });
  expect(readFileSync(join(s.d.video, 'talk.srt'), 'utf8')).toBe(
    '1\n00:00:00,000 --> 00:00:00,800\nHello there\n',
  );
  expect([jsonAt(subs), s.entry(video).subs]).toMatchObject([
    { status: 'done', files: ['talk.srt'], text: 'Hello there' },
    lines,
  ]);
  // They wait while the video lies in the trash.
  const trashed = join(s.data, video);
  renameSync(join(s.d.video, video), trashed);
  // The answer is empty while the file is gone, yet nothing is used up: the same phrases are still
  // handed out once the video is back.
  expect(await s.videoJoining(s.dir)).toEqual([]);
  renameSync(trashed, join(s.d.video, video));
  // The window that shows the film next puts them in, also after a restart.
  for (const chat of [s.dir, other])
    expect([await s.videoJoining(chat), await s.videoJoining(chat)]).toEqual([
      [{ name: video, subs: lines }],
      [],
    ]);

  const polling = service.hold('poll');
  const running = s.videoRun('r', s.dir, {}, { jobPath: slow });
  // The stop comes after the provider has taken the task, so the price stays in the day's sum
  // while the job ends as canceled.
  await polling.reached;
  await s.videoStop('r');
  expect([await running, jsonAt(slow), spentToday()]).toMatchObject([
    { stopped: true },
    { status: 'canceled' },
    0.202,
  ]);
  // The provider's late answer must no longer write anything. The file list at the end still shows
  // only the talk and its subtitles.
  polling.release();
  // The calls run in turn: `done` is refused as a mark, `applied` is taken, and the finished film
  // adds its file name without changing that status.
  expect([
    await s.videoJobMark(s.dir, edit, 'done' as never),
    await s.videoJobMark(s.dir, edit, 'applied'),
    await s.videoJobFilm(s.dir, edit, { ok: true, file: join(s.d.video, 'film.mp4') }),
    jsonAt(edit),
  ]).toMatchObject([{ ok: false }, { ok: true }, { ok: true }, { status: 'applied', files: ['film.mp4'] }]);
  expect([(await okOf(s.videoList(s.dir))).jobs, s.videoFiles()]).toEqual([[], ['talk.mp4', 'talk.srt']]);
});

test('the text of a clip is paid for once, until the clip or the language is another', async () => {
  const s = await studio('wavespeed');
  const video = basename(makeClip(join(s.d.video, 'talk.mp4')));
  const job = { kind: 'subs', video };
  const priceOf = async (wanted: object) => (await okOf(s.videoQuote(s.dir, wanted))).total;
  const price = await priceOf(job);
  const first = await okOf(s.run(job));
  // Takes the phrases of the first run out of the queue. Without this, the joining checked below
  // could be left over from it and would not show that the free run queued them again.
  await s.videoJoining(s.dir);
  expect([price > 0, first.paid, await priceOf(job)]).toEqual([true, price, 0]);
  const spent = spentToday();
  expect(await s.run(job)).toMatchObject({ ok: true, file: first.file, subs: first.subs, paid: 0 });
  // Still one submit and one upload after two runs, and the day's sum has not moved.
  expect([await s.videoJoining(s.dir), service.submits.length, service.uploads.length, spentToday()]).toEqual(
    [[{ name: video, subs: first.subs }], 1, 1, spent],
  );
  expect(await priceOf({ ...job, lang: 'ru' })).toBe(price);
  const later = new Date(Date.now() + 60_000);
  // Only the file's time moves, by a minute, and the clip already counts as another one with a
  // text to be paid for.
  utimesSync(first.file, later, later);
  expect(await priceOf(job)).toBe(price);
});

test("an agent's montage that would only empty the person's film is refused", async () => {
  const s = await studio('wavespeed');
  makeClip(join(s.d.video, 'a.mp4'));
  const gone = { name: 'gone.mp4' };
  // In turn: no clips, a missing file, a bare name in place of an object, and a missing file
  // beside a real one. One usable clip is enough for the last to pass.
  for (const [i, clips] of [[], [gone], ['a.mp4'], [gone, { name: 'a.mp4' }]].entries())
    put(join(s.d.jobs, `${i}.json`), { kind: 'montage', clips });
  const { jobs } = await okOf(s.videoList(s.dir));
  const refusal = t('main.mvideo.noClips');
  expect(jobs.map(({ error }) => error)).toEqual([refusal, refusal, refusal, '']);
});

test('an edit is priced by the length of the file itself', async () => {
  const s = await studio('wavespeed');
  const small = { picture: 'color=s=16x16:r=1', seconds: 900 };
  const long = makeMedia(join(s.d.video, 'long.mp4'), { ...small, sound: 'anullsrc=r=8000' });
  // The same streams are copied unchanged into a fragmented file. It can still be quoted, but a
  // run refuses it.
  ffmpeg('-i', long, '-c', 'copy', '-movflags', 'frag_keyframe', join(s.d.video, 'pieces.mp4'));
  put(join(s.d.video, 'text.mp4'), 'no video');
  // Both the index and the job claim one second. The price of 9 for 900 seconds shows that neither
  // is believed.
  put(s.d.index, { items: { 'long.mp4': { duration: 1 }, 'text.mp4': { duration: 1 } } });
  const dub = (video: string) => ({ kind: 'dub', video, seconds: 1 });
  const badFile = { ok: false, error: t('main.mvideo.badFile') };
  expect(await s.run(dub('long.mp4'))).toMatchObject({ needConfirm: true, quote: { total: 9 } });
  expect([await s.run(dub('pieces.mp4')), await s.run(dub('text.mp4'))]).toMatchObject([badFile, badFile]);
  expect(await s.videoQuote(s.dir, dub('pieces.mp4'))).toMatchObject({ total: 9 });
  expect(await s.run({ kind: 'nobg', video: 'long.mp4' })).toMatchObject({
    error: t('main.mvideo.nobgLong'),
  });

  const forged = readFileSync(long);
  // In an `mvhd` box of version 0 the duration stands 20 bytes after the start of the type name.
  // With ffmpeg's usual 1000 units a second, the header now claims one second for a file of 900.
  forged.writeUInt32BE(1000, forged.indexOf('mvhd') + 20);
  writeFileSync(join(s.d.video, 'forged.mp4'), forged);
  // The false header is noticed before anything is uploaded or paid.
  expect([await s.run(dub('forged.mp4')), service.uploads, spentToday()]).toMatchObject([badFile, [], 0]);
});

test('a clip without sound is neither dubbed nor subtitled for money', async () => {
  const s = await studio('wavespeed');
  makeMedia(join(s.d.video, 'mute.mp4'), { picture: 'testsrc2=s=16x16' });
  makeMedia(join(s.d.video, 'mute.mov'), { picture: 'testsrc2=s=16x16' });
  const refusal = { ok: false, error: t('main.mvideo.fixNoAudio') };
  for (const job of ['mute.mp4', 'mute.mov'].flatMap((video) => [
    { kind: 'dub', video },
    { kind: 'subs', video },
  ]))
    expect([await s.videoQuote(s.dir, job), await s.run(job)]).toMatchObject([refusal, refusal]);
  // The provider answers without a result. The count of one below also shows that the four refused
  // jobs submitted nothing.
  service.script('wavespeed', 'empty');
  expect(await s.run({ prompt: 'Rain' })).toMatchObject({ ok: false, error: t('main.ws.empty') });
  expect(service.submits).toHaveLength(1);
});

test('an extension is put behind its source unless it came whole, and a new sound is laid under its clip', async () => {
  const s = await studio('wavespeed');
  makeClip(join(s.d.video, 'long.mp4'), 5);
  makeClip(join(s.d.video, 'short.mp4'));
  put(s.d.index, { items: { 'long.mp4': { title: 'Walk' } } });
  // The results are taken apart in this order, so a job added in between would shift the names
  // below.
  const jobs = [
    { kind: 'extend', video: 'long.mp4' },
    { kind: 'extend', video: 'short.mp4' },
    { kind: 'extend', video: 'short.mp4', prompt: '@@whole' },
    { kind: 'sound', video: 'short.mp4' },
  ];
  const [joined = '', longer = '', whole = '', sounded = ''] = (
    await Promise.all(jobs.map((job) => okOf(s.run(job))))
  ).map(({ file }) => file);
  // The 5-second clip grows to 10 and keeps its width of 160. The extension that came whole is
  // saved as it is, which its width of 320 shows.
  expect(await Promise.all([joined, longer, whole].map((file) => info(file)))).toMatchObject([
    { width: 160, duration: 10 },
    { width: 160, duration: 6 },
    { width: 320, duration: 6 },
  ]);
  expect(s.entry(joined)).toMatchObject({ kind: 'extend', title: 'Walk', source: 'long.mp4', price: 0.6 });
  // The new sound is the 330 Hz tone. The clip's own 440 Hz must be gone, so the sound replaces
  // the old one and is not mixed with it.
  const { level } = soundOf(sounded);
  expect([level(330, 0.1, 0.8) > 0.05, level(440, 0.1, 0.8) < 0.01]).toEqual([true, true]);
});

test('a paid sound that cannot be laid under its clip goes among the sounds', async () => {
  const s = await studio('wavespeed');
  const clip = makeClip(join(s.d.video, 'walk.mp4'));
  const { reached, release } = service.hold('poll');
  const running = s.run({ kind: 'sound', video: 'walk.mp4' });
  await reached;
  // The clip is spoilt after the sound has been ordered and before it arrives, so the failure can
  // only come when the two are put together.
  writeFileSync(clip, 'no video any more');
  release();
  const error = expect.stringContaining(t('main.mvideo.soundKept', { title: 'walk' }));
  expect([await running, s.videoFiles()]).toMatchObject([{ ok: false, error }, ['walk.mp4']]);
  const kept = (await okOf(s.soundList(s.dir))).items.find(({ meta }) => meta.title === 'walk');
  // The entry among the sounds carries the full price, so the money spent still has a file to its
  // name.
  expect(kept?.meta.price).toBe(spentToday());
  expect(soundOf(kept?.path ?? '').level(330, 0.1, 0.8)).toBeGreaterThan(0.05);
});

test('a Stop while the submit is on its way counts its price, since the provider may take it', async () => {
  const s = await studio('wavespeed', 'apimart');
  const { reached, release } = service.hold('submit');
  const running = s.videoRun('run', s.dir, { model: 'kling-3', prompt: 'waves', audio: false });
  await reached;
  await s.videoStop('run');
  // Nothing tells yet whether the task was taken, so 0.336 is counted. One submit also means that
  // the stop did not send the order on to the second provider.
  expect([await running, spentToday(), service.submits.length]).toMatchObject([{ stopped: true }, 0.336, 1]);
  release();
});

test('a singing portrait hears the bare voice and gets the whole song; the isolation is paid when it is taken', async () => {
  const s = await studio('wavespeed');
  // Starting at 2.5 leaves half a second of the 3-second song, which is refused before anything is
  // paid.
  expect([await s.run({ ...TALK, from: 2.5 }), spentToday()]).toMatchObject([
    { error: t('main.mvideo.noAudio') },
    0,
  ]);
  // The isolation succeeds and the clip is refused for its content, so only the 0.01 for the voice
  // is spent.
  service.script('wavespeed', 'ok', 'content');
  expect([(await s.run(TALK)).ok, spentToday()]).toEqual([false, 0.01]);
  const { file, paid } = await okOf(s.run(TALK));
  // A full run costs 0.01 + 0.30 = 0.31, and with the failed try the day comes to 0.32. The 1000
  // Hz tone is that of Song.wav, so the song itself lies under the clip.
  expect([paid, spentToday(), soundOf(file).level(1000, 0.2, 1) > 0.05]).toEqual([0.31, 0.32, true]);
  expect(s.entry(file)).toMatchObject({
    kind: 'talk',
    title: 'Song',
    source: 'Song.wav',
    model: 'InfiniteTalk',
  });
  // The last charged request is the clip's. Its audio is none of the uploaded files, since it
  // sings to the isolated voice.
  expect(service.uploads).not.toContain(service.bill.at(-1)?.body.audio);

  // When the song can't be laid under it, the paid video is kept as it came.
  const plan = planVideo(s.dir, TALK) as VideoPlan;
  const saved: Run<VideoPlan>['keep'] = async (save) => (await save()) || undefined;
  const singing = { plan, ac: new AbortController(), keep: saved };
  // `part` names a file that does not exist, so laying the song under the video must fail.
  const finishing = { run: singing, paid, folder: s.data, part: join(s.data, 'gone.mp3') };
  const kept = await okOf(finish(finishing, readFileSync(file).toString('base64')));
  expect(existsSync(kept.file) && readFileSync(kept.file).equals(readFileSync(file))).toBe(true);
});

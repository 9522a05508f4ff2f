/*
 * Runs the sound section through a studio's channels, with a double in place of the paid services
 * and real audio made for each case. The tests check both what is answered and what is left
 * behind: songs in the list, the job file, the money spent and the files in the folder. Most
 * sounds are plain tones, so that a splice can be measured by the loudness of one frequency. The
 * service double and the flag for a full disk are shared by the tests, so whatever a test changes
 * there it must put back.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeMedia, soundOf } from '../../../../../test/clips.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { variantOf } from '../../../../shared/media/names.ts';
import type { SoundJob } from '../../../../shared/media/sound.ts';
import { t } from '../../../core/i18n.ts';
import {
  jsonAt,
  okOf,
  openStudio,
  put,
  type Studio,
  spentToday,
  useMediaService,
} from '../testing/studio.ts';

const service = useMediaService();
/**
 * The mock's factory runs before the module's own constants exist, so the flag it reads has to be
 * hoisted along with it.
 */
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock(import('../media-ffmpeg.ts'), async (load) => {
  const real = await load();
  // The flag is read at each call, so a test can fill the disk and free it again in the middle of
  // a run.
  const write: typeof real.write = async (...call) =>
    disk.isFull ? { ok: false, unwritten: true } : real.write(...call);
  const inWorkFolder: typeof real.inWorkFolder = async (work) => {
    // The code is what marks the error as a lack of room; the message plays no part.
    if (disk.isFull) throw Object.assign(new Error('No folder'), { code: 'ENOSPC' });
    return real.inWorkFolder(work);
  };
  return { ...real, write, inWorkFolder };
});
/**
 * The marks in brackets are not sung: a song made from this text is expected to take its title
 * from the first line after them.
 */
const lyrics = '[Куплет] (м)\nНад рекой туман,\n[Припев] (вместе)\nМы поём';
const tone = (path: string, seconds = 4) => makeMedia(path, { sound: 'sine=440', seconds });
const soundsOf = (studio: Studio) => join(studio.library, 'Звук');
const itemsOf = async (studio: Studio) => (await okOf(studio.soundList(studio.dir))).items;
const jobFile = (studio: Studio, job: object) => put(join(studio.dir, 'Медиа/Звук/Задания/job.json'), job);
/**
 * The id of the run is fixed, which is why songs are later found under the batch "run" and stopped
 * by that name. With a jobPath the job itself can be empty, as its fields come from the file.
 */
const run = (studio: Studio, job: Partial<SoundJob>, jobPath?: string) =>
  studio.soundRun('run', studio.dir, job, { jobPath });

test('every model sends only fields that it takes, is paid at its quote and gives a sound with a length', async () => {
  const studio = openStudio(service, 'wavespeed', 'apimart');
  await studio.mediaLimits({ threshold: 50, daily: 100 });
  const song = basename(tone(join(soundsOf(studio), 'old.mp3')));
  // The speech job with "own" further down needs a stored sample, so one is saved before the jobs
  // run.
  await okOf(studio.soundOwnVoiceSave(studio.dir, join(soundsOf(studio), song)));
  const { models, voice } = await okOf(studio.soundList(studio.dir));
  // Each music model is tried both with words and without, then each speech and effect model once,
  // then the jobs that need a song or the own voice.
  const jobs: Partial<SoundJob>[] = [
    ...models.flatMap(({ id }) => [
      { model: id, lyrics, length: 15 },
      { model: id, voice: 'none', length: 15 } as const,
    ]),
    ...voice.speech.map(({ id }) => ({ kind: 'speech', model: id, text: 'Привет' }) as const),
    ...voice.sfx.map(
      ({ id }) => ({ kind: 'sfx', model: id, prompt: 'rain', exclude: 'wind', loop: true }) as const,
    ),
    { kind: 'speech', own: true, text: 'Привет' },
    { model: 'suno-5', ref: song, style: 'jazz' },
    { kind: 'edit', mode: 'intro', song },
    { kind: 'edit', mode: 'extend', song, lyrics },
  ];
  let quoted = 0;
  for (const job of jobs) {
    // The quote is asked for before the run, and the run must then charge exactly that total.
    const { total } = await okOf(studio.soundQuote(studio.dir, job));
    expect(await run(studio, job), JSON.stringify(job)).toMatchObject({ ok: true, paid: total });
    quoted += total;
  }
  // Sums of fractions drift in their last digits, so the totals are compared to six places.
  expect(spentToday()).toBeCloseTo(quoted, 6);
  // One sound for each job, and one more for old.mp3, which was there from the start. Sounds
  // without a length are filtered out, so a missing length shows up as a wrong count.
  expect((await itemsOf(studio)).filter(({ meta }) => meta.duration)).toHaveLength(jobs.length + 1);
});

// Neither lyrics nor style are given here, so the title has to be put together from the remaining
// fields.
test.each<[Partial<SoundJob>, string]>([
  [{ voice: 'none', mood: 'calm', genre: 'jazz' }, 'Музыка без слов · Спокойное, Джаз'],
  [{ voice: 'none' }, 'Музыка без слов'],
  [{}, 'Песня'],
])('a song of %j has a name that one knows it by', async (job, title) => {
  const studio = openStudio(service, 'wavespeed', 'apimart');
  await okOf(run(studio, job));
  expect(await itemsOf(studio)).toMatchObject([{ meta: { title } }]);
});

test('three variants at Suno are two tasks, and three songs of one batch', async () => {
  const studio = openStudio(service, 'apimart');
  const jobPath = jobFile(studio, { model: 'suno-5', variants: 3, lyrics });
  const made = await okOf(run(studio, {}, jobPath));
  // Two tasks are billed for 0.3 in all. Split over three songs, that gives the 0.1 that each
  // entry carries below.
  expect([service.bill.length, spentToday()]).toEqual([2, 0.3]);
  const entry = {
    title: 'Над рекой туман',
    model: 'Suno v5',
    batch: 'run',
    price: 0.1,
    duration: expect.closeTo(20, 0),
  };
  const songs = await itemsOf(studio);
  expect(songs.map(({ meta }) => meta)).toMatchObject([entry, entry, entry]);
  // The variants are sorted because their order in the list is not what is tested.
  expect(songs.map(({ name }) => variantOf(name)).sort()).toEqual([1, 2, 3]);
  expect(jsonAt(jobPath)).toMatchObject({
    status: 'done',
    price: 0.3,
    files: made.files.map((file) => basename(file)),
  });
});

test('a piece without words is named by its style', async () => {
  const studio = openStudio(service, 'wavespeed');
  await okOf(run(studio, { voice: 'none', style: 'acoustic guitar, calm, warm' }));
  expect((await itemsOf(studio)).map(({ meta }) => meta.title)).toEqual(['acoustic guitar, calm, warm']);
});

test('a variant whose request was cut counts as paid, and is told beside the songs that came', async () => {
  const studio = openStudio(service, 'wavespeed');
  // The first of the two requests is cut and the second goes through. Two submits and one file
  // therefore still cost 0.3, as the cut one may have been carried out.
  service.script('wavespeed', 'cut');
  const { files, error } = await okOf(run(studio, { variants: 2, lyrics }));
  expect([files.length, error, service.submits.length, spentToday()]).toEqual([
    1,
    t('main.ws.unsure'),
    2,
    0.3,
  ]);
});

// The last three cases differ in the file: no song named, a song whose bytes are plain text, and a
// name that doesn't exist.
test.each([
  [{ model: 'minimax-02' }, 'main.msound.needLyrics'],
  [{ kind: 'speech', text: ' ' }, 'main.msound.needText'],
  [{ kind: 'speech', text: 'a', own: true }, 'main.msound.noOwnVoice'],
  [{ kind: 'sfx' }, 'main.msound.needSound'],
  [{ kind: 'stems' }, 'main.msound.noSong'],
  [{ kind: 'stems', song: 'text.mp3' }, 'main.ws.notAudio'],
  [{ ref: 'gone.mp3' }, 'main.msound.noSong'],
])('%j fails before anything is sent', async (job, error) => {
  const studio = openStudio(service, 'wavespeed');
  put(join(soundsOf(studio), 'text.mp3'), 'This is no sound at all');
  const jobPath = jobFile(studio, job);
  // The job comes from its file, so the failure must be found both in the answer and in the file.
  expect(await run(studio, {}, jobPath)).toMatchObject({ ok: false, error: t(error) });
  expect(jsonAt(jobPath)).toMatchObject({ status: 'failed', error: t(error) });
  expect([service.submits, spentToday()]).toEqual([[], 0]);
});

test('stems come out of their zip as two songs, and only the first carries the price', async () => {
  const studio = openStudio(service, 'wavespeed');
  const song = basename(tone(join(soundsOf(studio), 'Река.wav')));
  const made = await okOf(run(studio, { kind: 'stems', song }));
  const { items } = jsonAt(join(soundsOf(studio), '.sound.json'));
  // The price stands on one entry only, so that adding up the songs of a run gives 0.15 and not
  // 0.3.
  expect(made.files.map((file) => items[basename(file)])).toMatchObject([
    { title: 'Река · вокал', price: 0.15, source: song },
    { title: 'Река · музыка', price: 0 },
  ]);
  const [vocals = ''] = made.files;
  await studio.soundSaveAs(vocals);
  // The backslash before the extension escapes its dot, so ".mp3" is matched literally. The
  // offered name comes from the title, not from the name of the file.
  const offered = expect.stringMatching(new RegExp(`/Река · вокал\\${extname(vocals)}$`));
  expect(studio.person.showSaveDialog).toHaveBeenCalledWith({ defaultPath: offered });
});

/** New words for "Река.wav", whose tone is 440 Hz; the double sings them at 660, in mono, for twenty seconds. */
function orderWords(studio: Studio, seconds: number, until: number, more: string[] = []) {
  // The song is made before the job that names it. The run is returned as a promise that nobody
  // has awaited yet, so a test can step in while it is under way.
  const source = makeMedia(join(soundsOf(studio), 'Река.wav'), { sound: 'sine=440', seconds, more });
  const jobPath = jobFile(studio, { kind: 'edit', song: 'Река.wav', lyrics: 'Новые слова', at: 0, until });
  return { source, jobPath, made: run(studio, {}, jobPath) };
}
/**
 * Pieces waiting to be joined lie in the sound folder under this prefix. A finished splice must
 * leave none.
 */
const piecesOf = (studio: Studio) =>
  readdirSync(soundsOf(studio)).filter((name) => name.startsWith('.part-'));

// With "until" at 2 the old song returns at the second 2. With 0 it returns where the new words
// end, at 20 of the 23 seconds.
test.each([
  { seconds: 4, until: 2, cut: 2 },
  { seconds: 23, until: 0, cut: 20 },
])('new words fade into their song around the cut: %j', async ({ seconds, until, cut }) => {
  const studio = openStudio(service, 'wavespeed');
  const { source, jobPath, made } = orderWords(studio, seconds, until, ['-ac', '2', '-ar', '48000']);
  const { file } = await okOf(made);
  // The double's own file gives the loudness to expect, so the splice must neither raise nor lower
  // the new voice.
  const sung = soundOf(join(service.folder, '660-20.mp3')).level(660, 1, 1.5);
  const song = soundOf(file);
  // The level of the old tone in a window of 50 ms, as a share of its level in the source: 1 is
  // untouched, 0 is silent.
  const oldAt = (second: number) =>
    song.level(440, second - 0.025, second + 0.025) / soundOf(source).level(440, 1, 2);
  // The length is that of the source, the new tone is heard at full level inside the cut, and it
  // is gone half a second after it.
  expect([song.seconds, song.level(660, 1, 1.5), song.level(660, cut + 0.5, cut + 1)]).toEqual(
    [seconds, sung, 0].map((value) => expect.closeTo(value, 2)),
  );
  // The old tone is still silent 0.2 s before the cut and fully back 0.25 s after it. In between
  // lies the fade, whose middle is at half level.
  expect([cut - 0.2, cut + 0.25].map(oldAt)).toEqual([expect.closeTo(0, 1), expect.closeTo(1, 1)]);
  if (until) expect(oldAt(cut)).toBeCloseTo(0.5, 1);
  expect([piecesOf(studio), extname(file)]).toEqual([[], '.wav']);
  expect(jsonAt(jobPath)).toMatchObject({ status: 'done', files: [basename(file)], price: 0.225 });
  // The source song comes first in the list and is skipped. Since the lengths of the arrays must
  // match, exactly one new song may follow.
  expect((await itemsOf(studio)).slice(1)).toMatchObject([
    { meta: { mode: 'words', title: 'Река', duration: seconds } },
  ]);
});

test('a song of more than five minutes is spliced into an MP3, which opens again', async () => {
  const studio = openStudio(service, 'wavespeed');
  // 301 seconds is just over the limit of five minutes.
  const { file } = await okOf(orderWords(studio, 301, 2, ['-ar', '8000']).made);
  expect(await studio.soundAudio(file)).toMatchObject({ ok: true, mime: 'audio/mpeg' });
  expect(soundOf(file).seconds).toBeCloseTo(301, 1);
});

test('new words wait for room on a full disk, and are joined then', async () => {
  const studio = openStudio(service, 'wavespeed');
  disk.isFull = true;
  const { made } = orderWords(studio, 4, 2);
  // Real time is needed until the pieces exist. Only then is the clock replaced, so that the wait
  // between two tries can be skipped.
  await vi.waitUntil(() => piecesOf(studio).length > 0, 30_000);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await vi.waitUntil(() => vi.getTimerCount() > 0);
  // While the run still waits, its pieces must not turn up as songs.
  expect((await itemsOf(studio)).map(({ name }) => name)).toEqual(['Река.wav']);
  disk.isFull = false;
  // The disk has room again before the clock moves, so the next try succeeds. Real timers come
  // back before the result is awaited.
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  expect(await made).toMatchObject({ ok: true, file: expect.stringMatching(/wav$/) });
  expect([piecesOf(studio), (await itemsOf(studio)).length]).toEqual([[], 2]);
});

test('paid words that no song can take come into the list by themselves', async () => {
  const studio = openStudio(service, 'wavespeed');
  const polling = service.hold('poll');
  const { source, jobPath, made } = orderWords(studio, 4, 2);
  // The order has been sent and the result is being asked for when the song vanishes, so the words
  // are paid but have nothing to be joined to.
  await polling.reached;
  rmSync(source);
  polling.release();
  const error = t('msound.spliceFail');
  // The run counts as done, since the person gets what was paid for; the error beside it tells why
  // it isn't a whole song.
  expect(await made).toMatchObject({ ok: true, error });
  expect(jsonAt(jobPath)).toMatchObject({ status: 'done', error });
  expect(await itemsOf(studio)).toMatchObject([
    {
      meta: {
        title: `Река · ${t('main.msound.unjoined')}`,
        price: 0.225,
        duration: expect.closeTo(20, 0),
      },
    },
  ]);
});

test('a Stop keeps the variant that was finished before it', async () => {
  const studio = openStudio(service, 'wavespeed');
  // The second variant is slow, so the Stop falls after the first song has reached the list and
  // before the second is ready.
  service.script('wavespeed', 'ok', 'slow');
  const running = run(studio, { variants: 2, lyrics });
  await vi.waitUntil(async () => (await itemsOf(studio)).length > 0, 30_000);
  await studio.soundStop('run');
  expect((await okOf(running)).files).toHaveLength(1);
});

test('a paid voice-over arrives in any size that the section can play', async () => {
  const studio = openStudio(service, 'wavespeed');
  // The double serves this file as its speech, so a large one is put in its place. The three
  // letters "ID3" are enough to make it look like an MP3.
  const large = join(service.folder, '220-4.mp3');
  rmSync(large, { force: true });
  put(large, Buffer.concat([Buffer.from('ID3'), Buffer.alloc(41 * 2 ** 20)]));
  // Removed whether the run succeeds or not, as the double's folder is shared with the other
  // tests.
  const made = await run(studio, { kind: 'speech', text: 'Привет' }).finally(() => rmSync(large));
  expect(made).toMatchObject({ ok: true, files: { length: 1 } });
});

test('a recording that the disk refuses is kept until it can be saved', async () => {
  const studio = openStudio(service);
  // An empty file stands where the sound folder should be, so the folder can't be made.
  const inTheWay = put(soundsOf(studio), '');
  // The function names "wav" before its line is reached, which works because it is first called
  // after it.
  const save = (untilSaved: boolean) => studio.soundSaveRecord(studio.dir, wav, 'Take', untilSaved);
  const wav = readFileSync(tone(join(tempFolder(), 'a.wav'), 2));
  expect(await save(false)).toMatchObject({ ok: false });
  // The clock is replaced before the save, so its wait for the next try is already a fake timer.
  // The count above zero shows that the first try has failed.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const saved = save(true);
  await vi.waitUntil(() => vi.getTimerCount() > 0);
  rmSync(inTheWay);
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  expect(await saved).toMatchObject({ ok: true });
  expect(await itemsOf(studio)).toMatchObject([{ meta: { kind: 'record', title: 'Take' } }]);
});

test('a voice memo or a sample of the voice that finds no room on the disk is not called unfit', async () => {
  const studio = openStudio(service);
  const memo = makeMedia(join(tempFolder(), 'memo.m4a'), { sound: 'sine=440', seconds: 4 });
  disk.isFull = true;
  // The flag is reset even if an expectation fails; otherwise the tests that follow would run on a
  // full disk.
  onTestFinished(() => {
    disk.isFull = false;
  });
  const full = { ok: false, error: t('main.files.diskFull') };
  // The list of paths and the bytes take different ways through the code, yet both must end in the
  // same message.
  expect(await studio.soundImport(studio.dir, [memo])).toEqual(full);
  expect(await studio.soundOwnVoiceSave(studio.dir, readFileSync(memo))).toEqual(full);
});

test('own files and recordings are taken by their bytes, and played only from a sound folder', async () => {
  const studio = openStudio(service);
  const own = tone(join(tempFolder(), 'take 1.flac'));
  const fake = put(join(tempFolder(), 'fake.mp3'), 'This is no sound at all');
  expect(await studio.soundImport(studio.dir, [fake, 'relative.mp3'])).toEqual({
    ok: false,
    error: t('main.msound.badFile'),
  });
  // The first four bytes are those of an Ogg file, but no sound follows. The answer then advises
  // to send it as an MP3.
  const voice = put(join(tempFolder(), 'voice.ogg'), 'OggS');
  expect(await studio.soundImport(studio.dir, [voice])).toMatchObject({
    error: expect.stringContaining('как MP3'),
  });
  expect(await studio.soundImport(studio.dir)).toEqual({ ok: false, canceled: true });
  const [imported = ''] = (await okOf(studio.soundImport(studio.dir, [own], 'My song.mp3'))).files;
  const memo = tone(join(tempFolder(), 'Voice memo.m4a'));
  // One bad file among good ones doesn't stop the import; it is named in the answer instead.
  expect((await okOf(studio.soundImport(studio.dir, [memo, fake]))).notTaken).toContain('fake.mp3');
  await okOf(
    studio.soundSaveRecord(studio.dir, readFileSync(tone(join(tempFolder(), 'a.wav'), 2)), 'Закадровый'),
  );
  // These are put into the folder without the app, so a length is all that is expected of their
  // entries.
  for (const ext of ['mp3', 'm4a']) tone(join(soundsOf(studio), `by hand.${ext}`), 3);
  expect((await itemsOf(studio)).map(({ meta }) => meta)).toMatchObject([
    { kind: 'import', title: 'My song', duration: 4 },
    { kind: 'import', title: 'Voice memo', duration: expect.closeTo(4, 0) },
    { kind: 'record', title: 'Закадровый', duration: 2 },
    { duration: expect.closeTo(3, 0) },
    { duration: expect.closeTo(3, 0) },
  ]);

  expect(await studio.soundAudio(imported)).toEqual({
    ok: true,
    mime: 'audio/flac',
    dataBase64: readFileSync(own, 'base64'),
  });
  // The link lies in the sound folder but leads out of it, so it is refused just like the file it
  // points to.
  symlinkSync(own, join(soundsOf(studio), 'link.flac'));
  for (const file of [own, join(soundsOf(studio), 'link.flac')])
    expect(await studio.soundAudio(file)).toEqual({ ok: false });
  await okOf(studio.soundTrash(studio.dir, imported));
  expect(studio.person.trashItem.mock.calls).toEqual([[imported]]);
});

test('a recorded voice does not bring back the folder of a renamed project, and the person hears why', async () => {
  const studio = openStudio(service);
  const recording = readFileSync(tone(join(tempFolder(), 'a.webm'), 5));
  // The project is moved after the studio was opened, so the path that the page still holds leads
  // nowhere.
  renameSync(studio.project, join(tempFolder(), 'away'));
  const gone = { ok: false, error: t('main.files.folderGone') };
  expect(await studio.soundOwnVoiceSave(studio.dir, recording)).toEqual(gone);
  expect(existsSync(studio.project)).toBe(false);
});

test('the sample of the own voice is replaced only by a good one', async () => {
  const studio = openStudio(service);
  const save = (source?: Uint8Array | string) => studio.soundOwnVoiceSave(studio.dir, source);
  const recording = (seconds: number) => readFileSync(tone(join(tempFolder(), 'a.webm'), seconds));
  expect(await studio.soundOwnVoice(studio.dir)).toEqual({ ok: true, file: '', duration: 0 });
  const { file, duration } = await okOf(save(tone(join(soundsOf(studio), 'long.wav'), 70)));
  expect(duration).toBe(60);

  // FFmpeg may read such a text as a playlist and open the file it names, whatever the extension
  // says. It must be refused although long.wav is a good sound.
  const playlist = put(join(soundsOf(studio), 'list.mp3'), 'ffconcat version 1.0\nfile long.wav\n');
  const outside = join(studio.library, 'outside.wav');
  renameSync(tone(join(soundsOf(studio), 'a.wav')), outside);
  // The second path begins with the sound folder but leaves it through "..". The third source is
  // 20 bytes with no sound in them.
  for (const source of [playlist, `${soundsOf(studio)}/../outside.wav`, new Uint8Array(20)])
    expect(await save(source)).toEqual({ ok: false, error: t('main.ws.notAudio') });
  expect(await save(recording(2))).toEqual({ ok: false, error: t('main.msound.ownShort', { n: 3 }) });
  expect(await save()).toEqual({ ok: false, canceled: true });
  // After all these refusals the first sample is still there, and no half-made file lies beside
  // it.
  expect([await studio.soundOwnVoice(studio.dir), readdirSync(join(file, '..'))]).toMatchObject([
    { duration: 60 },
    ['voice.wav'],
  ]);

  expect(await save(recording(5))).toMatchObject({ file, duration: 5 });
  // The general way to the trash refuses the sample; only the channel made for it may drop it.
  expect(await studio.soundTrash(studio.dir, file)).toEqual({ ok: false });
  await okOf(studio.soundOwnVoiceDrop(studio.dir));
  expect(studio.person.trashItem.mock.calls).toEqual([[file]]);
});

import { existsSync, readdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { makeMedia } from '../../../../../test/clips.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { SoundJob } from '../../../../shared/media/sound.ts';
import { t } from '../../../core/i18n.ts';
import { configurePlaces } from '../../files/index.ts';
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
const lyrics = '[Куплет] (м)\nНад рекой туман,\n[Припев] (вместе)\nМы поём';
const tone = (path: string, seconds = 4) => makeMedia(path, { sound: 'sine=440', seconds });
const soundsOf = (studio: Studio) => join(studio.library, 'Звук');
const itemsOf = async (studio: Studio) => (await okOf(studio.soundList(studio.dir))).items;
const jobFile = (studio: Studio, job: object) => put(join(studio.dir, 'Медиа/Звук/Задания/job.json'), job);
const run = (studio: Studio, job: Partial<SoundJob>, jobPath?: string) =>
  studio.soundRun('run', studio.dir, job, { jobPath });

test('every model sends only fields that it takes, is paid at its quote and gives a sound with a length', async () => {
  const studio = openStudio(service, 'wavespeed', 'apimart');
  await studio.mediaLimits({ threshold: 50, daily: 100 });
  const song = basename(tone(join(soundsOf(studio), 'old.mp3')));
  await okOf(studio.soundOwnVoiceSave(studio.dir, join(soundsOf(studio), song)));
  const { models, voice } = await okOf(studio.soundList(studio.dir));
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
    const { total } = await okOf(studio.soundQuote(studio.dir, job));
    expect(await run(studio, job), JSON.stringify(job)).toMatchObject({ ok: true, paid: total, part: false });
    quoted += total;
  }
  expect(spentToday()).toBeCloseTo(quoted, 6);
  expect((await itemsOf(studio)).filter(({ meta }) => meta.duration)).toHaveLength(jobs.length + 1);
});

test('three variants at Suno are two tasks, and three songs of one batch', async () => {
  const studio = openStudio(service, 'apimart');
  const jobPath = jobFile(studio, { model: 'suno-5', variants: 3, lyrics });
  const made = await okOf(run(studio, {}, jobPath));
  expect([service.bill.length, spentToday()]).toEqual([2, 0.3]);
  const entry = {
    title: 'Над рекой туман',
    model: 'Suno v5',
    batch: 'run',
    price: 0.1,
    duration: expect.closeTo(20, 0),
  };
  expect((await itemsOf(studio)).map(({ meta }) => meta)).toMatchObject([entry, entry, entry]);
  expect(jsonAt(jobPath)).toMatchObject({
    status: 'done',
    price: 0.3,
    files: made.files.map((file) => basename(file)),
  });
});

test('a variant whose request was cut counts as paid, and is told beside the songs that came', async () => {
  const studio = openStudio(service, 'wavespeed');
  service.script('wavespeed', 'cut');
  const { files, error } = await okOf(run(studio, { variants: 2, lyrics }));
  expect([files.length, error, service.submits.length, spentToday()]).toEqual([
    1,
    t('main.ws.unsure'),
    2,
    0.3,
  ]);
});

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
  expect(await run(studio, {}, jobPath)).toMatchObject({ ok: false, error: t(error) });
  expect(jsonAt(jobPath)).toMatchObject({ status: 'failed', error: t(error) });
  expect([service.submits, spentToday()]).toEqual([[], 0]);
});

test('stems come out of their zip as two songs, and only the first carries the price', async () => {
  const studio = openStudio(service, 'wavespeed');
  const song = basename(tone(join(soundsOf(studio), 'Река.wav')));
  const made = await okOf(run(studio, { kind: 'stems', song }));
  const { items } = jsonAt(join(soundsOf(studio), '.sound.json'));
  expect(made.files.map((file) => items[basename(file)])).toMatchObject([
    { title: 'Река · вокал', price: 0.15, source: song },
    { title: 'Река · музыка', price: 0 },
  ]);
});

test('the paid piece of new words stays hidden until its splice is on disk', async () => {
  const studio = openStudio(service, 'wavespeed');
  const source = tone(join(soundsOf(studio), 'Река.wav'));
  const jobPath = jobFile(studio, { kind: 'edit', song: 'Река.wav', lyrics: 'Новые слова', at: 1, until: 2 });
  const { file: piece, part, meta = {} } = await okOf(run(studio, {}, jobPath));
  expect([part, jsonAt(jobPath).status, (await itemsOf(studio)).length]).toEqual([true, 'running', 1]);
  const splice = (partPath: string) =>
    studio.soundSaveSplice(studio.dir, partPath, readFileSync(source), meta, jobPath);
  expect(await splice(source)).toEqual({ ok: false });

  // The library can't be written for once.
  configurePlaces({ getEnabledRoots: () => [studio.dir] });
  expect(await splice(piece)).toEqual({ ok: false, error: t('main.mstudio.saveFail') });
  expect([existsSync(piece), jsonAt(jobPath).status]).toEqual([true, 'failed']);

  configurePlaces({ getEnabledRoots: () => [studio.project] });
  const { file } = await okOf(splice(piece));
  expect([existsSync(piece), existsSync(source)]).toEqual([false, true]);
  expect(jsonAt(jobPath)).toMatchObject({ status: 'done', files: [basename(file)], price: 0.225 });
  expect((await itemsOf(studio))[1]?.meta).toMatchObject({ mode: 'words', title: 'Река', duration: 4 });
});

test('own files and recordings are taken by their bytes, and played only from a sound folder', async () => {
  const studio = openStudio(service);
  const own = tone(join(tempFolder(), 'take 1.flac'));
  const fake = put(join(tempFolder(), 'fake.mp3'), 'This is no sound at all');
  expect(await studio.soundImport(studio.dir, [fake, 'relative.mp3'])).toEqual({
    ok: false,
    error: t('main.ws.notAudio'),
  });
  expect(await studio.soundImport(studio.dir)).toEqual({ ok: false, canceled: true });
  const [imported = ''] = (await okOf(studio.soundImport(studio.dir, [own], 'My song.mp3'))).files;
  await okOf(
    studio.soundSaveRecord(studio.dir, readFileSync(tone(join(tempFolder(), 'a.wav'), 2)), 'Закадровый'),
  );
  tone(join(soundsOf(studio), 'by hand.mp3'), 3);
  expect((await itemsOf(studio)).map(({ meta }) => meta)).toMatchObject([
    { kind: 'import', title: 'My song', duration: 4 },
    { kind: 'record', title: 'Закадровый', duration: 2 },
    { duration: expect.closeTo(3, 0) },
  ]);

  expect(await studio.soundAudio(imported)).toEqual({
    ok: true,
    mime: 'audio/flac',
    dataBase64: readFileSync(own, 'base64'),
  });
  symlinkSync(own, join(soundsOf(studio), 'link.flac'));
  for (const file of [own, join(soundsOf(studio), 'link.flac')])
    expect(await studio.soundAudio(file)).toEqual({ ok: false });
  await okOf(studio.soundTrash(studio.dir, imported));
  expect(studio.person.trashItem.mock.calls).toEqual([[imported]]);
});

test('the sample of the own voice is replaced only by a good one', async () => {
  const studio = openStudio(service);
  const save = (source?: Uint8Array | string) => studio.soundOwnVoiceSave(studio.dir, source);
  const recording = (seconds: number) => readFileSync(tone(join(tempFolder(), 'a.webm'), seconds));
  expect(await studio.soundOwnVoice(studio.dir)).toEqual({ ok: true, file: '', duration: 0 });
  const { file, duration } = await okOf(save(tone(join(soundsOf(studio), 'long.wav'), 70)));
  expect(duration).toBe(60);

  const playlist = put(join(soundsOf(studio), 'list.mp3'), 'ffconcat version 1.0\nfile long.wav\n');
  const outside = join(studio.library, 'outside.wav');
  renameSync(tone(join(soundsOf(studio), 'a.wav')), outside);
  for (const source of [playlist, `${soundsOf(studio)}/../outside.wav`, new Uint8Array(20)])
    expect(await save(source)).toEqual({ ok: false, error: t('main.ws.notAudio') });
  expect(await save(recording(2))).toEqual({ ok: false, error: t('main.msound.ownShort', { n: 3 }) });
  expect(await save()).toEqual({ ok: false, canceled: true });
  expect([await studio.soundOwnVoice(studio.dir), readdirSync(join(file, '..'))]).toMatchObject([
    { duration: 60 },
    ['voice.wav'],
  ]);

  expect(await save(recording(5))).toMatchObject({ file, duration: 5 });
  expect(await studio.soundTrash(studio.dir, file)).toEqual({ ok: false });
  await okOf(studio.soundOwnVoiceDrop(studio.dir));
  expect(studio.person.trashItem.mock.calls).toEqual([[file]]);
});

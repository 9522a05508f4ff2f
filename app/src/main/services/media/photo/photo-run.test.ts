/*
 * Follows photo jobs from raw input to the stored picture, mostly through a studio that talks to a
 * double of the media service. A test scripts or holds an answer of the double, runs a job, and
 * then compares what was asked, uploaded and billed with what the studio reports as paid and
 * spent. The double is shared, and the expected counts rely on it being empty when a test starts.
 * The table of raw jobs and the test of large PNG files call their functions directly, without a
 * studio.
 */
import { readFileSync, rmSync, symlinkSync, utimesSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { makeMedia } from '../../../../../test/clips.ts';
import { DOUBLE_KEY, type Fault } from '../../../../../test/doubles/media-service.ts';
import { addServices } from '../../../../../test/loopback-service.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { variantOf } from '../../../../shared/media/names.ts';
import { type PhotoJob, TOOL_KINDS } from '../../../../shared/media/photo.ts';
import { t } from '../../../core/i18n.ts';
import { saveProviderKey } from '../../providers/provider-keys.ts';
import { okOf, openStudio, put, type Studio, spentToday, useMediaService } from '../testing/studio.ts';
import { normalizeJob, photoCatalog, quoteJob } from './photo-models.ts';
import { toStore } from './photo-run.ts';

const service = useMediaService();
/**
 * The default model draws this for 0.045, the number behind most of the sums below.
 */
const CAT = { prompt: 'a cat', quality: '1k' } as const;
/**
 * The colour makes pictures differ in their bytes, so the order test can tell them apart.
 */
const picture = (folder: string, name: string, colour = 'red') =>
  makeMedia(join(folder, name), { picture: `color=${colour}:s=32x32` });
/**
 * The run id is the same each time. `mediaStop('run')` relies on it, and two runs of one test must
 * not overlap unless that is what is tested.
 */
const run = (studio: Studio, job: Partial<PhotoJob>) => studio.mediaRun('run', studio.dir, job);
const askedOf = () => service.submits.map(({ provider }) => provider);

// Each row has the raw job, the number of pictures, the fields to check and the total. The first
// one asks for 7 of a model that is only an inherited name: it gets 4 of the default at 0.09, so
// 0.36. In the fifth, 0.13 is 0.09 for 2K and 0.04 for the enlarging.
test.each([
  [{ model: 'constructor', count: '7' }, 0, { model: 'seedream', count: 4 }, 0.36],
  [{ model: 'midjourney', source: 'a.jpg' }, 1, { model: 'seedream' }, 0.09],
  [{ model: 'midjourney', format: '4:5', count: 'many' }, 0, { ratio: '1:1', count: 1 }, 0.15],
  [
    { kind: 'expand', ratio: '21:9', count: 3, mask: 'data:image/png;base64,AA' },
    1,
    { ratio: '9:16', mask: '' },
    0.04,
  ],
  [{ quality: '4k', prompt: { toString: 1 } }, 0, { prompt: '' }, 0.13],
  [{ model: 'gpt-image', quality: '1k' }, 2, {}, 0.08],
  [{ model: 'seedream-5.5', quality: '1k' }, 3, {}, 0.044],
])('%j with %i pictures is made clean and priced', (raw, images, clean, total) => {
  expect(normalizeJob(raw)).toMatchObject(clean);
  // Priced from the normalized job, as `planPhoto` does it; `quoteJob` does not repair a raw one.
  expect(quoteJob(normalizeJob(raw), images).total).toBe(total);
});

test('every model and edit sends only fields that it takes, and is paid at its quote', async () => {
  const studio = openStudio(service, 'wavespeed');
  // Limits high enough that the sum of all jobs does not stop the loop halfway.
  await studio.mediaLimits({ threshold: 50, daily: 100 });
  const source = basename(picture(studio.library, 'a.png'));
  // Every model runs with and without a source, and every tool once. The garments are given to all
  // tools, as `normalizeJob` drops them for any kind but tryon.
  const jobs = [
    ...photoCatalog().models.flatMap(({ id }) => [
      { ...CAT, model: id },
      { ...CAT, model: id, source },
    ]),
    ...TOOL_KINDS.map((kind) => ({ kind, source, garments: [source] })),
  ];
  let quoted = 0;
  for (const job of jobs) {
    // The quote is asked before the run, so `paid` is compared with what a person would have been
    // shown.
    const { total } = await okOf(studio.mediaQuote(studio.dir, job));
    expect(await run(studio, job), JSON.stringify(job)).toMatchObject({ ok: true, paid: total });
    quoted += total;
  }
  // One bill for each job, but a single upload: all jobs use the same version of the same file,
  // also as the garment, and its address is known from the index.
  expect([service.bill.length, service.uploads.length]).toEqual([jobs.length, 1]);
  // A sum of many decimal prices is not exact in floating point, hence the comparison to six
  // places.
  expect(spentToday()).toBeCloseTo(quoted, 6);
});

test('of three variants one fails and two land with their captions', async () => {
  const studio = openStudio(service, 'wavespeed');
  // Meets one of the three variants; the other two get the normal answer.
  service.script('wavespeed', 'broken');
  const made = await okOf(run(studio, { ...CAT, count: 3, ratio: '16:9' }));
  // `paid` covers the two pictures that arrived, 2 × 0.045. The day counts all three, 0.135,
  // because the broken task had been taken too.
  expect(made).toMatchObject({
    paid: 0.09,
    errors: [expect.stringContaining('worker lost')],
    spend: { today: 0.135 },
  });
  const { items } = await okOf(studio.mediaList(studio.dir));
  // Both sides are sorted, since the variants may finish in any order.
  expect(items.map(({ path }) => path).sort()).toEqual([...made.files].sort());
  expect(items[0]).toMatchObject({
    name: expect.stringMatching(/^\d{8}-\d{6}-[0-9a-f]{4}-\d\.jpg$/),
    meta: {
      kind: 'create',
      ratio: '16:9',
      group: 'run',
      model: 'Seedream 5 Pro',
      provider: 'wavespeed',
      price: 0.045,
    },
  });
  // Three tasks are paid but two files land. The types are sorted because the order between
  // variants is not fixed.
  expect(studio.events.map(({ type }) => type).sort()).toEqual([
    'file',
    'file',
    'paid',
    'paid',
    'paid',
    'stage',
  ]);
});

test('variants are told by their numbers, also when the first comes last', async () => {
  const studio = openStudio(service, 'wavespeed', 'apimart');
  // The failed variant has to go on to the second provider, so it is later than the others.
  // `files` must still be in the order of the numbers.
  service.script('apimart', 500);
  const { files } = await okOf(run(studio, { ...CAT, count: 3 }));
  expect(files.map((file) => variantOf(basename(file)))).toEqual([1, 2, 3]);
});

test.each([
  [{ kind: 'cutout' } as const, `Dress · ${t('mstudio.act.cutout')}`],
  [{ prompt: 'Edit only the sleeves: shorter', title: 'Sleeves: shorter' }, 'Dress · Sleeves: shorter'],
])('what %j makes of an own photo is called after it', async (job, title) => {
  const studio = openStudio(service, 'wavespeed');
  const own = await okOf(studio.mediaImport(studio.dir, [picture(tempFolder(), 'Dress.png')]));
  // Starts from the picture it is given, so the second change builds on the result of the first.
  const change = async (source: string | undefined, order: Parameters<typeof run>[1]) => {
    const made = await okOf(run(studio, { ...order, source: basename(source ?? '') }));
    return made.files[0];
  };
  const made = await change(own.files[0], job);
  const again = await change(made, { prompt: 'Edit only the lips: darker', title: 'Lips: darker' });
  const { items } = await okOf(studio.mediaList(studio.dir));
  const titles = [made, again].map((file) => items.find(({ path }) => path === file)?.meta?.title);
  // The title of the second change starts from the photo's own name again; the title of the first
  // change is not kept in it.
  expect(titles).toEqual([title, 'Dress · Lips: darker']);
});

test('source, mask and references go in the order that the prompt tells, each version of a file once', async () => {
  const studio = openStudio(service, 'wavespeed');
  const source = picture(studio.library, 'a.png');
  const mask = picture(tempFolder(), 'mask.png', 'blue');
  const face = picture(join(studio.library, 'Образец'), 'me.jpg');
  // The source has a path in front to show that only its last part is used. The prompt and the 1K
  // quality come from `CAT`.
  const job = {
    ...CAT,
    face: true,
    source: '../../a.png',
    mask: `data:image/png;base64,${readFileSync(mask, 'base64')}`,
  };
  await okOf(run(studio, job));
  const { images, prompt } = service.bill[0]?.body ?? {};
  // The addresses are turned back into bytes, which shows the order of the pictures themselves and
  // not just of their names.
  expect((images as string[]).map(service.fileAt)).toEqual(
    [source, mask, face].map((file) => readFileSync(file)),
  );
  // A dot does not match a line break, so the pattern demands exactly four lines: source, mask,
  // face with the roles, request.
  expect(prompt).toMatch(
    /^Change only.*\nThe second image.*\nThe person.*marks the area; the other images are the face reference\.\nRequest: a cat$/,
  );

  // Gives the uploads of one more run. The left side is read before the run starts and the right
  // side after it has ended, so the order of the two terms matters.
  const uploadsOf = async () =>
    -service.uploads.length + ((await okOf(run(studio, job))) && service.uploads.length);
  // Only the mask goes up again, as it has no file to be remembered by.
  expect(await uploadsOf()).toBe(1);
  // A new time of change makes the face a new version although its bytes are the same: the mask
  // and the face, 2.
  utimesSync(face, 1, 1);
  expect(await uploadsOf()).toBe(2);
  // Past the six days that an address is used, all three pictures go up again. Only `Date` is
  // faked, so the timers of the run keep working.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 7 * 86_400_000 });
  expect(await uploadsOf()).toBe(3);
});

test('4K on a model without it is paid once and arrives enlarged', async () => {
  const studio = openStudio(service, 'wavespeed', 'apimart');
  await okOf(run(studio, { ...CAT, quality: '4k' }));
  // Two requests in this order: the drawing at 2K, then the enlarging of its result.
  expect(service.bill.map(({ model }) => model)).toEqual([
    'bytedance/seedream-v5.0-pro',
    'bria/increase-resolution',
  ]);
  // 0.09 for the drawing and 0.04 for the enlarging, the same 0.13 that the quote names.
  expect(spentToday()).toBe(0.13);
});

test('a paid picture that cannot be enlarged is kept in 2K, and the run says so', async () => {
  const studio = openStudio(service, 'wavespeed');
  // The first answer is for the drawing and the second for the enlarging, so only the latter
  // fails.
  service.script('wavespeed', 'ok', 'broken');
  expect(await run(studio, { ...CAT, quality: '4k' })).toMatchObject({
    ok: true,
    errors: [t('main.mstudio.notEnlarged')],
  });
  // The index tells the quality that the file really has, not the one that was ordered.
  expect((await okOf(studio.mediaList(studio.dir))).items).toMatchObject([{ meta: { quality: '2k' } }]);
});

// Three outcomes. After 500 or 402 the next provider is asked, and one picture is paid. A bad key
// or refused content ends the job at no cost. When it stays unsure whether the task was taken, the
// price counts as spent and nobody else is asked, as that could pay twice.
test.each<[Fault, string[], number, string]>([
  ['ok', ['apimart'], 0.045, ''],
  [500, ['apimart', 'wavespeed'], 0.045, ''],
  [402, ['apimart', 'wavespeed'], 0.045, ''],
  [401, ['apimart'], 0, 'main.ws.badKey'],
  ['content', ['apimart'], 0, 'main.ws.content'],
  ['cut', ['apimart'], 0.045, 'main.ws.unsure'],
  ['endless', ['apimart'], 0.045, 'main.ws.unsure'],
])('when the first provider answers %s, %j are asked and %f is spent', async (fault, asked, spent, error) => {
  const studio = openStudio(service, 'wavespeed', 'apimart', 'fal');
  service.script('apimart', fault);
  expect(await run(studio, CAT)).toMatchObject({ ok: !error, error: error && t(error) });
  expect([askedOf(), spentToday()]).toEqual([asked, spent]);
});

test('a provider that was never reached costs nothing, and fal stands in only for a job without pictures', async () => {
  const studio = openStudio(service, 'wavespeed', 'fal');
  // Sends the requests for WaveSpeed to a port where the test expects no answer, so no task can
  // have been taken there.
  addServices(studio.data, { wavespeedHost: 'localhost:2' });
  expect(await run(studio, CAT)).toMatchObject({ ok: true, paid: 0.003, spend: { today: 0.003 } });
  expect((await okOf(studio.mediaList(studio.dir))).items[0]?.meta?.model).toBe('FLUX schnell · fal');

  // Called without a key, this leaves fal as the one provider. A job with a source then has nobody
  // to go to and ends with `noKey`.
  saveProviderKey('wavespeed');
  expect(await run(studio, { ...CAT, source: basename(picture(studio.library, 'a.png')) })).toMatchObject({
    noKey: true,
  });
  expect(await run(studio, CAT)).toMatchObject({ ok: true, paid: 0.003 });
});

test('a refusal never shows the key that it repeats', async () => {
  const studio = openStudio(service, 'wavespeed');
  // This fault repeats the key in its text, which must be masked before the error is shown.
  service.script('wavespeed', 418);
  const { error } = await run(studio, CAT);
  expect(error).toContain('[key]***');
  expect(error).not.toContain(DOUBLE_KEY);
});

test('through the account the relay is told the section, and people see the markup', async () => {
  const studio = openStudio(service);
  // A markup of 3 on photos, with APIMart as the provider that is served.
  studio.signIn({ photo: 3, served: ['apimart'] });
  const source = basename(picture(studio.library, 'a.png'));
  // The person pays 3 × 0.045 = 0.135, while the day's spending stays at the provider's 0.045.
  expect(await run(studio, { ...CAT, source })).toMatchObject({
    paid: 0.135,
    spend: { credits: true, today: 0.045 },
  });
  // Through the relay there is no own key, so the picture goes as an uploaded address and not
  // inside the request.
  expect(service.bill).toMatchObject([
    { provider: 'apimart', section: 'photo', body: { image_urls: service.uploads } },
  ]);

  // With APIMart switched off the next job goes to WaveSpeed. No markup is named for photos, and
  // 0.09 shows that the price is then doubled.
  studio.signIn({ served: ['apimart'], providers: { apimart: false } });
  expect(await run(studio, CAT)).toMatchObject({ paid: 0.09 });
  expect(askedOf()).toEqual(['apimart', 'wavespeed']);
});

test('Stop ends the wait, and the taken task stays paid', async () => {
  const studio = openStudio(service, 'wavespeed');
  // Stops the run at its first question about the task, so the task is surely taken when Stop
  // comes.
  const poll = service.hold('poll');
  const running = run(studio, CAT);
  await poll.reached;
  // The same id is still running, so the second order is turned down and not started beside it.
  expect(await run(studio, CAT)).toMatchObject({ taken: true });
  // An unknown id answers false and does not touch the run that is waiting.
  expect([await studio.mediaStop('run'), await studio.mediaStop('other')]).toEqual([true, false]);
  // Nothing was made, yet the day keeps the 0.045, because the provider had already taken the
  // task.
  expect(await running).toMatchObject({ ok: false, stopped: true, errors: [], spend: { today: 0.045 } });
});

test('twenty runs at once never pass the daily limit', async () => {
  const studio = openStudio(service, 'wavespeed');
  await studio.mediaLimits({ daily: 0.5 });
  // Each run has its own id, as equal ids would be refused for that and not for the limit.
  const ends = await Promise.all(
    Array.from({ length: 20 }, (_, n) => studio.mediaRun(`run-${n}`, studio.dir, CAT)),
  );
  // 11 × 0.045 is 0.495, and a twelfth would make 0.54. `submits` shows that the other nine were
  // stopped before a provider heard of them.
  expect([ends.filter(({ ok }) => ok).length, service.submits.length, spentToday()]).toEqual([11, 11, 0.495]);
  // All eleven files also have their entries, so changes of the index that come close together do
  // not overwrite each other.
  expect((await okOf(studio.mediaList(studio.dir))).items.filter(({ meta }) => meta)).toHaveLength(11);
});

// Both providers are tried because the picture takes different ways: an upload for WaveSpeed,
// inside the request for APIMart with an own key.
test.each(['wavespeed', 'apimart'])('a link out of the project is not sent to %s', async (provider) => {
  const studio = openStudio(service, provider);
  put(join(studio.library, 'note.txt'), '');
  symlinkSync(picture(tempFolder(), 'private.png'), join(studio.library, 'a.png'));
  expect(await run(studio, { ...CAT, source: 'a.png' })).toMatchObject({ ok: false });
  // The refusal comes before the first upload, so nothing has left the computer and nothing is
  // counted as spent.
  expect([service.uploads, service.submits, spentToday()]).toEqual([[], [], 0]);
});

test('a result that may not be written waits until Stop, and stays paid', async () => {
  const studio = openStudio(service, 'wavespeed');
  const poll = service.hold('poll');
  const running = run(studio, CAT);
  await poll.reached;
  // While the task is held, the library is replaced by a link to a folder outside the project. The
  // finished picture then has no place where it may be written.
  rmSync(studio.library, { recursive: true });
  symlinkSync(tempFolder(), studio.library);
  poll.release();
  // The paid result is not thrown away: the run reports that it waits for the disk, and it goes on
  // waiting until the Stop below.
  await expect.poll(() => studio.events.at(-1)).toEqual({ id: 'run', type: 'waits', for: 'disk' });
  await studio.mediaStop('run');
  expect(await running).toMatchObject({ ok: false, stopped: true, paid: 0.045 });
});

test('a PNG above 8 MiB is stored as JPEG, unless it is a cutout or no picture after all', async () => {
  const png = readFileSync(picture(tempFolder(), 'a.png'));
  const stored = async (head: Buffer, kind: string) => {
    // `Buffer.concat` fills up to the given length with zeros. So each buffer has 9 MiB behind its
    // head, above the limit, without drawing a large picture.
    const buf = Buffer.concat([head], 9 * 2 ** 20);
    return (await toStore({ buf, mime: 'image/png', ext: 'png' }, { job: normalizeJob({ kind }) })).ext;
  };
  // A cutout stays PNG, as JPEG has no transparency. Twelve bytes are enough to look like a PNG
  // but not to be read as one, so that buffer cannot be converted and is kept as it came.
  expect([
    await stored(png, 'create'),
    await stored(png, 'cutout'),
    await stored(png.subarray(0, 12), 'create'),
  ]).toEqual(['jpg', 'png', 'png']);
});

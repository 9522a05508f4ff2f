/*
 * Checks how a person's own pictures and sounds enter a studio's library, are shown there, and
 * leave it, using real files in temporary folders. Each test opens its own studio on the shared
 * service, scripts the dialogs through `person`, and compares both the answers and what then lies
 * on the disk. Order matters within a test: a dialog's answer is set before the call that opens
 * it, and many steps build on files or renames of earlier ones. The last group replays a copy to
 * another folder that was cut short, with `desk.copyOn` in the part of the next start.
 */
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { makeMedia } from '../../../../../test/clips.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { t } from '../../../core/i18n.ts';
import { configurePlaces } from '../../files/index.ts';
import { fillDisk } from '../../files/testing/full-disk.ts';
import { copyInto } from '../copies-under-way.ts';
import { copyWhole, endAll } from '../media-ffmpeg.ts';
import { setEntry } from '../media-index.ts';
import { pictureSize } from '../media-picture.ts';
import { okOf, openStudio, put, useMediaService } from '../testing/studio.ts';

const service = useMediaService();
/**
 * Every picture is plain red, so tests that must tell two files apart by their bytes give them
 * different sizes.
 */
const picture = (path: string, size = '32x32') => makeMedia(path, { picture: `color=red:s=${size}` });

test('own photos are taken by their bytes, however many, and references up to four', async () => {
  const { dir, person, mediaImport, mediaAddRefs, mediaDropRef, mediaList } = openStudio(service);
  const own = picture(join(tempFolder(), 'own.png'));
  // PNG bytes under a JPEG name: the import must take it and name it `.png`. The fake is the
  // reverse, a fitting name with text inside.
  const misnamed = put(join(tempFolder(), 'own.jpg'), readFileSync(own));
  const fake = put(join(tempFolder(), 'fake.jpg'), 'This is no picture at all');
  expect(await mediaImport(dir, [fake, 'own.png'])).toEqual({
    ok: false,
    error: t('main.mstudio.importNone'),
  });
  // Without paths the import asks the person through the dialog, which is canceled here.
  expect(await mediaImport(dir)).toEqual({ ok: false, canceled: true });
  // The same path 25 times gives 25 files: duplicates are not merged.
  const { files } = await okOf(mediaImport(dir, Array(25).fill(misnamed)));
  expect([files.length, basename(files[0] ?? '')]).toEqual([
    25,
    expect.stringMatching(/^\d+-[0-9a-f]{4}-1\.png$/),
  ]);
  expect((await okOf(mediaList(dir))).items[0]?.meta).toMatchObject({
    kind: 'import',
    title: 'own',
    price: 0,
  });

  // Four of these five are real pictures, yet only three come in. The fake uses up one of the four
  // places and the fifth file lies beyond them, which makes two skipped.
  person.showOpenDialog.mockResolvedValue({ canceled: false, filePaths: [own, fake, own, own, own] });
  expect(await mediaAddRefs(dir)).toMatchObject({ refs: { length: 3 }, skipped: 2 });
  // Three references leave one place, so this call adds the fourth and the next is refused as
  // full.
  const { refs } = await okOf(mediaAddRefs(dir));
  expect(await mediaAddRefs(dir)).toEqual({ ok: false, error: t('main.mstudio.refsFull', { n: 4 }) });
  // A library picture is no reference. The single trash call checked below shows that this refusal
  // touched nothing.
  expect(await mediaDropRef(dir, files[0] ?? '')).toEqual({ ok: false });
  await okOf(mediaDropRef(dir, refs[0]?.path ?? ''));
  expect(person.trashItem.mock.calls).toEqual([[refs[0]?.path]]);
});

test('a change of an own photo keeps its shape, for an agent that names none too', async () => {
  const { dir, mediaImport, mediaList, mediaRun } = openStudio(service, 'wavespeed');
  await okOf(mediaImport(dir, [picture(join(tempFolder(), 'wide.png'), '400x300')]));
  const { name: source = '', meta } = (await okOf(mediaList(dir))).items[0] ?? {};
  // 400x300 is reduced to 4:3 and kept in the entry, from which a later run can take it.
  expect(meta?.ratio).toBe('4:3');
  // No ratio is named here, so the request must carry the source's 4:3. The second run names 1:1,
  // which wins over the source's shape.
  await okOf(mediaRun('run', dir, { prompt: 'Bright daylight', source }));
  await okOf(mediaRun('run', dir, { prompt: 'Bright daylight', source, ratio: '1:1' }));
  expect(service.submits.map(({ body }) => body)).toMatchObject([
    { aspect_ratio: '4:3' },
    { aspect_ratio: '1:1' },
  ]);
});

test('an attached photo comes into the library in its full size, unless that is too big', async () => {
  const { data, dir, mediaImport } = openStudio(service);
  const reduced = picture(join(data, 'uploads', '1798974000000_1_IMG_4471.jpg'), '8x6');
  // The full-size photo lies beside the reduced one under a longer name. Only the reduced path is
  // handed to the import, which must find the other itself.
  const whole = picture(`${reduced}.whole.jpg`, '32x24');
  const taken = async () => readFileSync((await okOf(mediaImport(dir, [reduced]))).files[0] ?? '');
  expect((await taken()).equals(readFileSync(whole))).toBe(true);
  // Truncating to a greater length pads the file with zeros. Its beginning is still that of a
  // picture, so only its size can rule it out, and the reduced one is taken.
  truncateSync(whole, 41 * 1024 * 1024);
  expect((await taken()).equals(readFileSync(reduced))).toBe(true);
});

test('an own photo does not make the folder of a project anew that was moved away', async () => {
  const { dir, project, person, mediaAddRefs, mediaImport } = openStudio(service);
  const own = picture(join(tempFolder(), 'own.png'));
  person.showOpenDialog.mockResolvedValue({ canceled: false, filePaths: [own] });
  renameSync(project, join(tempFolder(), 'away'));
  const refused = { ok: false, error: t('files.pathMissing', { path: project }) };
  expect([await mediaImport(dir, [own]), await mediaAddRefs(dir)]).toEqual([refused, refused]);
  // A write that creates missing parent folders would bring the old path back as a second, nearly
  // empty project.
  expect(existsSync(project)).toBe(false);
});

test('a studio whose project was renamed says where it was, and only one that is switched off names the switch', async () => {
  const { dir, project, mediaImport, mediaList, soundImport, soundList } = openStudio(service);
  // The imports get empty lists, so the state of the project must be told before anything is said
  // about files.
  const answers = () =>
    Promise.all([mediaList(dir), mediaImport(dir, []), soundList(dir), soundImport(dir, [])]);
  const refusals = (error: string) => Array(4).fill({ ok: false, error });
  const moved = refusals(t('files.pathMissing', { path: project }));
  // The list of the projects may hear of it much later.
  const away = join(tempFolder(), 'away');
  renameSync(project, away);
  expect(await answers()).toEqual(moved);
  // The folder is back on the disk, but the list of places now calls it away. Either sign alone
  // must give the same answer.
  renameSync(away, project);
  configurePlaces({ getEnabledRoots: () => [], getAwayRoots: () => [project] });
  expect(await answers()).toEqual(moved);
  // Neither enabled nor away: only now is the project said to be switched off.
  configurePlaces({ getEnabledRoots: () => [] });
  expect(await answers()).toEqual(refusals(t('studio.projectOff')));
});

test('a project that is renamed while own photos are added does not come back, and the person hears where it was', async () => {
  const { dir, project, library, person, mediaAddRefs, mediaImport } = openStudio(service);
  const own = picture(join(tempFolder(), 'own.png'));
  const away = join(tempFolder(), 'away');
  // The rename happens while the dialog is open, so a check made before the dialog is out of date
  // by the time the files are chosen.
  person.showOpenDialog.mockImplementation(async () => {
    renameSync(project, away);
    return { canceled: false, filePaths: [own, own] };
  });
  const gone = { ok: false, error: t('files.pathMissing', { path: project }) };
  expect(await mediaAddRefs(dir)).toEqual(gone);
  renameSync(away, project);
  expect(await mediaImport(dir)).toEqual(gone);
  // Writing to the index directly must not recreate the folder either.
  setEntry(join(library, '.media.json'), 'own.png', { kind: 'import' });
  expect(existsSync(project)).toBe(false);
});

test.each(['a studio that holds some', 'a new studio'])(
  'photos and sounds of the person that find no room on the disk are not called unfit, in %s',
  async (which) => {
    const { dir, project, person, mediaAddRefs, mediaImport, soundImport } = openStudio(service);
    if (which !== 'a new studio') await mediaAddRefs(dir);
    const own = picture(join(tempFolder(), 'own.png'));
    person.showOpenDialog.mockResolvedValue({ canceled: false, filePaths: [own] });
    const sound = makeMedia(join(tempFolder(), 'own.mp3'), { sound: 'sine=440' });
    // The disk is filled last, since the picture and the sound must exist first. The files are
    // fit, so the answer must speak of the disk and not of their kind.
    fillDisk(project);
    const full = { ok: false, error: t('main.files.diskFull') };
    const answers = [await mediaImport(dir, [own]), await mediaAddRefs(dir), await soundImport(dir, [sound])];
    expect(answers).toEqual([full, full, full]);
  },
);

test('a thumbnail is made once for each version of a picture, and never larger than it', async () => {
  const { library, mediaThumb } = openStudio(service);
  const file = picture(join(library, 'a.png'), '720x360');
  // The thumbnail comes as a data address. What follows the comma is decoded into a file so that
  // its real size can be measured.
  async function sizeOf(full?: boolean) {
    const url = (await mediaThumb(file, full))?.url;
    return (
      url && pictureSize(put(join(tempFolder(), 'a.jpg'), Buffer.from(url.split(',')[1] ?? '', 'base64')))
    );
  }
  // A fixed modification time stands for one version of the picture. At 720x360 the small
  // thumbnail is 360 wide, and the full one stays at 720.
  utimesSync(file, 1, 1);
  expect([await sizeOf(), await sizeOf(true)]).toEqual([
    { width: 360, height: 180 },
    { width: 720, height: 360 },
  ]);
  // The content is ruined but the time is set back to 1, so a width of 360 can only come from the
  // thumbnail made before. With time 2 it is made anew, which fails on text.
  writeFileSync(file, 'no picture any more');
  utimesSync(file, 1, 1);
  expect(await sizeOf()).toMatchObject({ width: 360 });
  utimesSync(file, 2, 2);
  expect(await sizeOf()).toBeUndefined();
});

test('a thumbnail shows what is behind a cutout, and not the background that was cut away', async () => {
  const { library, mediaThumb } = openStudio(service);
  const address = async (alpha: number) => {
    const file = makeMedia(join(library, `${alpha}.png`), {
      picture: `color=red@${alpha}:s=64x64,format=rgba`,
    });
    return (await mediaThumb(file))?.url.split(';')[0];
  };
  // JPEG has no transparency, so the clear picture must stay PNG. The opaque one becomes JPEG
  // although its source has an alpha channel, too.
  expect([await address(0), await address(1)]).toEqual(['data:image/png', 'data:image/jpeg']);
});

test("only a library's picture is shown, copied or trashed", async () => {
  const { dir, project, data, library, person, mediaThumb, mediaImport, mediaSaveAs, mediaTrash } =
    openStudio(service);
  const file = picture(join(library, 'a.png'));
  // The link's own path is inside the library but its target is outside, so comparing the path
  // alone would let it through.
  symlinkSync(picture(join(tempFolder(), 'private.png')), join(library, 'link.png'));
  for (const other of [
    join(library, 'link.png'),
    picture(join(project, 'Медиа/a.png')),
    put(join(library, 'a.txt'), ''),
  ])
    expect([await mediaThumb(other), await mediaSaveAs(other), await mediaTrash(dir, other)]).toEqual([
      null,
      { ok: false },
      { ok: false },
    ]);
  // The picture is a proper one, but the studio folder named with it is another's.
  expect(await mediaTrash(join(project, 'other/Студия/Чат'), file)).toEqual({ ok: false });

  person.showSaveDialog.mockResolvedValue({ canceled: false, filePath: join(data, 'copy.png') });
  expect(readFileSync((await okOf(mediaSaveAs(file))).path)).toEqual(readFileSync(file));
  expect(person.showSaveDialog).toHaveBeenCalledWith({ defaultPath: join(data, 'downloads', 'a.png') });
  // The suggested name drops the leading groups of digits and turns the underscore into a space.
  const sent = picture(join(tempFolder(), '1798675471960_1066601425967_Сцена_ДК.png'));
  const [own = ''] = (await okOf(mediaImport(dir, [sent]))).files;
  await mediaSaveAs(own);
  expect(person.showSaveDialog).toHaveBeenLastCalledWith({
    defaultPath: join(data, 'downloads', 'Сцена ДК.png'),
  });
  person.trashItem.mockRejectedValue(new Error('No trash here'));
  expect(await mediaTrash(dir, file)).toEqual({ ok: false, error: 'No trash here' });
});

test('a picture that the trash of a full disk does not take is deleted for good, if the person wants that', async () => {
  const { dir, person, mediaImport, mediaTrash } = openStudio(service);
  const [file = ''] = (await okOf(mediaImport(dir, [picture(join(tempFolder(), 'cat.png'))]))).files;
  person.trashItem.mockRejectedValue(Object.assign(new Error('ENOSPC: write'), { code: 'ENOSPC' }));
  // Without the person's consent the file must stay. Answer 0, given next, is the one that deletes
  // it.
  expect([await mediaTrash(dir, file), existsSync(file)]).toEqual([{ ok: false, canceled: true }, true]);
  person.showMessageBox.mockResolvedValue({ response: 0 });
  expect([await mediaTrash(dir, file), existsSync(file)]).toEqual([{ ok: true, isGone: true }, false]);
});

test('a picture that a document of any of the project’s chats shows is not trashed, and the person hears which', async () => {
  const { dir, library, person, mediaTrash } = openStudio(service);
  const [shown, mentioned, free] = [
    picture(join(library, '1-a.png')),
    picture(join(library, 'Пристань.png')),
    // Its name ends that of the first one.
    picture(join(library, 'a.png')),
  ] as const;
  // This document belongs to another chat, and the next one writes its path percent-encoded. Both
  // must be found, while `a.png` must not be taken for the end of `1-a.png`.
  put(join(dir, '../Поездка/Маршруты.md'), '![Камчатка](<../Медиатека проекта/Медиа/1-a.png>)');
  put(join(dir, 'Сайт.html'), `<img src="${encodeURI('../Медиатека проекта/Медиа/Пристань.png')}">`);
  const answers = [
    await mediaTrash(dir, shown),
    await mediaTrash(dir, mentioned),
    await mediaTrash(dir, free),
  ];
  expect(answers).toEqual([
    { ok: false, error: expect.stringContaining('Маршруты') },
    { ok: false, error: expect.stringContaining('Сайт') },
    { ok: true },
  ]);
  expect(person.trashItem.mock.calls).toEqual([[free]]);
});

test('a quit can wait for a file until it has its name in a folder of the person', async () => {
  const { data, desk, person } = openStudio(service);
  const filePath = join(data, 'copy.mp4');
  person.showSaveDialog.mockResolvedValue({ canceled: false, filePath });
  // Taken while the file is still being written. Afterwards it resolves to true, and a fresh call
  // gives undefined because nothing is under way.
  let waiting: ReturnType<typeof desk.saved>;
  await desk.saveAs({}, async (path) => {
    waiting = desk.saved();
    put(path, 'whole');
  });
  expect([await waiting, desk.saved()]).toEqual([true, undefined]);
});

describe('a copy that the end of the workspace cut off', () => {
  const PART = '.vnt-part-999999999-ab.mp4';

  async function cutOff() {
    const { data, desk, person } = openStudio(service);
    const stick = tempFolder();
    put(join(stick, PART), 'half');
    const order = { source: put(join(data, 'film.mp4'), 'whole'), path: join(stick, 'Our trip.mp4') };
    const record = join(data, 'copies-under-way.json');
    // The work reads the record instead of copying, which catches it as it stands in the middle of
    // a copy. Putting those bytes back once `copyInto` is over leaves the state of a crash.
    const atCrash = await copyInto(stick, async () => readFileSync(record), order);
    put(record, atCrash);
    return { desk, person, stick, ...order };
  }

  test('is made at the next start after a quit, too', async () => {
    const { desk, stick, source, path } = await cutOff();
    rmSync(join(stick, PART));
    // `/dev/zero` never ends, so the copy is surely unfinished when the quit comes. The order
    // still names the real film, which the next start copies.
    const copying = copyInto(stick, () => copyWhole('/dev/zero', path), { source, path });
    desk.quit();
    endAll();
    expect(await copying).toMatchObject({ ok: false });
    // One empty file is left, and it must not push the later copy to a second name, unlike a file
    // with the person's content.
    expect(readdirSync(stick).map((name) => statSync(join(stick, name)).size)).toEqual([0]);
    await desk.copyOn();
    expect(readFileSync(path, 'utf8')).toBe('whole');
  });

  test('tells each time why it could not be made, and is tried again', async () => {
    const { desk, person, source, path } = await cutOff();
    rmSync(source);
    // Answer 0 tries again. The source returns only during the second message, so the third
    // attempt succeeds and exactly two messages are shown.
    person.showMessageBox.mockResolvedValueOnce({ response: 0 }).mockImplementationOnce(async () => {
      put(source, 'whole');
      return { response: 0 };
    });
    await desk.copyOn();
    const told = [{ detail: expect.stringContaining('film.mp4') }];
    expect(person.showMessageBox.mock.calls).toMatchObject([told, told]);
    expect(readFileSync(path, 'utf8')).toBe('whole');
  });

  test('is made at the next start, beside what the person has put in its place, and its begun part goes', async () => {
    const { desk, stick, path } = await cutOff();
    put(path, 'mine');
    await desk.copyOn();
    // Two names in all also prove that the half-written part is gone.
    expect(readdirSync(stick).sort()).toEqual(['Our trip 2.mp4', 'Our trip.mp4']);
    expect(readFileSync(path, 'utf8')).toBe('mine');
    expect(readFileSync(join(stick, 'Our trip 2.mp4'), 'utf8')).toBe('whole');
  });

  test('waits for its disk, and goes to no other', async () => {
    const { desk, stick } = await cutOff();
    renameSync(stick, `${stick}-away`);
    // With the folder absent nothing is made, but the order must survive for the next call.
    await desk.copyOn();
    renameSync(`${stick}-away`, stick);
    await desk.copyOn();
    expect(readdirSync(stick)).toEqual(['Our trip.mp4']);

    const other = await cutOff();
    // A folder at the same path without the begun part counts as another disk, so nothing may be
    // written there.
    rmSync(join(other.stick, PART));
    await other.desk.copyOn();
    expect(readdirSync(other.stick)).toEqual([]);
  });
});

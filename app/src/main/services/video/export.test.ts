// Exports, and the montage as the window sends it.
import { existsSync, readdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { framesOf, makeClip, makeMedia, soundOf } from '../../../../test/clips.ts';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { recordOf } from '../../../shared/values.ts';
import type { ExportRequest } from '../../../shared/video/video-library.ts';
import { t } from '../../core/i18n.ts';
import type { Registry } from '../../core/serve.ts';
import { configurePlaces } from '../files/index.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { info } from '../media/media-ffmpeg.ts';
import { jsonAt, okOf, put, useMediaService } from '../media/testing/studio.ts';
import { registerVideo } from './media-video.ts';
import type { RecorderEvent } from './media-video-rec.ts';
import { specOf } from './montage-intake.ts';
import { expectNear, flat } from './testing/films.ts';
import { openVideoStudio } from './testing/video-studio.ts';

/**
 * Every test below opens its own studio on this one service, so tests share no project files, only
 * the service.
 */
const service = useMediaService();
/**
 * The same colour is written 0xb46e3c in the camcorder test, so the two have to change together.
 * Its blue of 60 is low enough that white text can be told from it by blue alone.
 */
const BROWN = [180, 110, 60] as const;
/**
 * Each sign in this name means something to ffmpeg: a leading dash starts an option, a percent
 * sign begins a numbered file pattern, and quotes, brackets, commas, semicolons, equals signs and
 * colons belong to the filter syntax. A path that reached a command or a filter graph unescaped
 * would fail here.
 */
const HOSTILE = `-Bob's 50%d, [a];x=y:z`;
/**
 * A full 1280x720 picture whose top 180 rows are white and whose rest is transparent, as base64
 * text because a job carries its captions that way. Only the top quarter of the frame may
 * therefore turn white where it is laid over.
 */
const caption = readFileSync(
  makeMedia(join(tempFolder(), 'text.png'), {
    picture: 'color=white:s=1280x180,format=rgba,pad=1280:720:0:0:black@0',
  }),
).toString('base64');

/**
 * Opens a fresh studio holding one brown clip with a 440 Hz tone. The clip lasts one second, which
 * the frame counts and the clamped times in the tests rely on.
 */
function studio() {
  const s = openVideoStudio(service);
  const src = makeMedia(join(s.d.video, `${HOSTILE}.mp4`), { picture: flat([...BROWN]), sound: 'sine=440' });
  // The request is spread last, so a test can replace any default, even the source. What it leaves
  // out stays at 64x96 under the hostile name.
  const exported = (request: ExportRequest) =>
    okOf(s.exportRun('e', s.dir, { src, w: 64, h: 96, name: HOSTILE, ...request }));
  return { ...s, src, exported, exports: join(s.dir, 'Экспорт') };
}

// Odd wishes are part of the table. `avi` is not on offer and becomes mp4, a width of 63 is made
// even and comes out as 64, a GIF keeps its own 15 frames a second though 60 were asked for, and
// second 100 of a one-second clip is pulled back to its last picture.
test('every format comes out in its size, its colours and with its sound', async () => {
  const s = studio();
  for (const [request, audio, corner] of [
    [{ format: 'avi', w: 63 }, true, BROWN],
    [{ format: 'mov', fit: 'contain', audio: false }, false, [0, 0, 0]],
    [{ format: 'webm', fit: 'blur', quality: 'normal' }, true, BROWN],
    [{ format: 'gif', fps: 60 }, false, BROWN],
    [{ tab: 'photo', at: 100 }, false, BROWN],
    [{ tab: 'photo', format: 'png', fit: 'blur' }, false, BROWN],
  ] as const) {
    const { path, size } = await s.exported(request);
    const bytes = readFileSync(path);
    // The frames are read from a copy with a plain name, such as `copy.webm`, so that a failure
    // here speaks of the export and not of how the test's reader copes with the hostile name.
    const frames = framesOf(put(join(s.project, `copy${path.slice(path.lastIndexOf('.'))}`), bytes));
    expect([await info(path), size]).toMatchObject([{ width: 64, height: 96, audio }, bytes.length]);
    // One second gives 30 frames at the default rate and 15 in a GIF; a photo is a single frame.
    expect(frames).toHaveLength('tab' in request ? 1 : request.format === 'gif' ? 15 : 30);
    // The first point is the middle and the second lies near the top edge. With `contain` that
    // second point falls into the black bar, while `cover` and `blur` fill it with the clip's own
    // colour.
    expectNear(
      [...(frames[0]?.at(0.5, 0.5) ?? []), ...(frames[0]?.at(0.1, 0.05) ?? [])],
      [...BROWN, ...corner],
      6,
      path,
    );
  }
  // ffmpeg's sine source has an amplitude of one eighth, hence 0.125, and one digit of closeness
  // allows 0.05 either way. Measuring from 0.2 to 0.8 keeps clear of the start and end, where
  // lossy encoders may add padding.
  for (const format of ['mp3', 'm4a', 'wav'])
    expect(soundOf((await s.exported({ tab: 'audio', format })).path).level(440, 0.2, 0.8)).toBeCloseTo(
      0.125,
      1,
    );
  // Of all the special signs only the colon is replaced, by a space.
  const name = `-Bob's 50%d, [a];x=y z`;
  // The whole folder is compared, so a leftover working file would fail this as well. Names with a
  // size sort before the sound files because a space comes before a dot.
  expect(readdirSync(s.exports).sort()).toEqual([
    ...['gif', 'jpg', 'mov', 'mp4', 'png', 'webm'].map((ext) => `${name} 64x96.${ext}`),
    ...['m4a', 'mp3', 'wav'].map((ext) => `${name}.${ext}`),
  ]);
  expect(s.events[0]).toMatchObject({ id: 'e', type: 'pct' });
});

// The stored picture is 144x108, but its shape is marked as 16:9. Shown at the full height of 108
// it must be 108 * 16 / 9 = 192 wide, and every way out of the studio has to agree on that.
test("a camcorder's oblong pixels come out in the shape that a player shows", async () => {
  const s = studio();
  const src = makeMedia(join(s.d.video, 'camcorder.mp4'), {
    picture: 'color=0xb46e3c:s=144x108:r=30',
    more: ['-aspect', '16:9'],
  });
  expect([await s.exportInfo(s.dir, src), await s.videoStrip(src)]).toMatchObject([
    { width: 192, height: 108 },
    { w: 192, h: 108 },
  ]);
  // The poster arrives as a data URL, so what follows the comma is decoded and written to a file
  // that can be measured.
  const poster = put(
    join(s.project, 'poster.jpg'),
    Buffer.from(((await s.videoPoster(src)) ?? '').split(',')[1] ?? '', 'base64'),
  );
  expect(await info(poster)).toMatchObject({ width: 480, height: 270 });
  // The clip is also its own picture-in-picture, so the inset goes through the same correction.
  const clips = [{ name: 'camcorder.mp4', fx: { pip: { name: 'camcorder.mp4', size: 25, corner: 'br' } } }];
  const built = await okOf(s.videoMontage('m', s.dir, { res: '720p', clips }));
  const pictures = [
    'file' in built ? built.file : '',
    (await s.exported({ src, w: 192, h: 108, fit: 'contain', name: 'camcorder' })).path,
    (await s.exported({ src, w: 192, h: 108, fit: 'contain', tab: 'photo', name: 'camcorder' })).path,
  ];
  // If the pixels were taken for square, `contain` would put a 144 wide picture in the middle of
  // 192 and leave 24 black columns on each side. The point at 0.02 is about column 4, so it would
  // then be black.
  for (const path of pictures) expectNear(framesOf(path)[0]?.at(0.02, 0.5) ?? [], BROWN, 6, path);
});

test('what was cut out of a picture stays away in a JPEG, which can only be white there', async () => {
  const s = studio();
  // The left 32 columns are fully clear yet still hold red, which is what a JPEG would bring back
  // if the alpha were merely dropped. The comma is escaped because a bare one would end the `geq`
  // filter.
  const half = 'color=red:s=64x96,format=rgba,geq=r=255:g=0:b=0:a=255*gte(X\\,32)';
  const src = makeMedia(join(s.d.media, 'cutout.png'), { picture: half });
  for (const fit of ['cover', 'blur'] as const) {
    const [frame] = framesOf((await s.exported({ src, tab: 'photo', fit, name: 'cutout' })).path);
    // At 64 wide, 0.2 is column 12, in the clear half, and 0.8 is column 51, in the red one. The
    // tolerance of 6 also catches a white that was squeezed to a video's 235 on the way through
    // the blurred layout.
    expectNear(
      [0.2, 0.8].flatMap((x) => frame?.at(x, 0.5) ?? []),
      [255, 255, 255, 255, 0, 0],
      6,
      fit,
    );
  }
});

test('subtitles are burned in whatever the file is called, but not those that a playlist leads to', async () => {
  const s = studio();
  // The subtitles are found by lying beside the clip under the same name with another ending.
  // Their text has quotes, a colon, brackets and a comma of its own.
  put(s.src.replace(/mp4$/, 'srt'), "1\n00:00:00,500 --> 00:00:01,000\nit's 50%: [a],b\n");
  expect(await s.exportInfo(s.dir, s.src)).toMatchObject({
    srt: true,
    srtFile: true,
    width: 320,
    dest: s.exports,
  });
  const frames = framesOf((await s.exported({ w: 320, h: 240, subs: 'burn' })).path);
  // The cue runs from 0.5 to 1 second. At 30 frames a second, frame 5 is at 0.17 and must show no
  // text, and frame 20 is at 0.67 and must show it in the lowest fifth of the picture.
  const text = [5, 20].map((k) => frames[k]?.boxOf(([, , blue]) => blue > 150).bottom ?? 0);
  expect([text[0], (text[1] ?? 0) > 0.8]).toEqual([0, true]);

  const outside = join(tempFolder(), 'private.vtt');
  put(outside, 'WEBVTT\n\n00:00.000 --> 00:05.000\nSecret\n');
  // The subtitle file now holds an HLS playlist whose one segment is a file outside the project.
  // Were it followed, the text from there would end up in the video.
  put(
    s.src.replace(/mp4$/, 'srt'),
    `#EXTM3U\n#EXT-X-TARGETDURATION:5\n#EXT-X-MEDIA-SEQUENCE:0\n#EXTINF:5,\n${outside}\n#EXT-X-ENDLIST\n`,
  );
  // The export is refused with a reason; it doesn't quietly go on without the subtitles.
  expect(await s.exportRun('e', s.dir, { src: s.src, w: 64, h: 96, subs: 'burn' })).toEqual({
    ok: false,
    error: t('main.mexport.badSubs'),
  });
});

test('an export replaces no file, goes only where it may, and leaves nothing when it fails', async () => {
  const s = studio();
  // Takes `a b.wav` and the numbers 2 to 99, so the next free names are 100 and 101.
  for (let n = 1; n <= 99; n++) put(join(s.exports, n > 1 ? `a b ${n}.wav` : 'a b.wav'), '');
  const dest = tempFolder();
  const sound = { src: s.src, tab: 'audio', format: 'wav', name: 'a: b', dest } as const;
  // Both start at once with the same name, so each has to claim its number before the other can
  // take it. `dest` has not been picked in the dialog yet, so it is passed over and both land in
  // the project's own export folder.
  const both = await Promise.all(['1', '2'].map((id) => okOf(s.exportRun(id, s.dir, sound))));
  expect(both.map(({ path }) => path).sort()).toEqual(
    ['a b 100.wav', 'a b 101.wav'].map((name) => join(s.exports, name)),
  );
  // Picking the folder in the dialog is what allows it: the very same request goes there from now
  // on.
  s.person.showOpenDialog.mockResolvedValueOnce({ canceled: false, filePaths: [dest] });
  await s.exportPickDir();
  expect((await s.exported(sound)).path).toBe(join(dest, 'a b.wav'));
  expect([await s.exportReveal(join(dest, 'a b.wav')), await s.exportReveal('a b.wav')]).toEqual([
    true,
    false,
  ]);

  const song = makeMedia(join(s.d.sound, 'song.mp3'), { sound: 'sine' });
  const playlist = put(
    join(s.d.video, 'list.mp4'),
    `ffconcat version 1.0\nfile ${basename(makeClip(join(s.d.video, 'b.mp4')))}\n`,
  );
  const link = join(s.d.sound, 'link.wav');
  symlinkSync(join(dest, 'a b.wav'), link);
  const badFile = { ok: false, error: t('main.mexport.badFile') };
  // A song has no picture for a video export, a concat list named `.mp4` is no film though it
  // leads to one, and a link in the studio points out of it. None of them may leave anything in
  // `dest`, which the folder listing below confirms.
  expect(
    await Promise.all([song, playlist, link].map((src) => s.exportRun(src, s.dir, { src, dest }))),
  ).toEqual([badFile, badFile, { ok: false }]);

  let noted = '';
  vi.spyOn(s.sender, 'send').mockImplementation(() => {
    // After a hard end the next start takes the begun part away.
    noted = readFileSync(join(s.data, 'copies-under-way.json'), 'utf8');
    void s.exportStop('long');
  });
  // Cheap to make at 16x16 and one frame a second, but its export at 30 has 90,000 frames to
  // write, so it is still running when the stop arrives.
  const long = makeMedia(join(s.d.video, 'long.mp4'), { picture: 'color=s=16x16:r=1', seconds: 3000 });
  expect(await s.exportRun('long', s.dir, { src: long, w: 320, h: 240, dest })).toEqual({
    ok: false,
    stopped: true,
  });
  // The begun part is gone and the earlier file is untouched. A second stop finds nothing under
  // that id and answers false.
  expect([readdirSync(dest), await s.exportStop('long')]).toEqual([['a b.wav'], false]);
  expect(JSON.parse(noted)).toMatchObject({ folders: [dest] });
});

test('every field of a montage job is checked, and what is not in the studio leaves its time black', async () => {
  const s = studio();
  const name = basename(s.src);
  makeMedia(join(s.d.media, 'a.png'), { picture: 'color=s=33x17' });
  makeMedia(join(s.d.sound, 'a.wav'), { sound: 'sine', seconds: 2 });
  symlinkSync(makeClip(join(tempFolder(), 'private.mp4')), join(s.d.video, 'link.mp4'));
  const photo = { name: 'a.png', image: true };
  // `constructor` is a name that every plain object inherits, so a bare table lookup for the
  // resolution would find something. The lists of 40 and 400 entries try the limits on length, and
  // the path under `/etc` must be cut down to its last part, which the studio does have.
  const job = {
    ratio: 'wide',
    res: 'constructor',
    fps: 25,
    range: { a: 5, b: 5 },
    clips: [
      null,
      { name: 'gone.mp4', to: 10, speed: 2, fx: { hold: 2 } },
      { name: 'link.mp4' },
      {
        name: `/etc/${name}`,
        from: 9,
        speed: '12',
        tr: { type: 'fade', dur: 5 },
        fx: { lut: 'gone.cube', pip: photo },
      },
      { ...photo, speed: 2, tr: { type: 'fade:x', dur: 1 }, fx: { pip: { name: 'gone.mp4' } } },
      { ...photo, to: 90 },
      { ...photo, to: 0.2 },
    ],
    over: Array(40).fill({ name, at: -1 }),
    overlays: [{ png: 'AAAA' }, { png: 7 }, { png: caption, anim: 'spin', dur: 0 }],
    voice: [{ name: 'a.wav' }, { name }],
    extra: Array(400).fill({ name, src: 'video', vol: 900, fi: 99 }),
  };
  const spec = await specOf(s.d, job, new AbortController().signal);
  // Arrays must match in length here, so the `null` clip and the two unusable captions are really
  // dropped. The missing first clip keeps its time: 10 seconds at double speed plus a hold of 2
  // make 7. The third starts at 9 and gets the shortest length, 0.2, so it ends at 9.2; its speed
  // is capped at 10 and its transition at 2. A photo has no speed, lasts 3 seconds unless told
  // otherwise and 60 at most. Layers stop at 30, while all 400 extra sounds stay with volume
  // capped at 200.
  expect(spec).toMatchObject({
    w: 1920,
    h: 1080,
    fps: 30,
    range: null,
    duck: true,
    missing: ['gone.mp4', 'link.mp4', name],
    clips: [
      { file: '', off: true, to: 7 },
      { file: '', off: true },
      { from: 9, to: 9.2, speed: 10, vol: 100, tr: { dur: 2 }, lutFile: '', pip: { video: null } },
      { to: 3, speed: 1, vol: 0, tr: null, pip: undefined },
      { to: 60 },
      { to: 0.2 },
    ],
    over: Array(30).fill({ at: 0, to: 1, vol: 100 }),
    overlays: [{ anim: '', dur: 0.2 }],
    voice: [{ to: 2, vol: 0 }],
    extra: Array(400).fill({ vol: 200, fi: 10 }),
  });
});

test('a montage becomes a video of the library, or an export whose blurred fill shows no caption', async () => {
  const s = studio();
  // ffmpeg would take `%d.png` for a numbered series of pictures, so it has to be opened as one
  // plain file.
  makeMedia(join(s.d.media, '%d.png'), { picture: 'color=blue:s=33x17,format=rgb24' });
  // Fitted to a width of 1280 this line would be 0.32 pixels high, so its height must not be
  // rounded down to nothing.
  makeMedia(join(s.d.media, 'line.png'), { picture: 'color=s=8000x2' });
  const job = {
    res: '720p',
    over: [{ name: 'line.png', image: true, to: 0.2 }],
    clips: [
      { name: basename(s.src), to: 0.2 },
      { name: '%d.png', image: true, to: 0.2 },
    ],
    overlays: [{ png: caption, at: 0, dur: 0.2 }],
  };
  // These export options name no size, and the answer carries a `file` of the library instead of
  // an exported `path`.
  const built = await okOf(s.videoMontage('m', s.dir, { ...job, exp: { format: 'webm' } }));
  const file = 'file' in built ? built.file : '';
  expect(await info(file)).toMatchObject({ width: 1280, height: 720, matrix: 'bt709', audio: true });
  expect(jsonAt(s.d.index).items).toEqual({
    [basename(file)]: expect.objectContaining({
      kind: 'montage',
      title: t('main.mvideo.montageTitle', { n: 2 }),
      ratio: '16:9',
      clips: 2,
      captions: true,
      duration: 0.4,
    }),
  });
  // The same job again makes a second film, whose title gets a number so that the two can be told
  // apart.
  await okOf(s.videoMontage('m', s.dir, job));
  const titles = Object.values<{ title: string }>(jsonAt(s.d.index).items).map(({ title }) => title);
  expect(titles[1]).toBe(`${titles[0]} 2`);

  // Saved as it is, a built film is copied, unless something in it has changed since.
  const film = Object.keys(jsonAt(s.d.index).items).map((name) => join(s.d.video, name))[1] ?? '';
  const last = readFileSync(film);
  // Compares byte for byte with the second film. The size and rate asked for are those it was
  // built with, so equality means that it was copied and not encoded again.
  const asBuilt = async (given: typeof job) => {
    const saved = await okOf(s.videoMontage('m', s.dir, { ...given, exp: { w: 1280, h: 720, fps: 30 } }));
    return readFileSync('path' in saved ? saved.path : '').equals(last);
  };
  expect(await asBuilt(job)).toBe(true);
  expect(await asBuilt({ ...job, overlays: [] })).toBe(false);
  // So it is when it is saved as a clip of the library, and the person reads its size before.
  expect(await s.exportInfo(s.dir, film)).toMatchObject({ built: { fps: 30, bytes: last.length } });
  // Left out, the rate is 30 and the quality `high`, which allow the copy. Another rate, a higher
  // quality or burned-in subtitles each need a new encoding.
  const copied = async (request: ExportRequest) =>
    readFileSync((await s.exported({ src: film, w: 1280, h: 720, ...request })).path).equals(last);
  expect([await copied({}), await copied({ fps: 24 }), await copied({ quality: 'max' })]).toEqual([
    true,
    false,
    false,
  ]);
  put(film.replace(/mp4$/, 'srt'), '1\n00:00:00,000 --> 00:00:01,000\nHello\n');
  expect(await copied({ subs: 'burn' })).toBe(false);

  // In 64x128 the wide film is 64x36 and starts at row 46, with its caption in rows 46 to 55. Row
  // 6 is blurred fill and must be plain brown; row 49 is the caption and must be white.
  const exp = { w: 64, h: 128, fit: 'blur', fps: 60, audio: false, format: 'mov', name: 'Film' };
  const exported = await okOf(s.videoMontage('m', s.dir, { ...job, exp }));
  const path = 'path' in exported ? exported.path : '';
  expect([basename(path), dirname(path), (await info(path))?.audio]).toEqual([
    'Film 64x128.mov',
    s.exports,
    false,
  ]);
  const frames = framesOf(path);
  // Two clips of 0.2 seconds at 60 frames a second.
  expect(frames).toHaveLength(24);
  expectNear(
    [0.05, 0.39].flatMap((y) => frames[0]?.at(0.5, y) ?? []),
    [...BROWN, 255, 255, 255],
    12,
  );
  expectNear(frames[23]?.at(0.5, 0.5) ?? [], [0, 0, 255], 6);

  // A piece of the film is named by what lies in it.
  await okOf(s.videoMontage('m', s.dir, { ...job, range: { a: 0, b: 0.2 } }));
  // The range ends where the second clip begins, so one clip is counted and not two.
  const [, , piece] = Object.values<{ title: string }>(jsonAt(s.d.index).items);
  expect(piece).toMatchObject({ title: t('main.mvideo.montageTitle', { n: 1 }), clips: 1 });
});

test("a frame or the sound of a film is saved by itself, however long the film's picture would take", async () => {
  const s = studio();
  makeMedia(join(s.d.media, 'blue.png'), { picture: 'color=blue:s=33x17,format=rgb24' });
  const clips = [
    { name: basename(s.src), to: 0.2 },
    { name: 'blue.png', image: true, to: 0.2 },
  ];
  const before = s.videoFiles();
  // The gap stands before the third clip. With 7000, the film is brown to 0.2, blue to 0.4, black
  // to 7000.4 and brown again to its end.
  const saved = async (exp: ExportRequest, gap = 0) => {
    const film = { clips: [...clips, { ...clips[0], gap }], exp: { w: 64, h: 36, name: 'Film', ...exp } };
    const answer = await okOf(s.videoMontage('m', s.dir, film));
    return 'path' in answer ? answer.path : '';
  };
  // 0.2 is exactly on the cut and belongs to the clip that begins there. 9999 lies past the end
  // and gives the film's last picture.
  for (const [at, format, colour] of [
    [0.1, 'jpg', BROWN],
    [0.2, 'png', [0, 0, 255]],
    [5000, 'png', [0, 0, 0]],
    [9999, 'jpg', BROWN],
  ] as const) {
    const [frame, ...others] = framesOf(await saved({ tab: 'photo', at, format }, 7000));
    expect([frame?.width, others]).toEqual([64, []]);
    expectNear(frame?.at(0.5, 0.5) ?? [], colour, 6, `at ${at}`);
  }
  for (const format of ['mp3', 'm4a', 'wav']) {
    const path = await saved({ tab: 'audio', format });
    const sound = soundOf(path);
    expect([basename(path), (await info(path))?.video]).toEqual([`Film.${format}`, false]);
    // The first clip sounds until 0.2 and the photo after it is silent, so the tone must be there
    // in the first window and gone in the second.
    expect([sound.level(440, 0.05, 0.15) > 0.1, sound.level(440, 0.25, 0.35) < 0.01]).toEqual([true, true]);
  }
  expect(s.videoFiles()).toEqual(before);
});

test('what an end of the workspace cut off is offered once, and made in the form that was ordered', async () => {
  const s = studio();
  const dest = tempFolder();
  s.person.showOpenDialog.mockResolvedValueOnce({ canceled: false, filePaths: [dest] });
  await s.exportPickDir();
  const exp = { w: 64, h: 96, format: 'mov', name: 'Film', dest };
  const film = { title: 'Our trip', clips: [{ name: basename(s.src), to: 0.2 }], exp };
  const orders = [
    s.videoMontage('m', s.dir, film),
    s.exportRun('e', s.dir, { src: s.src, w: 64, h: 96, name: 'Clip' }),
    s.videoMontage('n', s.dir, { ...film, title: 'Not wanted', exp: { ...exp, name: 'Other' } }),
  ];
  // None of the three orders has been awaited, so all are cut off under way. They are awaited
  // before the service is registered again, so that the old run has ended when the new one reads
  // what it left.
  s.quit();
  await Promise.all(orders);

  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  const waiting = async () => (await okOf(s.videoList(s.dir))).cutOff;
  const idOf = async (title: string) => (await waiting()).find((each) => each.title === title)?.id ?? '';
  expect((await waiting()).map(({ title }) => title).sort()).toEqual(['Clip', 'Not wanted', 'Our trip']);
  expect(await s.videoLetGo(s.dir, await idOf('Not wanted'))).toBe(true);
  const gone = { clips: [{ name: 'gone.mp4', to: 0.6 }], range: null };
  // A new try that fails keeps its card, which now tells the reason. The same holds below for the
  // clip whose source is away for a moment.
  const { error } = recordOf(
    await s.videoAgain('0', s.dir, await idOf('Our trip'), { title: 'Our trip', ...gone }),
  );
  expect(await waiting()).toContainEqual(expect.objectContaining({ title: 'Our trip', why: error }));
  renameSync(s.src, `${s.src}.away`);
  await s.videoAgain('0', s.dir, await idOf('Clip'));
  renameSync(`${s.src}.away`, s.src);
  const why = t('main.mexport.badFile');
  expect(await waiting()).toContainEqual(expect.objectContaining({ title: 'Clip', download: '64×96', why }));
  const edited = { clips: [{ name: basename(s.src), to: 0.6 }], range: null };
  // Both ids are read first, since the three tries then start together. Two of them are for the
  // same film: the first takes it and the second is turned away, so it isn't made twice.
  const [trip, clip] = [await idOf('Our trip'), await idOf('Clip')];
  const [made, twice, exported] = await Promise.all([
    okOf(s.videoAgain('1', s.dir, trip, edited)),
    s.videoAgain('2', s.dir, trip),
    okOf(s.videoAgain('3', s.dir, clip)),
  ]);
  // The new cut comes from `edited`, but the format, size, name and folder come from the order as
  // it was first given.
  expect([made, twice, exported]).toMatchObject([
    { path: join(dest, 'Film 64x96.mov') },
    { ok: false },
    { path: join(s.exports, 'Clip 64x96.mp4') },
  ]);
  expect((await info(join(dest, 'Film 64x96.mov')))?.duration).toBeCloseTo(0.6, 1);
  // The list and the folder of records are both empty, so nothing would be offered again at the
  // next start.
  expect([await waiting(), readdirSync(join(s.data, 'cut-off-films'))]).toEqual([[], []]);
});

test.each([
  ['Try again', true],
  ['Build', false],
])(
  "an agent reads in its job's file that its film was cut off, and its name once “%s” made it",
  async (_, isAgain) => {
    const s = studio();
    // The job already has an error of its own, which must outlive both the note about the film and
    // its removal.
    const order = put(join(s.d.jobs, 'cut.json'), {
      kind: 'timeline',
      status: 'applied',
      error: 'One failed',
    });
    const clips = [{ name: basename(s.src), to: 0.2 }];
    const first = s.videoMontage('m', s.dir, { clips, orders: [order] });
    s.quit();
    // The window, which goes as well, takes it for one that the person stopped.
    await s.videoJobFilm(s.dir, order, await first);
    expect(jsonAt(order)).toMatchObject({ error: 'One failed', film: expect.stringContaining('Try again') });

    registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
    const [{ id = '' } = {}] = (await okOf(s.videoList(s.dir))).cutOff;
    // A film made by an ordinary build with the same clips settles the order just as the offered
    // retry does.
    const made = isAgain ? s.videoAgain('n', s.dir, id, { clips }) : s.videoMontage('n', s.dir, { clips });
    const { file } = recordOf(await made);
    const files = [basename(String(file))];
    // An exact comparison: the `film` note has to be gone, not just be joined by `files`.
    expect(jsonAt(order)).toEqual({ kind: 'timeline', status: 'applied', error: 'One failed', files });
  },
);

test('a film that could not be built is offered with the reason, once, until it is built', async () => {
  const s = studio();
  const waiting = async () => (await okOf(s.videoList(s.dir))).cutOff;
  const film = { title: 'Our trip', clips: [{ name: 'gone.mp4', to: 0.2 }], range: null };
  const { error } = recordOf(await s.videoMontage('1', s.dir, film));
  await s.videoMontage('2', s.dir, film);
  // Without a size this is still a film of the library, so it shares the card of the two tries
  // before it.
  await s.videoMontage('3', s.dir, { ...film, exp: { format: 'mov', name: 'Film' } });
  const [card, ...others] = await waiting();
  expect([card, others]).toMatchObject([{ title: 'Our trip', isFilm: true, why: error }, []]);
  expect(error).toEqual(expect.any(String));
  const now = { clips: [{ name: basename(s.src), to: 0.2 }], range: null };
  await okOf(s.videoAgain('4', s.dir, card?.id ?? '', now));
  expect(await waiting()).toEqual([]);
});

test.each([
  ['keeps its reason after a restart', false],
  ['is not told as cut off after a restart when the full disk could not take the reason', true],
])('a film that could not be built %s', async (_, isFull) => {
  const s = studio();
  // Just the timeouts are faked, and they also move on with real time, so that work waiting on
  // files or ffmpeg doesn't hang.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const film = { title: 'Our trip', clips: [{ name: 'gone.mp4', to: 0.2 }], range: null };
  const { error } = recordOf(await s.videoMontage('1', s.dir, film));
  // The disk fills up after the failure but before the clock moves, so a write put off by a
  // timeout meets the full disk.
  if (isFull) fillDisk(s.data);
  vi.advanceTimersByTime(60_000);
  s.quit();
  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  const cards = (await okOf(s.videoList(s.dir))).cutOff.map(({ why }) => why);
  // Without its reason the film must be dropped: a card that called it cut off would be untrue.
  expect(cards).toEqual(isFull ? [] : [error]);
});

test('an export that had nowhere to go is told once, and not as cut off after a crash', async () => {
  const s = studio();
  // The project folder vanishes at the first progress message, when the export is already running.
  vi.spyOn(s.sender, 'send').mockImplementationOnce(() => void renameSync(s.project, `${s.project} pulled`));
  const order = { src: s.src, w: 64, h: 96, name: 'Clip' };
  expect(await s.exportRun('e', s.dir, order)).toMatchObject({ error: t('main.files.folderGone') });
  // A record left here would be read at the next start as an export that was cut off.
  expect(readdirSync(join(s.data, 'cut-off-films'))).toEqual([]);
});

test('a film that failed and then was cut off while it was built anew has one card after the restart', async () => {
  const s = studio();
  const film = { title: 'Our trip', clips: [{ name: 'gone.mp4', to: 0.2 }], range: null };
  await s.videoMontage('1', s.dir, film);
  // The new try has the same title but other clips, and it is cut off before it ends. The record
  // of the failure and that of the cut must become one.
  const again = s.videoMontage('2', s.dir, { ...film, clips: [{ name: basename(s.src) }] });
  s.quit();
  await again;
  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  expect((await okOf(s.videoList(s.dir))).cutOff).toHaveLength(1);
  expect(readdirSync(join(s.data, 'cut-off-films'))).toHaveLength(1);
});

test('a film that was cut off is offered also where the person finds its renamed project, until it is built', async () => {
  const s = studio();
  const film = { title: 'Our trip', clips: [{ name: basename(s.src) }], range: null };
  const order = s.videoMontage('m', s.dir, film);
  s.quit();
  await order;
  registerVideo(s.registry as unknown as Registry<RecorderEvent>, s);
  const found = `${s.project} of 2026`;
  renameSync(s.project, found);
  // The renamed folder has to be an enabled place before the project is followed there.
  configurePlaces({ getEnabledRoots: () => [found] });
  await s.mediaFollow(s.project, found);
  const dir = s.dir.replace(s.project, found);
  const waiting = async () => (await okOf(s.videoList(dir))).cutOff.map(({ title }) => title);
  // A build of just the first 0.2 seconds is not the whole film, so the offer stays. The full
  // build below ends it.
  await okOf(s.videoMontage('part', dir, { ...film, range: { a: 0, b: 0.2 } }));
  expect(await waiting()).toEqual(['Our trip']);
  await okOf(s.videoMontage('whole', dir, film));
  expect(await waiting()).toEqual([]);
});

test('a film on a pulled stick is not built, and the person hears why', async () => {
  const s = studio();
  const film = { res: '720p', clips: [{ name: basename(s.src) }] };
  vi.spyOn(s.sender, 'send').mockImplementationOnce(() => void renameSync(s.project, `${s.project} pulled`));
  const gone = { ok: false, error: t('main.files.folderGone') };
  // The first build loses its folder midway and the second starts without one; both give the same
  // reason.
  expect([await s.videoMontage('m', s.dir, film), await s.videoMontage('n', s.dir, film)]).toMatchObject([
    gone,
    gone,
  ]);
  // Writing with parents created on demand would bring back an empty project under the old path.
  expect(existsSync(s.project)).toBe(false);
});

test('a montage that is refused, fails or is stopped leaves nothing behind', async () => {
  const s = studio();
  const clips = [{ name: basename(s.src) }];
  put(join(s.d.video, 'LUT', 'bad.cube'), 'no table');
  const before = s.videoFiles();
  const errorOf = async (job: unknown) => {
    const answer = await s.videoMontage('m', s.dir, job as object);
    return answer.ok ? '' : answer.error;
  };
  expect(await errorOf(null)).toBe(t('main.mvideo.noClips'));
  expect(await errorOf({ clips, ratio: '9999:1' })).toBe(t('main.mvideo.badRatio'));
  // The clip ends at 1 second, so a range from 5 to 9 holds nothing.
  expect(await errorOf({ clips, range: { a: 5, b: 9 } })).toBe(t('main.mvideo.emptyRange'));
  // The table exists, so the job passes its checks and it is ffmpeg that fails on the contents.
  expect(await errorOf({ clips: [{ ...clips[0], fx: { lut: 'bad.cube' } }] })).toContain(
    t('main.mvideo.ffFail', { error: '' }),
  );

  // The stop comes before the build is awaited, so it must already be known by its id at that
  // point.
  const early = s.videoMontage('m', s.dir, { clips });
  expect([await s.videoStop('m'), await early]).toEqual([true, { ok: false, stopped: true }]);
  vi.spyOn(s.sender, 'send').mockImplementation(() => void s.videoStop('m'));
  // An hour of black before the clip keeps the build busy until the stop from the first progress
  // message takes hold.
  const hour = { res: '720p', ratio: '1:1', clips: [{ ...clips[0], gap: 3600 }] };
  expect([await s.videoMontage('m', s.dir, hour), s.videoFiles()]).toEqual([
    { ok: false, stopped: true },
    before,
  ]);
});
